/*
 * Draws a horizontally scrolling row of participants and reports the uid of the one pressed,
 * leaving it to the parent to open something. Only the first people up to a limit are rendered,
 * and scrolling near the end raises that limit. The component's own element is the scroll
 * container, so the listener and the measurements both use it.
 */
import { Component, ElementRef, inject, input, output, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonIcon } from '@ionic/angular/ion-icon';
import { roomsRoute } from '#domain/rooms';
import type { PersonRecord } from '#domain/user-records';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../core/auth.service';

/**
 * Both the number of people drawn at first and the step by which more are added.
 */
const atOnce = 40;

/** Those who take part in a room, beside each other, behind the way to the other rooms. Of many, the others come while scrolling. */
@Component({
  selector: 'app-participant-strip',
  imports: [IonIcon],
  template: `
    <button type="button" (click)="router.navigateByUrl(roomsRoute)">
      <ion-icon name="chatbubbles" aria-hidden="true" />
      <span>My chats</span>
    </button>
    @for (person of people().slice(0, limit()); track person.uid) {
      <button type="button" (click)="opened.emit(person.uid)">
        <img [src]="person.photo || 'assets/person.svg'" alt="" loading="lazy" />
        <span>{{ person.uid === uid() ? 'You' : nameOf(person) }}</span>
      </button>
    }
  `,
  styles: `
    :host {
      position: sticky;
      z-index: 2;
      top: 0;
      display: flex;
      overflow-x: auto;
      padding: var(--space-8) var(--space-12);
      border-bottom: 1px solid var(--ion-border-color);
      background: var(--surface);
      color: var(--ion-text-color);
    }
    button {
      flex: none;
      width: 72px;
      padding: 0 var(--space-4);
      background: none;
      color: inherit;
      font-size: var(--text-12);
    }
    img,
    ion-icon {
      display: block;
      width: 44px;
      height: 44px;
      margin: 0 auto var(--space-4);
      border-radius: 50%;
      object-fit: cover;
    }
    ion-icon {
      width: 20px;
      height: 20px;
      padding: 12px;
      background: color-mix(in srgb, var(--ink-primary) 12%, transparent);
      color: var(--ink-primary);
    }
    span {
      display: block;
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
  host: { '(scroll)': 'goOn()' },
})
export class ParticipantStripComponent {
  protected readonly nameOf = nameOf;
  protected readonly roomsRoute = roomsRoute;
  protected readonly router = inject(Router);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly uid = inject(AuthService).uid;
  readonly people = input.required<readonly PersonRecord[]>();
  readonly opened = output<string>();
  protected readonly limit = signal(atOnce);

  protected goOn() {
    const { scrollLeft, clientWidth, scrollWidth } = this.host;
    // More people come once less than one visible width is left to the right. In a strip 360 wide
    // with content of 3000, that is beyond a scroll position of 2280, so the next ones are there
    // before the end is reached. With 90 people the limit goes 40, 80, 120 and then stops; a limit
    // past the end is harmless, since slice ends with the list.
    if (scrollLeft + 2 * clientWidth > scrollWidth && this.limit() < this.people().length) this.limit.update((limit) => limit + atOnce);
  }
}
