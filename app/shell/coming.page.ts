import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import { AuthService } from '../core/auth.service';
import { NavbarComponent } from '../kit/page/navbar.component';
import { TabbarComponent } from '../kit/page/tabbar.component';

/** Stands in for the pages that are still being built. */
@Component({
  selector: 'app-coming',
  imports: [IonButton, IonContent, IonIcon, NavbarComponent, TabbarComponent],
  template: `
    <app-navbar />
    <ion-content>
      <div class="empty">
        <ion-icon name="construct-outline" aria-hidden="true" />
        <h1>This page is on its way</h1>
        <p>We're still building this part of the app.</p>
        <ion-button (click)="auth.goHome()">Back home</ion-button>
      </div>
    </ion-content>
    <app-tabbar />
  `,
})
export class ComingPage {
  protected readonly auth = inject(AuthService);
}
