import { Component, inject } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { AuthService } from '../core/auth.service';
import { EmptyComponent } from '../kit/empty.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { TabbarComponent } from '../kit/page/tabbar.component';

/** Stands in for the pages that are still being built. */
@Component({
  selector: 'app-coming',
  imports: [EmptyComponent, IonContent, NavbarComponent, TabbarComponent],
  template: `
    <app-navbar />
    <ion-content>
      <app-empty
        icon="construct-outline"
        heading="This page is on its way"
        line="We're still building this part of the app."
        button="Back home"
        (press)="auth.goHome()"
      />
    </ion-content>
    <app-tabbar />
  `,
})
export class ComingPage {
  protected readonly auth = inject(AuthService);
}
