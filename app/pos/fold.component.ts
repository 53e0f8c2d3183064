/*
 * Remembers by name which parts are folded, in one set that the parts share through `Folds`. A
 * part is open unless its name is in the set, and its button passes the current open state as the
 * new folded one. `Folds` isn't provided in root, so a provider has to supply it.
 */
import { Component, Injectable, computed, inject, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';

/** Which parts of the panels are folded. It holds for whatever is opened next. */
@Injectable()
export class Folds {
  readonly folded = signal<ReadonlySet<string>>(new Set(['Discounts']));

  fold(name: string, folded: boolean) {
    // Makes a new set each time, because a signal takes the same object for no change. Folding a
    // name twice keeps it once.
    this.folded.update((before) => new Set(folded ? [...before, name] : [...before].filter((other) => other !== name)));
  }
}

/** A part of a panel that staff can do without. */
@Component({
  selector: 'app-fold',
  imports: [IonIcon],
  template: `
    <button type="button" [attr.aria-expanded]="open()" (click)="folds.fold(name(), open())">
      {{ open() ? 'Hide' : 'Show' }} {{ name().toLowerCase() }}
      <ion-icon [name]="open() ? 'chevron-up' : 'chevron-down'" aria-hidden="true" />
    </button>
    @if (open()) {
      <ng-content />
    }
  `,
  styles: `
    :host {
      display: block;
      padding: 0 var(--space-16) var(--space-4);
    }
    button {
      display: flex;
      align-items: center;
      gap: var(--space-4);
      min-height: 44px;
      padding: 0;
      border: 0;
      background: none;
      color: var(--muted);
      font: inherit;
      font-size: var(--text-14);
      cursor: pointer;
    }
  `,
})
export class FoldComponent {
  protected readonly folds = inject(Folds);
  /**
   * Both the text on the button and the key in the set, so parts with the same name fold together.
   */
  readonly name = input.required<string>();
  protected readonly open = computed(() => !this.folds.folded().has(this.name()));
}
