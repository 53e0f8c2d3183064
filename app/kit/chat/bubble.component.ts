import { Component, booleanAttribute, input } from '@angular/core';

/** A chat message with its sender's name. One's own messages are in the colour of the business. */
@Component({
  selector: 'app-bubble',
  template: `
    <div class="name">
      @if (picture() !== undefined) {
        <img [src]="picture() || 'assets/person.svg'" alt="" loading="lazy" />
      }
      {{ name() }}
    </div>
    <ng-content />
  `,
  styles: `
    :host {
      display: block;
      position: relative;
      box-sizing: border-box;
      max-width: min(70vw, 500px);
      padding: var(--space-8) var(--space-12);
      border-radius: 18px;
      border-bottom-left-radius: 6px;
      background: var(--surface);
      box-shadow: var(--shadow);
      color: var(--ion-text-color);
      line-height: 1.4;
    }
    /* White is a colour that businesses choose, too */
    :host(.own) {
      border-bottom-left-radius: 18px;
      border-bottom-right-radius: 6px;
      background: var(--ion-color-primary);
      box-shadow: inset 0 0 0 1px rgb(0 0 0 / 8%);
      color: var(--ion-color-primary-contrast);
    }
    .name {
      display: flex;
      align-items: center;
      gap: var(--space-8);
      font-size: var(--text-12);
      font-weight: 600;
    }
    :host(.continues) .name {
      position: absolute;
      clip-path: inset(50%);
    }
    img {
      width: 24px;
      height: 24px;
      border-radius: 50%;
      object-fit: cover;
    }
  `,
  host: { '[class.own]': 'own()', '[class.continues]': 'continues()' },
})
export class BubbleComponent {
  readonly name = input.required<string>();
  /** The sender's, or null where somebody has none. Without it there is no room for one. */
  readonly picture = input<string | null>();
  readonly own = input(false, { transform: booleanAttribute });
  /** The message before is by the same person, so the name isn't repeated. */
  readonly continues = input(false, { transform: booleanAttribute });
}
