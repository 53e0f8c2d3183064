/*
 * Shows the pictures of those who are writing, followed by three moving dots, and nothing at all
 * when the list is empty. The dots share one animation of 1.2 seconds and start 0.2 seconds apart,
 * which makes them rise one after the other.
 */
import { Component, input } from '@angular/core';
import type { PersonRecord } from '#domain/user-records';

/** Who is writing at the moment. */
@Component({
  selector: 'app-typing',
  template: `
    @if (people().length) {
      <div role="status">
        @for (person of people().slice(0, 5); track person.uid) {
          <img [src]="person.photo || 'assets/person.svg'" alt="typing profile" />
        }
        <span class="dots" aria-hidden="true"><i></i><i></i><i></i></span>
      </div>
    }
  `,
  styles: `
    div {
      display: flex;
      align-items: center;
      max-width: calc(var(--page-width) + 2 * var(--space-16));
      margin: 0 auto;
      padding: var(--space-4) var(--space-16);
    }
    img {
      width: 24px;
      height: 24px;
      margin-inline-end: var(--space-4);
      border-radius: 50%;
      object-fit: cover;
    }
    .dots {
      display: flex;
      gap: var(--space-4);
      padding: var(--space-8);
    }
    i {
      width: 6px;
      height: 6px;
      border-radius: 50%;
      background: var(--muted);
      animation: rise 1.2s infinite;
    }
    i:nth-child(2) {
      animation-delay: 0.2s;
    }
    i:nth-child(3) {
      animation-delay: 0.4s;
    }
    @keyframes rise {
      30% {
        transform: translateY(-4px);
      }
      0%,
      60% {
        transform: none;
      }
    }
  `,
})
export class TypingComponent {
  /**
   * Only the first five get a picture: with seven people there are five pictures and still one set
   * of dots. Pictures are tracked by uid, so nobody may be listed twice.
   */
  readonly people = input.required<readonly PersonRecord[]>();
}
