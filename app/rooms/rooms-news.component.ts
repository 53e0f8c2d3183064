import { Component, computed, input, viewChildren } from '@angular/core';
import { BadgesComponent } from '../kit/badges.component';
import { RoomNewsComponent } from './room-news.component';

/** Says once that something is new in any of these rooms, for a link to the list that tells in which. */
@Component({
  selector: 'app-rooms-news',
  imports: [BadgesComponent, RoomNewsComponent],
  template: `
    <div hidden>
      @for (room of rooms(); track room.id) {
        <app-room-news [room]="room" />
      }
    </div>
    <app-badges [of]="[[isNew() && 'New', 'success']]" />
  `,
})
export class RoomsNewsComponent {
  readonly rooms = input.required<readonly NonNullable<ReturnType<RoomNewsComponent['room']>>[]>();
  private readonly news = viewChildren(RoomNewsComponent);
  protected readonly isNew = computed(() => this.news().some((room) => room.isNew()));
}
