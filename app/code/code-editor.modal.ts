/*
 * Shows a single code block in a modal, one tab at a time. The element draft that comes in owns
 * the form, and the tabs, the shared code fields and the modal's own rows work on that form, so
 * nothing is copied back here. How many tabs there are depends on whether the user is a developer.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import type { CodeBlock } from '#domain/code-blocks';
import { AuthService } from '../core/auth.service';
import type { ElementDraft } from '../kit/element-draft';
import { ElementModalComponent } from '../kit/element-modal.component';
import { problemsOf } from '../kit/field-rows';
import { TabStripComponent } from '../kit/tab-strip.component';
import { codeTabs, widthOf } from './code-block';
import { CodeFieldsComponent } from './code-fields.component';

/** What anybody can write who knows a little HTML; the rest is for developers. */
const basic = ['meta', 'content'];
/**
 * Header and footer are in neither list, so even developers see five of the seven `codeTabs` here.
 */
const forDevelopers = [...basic, 'styles', 'links', 'scripts'];

/** Edits one block of code in a list of them. */
@Component({
  selector: 'code-editor',
  imports: [CodeFieldsComponent, ElementModalComponent, TabStripComponent],
  template: `
    <app-element-modal [element]="$any(element())" [rows]="shown()?.rows ?? []" [width]="widthOf(tab())">
      <app-tab-strip top [tabs]="tabs()" [(tab)]="tab" />
      <app-code-fields basic [tab]="tab()" [form]="form()" />
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
  `,
})
export class CodeEditorModal {
  private readonly auth = inject(AuthService);

  readonly element = input.required<ElementDraft>();
  /**
   * Computed, because a required input throws when it is read before Angular has set it.
   */
  protected readonly form = computed(() => this.element().form as unknown as FieldTree<CodeBlock>);
  protected readonly widthOf = widthOf;
  protected readonly tab = signal<string | undefined>('meta');
  /**
   * The order is that of `codeTabs`, not of the lists above. Each tab is copied before it gets its
   * `incomplete` mark, as the constant is shared with the page editor.
   */
  protected readonly tabs = computed(() => {
    const offered = this.auth.developer() ? forDevelopers : basic;
    return codeTabs
      .filter(({ value }) => offered.includes(value))
      .map((tab) => ({ ...tab, incomplete: problemsOf([tab], this.form() as never).length > 0 }));
  });
  /**
   * Only `meta` has rows; for other tabs the template falls back to an empty list, and the code
   * fields draw the content.
   */
  protected readonly shown = computed(() => this.tabs().find(({ value }) => value === this.tab()));
}
