import { DestroyRef, Directive, ElementRef, afterNextRender, computed, inject, input, linkedSignal, model, output } from '@angular/core';
import { FORM_FIELD, type FormValueControl, transformedValue } from '@angular/forms/signals';
import { askBeforeLeaving } from '../core/unsaved';
import { halfProblem, leftHalf } from './left-half';

/**
 * A field whose control answers half a value with none at all, as browsers do for "1e" and for a date without its year. While it is half
 * typed its form has an error, and keeps the value from before.
 */
@Directive()
export abstract class TypedField<T> implements FormValueControl<T | null> {
  readonly value = model<T | null>(null);
  readonly touch = output();
  readonly disabled = input(false);
  readonly required = input(false);
  readonly label = input.required<string>();

  /** As the control takes it. */
  protected abstract textOf(value: T | null): string;
  protected abstract valueOf(text: string): T | null;

  private readonly shown = computed(() => this.textOf(this.value()));
  /** What is typed stays as it is while it means the value: the year 2030 begins as the year 2. */
  protected readonly typed = linkedSignal<string, string>({
    source: this.shown,
    computation: (shown, before) => (before && this.textOf(this.valueOf(before.value)) === shown ? before.value : shown),
  });

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly field = inject(FORM_FIELD, { optional: true, self: true });
  protected readonly half = transformedValue<T | null, boolean>(this.value, {
    parse: (half) => (half ? { error: { kind: 'half', message: halfProblem(this.label()) } } : {}),
    format: () => false,
  });

  constructor() {
    // An empty field that is half filled in says nothing by itself, and not every browser leaves it for a button
    const look = () => this.look();
    document.addEventListener('click', look, true);
    inject(DestroyRef).onDestroy(() => document.removeEventListener('click', look, true));
    if (!this.field) return;
    const { state } = this.field;
    afterNextRender(() => leftHalf(state()).set(false));
    inject(DestroyRef).onDestroy(() => leftHalf(state()).set(this.half()));
    // "Done" in a sheet would take the value from before
    askBeforeLeaving({ changed: () => this.half() && !!this.host.closest('ion-modal'), discard: () => this.show(this.shown()) });
  }

  private readonly control = () => this.host.querySelector('input');

  /** Forms lead people to the first field that isn't right. */
  focus(options?: FocusOptions) {
    this.control()?.focus(options);
  }

  protected look() {
    const half = !!this.control()?.validity.badInput;
    if (half !== this.half()) this.half.set(half);
  }

  protected type(text: string | null) {
    this.typed.set(text ?? '');
    // Without a form nobody else would know that it isn't complete
    if (!this.field || !this.control()?.validity.badInput) this.value.set(this.valueOf(text ?? ''));
    this.look();
  }

  protected remove() {
    this.value.set(null);
    this.show('');
  }

  private show(text: string) {
    this.typed.set(text);
    const control = this.control();
    if (control) control.value = text;
    this.half.set(false);
  }
}
