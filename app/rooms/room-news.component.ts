import { Component, computed, inject, input } from '@angular/core';
import type { InteractionRecord, InteractorStatusRecord } from '#domain/rooms';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { BadgesComponent } from '../kit/badges.component';
import { DATABASE } from '../platform/hosts';

/** Says that others have written in a room since this person was there. */
@Component({
  selector: 'app-room-news',
  imports: [BadgesComponent],
  template: `<app-badges [of]="[[isNew() && 'New', 'success']]" />`,
})
export class RoomNewsComponent {
  private readonly database = inject(DATABASE);
  private readonly uid = inject(AuthService).uid;
  readonly room = input.required<Pick<InteractorStatusRecord, 'lastSeen'> & { id: string }>();

  private readonly newest = live(
    () =>
      this.database
        .collection<InteractionRecord>('interactions')
        .where('interactorId', '==', this.room().id)
        .orderBy('time', 'desc')
        .limit(1),
    [],
  );
  protected readonly isNew = computed(() => {
    const [message] = this.newest();
    const seen = this.room().lastSeen.find(({ uid }) => uid === this.uid());
    return !!message && message.senderUid !== this.uid() && !(seen && seen.time >= message.time);
  });
}
