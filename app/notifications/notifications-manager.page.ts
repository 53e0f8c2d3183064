import { Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { dateText } from '#domain/dates';
import { type NotificationRecord, newsPath } from '#domain/notifications';
import { pageQuery } from '../core/address';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { helpOn } from './help';
import { NotificationService } from './notification.service';

/** What is planned, or what has been sent, the newest first. */
@Component({
  selector: 'notifications-manager',
  imports: [EmptyComponent, IonList, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Marketing" badge="Manager" backTo="/controls/marketing" [changes]="path" [help]="help()">
      @if (shown().length) {
        <ion-list>
          @for (notification of shown(); track notification.id) {
            @if (segment() === 'scheduled') {
              <app-list-row
                opens
                [image]="notification.imageUrl"
                [heading]="notification.title || 'No title'"
                (press)="loadNotificationToEdit(notification)"
              >
                <p>Scheduled At: {{ date(notification.date) }}</p>
                <p>Scheduled For: {{ date(notification.scheduledTime) }}</p>
              </app-list-row>
            } @else {
              <app-list-row opens [heading]="notification.title || 'No title'" (press)="loadNotificationToEdit(notification)" />
            }
          }
        </ion-list>
      } @else {
        <app-empty [of]="notifications" [icon]="segment() === 'scheduled' ? 'alarm-outline' : 'send-outline'" />
      }
    </app-staff-page>
  `,
})
export class NotificationsManager {
  protected readonly date = dateText;
  private readonly router = inject(Router);
  private readonly query = pageQuery();
  protected readonly notifications = inject(NotificationService).notifications;

  /** Who comes back from editing one finds the list as it was. */
  protected readonly segment = linkedSignal<string | null | undefined, string>({
    source: () => this.query.get('type'),
    computation: (type, before) => type ?? before?.value ?? 'scheduled',
  });
  protected readonly path = newsPath;
  protected readonly help = computed(() => helpOn(this.segment()));
  protected readonly shown = computed(() =>
    this.notifications()
      .filter(({ status }) => status === this.segment())
      .reverse(),
  );

  protected loadNotificationToEdit({ id }: NotificationRecord) {
    return this.router.navigate(['/notifications/send', id]);
  }
}
