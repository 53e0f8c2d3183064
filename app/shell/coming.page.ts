import { NgTemplateOutlet } from '@angular/common';
import { Component, inject } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { IonContent } from '@ionic/angular/ion-content';
import { tileAt } from '#domain/controls';
import { AuthService } from '../core/auth.service';
import { EmptyComponent } from '../kit/empty.component';
import { NavbarComponent } from '../kit/page/navbar.component';
import { TabbarComponent } from '../kit/page/tabbar.component';
import { StaffPageComponent } from '../kit/staff-page.component';

/** Stands in for the pages that are still being built. */
@Component({
  selector: 'app-coming',
  imports: [EmptyComponent, IonContent, NavbarComponent, NgTemplateOutlet, StaffPageComponent, TabbarComponent],
  template: `
    <ng-template #text>
      <app-empty
        icon="construct-outline"
        heading="This page is on its way"
        line="We're still building this part of the app."
        button="Back home"
        (press)="auth.goHome()"
      />
    </ng-template>
    @if (forStaff) {
      <app-staff-page [heading]="heading" backTo="/controls"><ng-container [ngTemplateOutlet]="text" /></app-staff-page>
    } @else {
      <app-navbar />
      <ion-content><ng-container [ngTemplateOutlet]="text" /></ion-content>
      <app-tabbar />
    }
  `,
})
export class ComingPage {
  protected readonly auth = inject(AuthService);
  protected readonly forStaff = inject(ActivatedRoute).snapshot.data['statusbarType'] === 'staff';
  protected readonly heading = tileAt(inject(Router).url);
}
