import { Component, computed, effect, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { type SupportRequestRecord, supportRequestsPath } from '#domain/support';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { LocationService } from '../../core/location.service';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';

const help: Help = {
  paragraphs: [
    'Welcome to the Chats Manager',
    'The Chats Manager allows you to view messages sent by both staff and users.',
    'Once a Chat has been started, the name of the user and the number of unresponded messages from that user will be displayed. ' +
      'Click on the user to view the message.',
    'If you have any questions, click the button below to watch extensive video lessons on the Chat Manager.',
  ],
  lessons: 'support',
};

/** Who has asked something at the location where the person works. */
@Component({
  selector: 'app-chat-manager',
  imports: [EmptyComponent, IonAvatar, IonBadge, IonList, ListRowComponent, StaffPageComponent],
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
              <ion-avatar slot="start"><img [src]="request.photo || 'assets/person.svg'" alt="" /></ion-avatar>
              <ion-badge slot="end" color="medium" [attr.aria-label]="request.unseenNoBadge + ' not answered'">
                {{ request.unseenNoBadge }}
              </ion-badge>
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty icon="chatbubbles-outline" [loading]="location() === undefined" [of]="requests" />
      }
    </app-staff-page>
  `,
})
export class ChatManager {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly locations = inject(LocationService);
  private readonly router = inject(Router);
  protected readonly help = help;
  protected readonly nameOf = nameOf;

  /** Undefined until it is known. */
  protected readonly location = computed(() => {
    const user = this.auth.userObject();
    if (!user || this.locations.loading()) return undefined;
    const { activeLocation } = user;
    return this.locations.returnLocationObjectFromId(activeLocation) ? activeLocation : this.locations.first();
  });
  protected readonly requests = live(() => {
    const location = this.location();
    if (location === undefined) return null;
    return this.database.collection<SupportRequestRecord>(supportRequestsPath).where('activeLocation', '==', location);
  }, []);

  constructor() {
    let counted: string | null = null;
    effect(() => {
      const location = this.location();
      if (!location || this.requests.loading() || this.requests.error() || location === counted) return;
      counted = location;
      this.database
        .doc(`staffDisplay/${location}`)
        .update({ newCustomerSupportMessages: this.requests().length })
        .catch((error: unknown) => console.warn(error));
    });
  }

  /** Addresses are counted and logged, so what the member wrote stays out of this one. */
  protected navigateTo({ uid, firstName, lastName, photo, activeLocation }: SupportRequestRecord) {
    const known = Object.entries({ uid, firstName, lastName, photo, activeLocation }).filter(([, value]) => value);
    return this.router.navigate(['/supportStaffResponder', Object.fromEntries(known)]);
  }
}
