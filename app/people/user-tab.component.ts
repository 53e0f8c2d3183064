import { NgTemplateOutlet } from '@angular/common';
import { Component, TemplateRef, booleanAttribute, computed, contentChild, inject, input, model } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Badge, BadgesComponent } from '../kit/badges.component';
import type { Waiting } from '../kit/empty.component';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import type { Tab } from '../kit/tab-strip.component';
import type { MemberOfPage } from './member-of-page';

export interface UserRow extends MemberRow {
  /** Below its lines. */
  badges?: readonly Badge[];
}

interface Listed {
  id?: string | null;
}

interface List<T> {
  of: Waiting & (() => readonly T[] | null | undefined);
  row: (record: T) => UserRow;
  /** What stands there once there is something. */
  none?: string;
}

/** A tab with a list of its own. */
type ListTab = Tab & List<Listed>;

/** Members write some of these records themselves. One that makes no sense doesn't take the others away. */
const readable =
  <T>(row: List<T>['row']): List<T>['row'] =>
  (record) => {
    try {
      return row(record);
    } catch (error) {
      console.warn(error);
      return { heading: 'Not readable' };
    }
  };

export const listTab = <T extends Listed>(tab: Tab & List<T>) => tab as unknown as ListTab;

/**
 * A page about one member, which staff open from the member's own: a list of what the business has of them.
 *
 *     <app-user-tab heading="Bookings" sells="booking" none="What this member books appears here." [member]="member" [of]="bookings" [row]="row" />
 *
 *     protected readonly member = memberOfPage();
 *     protected readonly bookings = live(() => this.database.collection<BookingRecord>(`users/${this.member.uid}/bookings`));
 *     protected readonly row = (booking: BookingRecord): UserRow => ({
 *       heading: booking.bookable.name,
 *       badges: [timeBadge(booking.startTime), [booking.paid && 'paid', 'success', 'card']],
 *       press: () => this.open(booking),
 *     });
 *
 * Where each tab has a list, it is a `listTab({ value, label, of, row })`. An `<ng-template let-record>` adds to a row's text. What
 * else is in it stands below the list, with `top` above it, in sight, with `actions` beside the heading, and with `slot="fixed"` in its
 * corner. An `@if` directly in it counts as such a template, so it needs an element around it.
 */
@Component({
  selector: 'app-user-tab',
  imports: [BadgesComponent, IonButton, IonIcon, MemberListComponent, NgTemplateOutlet, StaffPageComponent],
  template: `
    <app-staff-page
      [class]="list() ? 'grid columns' : 'form'"
      [heading]="heading()"
      [badge]="member().name()"
      [backTo]="member().path"
      [tabs]="tabs()"
      [(tab)]="tab"
    >
      <ng-container ngProjectAs="[actions]">
        <ng-content select="[actions]" />
        @if (addRoute(); as route) {
          <ion-button fill="clear" aria-label="Add" (click)="router.navigateByUrl(route)">
            <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <ng-content select="[top]" ngProjectAs="[top]" />
      <ng-content select="[slot=fixed]" ngProjectAs="[slot=fixed]" />
      @if (list(); as list) {
        <app-member-list [capitalize]="capitalize()" [of]="list.of" [row]="list.row" [shows]="all" [none]="list.none" [(limit)]="limit">
          <ng-template let-record>
            <ng-container *ngTemplateOutlet="text() ?? null; context: { $implicit: record }" />
            @if (list.row(record).badges; as badges) {
              <app-badges [of]="badges" />
            }
          </ng-template>
        </app-member-list>
      }
      <ng-content />
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class UserTabComponent<T extends Listed> {
  protected readonly router = inject(Router);

  readonly heading = input.required<string>();
  readonly member = input.required<MemberOfPage>();
  readonly of = input<List<T>['of']>();
  readonly row = input<List<T>['row']>(() => ({ heading: '' }));
  readonly tabs = input<readonly (Tab | ListTab)[]>([]);
  readonly tab = model<string>();
  /** What stands there once there is something. */
  readonly none = input<string>();
  /** The list goes on at its end, if its query reads this. */
  readonly limit = model<number>();
  readonly capitalize = input(false, { transform: booleanAttribute });
  /** Where the button beside the heading leads. */
  readonly add = input<string | null>();
  /** What that button sells to this member, at the till. */
  readonly sells = input<'booking' | 'store' | 'subscription' | 'form' | null>();

  protected readonly addRoute = computed(() => this.add() ?? (this.sells() ? `/pos?mode=${this.sells()}&uid=${this.member().uid}` : null));

  protected readonly text = contentChild(TemplateRef, { descendants: false });
  protected readonly list = computed((): List<Listed> | null => {
    const tab = this.tabs().find(({ value }) => value === this.tab());
    const its = tab && 'of' in tab ? tab : ({ of: this.of(), row: this.row(), none: this.none() } as unknown as List<Listed>);
    return its.of ? { of: its.of, row: readable(its.row), none: its.none } : null;
  });
  protected readonly all = () => true;
}
