import { Component, inject } from '@angular/core';
import { type NotificationRecord, headingOf, isShownTo, newsPath } from '#domain/notifications';
import { AuthService } from '../core/auth.service';
import { dateWriter } from '../core/dates';
import { live } from '../core/live';
import { environment } from '../environment';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { DATABASE } from '../platform/hosts';

/** What the business has told everybody, the person's location or a segment of theirs. */
@Component({
  selector: 'notifications-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Notifications', icon: 'list-circle' }">
      <app-member-list none="News from us appears here." [of]="notifications" [row]="row" [shows]="isShown" />
    </app-member-page>
  `,
})
export class NotificationsIndex {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  protected readonly notifications = live(
    () => this.database.collection<NotificationRecord>(newsPath).where('status', '==', 'sent').orderBy('date', 'desc').limit(20),
    [],
  );
  /** Staff find those of others, too. */
  protected readonly isShown = (notification: NotificationRecord) =>
    isShownTo(notification, { activeLocation: this.auth.userObject()?.activeLocation, groups: this.auth.mygroups() });

  protected readonly row = ({ id, date, imageUrl, ...its }: NotificationRecord): MemberRow => ({
    heading: headingOf(its, environment.appName),
    line: this.date(date),
    image: imageUrl,
    link: `/notifications/${id}`,
  });
}
