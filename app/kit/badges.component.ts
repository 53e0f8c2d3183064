/*
 * Turns a list of tuples into small coloured labels. Tuples without a text are dropped first, and
 * the rest are drawn in the given order, with an icon where there is one and the text passed
 * through `asTitle`. If none are left, the host is empty and its style takes it out of the layout.
 */
import { asTitle } from '#domain/users';
import { Component, computed, input } from '@angular/core';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonIcon } from '@ionic/angular/ion-icon';

/**
 * The text may be false or missing so that a caller can write a condition in place, such as
 * `isLate && 'late'`, instead of building the list step by step.
 */
export type Badge = readonly [
  text: string | false | null | undefined,
  color: 'dark' | 'medium' | 'success' | 'warning' | 'danger',
  icon?: string,
];

/** Labels on a list row. Pale, since full colours would be too much in a long list. Without a text there is no badge. */
@Component({
  selector: 'app-badges',
  imports: [IonBadge, IonIcon],
  template: `
    @for (badge of shown(); track badge[0]) {
      <ion-badge [color]="badge[1]">
        @if (badge[2]; as icon) {
          <ion-icon [name]="icon" aria-hidden="true" />
        }
        {{ asTitle(badge[0] || '') }}
      </ion-badge>
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      gap: var(--space-4);
      margin: var(--space-8) 0 var(--space-4);
    }
    :host(:empty) {
      display: none;
    }
    ion-badge {
      background: color-mix(in srgb, var(--ion-color-base) 16%, var(--surface));
      color: color-mix(in srgb, var(--ion-color-base) 40%, var(--ion-text-color));
    }
    ion-icon {
      vertical-align: -2px;
    }
  `,
})
export class BadgesComponent {
  protected readonly asTitle = asTitle;
  readonly of = input.required<readonly Badge[]>();
  /**
   * Drops an empty string as well as false, null and undefined.
   */
  protected readonly shown = computed(() => this.of().filter(([text]) => text));
}
