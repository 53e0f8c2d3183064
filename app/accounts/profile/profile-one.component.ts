/*
 * Shows the member as a card, with buttons below it to sign out and to delete the account. The
 * rows exist only while isEditing is true, and their layout 'one' leaves out what the card and the
 * buttons already offer. The fields in them keep their text in ProfileService, so folding the rows
 * away takes no typed text with it. The footer stands outside the check for settings and user, and
 * depends on entersControls alone.
 */
import { Component, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { ProfileService } from '../profile.service';
import { ProfilePictureComponent } from './profile-picture.component';
import { ProfileRowsComponent } from './profile-rows.component';

/** A calling card. The rows unfold when the member wants to change something. */
@Component({
  selector: 'app-profile-one',
  imports: [IonButton, IonContent, IonFooter, IonIcon, IonToolbar, ProfilePictureComponent, ProfileRowsComponent],
  template: `
    <ion-content [scrollEvents]="true">
      @if (profile.profileSettings() && auth.userObject(); as user) {
        <div class="page">
          <header class="card">
            <app-profile-picture />
            <div class="who">
              <h1>{{ nameOf(user) }}</h1>
              <button type="button" class="muted" (click)="profile.toVerify()">{{ user.email }}</button>
            </div>
            <ion-button
              fill="clear"
              [attr.aria-label]="isEditing() ? 'Close' : 'Edit'"
              [attr.aria-expanded]="isEditing()"
              (click)="isEditing.set(!isEditing())"
            >
              <ion-icon slot="icon-only" [name]="isEditing() ? 'close' : 'pencil'" aria-hidden="true" />
            </ion-button>
          </header>
          <div class="ways">
            <ion-button fill="outline" (click)="profile.logout()">
              <ion-icon slot="start" name="log-out" aria-hidden="true" />Sign out
            </ion-button>
            <ion-button fill="clear" color="danger" (click)="profile.deleteAccount()">
              <ion-icon slot="start" name="trash" aria-hidden="true" />Delete account
            </ion-button>
          </div>
          @if (isEditing()) {
            <app-profile-rows layout="one" />
          }
        </div>
      }
    </ion-content>
    @if (auth.entersControls()) {
      <ion-footer>
        <ion-toolbar>
          <ion-button class="foot" expand="block" (click)="router.navigateByUrl('/controls')">
            <ion-icon slot="start" name="settings" aria-hidden="true" />Controls
          </ion-button>
        </ion-toolbar>
      </ion-footer>
    }
  `,
  styles: `
    :host {
      display: contents;
    }
    header {
      display: flex;
      align-items: center;
      gap: var(--space-12);
      padding-inline-end: var(--space-8);
    }
    app-profile-picture {
      --size: 76px;
    }
    .who {
      flex: 1;
      min-width: 0;
    }
    h1 {
      margin: 0;
      font-size: var(--text-20);
      font-weight: 700;
      overflow-wrap: anywhere;
    }
    .who button {
      min-height: 44px;
      padding: 0;
      background: none;
      font: inherit;
      font-size: var(--text-14);
      text-align: start;
      overflow-wrap: anywhere;
      cursor: pointer;
    }
    .ways {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: var(--space-12);
    }
  `,
})
export class ProfileOneComponent {
  protected readonly nameOf = nameOf;
  /**
   * The template asks it for two things, the user record and entersControls, so the whole service
   * is kept here and not just userObject.
   */
  protected readonly auth = inject(AuthService);
  /**
   * The template's condition joins profileSettings() and userObject() with &&, which gives its
   * last operand. So "as user" names the user record, and swapping the two would name the settings
   * instead.
   */
  protected readonly profile = inject(ProfileService);
  protected readonly router = inject(Router);
  /**
   * Starts closed, and belongs to this instance, so a newly created card is closed again. A press
   * turns false into true: the pencil becomes a cross, the label "Close", and the rows are
   * created. The next press destroys them.
   */
  protected readonly isEditing = signal(false);
}
