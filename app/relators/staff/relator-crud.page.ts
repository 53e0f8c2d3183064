/*
 * Gives staff the editor for one kind of shared record: its details, who may create records, its
 * assignments and its permission levels. The rows in `tabs` describe the fields, `draft` holds the
 * unsaved values, and `form` ties the two together for the editor page. Choices and warnings are
 * worked out from the draft, so they follow edits that aren't saved yet. Before a save,
 * `keepsPeople` looks for deleted levels and may change the draft so that their holders move to
 * another one.
 */
import { Component, computed, inject, input } from '@angular/core';
import { form } from '@angular/forms/signals';
import { firstValueFrom } from 'rxjs';
import type { Data } from '#domain/documents';
import { formsPath } from '#domain/forms/form';
import {
  type RelatorAssignment,
  type RelatorPermission,
  type RelatorRecord,
  allowsNothing,
  newAssignment,
  newPermission,
  newRelator,
  withReplaced,
} from '#domain/relators';
import { segmentsPath } from '#domain/segments';
import { CloudApi } from '../../core/cloud-api';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import type { Help } from '../../kit/editor-help.modal';
import { type Choice, type EditorTab, type ElementKind, type FieldRow, choices, rulesOf } from '../../kit/field-rows';
import { recordChoices } from '../../kit/record-choices';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

const help: Help = {
  paragraphs: [
    'Welcome to the relator editor.',
    'This page allows you to create and customize the relators in your app.',
    'You can click on the tabs at the top of the page to expose various controls for your relator.',
    'The Details tab allows you to add in the basic info of your relator to get it up and running.',
    'If you have any questions, click below to watch extensive video lessons on relator editor.',
  ],
  lessons: 'relators',
};

/**
 * Other code leans on this order: a member's own records are found by the first level alone, and
 * the last level with people on it is taken for the highest. Putting levels in another order
 * therefore changes who sees and may do what.
 */
const order =
  'Note that permissions must be set up in ascending order of power. Any user with a particular permission has access to the features of every permission beneath that also. Users must have the first permission to see the implementation at all.';

