/*
 * Edits one content page through a draft that the tabs, the form and the preview share. `form`
 * lays the rules of `tabs` over the draft's record, so what is typed lands in the record that is
 * previewed and saved. The editor page gets `editor` rather than `draft`, which puts
 * `nameSegments` before each add and save. When the page's collection is stacked, `stack` changes
 * the heading, the preview and the member address. Fields are initialised from top to bottom and
 * later ones read earlier ones, so their order matters.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { addressOf, features } from '#domain/collections';
import { type ContentPageRecord, newContentPage } from '#domain/content';
import { codeBlock } from '../../code/code-block';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { ElementListComponent } from '../../kit/element-list.component';
import { type EditorTab, type FieldRow, orNone, rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { restrictLines } from '../../kit/restrict-tab.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { codeHelp, detailRows, help } from './content-crud.rows';
import { CtaListComponent } from './cta-list.component';
import { displayRows } from './display-rows';
import { DynamicsTabComponent } from './dynamics-tab.component';
import { newSegments } from './new-segments';
import { pageCollections } from './page-collections';
import { SectionPreviewComponent } from './section-preview.component';

/** Adds, edits and deletes one page, or one section of a stacked collection. */
@Component({
  selector: 'content-crud',
  imports: [
    CtaListComponent,
    DynamicsTabComponent,
    EditorPageComponent,
    EditorToolsComponent,
    ElementListComponent,
    FormField,
    IonButton,
    IonIcon,
    IonList,
    RowDirective,
    SectionPreviewComponent,
  ],
  template: `
    <app-editor-page
      #page
      [heading]="stack() ? 'Page section' : 'Page'"
      [listRoute]="draft.listRoute()"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added content', saved: 'Saved content' }"
      [help]="help"
      helpId="content-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" [type]="stack() ? 'page (stacked)' : 'page'" [feature]="draft.record()" [route]="memberRoute()" />
      <ng-template appRow="top">
        @defer (when hasPreview(); prefetch on idle) {
          @if (hasPreview()) {
            <app-section-preview [section]="draft.record()" [stack]="stack()" />
          }
        }
      </ng-template>
      @switch (segment()) {
        @case ('calls') {
          <ion-list><app-cta-list [formField]="form.ctas" [section]="draft.record()" (edited)="page.save()" /></ion-list>
          @if (!draft.record().ctas.length) {
            <p class="muted">
              An element can be a picture, a tile or a text, and can lead to any page of your app. Add one with
              <ion-icon name="add-circle-outline" aria-label="plus" />, or make several from links with
              <ion-icon name="color-wand-outline" aria-label="the wand" />.
            </p>
          }
        }
        @case ('dynamics') {
          @defer {
            <app-dynamics-tab [form]="form" />
          }
        }
        @case ('item') {
          <ion-list>
            <app-element-list label="Blocks" [of]="codeBlock" [formField]="$any(form.content)" (edited)="page.save()">
              <ion-button slot="end" fill="clear" color="medium" aria-label="About code" (click)="explainCode()">
                <ion-icon slot="icon-only" name="help-circle-outline" aria-hidden="true" />
              </ion-button>
            </app-element-list>
          </ion-list>
        }
      }
    </app-editor-page>
  `,
  styles: `
    p {
      margin-inline: var(--space-16);
    }
    p ion-icon {
      font-size: 1.25em;
      vertical-align: text-bottom;
    }
  `,
})
export class ContentCrud {
  readonly cid = input<string>();
  private readonly nameSegments = newSegments();
  private readonly overlays = inject(Overlays);
  protected readonly codeBlock = codeBlock;
  protected readonly help = help;

  protected readonly segment = signal('content');
  protected readonly hasPreview = computed(() => ['calls', 'display', 'dynamics'].includes(this.segment()));
  protected readonly draft = itemDraft<ContentPageRecord>(pageCollections, {
    // Passed as a function, so that the draft reads the input when it needs it. While the class is
    // being built, the input has no value from outside yet.
    id: () => this.cid(),
    fresh: newContentPage,
    changeType: 'content',
    elementIds: true,
  });
  /**
   * A copy of the draft's members with two of them replaced. Both replacements wait for
   * `nameSegments` first, so that what it does to the draft is done before the write; if it
   * rejects, nothing is written. Calling `this.draft` directly would pass over that step, so the
   * lists in the template save through `page.save()`.
   */
  protected readonly editor = {
    ...this.draft,
    add: async () => {
      await this.nameSegments(this.draft);
      return this.draft.add();
    },
    save: async () => {
      await this.nameSegments(this.draft);
      await this.draft.save();
    },
  };

  /** The stacked collection of which the page is a section. */
  protected readonly stack = computed(() => {
    // Null stands both for no collection and for one that is displayed in another way, so callers
    // need only ask whether there is a stack.
    const collection = this.draft.itsCollection();
    return collection?.['displayProperty'] === 'stack' ? collection : null;
  });
  protected readonly memberRoute = computed(() => {
    const id = this.draft.id();
    // Page `p1` in the stacked collection `c1` gets `?home=c1` after its address, the parameter
    // with which `ContentDetailPage` shows the whole collection. Outside a stack nothing is added,
    // and without an id its empty value is passed on.
    return id && `${addressOf(features.pages.items, id)}${this.stack() ? `?home=${this.stack()!['id']}` : ''}`;
  });

  private readonly collection: FieldRow<ContentPageRecord> = {
    ...this.draft.collectionRow,
    label: 'Switch collection',
    choices: orNone(this.draft.collectionRow.choices),
    // Choosing no collection must also clear the title kept from the former one, so `topicTitle`
    // becomes null. With a collection, the draft's own row decides what changes along with it, and
    // nothing does if that row has no `also`.
    also: (record) => (record.topicId ? (this.draft.collectionRow.also?.(record) ?? {}) : { topicTitle: null }),
  };
  protected readonly tabs: readonly EditorTab<ContentPageRecord>[] = [
    { value: 'content', label: 'Detail', rows: detailRows },
    {
      value: 'calls',
      label: 'Elements',
      // Any one of the three is enough: a page with a single code block and no elements gives
      // false. Only a page without a query, blocks and elements gives true.
      lacks: ({ dynamicPath, content, ctas }) => !dynamicPath && !content.length && !ctas.length,
    },
    { value: 'display', label: 'Display', rows: displayRows },
    { value: 'dynamics', label: 'Dynamics' },
    { value: 'item', label: 'Code' },
    {
      value: 'restrict',
      label: 'Restrict',
      rows: [this.collection],
      restrict: restrictLines.filter((line) => line !== 'authStates'),
    },
  ];
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  protected async explainCode() {
    // Imported at the click, so this page doesn't have to wait for the modal's code before it
    // opens.
    const { EditorHelpModal } = await import('../../kit/editor-help.modal');
    await this.overlays.openModal(EditorHelpModal, { help: codeHelp });
  }
}
