/*
 * Builds the staff page on which one sequence is edited. The draft holds the record, the tabs
 * describe its fields as data, and the form is laid over the draft's record with rules derived
 * from the tabs, so these three fields have to be initialised in that order. The name for a new
 * segment is typed outside the record; two hooks of the draft turn it into a segment document and
 * into the reference that the sequence keeps. Elements and the new segment have no ordinary field
 * control, so the template draws them itself.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { addressOf, features } from '#domain/collections';
import { newSegment, segmentsPath } from '#domain/segments';
import { type SequenceRecord, newSequence } from '#domain/sequences';
import { CtaListComponent } from '../../content/staff/cta-list.component';
import { AuthService } from '../../core/auth.service';
import { openings } from '../../core/live';
import { AnalysisLinksComponent } from '../../kit/analysis-links.component';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { type Choice, type EditorTab, type FieldRow, orNone, rulesOf, unused } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { recordChoices } from '../../kit/record-choices';
import { restrictLines } from '../../kit/restrict-tab.component';
import { intervalKind } from './interval-kind';
import { sequenceCollections } from './sequence-collections';

type Row = FieldRow<SequenceRecord>;

/**
 * Rows with this as their `when` depend on the display choice, which stores true for "Slides" and
 * false for "List".
 */
const hasSlides = ({ displaySlides }: SequenceRecord) => displaySlides;

const colours = ['primary', 'dark', 'medium', 'light', 'danger', 'success'].map((value): Choice => ({ value, label: value }));
/**
 * Puts "None", stored as null, before the shared colours, so the key may only name fields that can
 * hold null. The start button's row takes the bare list instead and therefore offers no "None".
 */
const colour = (label: string, key: 'contentColor' | 'inactiveColor' | 'activeColor' | 'timerbarColor' | 'progressColor'): Row => ({
  label,
  key,
  control: 'choice',
  choices: [{ value: null, label: 'None', short: '' }, ...colours],
});

/** Each sequence has its own, also when it is added again because the answer to the first time was lost. */
const segmentOf = (sequence: string) => `completed-${sequence}`;

/** Adds, edits and deletes one sequence with its intervals. */
@Component({
  selector: 'sequence-crud',
  imports: [
    AnalysisLinksComponent,
    CtaListComponent,
    EditorPageComponent,
    EditorToolsComponent,
    FormField,
    IonInput,
    IonItem,
    IonList,
    RowDirective,
  ],
  template: `
    <app-editor-page
      heading="Sequence"
      [listRoute]="draft.listRoute()"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added sequence', saved: 'Saved sequence' }"
      [help]="{ heading: 'Sequence', paragraphs: [], lessons: 'sequences' }"
      helpId="sequence-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" type="sequence" [feature]="draft.record()" [route]="memberRoute()" />
      <ng-template appRow="addToGroup">
        <ion-item>
          <ion-input
            labelPlacement="stacked"
            label="New segment"
            [value]="newUserGroupName()"
            (ionInput)="newUserGroupName.set($event.detail.value ?? '')"
          />
        </ion-item>
      </ng-template>
      <ng-template appRow="analysisUrls" let-links><app-analysis-links [formField]="links" /></ng-template>
      @if (segment() === 'ctas') {
        <ion-list><app-cta-list [formField]="form.ctas" /></ion-list>
        <p class="muted">
          Members see them as buttons on the first slide{{ draft.record().displaySlides ? '' : ', once the display is "Slides"' }}.
        </p>
      }
    </app-editor-page>
  `,
  styles: `
    p {
      margin-inline: var(--space-16);
    }
  `,
})
export class SequenceCrud {
  /**
   * Stays undefined when the page gets no id. The draft reads it through a function, so it follows
   * a later change as well.
   */
  readonly tid = input<string>();

  /**
   * Bound both ways to the editor's tab. The template compares it with 'ctas' to draw the list of
   * elements, so that word has to match the value of the tab below.
   */
  protected readonly segment = signal('details');
  /**
   * Makes up the source of the typed name together with `tid`. Joined in one string they are
   * compared by value: a change of either one empties the name, and an equal result leaves the
   * typing alone.
   */
  private readonly opened = openings();
  /** Whoever opens the page for another sequence begins without it. */
  protected readonly newUserGroupName = linkedSignal({ source: () => `${this.opened()} ${this.tid()}`, computation: () => '' });

