/*
 * Lists notifications of one status for staff, who can open one to edit, send a missed one at once
 * or delete it. The `type` in the address sets the segment, and the segment picks the rows, the
 * help, the words for an empty list and whether delivery progress is read. Sending and deleting
 * write to the record's document under `newsPath`, wait for the feedback service's answer and log
 * the change only if that is true. A send ends by setting `type` to `sent` in the address, which
 * moves the page to the other segment.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonList } from '@ionic/angular/ion-list';
import { dateText } from '#domain/dates';
import { type Delivery, type NotificationRecord, deliveriesPath, deliveryText, newsPath, peopleText, timed } from '#domain/notifications';
import { pageQuery } from '../core/address';
import { AnalyticsService } from '../core/analytics.service';
import { live } from '../core/live';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { helpOn } from './help';
import { NotificationService } from './notification.service';

/** What is planned, or what has been sent, the newest first. */
@Component({
  selector: 'notifications-manager',
  imports: [EmptyComponent, IonButton, IonList, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Marketing" badge="Manager" backTo="/controls/marketing" [changes]="path" [help]="help()">
      @if (shown().length) {
        <ion-list>
          @for (notification of shown(); track notification.id) {
            @if (segment() === 'scheduled') {
              <app-list-row
                opens
                [class.below]="notification.missed"
                [image]="notification.imageUrl"
                [heading]="notification.title || 'No title'"
                (press)="loadNotificationToEdit(notification)"
              >
                <p>Scheduled at: {{ date(notification.date) }}</p>
                <p>Scheduled for: {{ date(notification.scheduledTime) }}</p>
                @if (notification.missed) {
                  <p class="missed">Missed: the app was closed at its time.</p>
                }
                @if (notification.missed) {
                  <ng-container ngProjectAs="[actions]">
                    <ion-button fill="clear" color="danger" (click)="delete(notification)">Delete</ion-button>
                    <ion-button (click)="send(notification)">Send</ion-button>
                  </ng-container>
                }
              </app-list-row>
            } @else {
              <app-list-row
                opens
                [heading]="notification.title || 'No title'"
                [line]="deliveries()[notification.id!]"
                (press)="loadNotificationToEdit(notification)"
              />
            }
          }
        </ion-list>
      } @else {
        <app-empty
          [of]="notifications"
          [icon]="segment() === 'scheduled' ? 'alarm-outline' : 'send-outline'"
          [line]="
            segment() === 'scheduled'
              ? 'Messages that you write for later wait here.'
              : 'Messages that have gone to your members appear here.'
          "
        />
      }
    </app-staff-page>
  `,
  styles: `
    .missed {
      color: var(--ion-color-danger);
    }
  `,
})
export class NotificationsManager {
  protected readonly date = dateText;
  private readonly analytics = inject(AnalyticsService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly query = pageQuery();
  protected readonly notifications = inject(NotificationService).notifications;

  /** Who comes back from editing one finds the list as it was. */
  protected readonly segment = linkedSignal<string | null | undefined, string>({
    source: () => this.query.get('type'),
    // Without a `type`, the value from before stays. After `?type=sent`, an address with no query
    // still gives 'sent', and 'scheduled' comes in when there is no earlier value either.
    computation: (type, before) => type ?? before?.value ?? 'scheduled',
  });
  protected readonly path = newsPath;
  protected readonly help = computed(() => helpOn(this.segment()));
  /**
   * `filter` makes a new array, so `reverse` leaves the one inside the shared signal as it was.
   * The order is the service's turned round, so newest first depends on the service listing the
   * oldest first.
   */
  protected readonly shown = computed(() =>
    this.notifications()
      .filter(({ status }) => status === this.segment())
      .reverse(),
  );

  /**
   * Gives null in place of a query outside the 'sent' segment, as the scheduled rows show no
   * progress.
   */
  private readonly delivered = live(
    () => (this.segment() === 'sent' ? this.database.collection<Delivery & { id: string }>(deliveriesPath) : null),
    [],
  );
  /** How far each has come. */
  protected readonly deliveries = computed(() => Object.fromEntries(this.delivered().map((one) => [one.id, deliveryText(one)])));

  /**
   * Asks for the reach, then for consent, then writes. Nothing is changed before the person has
   * confirmed.
   */
  protected async send(notification: NotificationRecord) {
    // The reach serves the question alone, so a failed request becomes null and doesn't stop the
    // sending.
    const reach = await this.overlays.busy(() => this.cloud.notificationReach(notification)).catch(() => null);
    // The space at the end belongs to the optional part, so both forms read well: "Send
    // notification to … now?" and "Send notification now?".
    const whom = reach ? `to ${peopleText(reach.reached)} ` : '';
    if (!(await this.overlays.confirm('Send', `Send notification ${whom}now?`, 'Send'))) return;
    // Later entries win, so what `timed(null)` gives replaces the old timing. The log gets this
    // full record to compare with the one before.
    const after = { ...notification, ...timed(null), missed: false };
    const { status, scheduledTime, hhmmutc, missed } = after;
    // Writes these four fields and not all of `after`, so a title or text that was changed
    // elsewhere since this list was read isn't overwritten.
    const written = this.database.doc(`${newsPath}/${notification.id}`).update({ status, scheduledTime, hhmmutc, missed });
    if (!(await this.feedback.saved(written))) return;
    void this.analytics.trackChange('notification', `${newsPath}/${notification.id}`, 'edit', notification, after);
    // Empty commands keep the current path and change just the query. `replaceUrl` keeps the
    // scheduled list from staying behind as a step to go back to.
    await this.router.navigate([], { queryParams: { type: 'sent' }, replaceUrl: true });
  }

  /**
   * Hands over a function, where `send` hands over a write that has already begun: the delete
   * starts when the feedback service calls it.
   */
  protected async delete(notification: NotificationRecord) {
    const path = `${newsPath}/${notification.id}`;
    if (!(await this.feedback.deleted('Delete notification?', () => this.database.doc(path).delete()))) return;
    // Null stands for the state afterwards, as no record is left. The log isn't waited for.
    void this.analytics.trackChange('notification', path, 'delete', notification, null);
  }

  /**
   * Rows of both segments lead here, so a sent notification opens at the same address as a
   * scheduled one.
   */
  protected loadNotificationToEdit({ id }: NotificationRecord) {
    return this.router.navigate(['/notifications/send', id]);
  }
}
