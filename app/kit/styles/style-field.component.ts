/*
 * Translates between a style's CSS text in `value` and the controls that a sheet edits. Opening
 * the sheet binds a form to `controls`; its closing role then decides whether they are written out
 * as text, cleared or just left as they are. Text that arrives from outside is read into the
 * controls anew, while text sent out by `report` leaves them alone.
 */
import { Component, Injector, computed, inject, input, linkedSignal, model, output, untracked } from '@angular/core';
import { type FieldTree, type FormValueControl, form } from '@angular/forms/signals';
import type { Data } from '#domain/documents';
import { Overlays } from '../../platform/overlays/overlays.service';
import { ChosenLineComponent } from '../chosen-line.component';
import { type StyleName, styleSelectors } from './style-selectors';

/** Holds one style as CSS text. Staff set it with numbers and choices. */
@Component({
  selector: 'app-style-field',
  imports: [ChosenLineComponent],
  template: `<app-chosen-line placeholder="Select" [label]="label()" [chosen]="value()" [disabled]="disabled()" (press)="open()" />`,
})
export class StyleFieldComponent implements FormValueControl<string | null> {
  private readonly injector = inject(Injector);
  private readonly overlays = inject(Overlays);

  readonly value = model<string | null>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly label = input.required<string>();
  readonly of = input.required<StyleName>();
  /** Keeps whether the text was typed as CSS, where it can be. */
  readonly custom = input<FieldTree<boolean | null> | null>(null);

  private readonly selector = computed(() => styleSelectors[this.of()]);
  private readonly text = computed(() => this.selector().text(!!this.custom()?.().value()));
  /** The last value sent out. The controls hold more than the text does. */
  private reported?: { text: string | null };
  /** They stay as they were left, also unsaved, until another value arrives. */
  private readonly controls = linkedSignal<string | null, Data>({
    source: this.value,
    computation: (value, before) => {
      // The new value is the one just sent out, so the controls stay: reading them back from the
      // text would lose what it can't hold.
      if (before && this.reported?.text === value) return before.value;
      // Untracked, so that only a new value rebuilds the controls, not a change of `of` or
      // `custom`.
      return untracked(() => (value ? this.text().read(value) : this.text().fresh));
    },
  });
  private form?: FieldTree<Data>;

  protected async open() {
    // Made at the first opening and then kept. The injector is passed because a click handler runs
    // outside an injection context.
    this.form ??= form(this.controls, { injector: this.injector });
    const { StyleSheetModal } = await import('./style-sheet.modal');
    const { role } = await this.overlays.openSheet(StyleSheetModal, { heading: this.label(), selector: this.selector(), form: this.form });
    if (role === 'save') this.emitStyle();
    if (role === 'clear') this.clearStyle();
    this.touch.emit();
  }

  private emitStyle() {
    const controls = this.controls();
    this.report(this.text().write(controls));
    this.custom()?.().value.set(!!controls['custom']);
  }

  private clearStyle() {
    this.controls.update((controls) => this.text().clear(controls));
    // With `keepsValue`, only the controls are cleared and `value` stays.
    if (!this.selector().keepsValue) this.report(null);
  }

  private report(text: string | null) {
    // Must be noted before `value` is set, or `controls` would take the text for a foreign one.
    // The object tells a null that was sent from nothing sent yet.
    this.reported = { text };
    this.value.set(text);
  }
}
