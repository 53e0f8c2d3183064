/*
 * Edits a whole code page through the shared editor page, with the code fields placed inside it
 * for whatever the tabs don't describe as rows. Template and form read the record from `draft`,
 * but the editor page is given `editor`, whose `save` changes the record first.
 */
import { Component, input, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { type CodePageRecord, newCodeBlock } from '#domain/code-blocks';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { EditorToolsComponent } from '../kit/editor-tools.component';
import { rulesOf } from '../kit/field-rows';
import { codeTabs, widthOf } from './code-block';
import { CodeFieldsComponent } from './code-fields.component';
import { help } from './help';

/** Adds, edits and deletes one code page. */
@Component({
  selector: 'app-code-editor-page',
  imports: [CodeFieldsComponent, EditorPageComponent, EditorToolsComponent],
  template: `
    <app-editor-page
      heading="Code"
      listRoute="/pages-manager"
      [class]="widthOf(tab())"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Saved', saved: 'Saved' }"
      [help]="help"
      [tabs]="tabs"
      [(tab)]="tab"
    >
      @if (tab() === 'meta' && draft.id(); as id) {
        <app-editor-tools slot="fixed" type="page" [feature]="draft.record()" [route]="'/pages/' + id" />
      }
      <app-code-fields [tab]="tab()" [form]="$any(form)" />
    </app-editor-page>
  `,
})
export class CodeEditorPage {
  /**
   * Undefined on a route without an id; the tools for an existing page are then not drawn either,
   * as they wait for `draft.id()`.
   */
  readonly pid = input<string>();
  protected readonly help = help;
  protected readonly tabs = codeTabs;
  protected readonly widthOf = widthOf;
  protected readonly tab = signal<string | undefined>('meta');

  protected readonly draft = draft<CodePageRecord & Record<string, unknown>>({
    collection: 'pages',
    id: () => this.pid(),
    fresh: newCodeBlock as () => CodePageRecord & Record<string, unknown>,
    changeType: 'pages',
  });
  /**
   * Only the `meta` tab has rows, so the rules come from the title and icon rows alone.
   */
  protected readonly form = form(this.draft.record, rulesOf(codeTabs));
  /**
   * A copy of the draft with one method replaced. `this.draft.save` stays the plain one, so the
   * call inside doesn't run in a circle.
   */
  protected readonly editor = {
    ...this.draft,
    /** What was edited last stands at the end of the list, until staff put it in order again. */
    save: () => {
      // Has to come before the save, so that the new index is part of what is stored: a page at
      // index 3 is saved with 99. The spread makes a new object, which the signal needs to notice
      // the change.
      this.draft.record.update((page) => ({ ...page, index: 99 }));
      return this.draft.save();
    },
  };
}
