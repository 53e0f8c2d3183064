/*
 * Turns the keys of a visibility rule into rows of the edited record's own form, so the keys are
 * fields of that record itself. Each key in `lines` gives one row, in the given order, and
 * `choices` decides whether it is a row with choices or one for text.
 */
import { Component, computed, input } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import type { Data } from '#domain/documents';
import type { VisibilityRule } from '#domain/visibility';
import type { FieldRow } from './field-rows';
import { FieldRowsComponent } from './field-rows.component';
import { groupChoices } from './group-choices';
import { locationChoices } from './record-choices';

export type RestrictLine = keyof VisibilityRule;

/**
 * The lines shown unless the owner passes others. The keys for messages and routes have labels
 * below but aren't among these.
 */
export const restrictLines: readonly RestrictLine[] = ['authStates', 'platforms', 'availableAt', 'requiredGroups', 'restrictedGroups'];

/**
 * Typed over every `RestrictLine`, so a key added to `VisibilityRule` doesn't compile until it has
 * a label.
 */
const labels: Record<RestrictLine, string> = {
  authStates: 'Only show authentication',
  platforms: 'Only show platform',
  availableAt: 'Only show location',
  requiredGroups: 'Only show segment',
  restrictedGroups: "Don't show segment",
  restrictedMessage: "Don't show message",
  restrictedRoute: "Don't show route",
  noneMessage: 'None message',
  noneRoute: 'None route',
};

const choicesOf = (...values: string[]) => values.map((value) => ({ value, label: value }));

/** Who may see the record that is edited. */
@Component({
  selector: 'app-restrict-tab',
  imports: [FieldRowsComponent],
  template: `<app-field-rows [rows]="rows()" [form]="form()" />`,
})
export class RestrictTab<T extends Data> {
  readonly form = input.required<FieldTree<T>>();
  readonly lines = input(restrictLines);
  /** Other names for some of the lines. */
  readonly labels = input<Partial<Record<RestrictLine, string>>>({});

  private readonly allGroups = groupChoices();
  /**
   * Built while the component is constructed, because `locationChoices()` calls `inject()`.
   */
  private readonly choices: Partial<Record<RestrictLine, Extract<FieldRow, { control: 'choice' }>['choices']>> = {
    authStates: choicesOf('authenticated', 'unauthenticated'),
    platforms: choicesOf('android', 'ios', 'desktop', 'mobile', 'tablet', 'ipad'),
    availableAt: locationChoices(),
    requiredGroups: this.allGroups,
    restrictedGroups: this.allGroups,
  };

  protected readonly rows = computed(() =>
    this.lines().map((key): FieldRow<T> => {
      const row = { key, label: this.labels()[key] ?? labels[key] };
      const choices = this.choices[key];
      // For example, `platforms` has choices and takes several of them, while `noneRoute` has none
      // and becomes a text row.
      return choices ? { ...row, control: 'choice', choices, several: true } : { ...row, control: 'text' };
    }),
  );
}
