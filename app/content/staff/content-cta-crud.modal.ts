/*
 * Lets staff edit one element in tabs, with a preview above them that follows the form. All state
 * but the open tab comes from the element draft: its form holds the values, and its kind leads to
 * the section around it. The section's display decides which tabs ctaTabs builds, and the open tab
 * has either rows or restrict lines, which picks the component below. A sequence gets a single
 * tab, so its strip stays away.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import { newContentPage } from '#domain/content';
import type { CtaElement } from '#domain/cta-element';
import { GroupsService } from '../../core/groups.service';
import type { ElementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { RestrictTab } from '../../kit/restrict-tab.component';
import { TabStripComponent } from '../../kit/tab-strip.component';
import type { CtaKind } from './cta-list.component';
import { ctaTabs } from './cta-rows';
import { SectionPreviewComponent } from './section-preview.component';

/** Edits something to tap, and shows it as members will see it. */
@Component({
  selector: 'app-content-cta-crud',
  imports: [ElementModalComponent, FieldRowsComponent, RestrictTab, SectionPreviewComponent, TabStripComponent],
  template: `
    <app-element-modal [element]="$any(element())">
      <ng-container top>
        <app-section-preview [section]="preview()" />
        @if (tabs().length > 1) {
          <app-tab-strip [tabs]="tabs()" [tab]="shown().value" (tabChange)="tab.set($event!)" />
        }
      </ng-container>
      @if (shown().rows; as rows) {
        <app-field-rows [rows]="rows" [form]="form()" />
      }
      @if (shown().restrict; as lines) {
        <app-restrict-tab [lines]="lines" [form]="form()" />
      }
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
  `,
})
export class ContentCtaCrudModal {
  private readonly groups = inject(GroupsService);

  readonly element = input.required<ElementDraft<CtaElement>>();

  /**
   * The draft's form is typed more loosely than the rows need, so the cast narrows it to the
   * fields of an element.
   */
  protected readonly form = computed(() => this.element().form as FieldTree<CtaElement>);
  /**
   * The cast relies on CtaListComponent, whose kind carries its section input. Calling it reads
   * that signal, so a change of the page reaches the display, the tabs and the preview.
   */
  protected readonly section = computed(() => (this.element().kind as CtaKind).section());
  /**
   * Null for a sequence, which has no section. A section without a layout counts as 'button', and
   * one with 'grid' stays 'grid'.
   */
  private readonly display = computed(() => this.section() && (this.section()!.ctaDisplayType || 'button'));
  /** Alone in its section. */
  protected readonly preview = computed(() =>
    newContentPage({ ctaDisplayType: 'button', ...this.section(), dynamicPath: null, ctas: [this.form()().value()] }),
  );
  protected readonly tab = signal('element');
  protected readonly tabs = computed(() =>
    ctaTabs({
      display: this.display(),
      isNew: this.element().isNew,
      // Null while loading keeps "not known yet" apart from "there are none". It is a function, so
      // the rows can ask again once the segments are there.
      groups: () => (this.groups.loading() ? null : this.groups.groups().map(({ id, name }) => ({ value: id, label: name }))),
    }),
  );
  /**
   * The tab must be one of the list. 'element' is a sound start, as both lists that ctaTabs can
   * return have it.
   */
  protected readonly shown = computed(() => this.tabs().find(({ value }) => value === this.tab())!);
}
