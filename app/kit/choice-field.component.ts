/*
 * Connects a form field to a sheet of choices. The closed line shows labels that are looked up
 * from the value, and a press opens the sheet, which gets the value's own signal and writes into
 * it directly. No result is handed back on closing, so the form sees a choice as soon as it is
 * made.
 */
import { Component, booleanAttribute, computed, inject, input, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { Overlays } from '../platform/overlays/overlays.service';
import { listOf } from './choice-list.component';
import { ChoiceSheetModal } from './choice-sheet.modal';
import { ChosenLineComponent } from './chosen-line.component';
import { type Choices, valuesOf } from './field-rows';

/** A line that shows what is chosen, and opens the choices. Holds one value, or with `several` a list of them. */
@Component({
  selector: 'app-choice-field',
  imports: [ChosenLineComponent],
  template: `
    <app-chosen-line
      [label]="label()"
      [chosen]="chosen()"
      [placeholder]="placeholder()"
      [disabled]="disabled()"
      [stacked]="stacked()"
      (press)="open()"
    />
  `,
  styles: `
    :host {
      display: block;
    }
  `,
})
export class ChoiceFieldComponent implements FormValueControl<unknown> {
  private readonly overlays = inject(Overlays);

  readonly value = model<unknown>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly label = input.required<string>();
  readonly choices = input.required<Choices>();
  /** What stands above the choices, where it isn't the label. */
  readonly heading = input<string>();
  readonly several = input(false);
  readonly search = input(false);
  readonly placeholder = input<string>();
  readonly stacked = input(false, { transform: booleanAttribute });

  /**
   * Empty while the choices are still loading, so that no raw value or "deleted" flashes up before
   * the labels are known.
   */
  protected readonly chosen = computed(() => {
    const choices = valuesOf(this.choices());
    if (!choices) return '';
    // Keys are text, so a stored "5" finds the choice 5. The short label wins where a choice has
    // one.
    const labels = new Map(choices.map(({ value, label, short = label }) => [String(value), short]));
    const value = this.value() ?? null;
    // A single value without a choice is shown as it is. Null can have a label of its own, and is
    // blank otherwise.
    if (!this.several()) return labels.get(String(value)) ?? (value === null ? '' : String(value));
    return listOf(value)
      .map((entry) => labels.get(String(entry)) ?? 'deleted')
      .join(', ');
  });

  protected async open() {
    await this.overlays.openSheet(ChoiceSheetModal, {
      heading: this.heading() ?? this.label(),
      // They may still be on the way
      choices: () => valuesOf(this.choices()),
      chosen: this.value,
      several: this.several(),
      search: this.search(),
    });
    // Comes after the wait for the sheet, so that opening it doesn't yet mark the field as
    // touched.
    this.touch.emit();
  }
}