/** What members keep together, and what those who share it may do. */
@Component({
  selector: 'app-relator-crud',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Relator"
      listRoute="/relators/manager"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [history]="false"
      [beforeSave]="keepsPeople"
      [texts]="{ added: 'Added relator', saved: 'Saved relator' }"
      [tabs]="tabs"
    />
  `,
})
export class RelatorCrudPage {
  private readonly cloud = inject(CloudApi);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  readonly rid = input<string>();
  protected readonly help = help;
  protected readonly draft = draft<RelatorRecord>({
    collection: 'relators',
    // A function, because the input has no value yet while the class's fields are being set up.
    id: () => this.rid(),
    fresh: newRelator,
    changeType: 'relators',
  });

  private readonly forms = live(() => this.database.collection(formsPath).orderBy('index'), []);
  private readonly nameOf = ({ id, name }: Data): Choice => ({ value: id, label: name || 'unnamed' });
  /**
   * Null means that the forms are still loading, which an empty list couldn't tell apart from
   * there being no subordinate form.
   */
  private readonly baseForms = () =>
    this.forms.loading()
      ? null
      : this.forms()
          .filter(({ subordinate }) => subordinate)
          .map(this.nameOf);
  /** The base form counts as attached, whatever its own settings say. */
  private readonly entries = computed((): Choice[] | null => {
    if (this.forms.loading()) return null;
    // Read from the draft, so choosing another base form on the Details tab changes what the
    // permissions can name at once, without a save.
    const { baseFormId } = this.draft.record();
    const attached = this.forms().filter(
      (one) => one['object_relevant_relator_id'] || one['object_parent_relator_id'] || one['id'] === baseFormId,
    );
    // Members and assignments aren't forms, but rights to them are given in the same way, so they
    // stand beside the form ids as fixed values. A kind with no attached form still offers these
    // two.
    return [...attached.map(this.nameOf), { value: 'members', label: 'Members' }, { value: 'assignments', label: 'Assignments' }];
  });
  /**
   * Builds one of the four rows for rights, which differ only in label and key. Each holds a list
   * of entries, so a level can be allowed to view one form and edit another.
   */
  private readonly may = (
    label: string,
    key: 'readForms' | 'createForms' | 'updateForms' | 'deleteForms',
  ): FieldRow<RelatorPermission> => ({
    label,
    key,
    control: 'choice',
    several: true,
    choices: () => this.entries(),
  });

  /**
   * Judges a level against the draft's kind as it stands, and serves both the note in the list and
   * the warning among the rows.
   */
  private readonly allowsNothing = (level: RelatorPermission) => allowsNothing(level, this.draft.record());
  private readonly permission: ElementKind<RelatorPermission> = {
    name: 'Permission',
    // Shared records keep the people on a level in a field named after its id. The id therefore
    // has to be unique and stay the same when the level is renamed.
    fresh: () => newPermission(this.database.newId()),
    // Joins what applies: a new level with auto assign on may read "everybody has it, allows
    // nothing yet". If neither applies, the empty text becomes null and there is no note.
    note: (level) =>
      [level.autoAssign && 'everybody has it', this.allowsNothing(level) && 'allows nothing yet'].filter(Boolean).join(', ') || null,
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      {
        label: 'Auto assign',
        key: 'autoAssign',
        control: 'toggle',
        help: 'When auto assign is on, this level of permission will be assigned to anyone viewing the implementation.',
      },
      {
        label: 'Whoever has this level can’t see or do anything yet. Choose below what they may.',
        control: 'warning',
        when: this.allowsNothing,
      },
      this.may('View', 'readForms'),
      this.may('Add', 'createForms'),
      this.may('Edit', 'updateForms'),
      this.may('Delete', 'deleteForms'),
      { label: 'ID', control: 'reading', text: ({ id }) => id },
    ],
  };
  private readonly assignment: ElementKind<RelatorAssignment> = {
    name: 'Assignment',
    fresh: () => newAssignment(this.database.newId()),
    icon: ({ icon }) => icon,
    rows: [
      { label: 'Name', key: 'name', control: 'text' },
      { label: 'Cannot add manually', key: 'noManualManagement', control: 'toggle' },
      { label: 'Icon', key: 'icon', control: 'icon' },
    ],
  };

  /**
   * Stands below `assignment` and `permission`, and above `form`, because fields are set in the
   * order they are written and each of these is read straight away.
   */
  protected readonly tabs: readonly EditorTab<RelatorRecord>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Description', key: 'description', control: 'textarea' },
        { label: 'Image', key: 'image', control: 'image' },
        { label: 'Icon', key: 'icon', control: 'icon' },
        {
          label: 'Base form',
          key: 'baseFormId',
          control: 'choice',
          choices: this.baseForms,
          expected: true,
          help: 'What members fill in about each one. Forms stand here once “Subordinate” is on in their settings.',
        },
      ],
    },
    {
      value: 'implementations',
      label: 'Implementations',
      rows: [
        {
          label: 'Who can create',
          key: 'whoCanCreate',
          control: 'choice',
          choices: choices(['anyone', 'staff', 'segment']),
          expected: true,
        },
        {
          label: 'Who can create segment',
          key: 'whoCanCreatreSegment',
          control: 'choice',
          choices: recordChoices({ path: segmentsPath, name: 'name' }),
          // The segment matters only for this one choice, so the row is hidden for 'anyone' and
          // 'staff'. Hiding it doesn't itself clear a segment chosen earlier.
          when: ({ whoCanCreate }) => whoCanCreate === 'segment',
        },
        { label: 'Can create none message', key: 'canCreateNoneMessage', control: 'textarea' },
        {
          label: 'Cannot create none message',
          key: 'cannotCreateNoneMessage',
          control: 'textarea',
          when: ({ whoCanCreate }) => whoCanCreate !== 'anyone',
        },
      ],
    },
    {
      value: 'assignments',
      label: 'Assignments',
      rows: [{ label: 'Assignments', key: 'assignments', control: 'list', of: this.assignment }],
    },
    {
      value: 'permissions',
      label: 'Members',
      rows: [{ label: 'Permissions', key: 'permissions', control: 'list', of: this.permission, help: order }],
    },
  ];
  /**
   * The rules come from the same rows that draw the fields, so marking a row as required is enough
   * for the form to know it.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));

  /** Whoever holds nothing but a level that goes would lose what they share, so staff say where these people belong. */
  protected readonly keepsPeople = async (): Promise<boolean> => {
    const { permissions, name } = this.draft.record();
    // Compares by id, so renaming or moving a level doesn't count as deleting it. With a, b and c
    // stored and a and c in the draft, b is gone. A kind that was never stored has no levels to
    // lose and passes at once.
    const gone = (this.draft.stored()?.permissions ?? []).filter(({ id }) => !permissions.some((level) => level.id === id));
    if (!gone.length) return true;
    const levels = gone.map(({ id }) => id);
    let people = 0;
    const asked = firstValueFrom(this.cloud.post<{ people: number }>('relators/levels/only', { rid: this.draft.id(), levels }));
    // Without a count nobody can tell who would be shut out, so a failed request answers false,
    // just as cancelling does.
    if (!(await this.feedback.saved(asked.then((answer) => (people = answer.people))))) return false;
    // Everybody on the deleted levels also holds one that stays, so there is nothing to ask.
    if (!people) return true;

    const named = gone.map((level) => `“${level.name || 'unnamed'}”`).join(' and ');
    const header = gone.length > 1 ? 'Delete levels' : 'Delete level';
    const held = `${people} ${people === 1 ? 'person holds' : 'people hold'} only ${named}.`;
    const lost = `Without another level they can’t open what they share under “${name}” any more.`;
    // With every level deleted there is nowhere to move people, so the question is a plain yes or
    // no and the draft is left as it is.
    if (!permissions.length) return this.overlays.confirm(header, `${held} ${lost}`, 'Delete');
    // Offers the levels that stay as radio buttons with the first, and so the lowest, already
    // chosen. Pressing Move without looking thus gives people the least power.
    const { data, role } = await this.overlays.ask({
      header,
      message: `${held} ${lost} Move them to:`,
      inputs: permissions.map((level, place) => ({ type: 'radio', value: level.id, label: level.name || 'unnamed', checked: !place })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Don’t move', role: 'leave' },
        { text: 'Move', role: 'move' },
      ],
    });
    // "Move" brings the id of the chosen level, "Don't move" goes on without one, and anything
    // else, such as Cancel, answers false. "Move" without any values counts as cancelled too.
    const to = role === 'move' ? data?.values : null;
    if (role !== 'leave' && !to) return false;
    // Changes the draft alone, and so has to happen before the answer goes back to the editor
    // page. It builds a new object because a signal doesn't notice a change made inside the old
    // one.
    this.draft.record.update((relator) => ({ ...relator, permissions: withReplaced(relator.permissions, levels, to ?? '') }));
    return true;
  };
}
