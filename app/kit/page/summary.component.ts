import { Component, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { asTitle } from '#domain/users';
import { type Badge, BadgesComponent } from '../badges.component';

/**
 * What a booking, an order or a subscription comes down to, at the top of its page: what, when, where and how much.
 *
 *     <app-summary heading="Yoga" line="Beginners" when="Mon 4 Jan, 6:00 PM" where="Studio" amount="$20.00" note="Paid" [badges]="…" />
 */
@Component({
  selector: 'app-summary',
  host: { class: 'card' },
  imports: [BadgesComponent, IonIcon],
  template: `
    <app-badges [of]="badges()" />
    <h1>{{ asTitle(heading()) }}</h1>
    @if (line()) {
      <p>{{ asTitle(line()!) }}</p>
    }
    @if (when()) {
      <p class="when"><ion-icon name="time-outline" aria-hidden="true" />{{ when() }}</p>
    }
    @if (where()) {
      <p><ion-icon name="location-outline" aria-hidden="true" />{{ where() }}</p>
    }
    @if (amount()) {
      <p class="amount">
        {{ amount() }}
        @if (note()) {
          <span class="muted">{{ note() }}</span>
        }
      </p>
    }
    <ng-content />
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--space-8);
      overflow-wrap: anywhere;
    }
    app-badges,
    h1,
    p {
      margin: 0;
    }
    h1,
    .amount {
      font-size: var(--text-24);
      font-weight: 700;
    }
    .when {
      font-size: var(--text-20);
      font-weight: 600;
    }
    p:has(ion-icon) {
      display: flex;
      align-items: flex-start;
      gap: var(--space-8);
    }
    .amount span {
      font-size: var(--text-16);
      font-weight: 400;
    }
    ion-icon {
      flex: none;
      height: 1.4em;
      color: var(--ink-primary);
    }
  `,
})
export class SummaryComponent {
  protected readonly asTitle = asTitle;

  readonly heading = input.required<string>();
  readonly line = input<string | null>();
  readonly when = input<string>();
  readonly where = input<string | null>();
  readonly amount = input<string | null>();
  /** Whether the amount has been paid, or how often it is. */
  readonly note = input<string | null>();
  readonly badges = input<readonly Badge[]>([]);
}
