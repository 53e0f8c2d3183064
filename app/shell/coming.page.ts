/*
 * Shows one notice in either the staff's or the members' page frame, as the route's data says. The
 * notice is a single template that both frames take in, so its text and button stay the same in
 * the two.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, inject } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { tileAt } from '#domain/controls';
import { AuthService } from '../core/auth.service';
import { EmptyComponent } from '../kit/empty.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { StaffPageComponent } from '../kit/staff-page.component';

/** Stands in for the pages that are still being built. */
@Component({
  selector: 'app-coming',
  imports: [EmptyComponent, MemberPageComponent, NgTemplateOutlet, StaffPageComponent],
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
      <app-member-page [named]="null"><ng-container [ngTemplateOutlet]="text" /></app-member-page>
    }
  `,
})
export class ComingPage {
  protected readonly auth = inject(AuthService);
  /**
   * Read once from the snapshot. A route without this entry gets the members' frame.
   */
  protected readonly forStaff = inject(ActivatedRoute).snapshot.data['statusbarType'] === 'staff';
  /**
   * Looked up from the address at the time the page is made, and shown in the staff's frame alone.
   */
  protected readonly heading = tileAt(inject(Router).url);
}