  protected readonly draft = itemDraft<SequenceRecord>(sequenceCollections, {
    id: () => this.tid(),
    fresh: newSequence,
    changeType: 'sequences',
    elementIds: true,
    // Spaces alone count as no name and give an empty object, so the choice of an existing segment
    // isn't replaced. With a name, a sequence with the id "abc" gets "completed-abc" as its
    // `addToGroup`. The id must already be set on the record that comes in here.
    made: ({ id }) => Promise.resolve(this.newUserGroupName().trim() ? { addToGroup: segmentOf(id!) } : {}),
    // Derives the segment's id with the same function as `made`, so the reference in the sequence
    // and the path written here agree. Change one of the two and completers would be pointed at a
    // segment that doesn't exist.
    alongside: (batch, sequence) => {
      const [id, name] = [segmentOf(sequence), this.newUserGroupName().trim()];
      // Takes the sequence's name as it stands in the draft at this moment; a missing name leaves
      // the brackets empty. Later renaming doesn't pass through here for the text already written.
      const description = `Group to manage users who complete a sequence. (${this.draft.record().name ?? ''})`;
      // The same trimmed test as in `made`: without a name neither a segment nor a reference to
      // one comes about. The write goes into the batch that was handed in, so it takes effect when
      // that batch is committed, not here.
      if (name) batch.set(`${segmentsPath}/${id}`, newSegment({ id, name, description, publiclyVisible: false }));
    },
  });
  /**
   * Without an id the missing value itself is passed on, and `addressOf` isn't called.
   */
  protected readonly memberRoute = computed(() => this.draft.id() && addressOf(features.sequences.items, this.draft.id()!));

  /**
   * Read twice, by the template for what to show and by `rulesOf` for what to check. One row calls
   * `inject`, which works only while the component is being constructed, so this can't move into a
   * method or a callback that runs later.
   */
  protected readonly tabs: readonly EditorTab<SequenceRecord>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Description', key: 'description', control: 'textarea' },
        { label: 'Image', key: 'image', control: 'image' },
        { label: 'Icon', key: 'icon', control: 'icon' },
      ],
    },
    {
      value: 'intervals',
      label: 'Intervals',
      // True for an empty list. It reads the length directly, so `intervals` has to be an array
      // from the start, also in a new record.
      lacks: ({ intervals }) => !intervals.length,
      rows: [
        { label: 'Intervals', key: 'intervals', control: 'list', of: intervalKind(inject(AuthService).developer) },
        { label: 'Completion link', key: 'completionRoute', control: 'link', placeholder: '/mysequencecompletions' },
      ],
    },
    {
      value: 'display',
      label: 'Display',
      rows: [
        {
          label: 'Display',
          key: 'displaySlides',
          control: 'choice',
          choices: [
            { value: false, label: 'List' },
            { value: true, label: 'Slides' },
          ],
        },
        { label: 'Slides full height', key: 'slideFullHeight', control: 'toggle', when: hasSlides },
        colour('Background color', 'contentColor'),
        colour('Inactive interval color', 'inactiveColor'),
        colour('Active interval color', 'activeColor'),
        { label: 'Start sequence CTA', key: 'displayPlayCta', control: 'text', placeholder: 'Play', when: hasSlides },
        { label: 'Start button color', key: 'startColor', control: 'choice', choices: colours },
        colour('Timerbar color', 'timerbarColor'),
        colour('Progress color', 'progressColor'),
      ],
    },
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        {
          label: 'Add completers to segment',
          key: 'addToGroup',
          control: 'choice',
          choices: orNone(recordChoices(features.segments.items)),
        },
        {
          label: 'New segment',
          key: 'addToGroup',
          control: 'own',
          help: 'Type a name to make one with the sequence. It takes the place of the one above.',
          // Shares its key with the choice above, and the `appRow` template of that name draws it.
          // An existing sequence only has the choice, because the typed name is meant for the
          // moment a sequence is made.
          when: () => this.draft.state() === 'new',
        },
        { label: 'Completion message', key: 'completionMessage', control: 'text', placeholder: 'message' },
        { label: 'Completion vibration', key: 'completionVibration', control: 'toggle' },
        { label: 'Completion sound', key: 'completionSound', control: 'sound' },
        { label: 'Completion add to calendar', key: 'addCompletionToCalendar', control: 'toggle' },
        { label: 'Allow manual add', key: 'displayManualAdd', control: 'toggle' },
        { label: 'Associate completions with note', key: 'associateCompletionWithNote', control: 'toggle' },
        {
          label: 'Note collection',
          key: 'noteCollection',
          control: 'choice',
          choices: recordChoices(features.notebooks.items, () => this.draft.record().associateCompletionWithNote),
          // Follows the toggle above it. The same flag goes to `recordChoices` as a function that
          // reads the draft, whereas this condition is given the record.
          when: ({ associateCompletionWithNote }) => associateCompletionWithNote,
        },
        {
          label: 'Reward programs',
          key: 'rewardPrograms',
          ...unused,
          control: 'choice',
          choices: recordChoices(features.counters.items),
          several: true,
        },
        { ...this.draft.collectionRow, label: 'Switch collection', choices: orNone(this.draft.collectionRow.choices, 'none') },
      ],
    },
    { value: 'ctas', label: 'Elements' },
    { value: 'analysis', label: 'Analysis', rows: [{ label: 'Analysis links', key: 'analysisUrls', control: 'own' }] },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
  /**
   * Works on the draft's own signal rather than a copy, so each edit is in `draft.record()` at
   * once, where the conditions of the rows and the hint below the elements read it.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
}
