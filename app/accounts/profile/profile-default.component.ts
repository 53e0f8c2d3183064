/*
 * Puts the member's picture, name and sign-up day above the shared profile rows. Nothing is drawn
 * until both the profile settings and the user record are there. No layout is passed to the rows,
 * so they take 'default', the one in which they carry every action themselves.
 */
import { Component, computed, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { ProfileService } from '../profile.service';
import { ProfilePictureComponent } from './profile-picture.component';
import { ProfileRowsComponent } from './profile-rows.component';

/** The member above, everything else in one column below. */
@Component({
  selector: 'app-profile-default',
  imports: [IonContent, ProfilePictureComponent, ProfileRowsComponent],
  template: `
    <ion-content [scrollEvents]="true">
      @if (profile.profileSettings() && user(); as user) {
        <div class="page">
          <header>
            <app-profile-picture />
            <h1>{{ nameOf(user) }}</h1>
            @if (signedUp(); as date) {
              <p class="muted">Account created: {{ date }}</p>
            }
          </header>
          <app-profile-rows />
        </div>
      }
    </ion-content>
  `,
  styles: `
    :host {
      display: contents;
    }
    header {
      display: flex;
      flex-direction: column;
      align-items: center;
      padding: var(--space-16) 0 var(--space-12);
      text-align: center;
    }
    h1 {
      margin: var(--space-12) 0 0;
      font-size: var(--text-24);
      font-weight: 700;
      overflow-wrap: anywhere;
    }
    p {
      margin: var(--space-4) 0 0;
      font-size: var(--text-14);
    }
  `,
})
export class ProfileDefaultComponent {
  /**
   * A template reaches only members of its class, so the imported function is made one.
   */
  protected readonly nameOf = nameOf;
  protected readonly date = dateWriter();
  protected readonly profile = inject(ProfileService);
  protected readonly user = inject(AuthService).userObject;
  /**
   * Without a user the writer gets undefined for a date. The template tests the result, so an
   * empty one leaves out the whole line and not just the day.
   */
  protected readonly signedUp = computed(() => {
    const date = this.user()?.signedUp;
    return this.date(date, 'day');
  });
}
