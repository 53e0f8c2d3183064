/*
 * Draws choices as radio buttons, or as checkboxes with `several`, and reports a press without
 * changing anything itself. What is ticked follows from the `chosen` input alone, so the parent
 * has to write the new value for the tick to move. The two helpers at the end even out how values
 * are stored, and are shared with the field and the sheet that use this list.
 */
import { Component, ElementRef, afterNextRender, computed, inject, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Choice } from './field-rows';
import { tickIcon } from './tick-icon';

/** What there is to choose from, for a thumb and for the arrow keys. */
@Component({
  selector: 'app-choice-list',
  imports: [IonIcon],
  host: { '[attr.role]': "several() ? 'group' : 'radiogroup'", '[attr.aria-label]': 'heading()' },
  template: `
    @for (choice of choices(); track $any(choice.value) + choice.label) {
      @let on = isChosen(choice);
      <button
        type="button"
        [attr.role]="several() ? 'checkbox' : 'radio'"
        [attr.aria-checked]="on"
        [tabIndex]="choice === entry() ? 0 : -1"
        (click)="choose.emit(choice)"
        (keydown.arrowDown)="step($event, 'nextElementSibling')"
        (keydown.arrowUp)="step($event, 'previousElementSibling')"
      >
        {{ choice.label }}
        <ion-icon [name]="tickIcon(on, several())" [color]="on ? 'primary' : 'medium'" aria-hidden="true" />
      </button>
    } @empty {
      <p class="muted">{{ none() }}</p>
    }
  `,
  styles: `
    :host {
      display: block;
      overflow-y: auto;
      padding-bottom: calc(var(--space-12) + var(--ion-safe-area-bottom, 0px));
    }
    button {
      display: flex;
      align-items: center;
      justify-content: space-between;
      gap: var(--space-12);
      width: 100%;
      min-height: 52px;
      padding: var(--space-8) var(--space-16);
      border: 0;
      border-bottom: 1px solid var(--ion-border-color);
      background: none;
      color: inherit;
      font: inherit;
      text-align: start;
      cursor: pointer;
      content-visibility: auto;
      contain-intrinsic-height: auto 53px;
    }
    button:last-child {
      border-bottom: 0;
    }
    button:focus-visible {
      outline-offset: -3px;
    }
    ion-icon {
      flex: none;
      font-size: var(--text-24);
    }
    p {
      padding: var(--space-24) var(--space-16);
      text-align: center;
    }
  `,
})
export class ChoiceListComponent {
  /**
   * Only read out as the name of the group; the visible heading belongs to the parent.
   */
  readonly heading = input('');
  readonly choices = input.required<readonly Choice[]>();
  /** One value, or with `several` a list of them. */
  readonly chosen = input.required<unknown>();
  readonly several = input(false);
  /** What stands there without choices. */
  readonly none = input('None');
  /**
   * Emitted also for a choice that is already ticked. Whether that removes it is for the parent to
   * decide.
   */
  readonly choose = output<Choice>();

  protected readonly tickIcon = tickIcon;
  /** Tab leads to what is chosen, and the arrow keys to the others. */
  protected readonly entry = computed(() => this.choices().find((choice) => this.isChosen(choice)) ?? this.choices()[0]);

  /**
   * Brings the ticked choice into view when a sheet opens with a long list.
   */
  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // Looks for the element when called, not earlier, since the buttons may change until then.
    // With several ticked, the first one counts; with none, nothing scrolls.
    const showChosen = () => host.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'center' });
    // Waits for the first render, as the host has to be in the document before its modal can be
    // found. The extra frame lets the sheet be laid out before it scrolls. Outside of a modal
    // nothing is registered.
    afterNextRender(() => host.closest('ion-modal')?.addEventListener('willPresent', () => requestAnimationFrame(showChosen)));
  }

  /**
   * A single value is compared as text, so 5 matches "5", and undefined matches null. With
   * `several` the value has to be an identical entry of the list.
   */
  protected isChosen({ value }: Choice): boolean {
    return this.several() ? listOf(this.chosen()).includes(value) : isSame(this.chosen(), value);
  }

  /**
   * Moves the focus only; the choice is made by a press. This is why buttons other than the entry
   * can have a tabIndex of -1 and still be reached.
   */
  protected step(event: Event, towards: 'nextElementSibling' | 'previousElementSibling') {
    // Otherwise the arrow key would scroll the list as well.
    event.preventDefault();
    // At either end there is no sibling, and the focus stays where it is.
    ((event.target as HTMLElement)[towards] as HTMLElement | null)?.focus();
  }
}

/** Some records hold a number as text, or the other way round. */
export const isSame = (a: unknown, b: unknown) => String(a ?? null) === String(b ?? null);

/** Some records hold a single value where a list belongs. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : value == null || value === '' ? [] : [value]);
