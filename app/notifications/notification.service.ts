import { Injectable, inject } from '@angular/core';
import { type NotificationRecord, newsPath } from '#domain/notifications';
import { AuthService } from '../core/auth.service';
import { GroupsService } from '../core/groups.service';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';

/** What staff have sent and planned. Members find theirs on their own page. */
@Injectable({ providedIn: 'root' })
export class NotificationService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);

  readonly notificationTopics = inject(GroupsService).notificationtopics;
  /** The oldest first. */
  readonly notifications = live(
    () => (this.auth.entersControls() ? this.database.collection<NotificationRecord>(newsPath).orderBy('date') : null),
    [],
  );
}
