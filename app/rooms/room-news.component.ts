/*
 * Compares the newest message of a room with the time at which this person was last seen there,
 * and shows a badge if the message is later and from somebody else. The room comes in as an input,
 * and a live query for a single message follows its id.
 */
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
  readonly room = input<(Pick<InteractorStatusRecord, 'lastSeen'> & { id: string }) | null>(null);

  private readonly newest = live(() => {
    const id = this.room()?.id;
    const messages = this.database.collection<InteractionRecord>('interactions');
    // Descending order with a limit of one fetches just the latest message. Without a room there
    // is no query.
    return id ? messages.where('interactorId', '==', id).orderBy('time', 'desc').limit(1) : null;
  }, []);
  /**
   * Public because RoomsNewsComponent reads it from its hidden children. Seen at 10:05, a message
   * of 10:00 isn't new, nor is one of 10:05 itself; one of 10:06 is. Without an entry for this
   * person, a message from somebody else counts as new.
   */
  readonly isNew = computed(() => {
    const [message] = this.newest();
    const seen = this.room()?.lastSeen.find(({ uid }) => uid === this.uid());
    return !!message && message.senderUid !== this.uid() && !(seen && seen.time >= message.time);
  });
}
