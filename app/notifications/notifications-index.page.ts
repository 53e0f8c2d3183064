/*
 * Lists sent notifications and leaves out those that aren't meant for the person. The query
 * selects by status alone; isShown then decides by location, segment and what the person received,
 * and row turns a record into an entry of the list. The limit is bound both ways: when the list
 * changes it, the query runs with the new number.
 */
import { Component, inject, signal } from '@angular/core';
import { type NotificationRecord, headingOf, isShownTo, newsPath, receivedPath } from '#domain/notifications';
import { AuthService } from '../core/auth.service';
import { dateWriter } from '../core/dates';
import { live } from '../core/live';
import { environment } from '../environment';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { DATABASE } from '../platform/hosts';

/** What the business has told everybody, the person's location or segment, or them alone. The latest stands first. */
@Component({
  selector: 'notifications-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Notifications', icon: 'list-circle' }">
      <app-member-list none="News from us appears here." [of]="notifications" [row]="row" [shows]="isShown" [(limit)]="limit" />
    </app-member-page>
  `,
})
export class NotificationsIndex {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  /**
   * Counts what is loaded, before isShown leaves any out. Of 20 with 5 for others, 15 appear.
   */
  protected readonly limit = signal(20);
  protected readonly notifications = live(
    () =>
      this.database.collection<NotificationRecord>(newsPath).where('status', '==', 'sent').orderBy('sentAt', 'desc').limit(this.limit()),
    [],
  );
  /**
   * Without a uid nothing is asked, and the list stays empty. Its documents bear the ids of the
   * notifications, which isShown relies on.
   */
  private readonly received = live(() => (this.auth.uid() ? this.database.collection(receivedPath(this.auth.uid()!)) : null), []);
  /** Staff find those of others, too. */
  protected readonly isShown = (notification: NotificationRecord) =>
    isShownTo(notification, {
      activeLocation: this.auth.userObject()?.activeLocation,
      groups: this.auth.mygroups(),
      hasReceived: this.received().some(({ id }) => id === notification.id),
    });

  /**
   * Where sentAt is missing, date steps in. The fields named here are no longer part of its, so
   * headingOf gets only the rest.
   */
  protected readonly row = ({ id, date, sentAt, imageUrl, ...its }: NotificationRecord): MemberRow => ({
    heading: headingOf(its, environment.appName),
    line: this.date(sentAt ?? date),
    image: imageUrl,
    link: `/notifications/${id}`,
  });
}
