/*
 * Opens the shared editor page on one fixed settings document. The tabs serve twice: the template
 * passes them on for display, and rulesOf turns the same rows into the rules of the form. The
 * draft holds the record, and the form is laid over that record's signal, so what is typed goes
 * straight into the draft.
 */
import { Component } from '@angular/core';
import { form } from '@angular/forms/signals';
import { type FormSubmissionSettings, formSettingsPath } from '#domain/forms/form';
import { splitPath } from '#domain/paths';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import type { Help } from '../../kit/editor-help.modal';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { statusRows } from '../../statuses/status-steps';

type Settings = FormSubmissionSettings & Record<string, unknown>;

const { collection, id } = splitPath(formSettingsPath);
const help: Help = { paragraphs: [], lessons: 'forms' };
const tabs: readonly EditorTab<Settings>[] = [
  {
    value: 'status',
    label: 'Status',
    rows: statusRows('formStatus', 'Form submission statuses', 'This will cause app crashes. Rectify immediately.'),
  },
];

/** The steps that submissions go through. */
@Component({
  selector: 'form-settings',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Form settings"
      listRoute="/controls/settings"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: 'Saved' }"
      [tabs]="tabs"
    />
  `,
})
export class FormSettings {
  protected readonly draft = draft<Settings>({
    collection,
    // The id comes from the split path and not from the route, so the page has the same document
    // each time.
    id: () => id,
    fresh: () => ({ formStatus: [] }),
    changeType: 'formSettings',
    settings: true,
    elementIds: true,
  });
  /**
   * Reads draft while the fields are initialised, so it has to stay below it.
   */
  protected readonly form = form(this.draft.record, rulesOf(tabs));
  protected readonly help = help;
  protected readonly tabs = tabs;
}
