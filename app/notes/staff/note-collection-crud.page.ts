/*
 * Describes the notebook editor as data and leaves the drawing to the shared editor page. The
 * draft holds the record being edited, tabs says which of its fields are shown and how, and form
 * lays the rules drawn from those same tabs over the draft's record. Input thus lands in the
 * draft, from which the template also takes the record for the tools and the link to the members'
 * view of the notebook.
 */
import { Component, computed, input } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { type NoteCollectionRecord, newNotebook } from '#domain/notes';
import { AnalysisLinksComponent } from '../../kit/analysis-links.component';
import { itemDraft } from '../../kit/collections/item-draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { type EditorTab, orNone, rulesOf, unused } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { restrictLines } from '../../kit/restrict-tab.component';
import { notebookCollections } from './notebook-collections';

const help: Help = {
  heading: 'Notebook',
  paragraphs: [
    'Welcome to the notebook editor.',
    'This page allows you to create and customize notebooks in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your notebook.',
    'The Details tab allows you to add in the basic info of your notebook to get it up and running.',
    'The Note config tab allows you to further customize and set the configuration of the notes users add to their notebook.',
    'The Restrict tab allows you to limit the access of the notebook for certain users.',
    'If you have any questions, click below to watch extensive video lessons on notebook editor.',
  ],
  lessons: 'notes',
};

/** Adds, edits and deletes one notebook. Its notes stay with the members. */
@Component({
  selector: 'note-books-crud',
  imports: [AnalysisLinksComponent, EditorPageComponent, EditorToolsComponent, FormField, RowDirective],
  template: `
    <app-editor-page
      heading="Notebook"
      [listRoute]="draft.listRoute()"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added note book', saved: 'Saved note book' }"
      [help]="help"
      helpId="note-helper-modal"
      [tabs]="tabs"
    >
      <app-editor-tools slot="fixed" type="notebook" [feature]="draft.record()" [route]="memberRoute()" />
      <ng-template appRow="analysisUrls" let-links><app-analysis-links [formField]="links" /></ng-template>
    </app-editor-page>
  `,
})
export class NoteCollectionCrud {
  readonly ncid = input<string>();
  protected readonly help = help;
  /**
   * Has to stand before tabs and form: fields are set up in the order they are written, and tabs
   * reads the draft's collectionRow while form reads its record.
   */
  protected readonly draft = itemDraft<NoteCollectionRecord>(notebookCollections, {
    // A function, because the input has no value yet while the fields are being set up.
    id: () => this.ncid(),
    fresh: newNotebook,
    changeType: 'noteCollections',
  });
  /**
   * Follows the draft, so switching who adds the notes switches the address at once: notebook abc
   * leads to /notes/abc for staff and to /mynotes/abc for users, the first segment by which
   * NotesIndexPage picks its side. Without an id there is no address.
   */
  protected readonly memberRoute = computed(() => {
    const { id, staff } = this.draft.record();
    return id && `/${staff ? 'notes' : 'mynotes'}/${id}`;
  });

  /**
   * Each key names the field of the record that its row edits. Several of them steer
   * NotesIndexPage: the choices of orderBy must stay the keys of its orders, or its list falls
   * back to index, and limit sets both its page size and the number of notes at which adding
   * stops.
   */
  protected readonly tabs: readonly EditorTab<NoteCollectionRecord>[] = [
    {
      value: 'details',
      label: 'Detail',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Description', key: 'description', control: 'textarea' },
        { label: 'Image', key: 'image', control: 'image' },
        { label: 'Icon', key: 'icon', control: 'icon' },
        {
          label: 'Notes added by',
          key: 'staff',
          control: 'choice',
          choices: [
            { value: true, label: 'Staff' },
            { value: false, label: 'Users' },
          ],
        },
        { label: 'Note type', key: 'noteType', control: 'text', placeholder: 'board, goal, idea, note' },
        { label: 'None message', key: 'noneMessage', control: 'text', placeholder: 'message' },
        { ...this.draft.collectionRow, label: 'Group', choices: orNone(this.draft.collectionRow.choices, 'none') },
      ],
    },
    {
      value: 'configuration',
      label: 'Note config',
      rows: [
        {
          label: 'Order by',
          key: 'orderBy',
          control: 'choice',
          choices: ['date', 'addedAt', 'index'].map((value) => ({ value, label: value })),
        },
        { label: 'Limit', key: 'limit', control: 'number', placeholder: '5' },
        { label: 'Title', key: 'showTitle', control: 'toggle' },
        { label: 'Note', key: 'showNote', control: 'toggle' },
        { label: 'Images', key: 'showImages', control: 'toggle' },
        { label: 'Added time', key: 'showAddedTime', control: 'toggle' },
        { label: 'Reviews', key: 'showReviews', control: 'toggle' },
        { label: 'Complete', key: 'showComplete', control: 'toggle' },
        { label: 'None icon', key: 'noneIcon', control: 'icon' },
        { label: 'Date', key: 'showDate', control: 'toggle' },
        {
          label: 'Date input format',
          key: 'dateSelector',
          ...unused,
          control: 'text',
          placeholder: 'MM/YYYY',
          // Ties the input format to the Date toggle above. The display format below has no such
          // condition, since the list also uses it for added and archived times.
          when: ({ showDate }) => showDate,
        },
        { label: 'Date display', key: 'dateDisplay', control: 'text', placeholder: 'MM yyy' },
        { label: 'Show recurring link', key: 'showRecurringLink', control: 'toggle' },
        { label: 'Show sequence completions link', key: 'showAssociatedSequenceCompletionsLink', control: 'toggle' },
        { label: 'Filter archived separately', key: 'showArchived', control: 'toggle' },
      ],
    },
    { value: 'analysis', label: 'Analysis', rows: [{ label: 'Analysis links', key: 'analysisUrls', control: 'own' }] },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
  /**
   * Works directly on the draft's record signal, so there is no second copy to keep in step: what
   * is typed is in the draft straight away.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
}
