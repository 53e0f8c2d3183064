/*
 * Offers a text control, plain or JSON, for a value that the form keeps in another shape. The as
 * input converts both ways: value to text for display, and typed text to value on each input. The
 * text in the control is held apart from the value, so that the conversion doesn't rewrite it
 * under the person typing.
 */
import { Component, computed, input, linkedSignal, model, output } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonTextarea } from '@ionic/angular/ion-textarea';
import { CodeFieldComponent } from '../../../kit/code-field.component';

/** How a value is typed. */
export interface TypedAs {
  text(value: unknown): string;
  value(text: string): unknown;
}

/**
 * Blank text means null, not an empty list. A value that isn't a list is shown as plain text, and
 * null as nothing.
 */
const listBy = (separator: string, pieces: (text: string) => string[]): TypedAs => ({
  text: (value) => (Array.isArray(value) ? value.join(separator) : String(value ?? '')),
  value: (text) => (text.trim() ? pieces(text) : null),
});

const trimmed = (text: string, by: RegExp) => text.split(by).map((piece) => piece.trim());

/** A list that belongs to another one has as many places, empty ones too. */
export const withCommas = listBy(',', (text) => trimmed(text, /,/));
/**
 * Commas split here as well as line ends, and empty pieces go: “Red,,Blue” gives two entries,
 * where withCommas keeps three places.
 */
export const lineByLine = listBy('\n', (text) => trimmed(text, /[,\n]/).filter(Boolean));

/** Holds what staff type as text and the form keeps as something else. What is typed stays as it is while it means the value. */
@Component({
  selector: 'app-typed-field',
  imports: [CodeFieldComponent, IonItem, IonLabel, IonTextarea],
  template: `
    @if (json()) {
      <ion-item lines="none">
        <ion-label>{{ label() }}</ion-label>
      </ion-item>
      @defer {
        <app-code-field language="json" [label]="label()" [value]="typed()" (valueChange)="type($event)" (touch)="touch.emit()" />
      }
    } @else {
      <ion-item>
        <ion-textarea
          labelPlacement="stacked"
          autoGrow
          [rows]="rows()"
          [label]="label()"
          [placeholder]="placeholder()"
          [value]="typed()"
          (ionInput)="type($event.detail.value)"
          (ionBlur)="touch.emit()"
        />
      </ion-item>
    }
  `,
  styles: `
    app-code-field {
      --code-height: 240px;
      display: block;
      padding: 0 var(--space-16) var(--space-12);
    }
  `,
})
export class TypedFieldComponent implements FormValueControl<unknown> {
  readonly value = model<unknown>(null);
  readonly touch = output();
  readonly label = input.required<string>();
  readonly as = input.required<TypedAs>();
  readonly placeholder = input('');
  readonly rows = input(1);
  readonly json = input(false);

  private readonly shown = computed(() => this.as().text(this.value()));
  protected readonly typed = linkedSignal<string, string>({
    source: this.shown,
    // With lineByLine, typing “Red” and a line end sets ['Red'], shown as “Red”; the typed text
    // means the same, so its line end stays. A value set from outside to ['Blue'] no longer
    // matches and replaces the text.
    computation: (shown, before) => (before && this.as().text(this.as().value(before.value)) === shown ? before.value : shown),
  });

  protected type(text: string | null | undefined) {
    this.typed.set(text ?? '');
    this.value.set(this.as().value(text ?? ''));
  }
}
