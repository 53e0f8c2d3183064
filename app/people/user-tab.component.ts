import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, booleanAttribute, contentChild, input, model } from '@angular/core';
import type { Waiting } from '../kit/empty.component';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import type { Tab } from '../kit/tab-strip.component';
import type { MemberOfPage } from './member-of-page';

/**
 * A page about one member, which staff open from the member's own: a list of what the business has of them.
 *
 *     <app-user-tab heading="Bookings" [member]="member" [of]="bookings" [row]="row">
 *       <ion-button actions aria-label="Add" … />
 *       <ng-template let-booking><app-badges [of]="badges(booking)" /></ng-template>
 *     </app-user-tab>
 *
 *     protected readonly member = memberOfPage();
 *     protected readonly bookings = live(() => this.database.collection<BookingRecord>(`users/${this.member.uid}/bookings`));
 *     protected readonly row = (booking: BookingRecord): MemberRow => ({ heading: booking.bookable.name, press: () => this.open(booking) });
 *
 * What else is in it stands below the list, and with `top` above it, in sight.
 */
@Component({
  selector: 'app-user-tab',
  imports: [MemberListComponent, NgTemplateOutlet, StaffPageComponent],
  template: `
    <app-staff-page [heading]="heading()" [badge]="member().name()" [backTo]="member().path" [tabs]="tabs()" [(tab)]="tab">
      <ng-content select="[actions]" ngProjectAs="[actions]" />
      <ng-content select="[top]" ngProjectAs="[top]" />
      @if (of(); as list) {
        <app-member-list [capitalize]="capitalize()" [of]="list" [row]="row()" [shows]="all" [(limit)]="limit">
          <ng-template let-record><ng-container *ngTemplateOutlet="text() ?? null; context: { $implicit: record }" /></ng-template>
        </app-member-list>
      }
      <ng-content />
    </app-staff-page>
  `,
})
export class UserTabComponent<T extends { id?: string | null }> {
  readonly heading = input.required<string>();
  readonly member = input.required<MemberOfPage>();
  readonly of = input<Waiting & (() => readonly T[] | null | undefined)>();
  readonly row = input<(record: T) => MemberRow>(() => ({ heading: '' }));
  readonly tabs = input<readonly Tab[]>([]);
  readonly tab = model<string>();
  /** The list goes on at its end, if its query reads this. */
  readonly limit = model<number>();
  readonly capitalize = input(false, { transform: booleanAttribute });

  protected readonly text = contentChild(TemplateRef);
  protected readonly all = () => true;
}
