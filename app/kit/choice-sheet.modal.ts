/*
 * Offers choices in a sheet, with a search field for long lists. The choices pass through three
 * steps: what the opener offers, then the same with chosen values that are missing from it, then
 * what matches the search. A press is written into the signal that the opener passed in, and the
 * list shows the new state from there. Choosing a single value also closes the sheet, while a list
 * of values stays open for more.
 */
import { Component, WritableSignal, computed, inject, input, signal } from '@angular/core';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Overlays } from '../platform/overlays/overlays.service';
import { ChoiceListComponent, isSame, listOf } from './choice-list.component';
import { type Choice, type Choices, valuesOf } from './field-rows';
import { ModalHeaderComponent } from './modal-header.component';

/** Longer lists get a search field. */
const few = 12;

/** A list of choices. It writes into its opener's value at once, so closing it in any way keeps the choice. */
@Component({
  selector: 'app-choice-sheet',
  imports: [ChoiceListComponent, IonSearchbar, IonToolbar, ModalHeaderComponent],
  host: { '[class.long]': 'long()' },
  template: `
    <app-modal-header done [heading]="heading()">
      @if (long()) {
        <ion-toolbar>
          <ion-searchbar aria-label="Search" placeholder="Search" [value]="wanted()" (ionInput)="wanted.set($event.detail.value ?? '')" />
        </ion-toolbar>
      }
    </app-modal-header>
    <app-choice-list
      [heading]="heading()"
      [choices]="found()"
      [several]="several()"
      [chosen]="chosen()()"
      [none]="!offered() ? 'Loading' : wanted() ? 'Nothing with this name' : 'None'"
      (choose)="choose($event)"
    />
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
  `,
})
export class ChoiceSheetModal {
  protected readonly overlays = inject(Overlays);

  readonly heading = input('');
  readonly choices = input<Choices>([]);
  /**
   * The input holds the opener's signal, not its value. So it is read with two calls, and
   * `chosen().set` changes the opener's field.
   */
  readonly chosen = input.required<WritableSignal<unknown>>();
  readonly several = input(false);
  readonly search = input(false);

  protected readonly wanted = signal('');
  /**
   * Without a value while the choices are loading, which the template tells apart from an empty
   * list.
   */
  protected readonly offered = computed(() => valuesOf(this.choices()));
  protected readonly all = computed(() => {
    const choices = this.offered();
    // With 1 and 2 offered and [2, 7] chosen, 7 is lost and gets a line of its own, where a press
    // takes it out.
    if (!choices) return [];
    // Chosen values that are no longer offered can still be removed.
    const lost = this.listed().filter((value) => !choices.some((choice) => isSame(choice.value, value)));
    return [...choices, ...lost.map((value) => ({ value, label: 'Deleted' }))];
  });
  /**
   * Finds the text anywhere in a label, regardless of case: " ann" finds "Joanna". An empty search
   * finds everything.
   */
  protected readonly found = computed(() => {
    const wanted = this.wanted().trim().toLowerCase();
    return this.all().filter(({ label }) => label.toLowerCase().includes(wanted));
  });
  /**
   * Counts all choices instead of those found, or the search field would vanish as soon as typing
   * made the list short. 12 choices go without it, 13 get it.
   */
  protected readonly long = computed(() => this.search() || this.all().length > few);
  /**
   * Empty for a single value, so a lost one adds no line above.
   */
  private readonly listed = computed(() => (this.several() ? listOf(this.chosen()()) : []));

  protected choose({ value }: Choice) {
    if (!this.several()) {
      this.chosen().set(value);
      return this.overlays.closeModal();
    }
    // Works as a switch. From [1, 2], pressing 2 leaves [1], which is shorter, so that is stored.
    // Pressing 3 removes nothing, so it is added at the end: [1, 2, 3]. A new array is set each
    // time, since a signal doesn't notice a change inside the old one.
    const others = this.listed().filter((entry) => entry !== value);
    this.chosen().set(others.length < this.listed().length ? others : [...others, value]);
    return undefined;
  }
}
