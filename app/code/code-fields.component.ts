/*
 * Draws the inputs for the open tab of a block or code page, writing straight into the form it is
 * given. Meta tags and scripts are lists with controls of their own, while the other tabs each
 * lead to one code field through `fields`. Both the modal and the page editor use it, and `basic`
 * tells the snippet bar which of them asks.
 */
import { Component, booleanAttribute, computed, inject, input } from '@angular/core';
import { type FieldTree, FormField } from '@angular/forms/signals';
import type { CodeBlock } from '#domain/code-blocks';
import { ThemeService } from '../core/theme.service';
import { CodeFieldComponent } from '../kit/code-field.component';
import { FieldRowsComponent } from '../kit/field-rows.component';
import type { FieldRow } from '../kit/field-rows';
import { codeScript } from './code-block';
import { EntryListComponent, type EntryKind } from '../kit/entry-list.component';
import { SnippetBarComponent } from './snippet-bar.component';

/**
 * Goes from a tab's value to the block's property, which are not always the same: tab `content`
 * edits `html`. The template compares these keys to decide where the snippet bar appears.
 */
const fields = {
  header: { key: 'header', label: 'Header', language: 'html' },
  content: { key: 'html', label: 'Body', language: 'html' },
  footer: { key: 'footer', label: 'Footer', language: 'html' },
  styles: { key: 'styles', label: 'Styles', language: 'css' },
  links: { key: 'links', label: 'Links', language: 'html' },
} as const;

/**
 * The list holds bare names, not markup.
 */
const metaTag: EntryKind<string> = {
  name: 'Meta',
  fields: [{ label: 'Tag' }],
  // Receives the texts of the entry's fields in order; there is one field, so only the first
  // counts.
  make: ([tag]) => tag!,
  // For showing only: `header_translucent` reads as a complete meta tag in the list but is kept as
  // the name alone.
  textOf: (tag) => `<meta name="${tag}">`,
  suggestions: [
    { texts: ['content_fullscreen'], line: 'Forces content to render fullscreen.' },
    { texts: ['header_translucent'], line: 'Makes header translucent on iPhone.' },
  ],
  none: 'None',
};

/** The part of a block or code page that is on this tab, as far as it isn't in the tab's rows. */
@Component({
  selector: 'app-code-fields',
  imports: [CodeFieldComponent, EntryListComponent, FieldRowsComponent, FormField, SnippetBarComponent],
  template: `
    @if (tab() === 'meta') {
      <app-entry-list [of]="metaTag" [formField]="$any(form().meta)" />
    } @else if (tab() === 'scripts') {
      <app-field-rows [rows]="scripts" [form]="$any(form())" />
    }
    @if (tab() === 'header' && !theme.hideStandardHeaderPages()) {
      <p class="muted">
        Pages show the standard header at the moment. One with a header of its own has none, until "Standard header" is set to "hide" in the
        settings of the list.
      </p>
    }
    @for (field of shown(); track field.key) {
      @if (field.key === 'html' || field.key === 'header') {
        <app-snippet-bar [basic]="basic()" [into]="field.key" [form]="form()" />
      }
      <app-code-field [label]="field.label" [language]="field.language" [formField]="$any(form())[field.key]" />
    }
  `,
})
export class CodeFieldsComponent {
  protected readonly theme = inject(ThemeService);

  readonly form = input.required<FieldTree<CodeBlock>>();
  readonly tab = input<string>();
  /** Without the snippets that take more than HTML. */
  readonly basic = input(false, { transform: booleanAttribute });

  protected readonly metaTag = metaTag;
  /**
   * Wrapped as a row so that the generic list control can edit the scripts, with `codeScript`
   * saying how each one is named, checked and opened.
   */
  protected readonly scripts: readonly FieldRow[] = [{ label: 'Scripts', key: 'scripts', control: 'list', of: codeScript }];
  /** A field of its own for each, with its own history. */
  protected readonly shown = computed(() => {
    // No entry exists for `meta`, `scripts` or an unset tab, and the empty list then draws no code
    // field. Otherwise the list has one item, tracked by its key: going from `styles` to `links`
    // changes the key, so Angular builds a new field instead of reusing the old one.
    const field = fields[this.tab() as keyof typeof fields];
    return field ? [field] : [];
  });
}
