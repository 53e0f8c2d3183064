import { Component, ElementRef, WritableSignal, afterNextRender, computed, inject, input, signal } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Overlays } from '../platform/overlays/overlays.service';
import type { Choice, Choices } from './field-rows';
import { ModalHeaderComponent } from './modal-header.component';

/** More than this can't be taken in at a glance. */
const few = 12;

/** What there is to choose from. It writes into its opener's value at once, so however it is closed, what was tapped is chosen. */
@Component({
  selector: 'app-choice-sheet',
  imports: [IonIcon, IonSearchbar, IonToolbar, ModalHeaderComponent],
  host: { '[class.long]': 'long()' },
  template: `
    <app-modal-header done [heading]="heading()">
      @if (long()) {
        <ion-toolbar>
          <ion-searchbar aria-label="Search" placeholder="Search" [value]="wanted()" (ionInput)="wanted.set($event.detail.value ?? '')" />
        </ion-toolbar>
      }
    </app-modal-header>
    <div class="choices" [attr.role]="several() ? 'group' : 'radiogroup'" [attr.aria-label]="heading()">
      @for (choice of found(); track $any(choice.value) + choice.label) {
        @let on = isChosen(choice);
        <button
          type="button"
          [attr.role]="several() ? 'checkbox' : 'radio'"
          [attr.aria-checked]="on"
          [tabIndex]="choice === entry() ? 0 : -1"
          (click)="choose(choice)"
          (keydown.arrowDown)="step($event, 'nextElementSibling')"
          (keydown.arrowUp)="step($event, 'previousElementSibling')"
        >
          {{ choice.label }}
          <ion-icon [name]="on ? 'checkmark-circle' : 'ellipse-outline'" [color]="on ? 'primary' : 'medium'" aria-hidden="true" />
        </button>
      } @empty {
        <p class="muted">{{ !offered() ? 'Loading' : wanted() ? 'Nothing with this name' : 'None' }}</p>
      }
    </div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    /* The search field stays where it is while the list gets shorter */
    :host(.long) {
      justify-content: flex-start;
      height: 90vh;
    }
    .choices {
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
export class ChoiceSheetModal {
  protected readonly overlays = inject(Overlays);

  readonly heading = input('');
  readonly choices = input<Choices>([]);
  readonly chosen = input.required<WritableSignal<unknown>>();
  readonly several = input(false);
  readonly search = input(false);

  protected readonly wanted = signal('');
  protected readonly offered = computed(() => valuesOf(this.choices()));
  protected readonly all = computed(() => {
    const choices = this.offered();
    if (!choices) return [];
    // What was chosen once and is no longer offered can still be taken out
    const lost = this.listed().filter((value) => !choices.some((choice) => isSame(choice.value, value)));
    return [...choices, ...lost.map((value) => ({ value, label: 'deleted' }))];
  });
  protected readonly found = computed(() => {
    const wanted = this.wanted().trim().toLowerCase();
    return this.all().filter(({ label }) => label.toLowerCase().includes(wanted));
  });
  protected readonly long = computed(() => this.search() || this.all().length > few);
  /** Tab leads to what is chosen, and the arrow keys to the others. */
  protected readonly entry = computed(() => this.found().find((choice) => this.isChosen(choice)) ?? this.found()[0]);
  private readonly listed = computed(() => (this.several() ? listOf(this.chosen()()) : []));

  constructor() {
    const host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    const showChosen = () => host.querySelector('[aria-checked="true"]')?.scrollIntoView({ block: 'center' });
    afterNextRender(() => host.closest('ion-modal')?.addEventListener('willPresent', () => requestAnimationFrame(showChosen)));
  }

  protected isChosen({ value }: Choice): boolean {
    return this.several() ? this.listed().includes(value) : isSame(this.chosen()(), value);
  }

  protected step(event: Event, towards: 'nextElementSibling' | 'previousElementSibling') {
    event.preventDefault();
    ((event.target as HTMLElement)[towards] as HTMLElement | null)?.focus();
  }

  protected choose({ value }: Choice) {
    if (!this.several()) {
      this.chosen().set(value);
      return this.overlays.closeModal();
    }
    const others = this.listed().filter((entry) => entry !== value);
    this.chosen().set(others.length < this.listed().length ? others : [...others, value]);
    return undefined;
  }
}

/** Some records hold a number as text, or the other way round. */
export const isSame = (a: unknown, b: unknown) => String(a ?? null) === String(b ?? null);

export const valuesOf = (choices: Choices) => (typeof choices === 'function' ? choices() : choices);

/** Some records hold a single value where a list belongs. */
export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : value == null || value === '' ? [] : [value]);
