/*
 * Lists the support requests of one location, each with its number of unanswered messages, and
 * takes staff to the chat behind a row. openRequests gives the location, the sorted rows and those
 * who wait elsewhere as signals, which the template reads directly. A press hands the whole row to
 * navigateTo, which passes on only what names the member. Apart from that, an effect writes the
 * number of rows to the display document of the location, once for each location that comes up.
 */
import { Component, effect, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { dateText } from '#domain/dates';
import type { SupportRequestRecord } from '#domain/support';
import { nameOf } from '#domain/user-records';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { WaitingElsewhereComponent } from '../../kit/waiting-elsewhere.component';
import { DATABASE } from '../../platform/hosts';
import { openRequests } from './open-requests';

const help: Help = {
  paragraphs: [
    'Welcome to the chats manager',
    'The chats manager allows you to view messages sent by both staff and users.',
    'Once a chat has been started, the name of the user and the number of unresponded messages from that user will be displayed. ' +
      'Click on the user to view the message.',
    'If you have any questions, click the button below to watch extensive video lessons on the chat manager.',
  ],
  lessons: 'support',
};

/** Who has asked something at the location where the person works. */
@Component({
  selector: 'app-chat-manager',
  imports: [EmptyComponent, IonAvatar, IonBadge, IonList, ListRowComponent, StaffPageComponent, WaitingElsewhereComponent],
  template: `
    <app-staff-page heading="Chats" badge="Manager" backTo="/controls" [help]="help">
      @if (requests().length) {
        <ion-list>
          @for (request of requests(); track request.id) {
            <app-list-row
              opens
              [heading]="nameOf(request)"
              [line]="'&quot;' + (request.lastMessageContent ?? '') + '&quot;'"
              (press)="navigateTo(request)"
            >
              <p>{{ date(request.lastMessageAt) }}</p>
              <ion-avatar slot="start"><img [src]="request.photo || 'assets/person.svg'" alt="" /></ion-avatar>
              <ion-badge
                slot="end"
                [color]="request.unseenNoBadge ? 'danger' : 'medium'"
                [attr.aria-label]="request.unseenNoBadge + ' not answered'"
              >
                {{ request.unseenNoBadge }}
              </ion-badge>
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty
          icon="chatbubbles-outline"
          [heading]="elsewhere().length ? 'None here' : 'None'"
          line="What members write to you appears here."
          [loading]="location() === undefined"
          [of]="requests"
        />
      }
      <app-waiting-elsewhere [of]="elsewhere()" />
    </app-staff-page>
  `,
})
export class ChatManager {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  /**
   * A template reaches only members of its class, so the constant and the two functions are put on
   * it here.
   */
  protected readonly help = help;
  protected readonly date = dateText;
  protected readonly nameOf = nameOf;

  /**
   * Stands before the three fields that read it, since fields are set from top to bottom. It
   * injects services, so it can't move into a handler that runs later.
   */
  private readonly open = openRequests();
  protected readonly location = this.open.location;
  protected readonly requests = this.open.requests;
  protected readonly elsewhere = this.open.elsewhere;

  constructor() {
    // A plain variable and not a signal: setting it doesn't run the effect again. Going from
    // location A to B and back to A writes three times, while new requests at A alone write
    // nothing more.
    let counted: string | null = null;
    effect(() => {
      const location = this.location();
      // The list is also empty while it loads or after an error, and going on then would store 0
      // as if nobody had asked.
      if (!location || this.requests.loading() || this.requests.error() || location === counted) return;
      // Set before the write has ended, so a failed update is logged and not tried again for the
      // same location.
      counted = location;
      this.database
        .doc(`staffDisplay/${location}`)
        .update({ newCustomerSupportMessages: this.requests().length })
        .catch((error: unknown) => console.warn(error));
    });
  }

  /** Addresses are counted and logged, so what the member wrote stays out of this one. */
  protected navigateTo({ uid, firstName, lastName, photo, activeLocation }: SupportRequestRecord) {
    // Empty values are dropped, because the responder lays these over the user's record and an
    // empty one would hide what stands there. With firstName 'Ann', lastName null and photo '',
    // only uid, firstName and a set activeLocation go along.
    const known = Object.entries({ uid, firstName, lastName, photo, activeLocation }).filter(([, value]) => value);
    // An object after the path becomes matrix parameters, as in
    // /supportStaffResponder;uid=u1;firstName=Ann, which the responder reads from its own address.
    return this.router.navigate(['/supportStaffResponder', Object.fromEntries(known)]);
  }
}
