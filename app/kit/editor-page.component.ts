import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, contentChildren, input, model, viewChild } from '@angular/core';
import type { AnyDraft } from './draft';
import { type AnyForm, EditorActionsComponent } from './editor-actions.component';
import { EditorDeleteComponent } from './editor-delete.component';
import type { Help } from './editor-help.modal';
import { type Any, type EditorTab, problemsOf } from './field-rows';
import { FieldRowsComponent, RowDirective, topOf } from './field-rows.component';
import { EmptyComponent } from './empty.component';
import { HistoryTab } from './history-tab.component';
import { RestrictTab } from './restrict-tab.component';
import { StaffPageComponent } from './staff-page.component';

const historyTab: EditorTab = { value: 'history', label: 'History' };

/**
 * A page that edits one record: its frame, its tabs, add, save and delete, and the history of what is stored already.
 * Its content stands below the rows of each tab, or with `slot="history"` above the history, and draws single rows in an `appRow`.
 */
@Component({
  selector: 'app-editor-page',
  host: { class: 'form' },
  imports: [
    EditorActionsComponent,
    EditorDeleteComponent,
    EmptyComponent,
    FieldRowsComponent,
    HistoryTab,
    NgTemplateOutlet,
    RestrictTab,
    StaffPageComponent,
  ],
  template: `
    <app-staff-page
      [heading]="heading()"
      [backTo]="listRoute()"
      [changes]="changes()"
      [help]="help()"
      [helpId]="helpId()"
      [tabs]="allTabs()"
      [tab]="shown()?.value"
      (tabChange)="tab.set($event)"
    >
      <app-editor-delete aside [of]="actions" />
      <app-editor-actions
        #actions
        actions
        [draft]="draft()"
        [form]="form()"
        [texts]="texts()"
        [listRoute]="listRoute()"
        [deletable]="deletable() && !draft().settings"
        [asksToDelete]="asksToDelete()"
        [discardable]="discardable()"
        [beforeSave]="beforeSave()"
        [beforeDelete]="beforeDelete()"
        [afterSave]="afterSave()"
      />
      <ng-content select="[slot=fixed]" ngProjectAs="[slot=fixed]" />
      <div top><ng-container *ngTemplateOutlet="top()" /></div>
      @switch (draft().state()) {
        @case ('loading') {
          <app-empty loading />
        }
        @case ('missing') {
          <app-empty icon="trash-bin-outline" heading="There is nothing here any more" line="It may have been deleted." />
        }
        @case ('failed') {
          <app-empty [failure]="draft().error()" />
        }
        @default {
          @if (draft().state() === 'deleted') {
            <p role="status">Somebody has deleted this meanwhile. Save it to put it back.</p>
          }
          @if (shown()?.value === 'history') {
            <ng-content select="[slot=history]" ngProjectAs="[slot=history]" />
            <app-history-tab [path]="draft().path()" />
          } @else {
            @if (shown()?.rows; as rows) {
              <app-field-rows [rows]="rows" [form]="$any(form())" [templates]="templates()" (accepted)="save()" />
            }
            @if (shown()?.restrict; as lines) {
              <app-restrict-tab [lines]="lines" [form]="$any(form())" />
            }
            <ng-content />
          }
        }
      }
      <ng-content select="ion-footer" ngProjectAs="ion-footer" />
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    p[role='status'] {
      margin: 0 0 var(--space-12);
      padding: var(--space-12) var(--space-16);
      border-radius: var(--card-radius);
      background: rgb(var(--ion-color-danger-rgb), 10%);
    }
  `,
})
export class EditorPageComponent {
  readonly heading = input.required<string>();
  readonly draft = input.required<AnyDraft>();
  /** The form over the draft. While a rule of it is broken, nothing can be stored. */
  readonly form = input.required<AnyForm>();
  /** "Saved location" and the like. */
  readonly texts = input.required<{ added: string; saved: string }>();
  /** Where the records of this kind are listed: where Back leads to, and Delete. */
  readonly listRoute = input.required<string>();
  readonly help = input<Help>();
  readonly helpId = input<string>();
  readonly beforeSave = input<() => Promise<boolean>>();
  readonly beforeDelete = input<() => Promise<boolean>>();
  readonly afterSave = input<() => unknown>();
  readonly discardable = input(false);
  readonly deletable = input(true);
  readonly asksToDelete = input<boolean | string>(true);
  readonly history = input(true);
  readonly tabs = input<readonly EditorTab<Any>[]>([]);
  readonly tab = model<string>();

  private readonly actions = viewChild.required(EditorActionsComponent);
  protected readonly templates = contentChildren(RowDirective);
  protected readonly top = topOf(this.templates);
  protected readonly allTabs = computed(() => {
    const record = this.form()().value() as Any;
    // Nothing is missing in a record that isn't there yet
    const isRead = ['new', 'ready', 'deleted'].includes(this.draft().state());
    const tabs = this.tabs()
      .filter(({ when }) => !when || when(record))
      .map((tab) => ({ ...tab, incomplete: isRead && (!!tab.lacks?.(record) || problemsOf([tab], this.form() as never).length > 0) }));
    return this.draft().id() && this.history() && !this.draft().settings ? [...tabs, historyTab] : tabs;
  });
  /** Where there is no tab for it, the frame leads to the history. */
  protected readonly changes = computed(() => (this.draft().tracked && !this.allTabs().includes(historyTab) ? this.draft().path() : null));
  protected readonly shown = computed(() => this.allTabs().find(({ value }) => value === this.tab()) ?? this.allTabs()[0]);

  /** As the button does, for one with a name among the content. */
  add() {
    return this.actions().add();
  }

  /** As the button does, for what is to be stored at once. A new record waits until it is added. */
  async save() {
    if (this.draft().id()) await this.actions().save();
  }
}
