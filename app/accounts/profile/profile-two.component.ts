/*
 * Shows the rows in their layout 'two', with the buttons to sign out and to delete the account in
 * a footer. The rows wait for the settings and the user record, but the footer doesn't, so signing
 * out is possible before either has arrived. Controls floats above the content and depends on
 * entersControls alone. The page has no state of its own, and hands each press to ProfileService
 * or the router.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { AuthService } from '../../core/auth.service';
import { ProfileService } from '../profile.service';
import { ProfileRowsComponent } from './profile-rows.component';

/** A form with the picture in it, and the ways out always at hand below. */
@Component({
  selector: 'app-profile-two',
  imports: [IonButton, IonContent, IonFab, IonFabButton, IonFooter, IonIcon, IonToolbar, ProfileRowsComponent],
  template: `
    <ion-content [scrollEvents]="true">
      @if (profile.profileSettings() && auth.userObject()) {
        <div class="page">
          <app-profile-rows layout="two" />
        </div>
      }
      @if (auth.entersControls()) {
        <ion-fab slot="fixed" vertical="bottom" horizontal="end">
          <ion-fab-button aria-label="Controls" (click)="router.navigateByUrl('/controls')">
            <ion-icon name="settings" aria-hidden="true" />
          </ion-fab-button>
        </ion-fab>
      }
    </ion-content>
    <ion-footer>
      <ion-toolbar>
        <div class="foot">
          <ion-button expand="block" fill="outline" (click)="profile.logout()">
            <ion-icon slot="start" name="log-out" aria-hidden="true" />Sign out
          </ion-button>
          <ion-button expand="block" fill="clear" color="danger" (click)="profile.deleteAccount()">
            <ion-icon slot="start" name="trash" aria-hidden="true" />Delete account
          </ion-button>
        </div>
      </ion-toolbar>
    </ion-footer>
  `,
  styles: `
    :host {
      display: contents;
    }
    /* Leaves room for the profile on a phone that lies on its side */
    @media (max-height: 480px) {
      .foot {
        display: grid;
        grid-template-columns: 1fr 1fr;
        gap: var(--space-12);
      }
    }
  `,
})
export class ProfileTwoComponent {
  /**
   * The user record is only tested for being there. The rows inject the service themselves and
   * read it on their own, so nothing but the layout is passed down to them.
   */
  protected readonly auth = inject(AuthService);
  protected readonly profile = inject(ProfileService);
  /**
   * Protected and not private, because the template calls it and Angular refuses private members
   * there.
   */
  protected readonly router = inject(Router);
}
