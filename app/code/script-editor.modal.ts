/*
 * Edits a script draft in two tabs, one for its code and one for the attributes of its element.
 * The draft comes in as an input, and both tabs write straight into its form, so switching between
 * them loses nothing. Snippets are chosen by name in a dialog, confirmed, and then added to the
 * end of the code.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { type FieldTree, FormField } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { CodeScript } from '#domain/code-blocks';
import { CodeFieldComponent } from '../kit/code-field.component';
import type { ElementDraft } from '../kit/element-draft';
import { ElementModalComponent } from '../kit/element-modal.component';
import { TabStripComponent } from '../kit/tab-strip.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { attributeText } from './code-block';
import { EntryListComponent, type EntryKind } from '../kit/entry-list.component';
import { libraries } from './libraries';
import { scriptSnippets } from './script-snippets';

/**
 * The texts of each suggestion follow the order of the fields: key first, then value. The make
 * function takes its array in that order too, so a change to one needs the same change in the
 * others.
 */
const attribute: EntryKind<{ attribute: string; value: string | null }> = {
  name: 'Attribute',
  fields: [
    { label: 'Key', placeholder: 'src' },
    { label: 'Value', placeholder: 'https://' },
  ],
  // An empty value is stored as null: "async" and "true" give the value "true", while "id" with
  // nothing typed gives null.
  make: ([attribute, value]) => ({ attribute: attribute!, value: value || null }),
  textOf: attributeText,
  suggestions: [
    { texts: ['persistent', 'true'], line: 'Only load one time.' },
    { texts: ['id', ''], line: 'Needed for persistent.' },
    { texts: ['async', 'true'], line: "Don't block main thread for loading" },
    { texts: ['preload', 'true'], line: 'Load before page renders' },
    { texts: ['postload', 'true'], line: 'Load after page renders' },
    { texts: ['src', libraries.chart], line: 'Chart.js. Also set "persistent" to "true" and "id" to "chart.js"' },
    { texts: ['src', libraries.chartDates], line: 'The date adapter of Chart.js, needed when a chart uses a time axis' },
  ],
  none: 'No script attributes',
};

const tabs = [
  { value: 'inline', label: 'Inline' },
  { value: 'attributes', label: 'Attributes' },
];

/** Edits one script of a block or page: its code and the attributes of its element. */
@Component({
  selector: 'script-editor',
  imports: [CodeFieldComponent, ElementModalComponent, EntryListComponent, FormField, IonButton, IonIcon, TabStripComponent],
  template: `
    <app-element-modal [element]="$any(element())" [width]="tab() === 'inline' ? 'grid' : 'form'">
      <app-tab-strip top [tabs]="tabs" [(tab)]="tab" />
      @if (tab() === 'inline') {
        <ion-button fill="clear" (click)="selectSnippet()"> <ion-icon slot="start" name="hammer" aria-hidden="true" />Snippet </ion-button>
        <app-code-field label="Inline" language="javascript" [formField]="$any(form().inline)" />
      } @else {
        <app-entry-list [of]="attribute" [formField]="$any(form().attributes)" />
      }
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
  `,
})
export class ScriptEditorModal {
  private readonly overlays = inject(Overlays);

  readonly element = input.required<ElementDraft>();
  /**
   * The draft's form has another type, so the cast only informs the compiler and checks nothing at
   * run time. As a computed, it follows when another element is passed in.
   */
  protected readonly form = computed(() => this.element().form as unknown as FieldTree<CodeScript>);
  /**
   * The template compares only with "inline": any other value, undefined included, shows the
   * attributes in the narrower "form" width.
   */
  protected readonly tab = signal<string | undefined>('inline');
  protected readonly tabs = tabs;
  protected readonly attribute = attribute;

  protected async selectSnippet() {
    const { data, role } = await this.overlays.ask({
      header: 'Snippet',
      inputs: scriptSnippets.map(({ name }) => ({ type: 'radio', label: name, value: name })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    // A dialog that closes without data leaves undefined to compare with, which matches no name,
    // so the next line returns.
    const snippet = scriptSnippets.find(({ name }) => name === data?.values);
    // The order matters: the confirmation comes last, so it is asked only after "Add" was pressed
    // with a known snippet chosen.
    if (role !== 'add' || !snippet || !(await this.overlays.confirm('Add snippet', `Name: "${snippet.name}"`, 'Okay'))) return;
    // Update works on the text as it is now, after both dialogs, and a missing text counts as
    // empty. The snippet goes after what is there and replaces nothing.
    this.form().inline!().value.update((text) => (text ?? '') + snippet.text);
  }
}
