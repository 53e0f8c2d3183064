/*
 * Edits one build configuration on the shared editor page. The draft holds the record, the form is
 * built over it with rules taken from the same rows that the page shows, and the record's type
 * decides which language the code field uses. Both code fields, the one below the rows and the one
 * in the history tab, are bound to the same content.
 */
import { Component, computed, input, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { CodeFieldComponent } from '../kit/code-field.component';
import { draft } from '../kit/draft';
import type { Help } from '../kit/editor-help.modal';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../kit/field-rows';
import { type BuildConfigRecord, buildTypes, newBuildConfig } from './build-config';

/**
 * Keeps the file name and export rows to records of type 'function'; with any other type they
 * don't apply.
 */
const isFunction = ({ type }: BuildConfigRecord) => type === 'function';

const tabs: readonly EditorTab<BuildConfigRecord>[] = [
  {
    value: 'buildConfigs',
    label: 'Detail',
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Type', key: 'type', control: 'choice', choices: buildTypes },
      { label: 'Filename', key: 'functionFileName', control: 'text', when: isFunction },
      { label: 'Export', key: 'functionDeploymentExport', control: 'text', when: isFunction },
    ],
  },
];

const help: Help = {
  paragraphs: [
    'Choose a type first: then there is room for the code below.',
    'The app keeps it, with everything that was changed in it. Whoever builds the app applies it.',
  ],
  lessons: 'integrations',
};

/** One piece of configuration or code that the build of this app takes in. */
@Component({
  selector: 'app-build-customization-crud',
  imports: [CodeFieldComponent, EditorPageComponent, FormField],
  template: `
    <app-editor-page
      heading="Build configuration"
      listRoute="/buildcustomization/manager"
      [class]="language() ? 'grid' : 'form'"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Added build config.', saved: 'Saved build config' }"
      [beforeSave]="stamp"
      [tabs]="tabs"
      [(tab)]="tab"
    >
      <!-- Each language has an editor of its own -->
      @for (language of language() ? [language()!] : []; track language) {
        <app-code-field label="Code" [language]="language" [formField]="form.content" />
      }
      @if (tab() === 'history' && language(); as language) {
        <app-code-field slot="history" class="low" label="Code" [language]="language" [formField]="form.content" />
      }
    </app-editor-page>
  `,
  styles: `
    .low {
      --code-height: 240px;
      display: block;
      margin-bottom: var(--space-12);
    }
  `,
})
export class BuildCustomizationCrudPage {
  readonly bcid = input<string>();
  protected readonly help = help;
  protected readonly tabs = tabs;
  protected readonly tab = signal<string | undefined>(undefined);

  protected readonly draft = draft<BuildConfigRecord>({
    collection: 'buildConfigs',
    // A function and not a value, because Angular sets inputs only after the fields of the class
    // have been set up.
    id: () => this.bcid(),
    fresh: newBuildConfig,
    changeType: 'buildConfigs',
  });
  protected readonly form = form(this.draft.record, rulesOf(tabs));
  /**
   * Undefined until the type is one of buildTypes. The template then leaves out the code field and
   * takes the 'form' class; with 'style', for one, it becomes 'css' and the field appears.
   */
  protected readonly language = computed(() => buildTypes.find(({ value }) => value === this.draft.record().type)?.language);

  protected readonly stamp = async () => {
    // Puts a new object in place of the old one, since a signal wouldn't tell its readers of a
    // date set inside the same object.
    this.draft.record.update((config) => ({ ...config, lastChanged: new Date() }));
    return true;
  };
}
