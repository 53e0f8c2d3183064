/*
 * Edits an array of short entries as one form value: texts typed into the fields of a kind become
 * an entry through that kind's `make` and are appended, and an entry can be removed again. What is
 * typed lives in `typed`, one string per field, and doesn't reach `value` before `add` runs. A
 * picked suggestion goes through the same signal, so it is either added at once or left in the
 * fields to be completed. Adding and deleting replace the array instead of altering it, and
 * `touch` follows.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input, linkedSignal, model, output, signal } from '@angular/core';
import type { FormValueControl } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { ListRowComponent } from './list-row.component';

/** Something that is typed in one field, or in two. */
export interface EntryKind<T> {
  name: string;
  /**
   * Their order is the order of the texts that `make` and `fits` get. The labels track the loop,
   * so they have to differ within one kind. `number` changes the input's type and keyboard, but
   * `make` still gets a text.
   */
  fields: readonly { label: string; placeholder?: string; number?: true }[];
  /**
   * Runs for each suggestion too, whenever the offer is worked out, so it must have no side
   * effects. It is also called without its object there, so it can't use `this`.
   */
  make(texts: readonly string[]): T;
  /**
   * Also decides whether a suggestion is in the list already: two entries with the same text count
   * as one there. Like `make`, it can't rely on `this`.
   */
  textOf(entry: T): string;
  /** Without it, whatever is typed can be added. */
  fits?(texts: readonly string[]): boolean;
  /**
   * One text per field, in the same order. The first one is the heading of the suggestion's line,
   * so `texts` can't be empty.
   */
  suggestions?: readonly { texts: readonly string[]; line: string }[];
  none: string;
}

/** Holds a list of short entries that staff type, with suggestions for those who don't know them by heart. */
@Component({
  selector: 'app-entry-list',
  imports: [IonButton, IonIcon, IonInput, IonItem, IonLabel, IonList, ListRowComponent, NgTemplateOutlet],
  template: `
    @let kind = of();
    <ng-template #adder>
      <ion-button slot="end" fill="clear" [attr.aria-label]="'Add ' + kind.name" [disabled]="!fits()" (click)="add()">
        <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
      </ion-button>
    </ng-template>
    <ion-list>
      @if (kind.suggestions) {
        <ion-item>
          <ion-label>{{ kind.name }}</ion-label>
          <ion-button
            slot="end"
            fill="clear"
            color="medium"
            [attr.aria-label]="'Suggestions for ' + kind.name"
            [attr.aria-expanded]="showSuggestions()"
            (click)="showSuggestions.set(!showSuggestions())"
          >
            <ion-icon slot="icon-only" [name]="showSuggestions() ? 'close' : 'help'" aria-hidden="true" />
          </ion-button>
          <ng-container [ngTemplateOutlet]="adder" />
        </ion-item>
      }
      @for (field of kind.fields; track field.label; let place = $index) {
        <ion-item>
          <ion-input
            labelPlacement="stacked"
            autocapitalize="off"
            [type]="field.number ? 'number' : 'text'"
            [inputmode]="field.number && 'decimal'"
            [label]="field.label"
            [placeholder]="field.placeholder"
            [value]="typed()[place]"
            (ionInput)="type(place, $any($event.detail.value) ?? '')"
            (keydown.enter)="add()"
          />
          @if (!kind.suggestions && $last) {
            <ng-container [ngTemplateOutlet]="adder" />
          }
        </ion-item>
      }
      @if (showSuggestions()) {
        @for (suggestion of suggestions(); track $index) {
          <app-list-row opens [detail]="false" [heading]="suggestion.texts[0]!" [line]="suggestion.line" (press)="take(suggestion.texts)">
            <ion-icon slot="end" name="add" aria-hidden="true" />
          </app-list-row>
        }
      }
    </ion-list>
    <ion-list>
      @for (entry of value(); track $index) {
        <ion-item>
          <ion-label class="ion-text-wrap">{{ kind.textOf(entry) }}</ion-label>
          <ion-button slot="end" fill="clear" color="medium" [attr.aria-label]="'Delete ' + kind.textOf(entry)" (click)="delete($index)">
            <ion-icon slot="icon-only" name="trash-outline" aria-hidden="true" />
          </ion-button>
        </ion-item>
      } @empty {
        <ion-item
          ><ion-label class="muted">{{ kind.none }}</ion-label></ion-item
        >
      }
    </ion-list>
  `,
  styles: `
    ion-label.ion-text-wrap {
      overflow-wrap: anywhere;
    }
  `,
})
export class EntryListComponent<T> implements FormValueControl<readonly T[] | null> {
  readonly value = model<readonly T[] | null>([]);
  readonly touch = output();
  readonly of = input.required<EntryKind<T>>();

  protected readonly showSuggestions = signal(false);
  /**
   * A new `of` drops what was typed and starts again with one empty text per field: two fields
   * give ['', ''].
   */
  protected readonly typed = linkedSignal(() => this.of().fields.map(() => ''));
  /**
   * One filled field is enough unless the kind's `fits` objects: ['a', ''] passes without it.
   */
  protected readonly fits = computed(() => this.typed().some((text) => text !== '') && (this.of().fits?.(this.typed()) ?? true));
  private readonly isWhole = computed(() => this.of().fields.length === 1);
  /** One that is added as it is needn't be offered again. */
  protected readonly suggestions = computed(() => {
    const { suggestions = [], make, textOf } = this.of();
    // With several fields this stays empty, so no suggestion is filtered out.
    const there = this.isWhole() ? (this.value() ?? []).map(textOf) : [];
    // The texts take the way through `make` and `textOf` that entries took, so whatever these two
    // change in a text is changed on both sides.
    return suggestions.filter(({ texts }) => !there.includes(textOf(make(texts))));
  });

  protected type(place: number, text: string) {
    // `with` gives a copy, which the signal needs to notice the change.
    this.typed.update((typed) => typed.with(place, text));
  }

  protected take(texts: readonly string[]) {
    this.typed.set([...texts]);
    // Comes after `typed` is set, since `add` reads from there. A suggestion that doesn't fit just
    // stays in the field.
    if (this.isWhole()) this.add();
  }

  protected add() {
    // The Enter key gets here even while the button is disabled.
    if (!this.fits()) return;
    const entry = this.of().make(this.typed());
    this.value.update((all) => [...(all ?? []), entry]);
    this.typed.set(this.of().fields.map(() => ''));
    if (!this.isWhole()) this.showSuggestions.set(false);
    this.touch.emit();
  }

  protected delete(place: number) {
    // By place, so of two equal entries just the chosen one goes. The value can't be null here, as
    // the buttons stand beside existing entries.
    this.value.update((all) => all!.toSpliced(place, 1));
    this.touch.emit();
  }
}
