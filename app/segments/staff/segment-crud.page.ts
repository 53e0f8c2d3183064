/*
 * Builds the editor of a single segment out of the shared editor page, a draft and a list of tabs.
 * The draft holds the record being edited, the form writes into that record, and the tabs supply
 * both the fields on screen and the rules that the form checks. The fields of the class depend on
 * each other in the order they stand: the tabs read the draft, and the form reads both. The tab
 * for implementing has its own component, shown once there is a stored segment to give it.
 */
import { Component, inject, input, signal } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { type SegmentRecord, newSegment } from '#domain/segments';
import { GroupsService } from '../../core/groups.service';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { restrictLines } from '../../kit/restrict-tab.component';
import { ImplementTabComponent } from './implement-tab.component';
import { segmentCollections } from './segment-collections';

/** Adds, edits and deletes one segment, and sets what its people see and save. */
@Component({
  selector: 'segment-crud',
  imports: [EditorPageComponent, EditorToolsComponent, ImplementTabComponent],
  template: `
    <app-editor-page
      heading="Segment"
      [listRoute]="draft.listRoute()"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added segment', saved: 'Saved segment' }"
      [help]="{ heading: 'Segment', paragraphs: [], lessons: 'segments' }"
      helpId="segment-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" type="segment" [feature]="draft.record()" [route]="draft.id() && '/group/' + draft.id()" />
      @if (segment() === 'implement' && draft.stored(); as stored) {
        <app-implement-tab [segment]="stored" />
      }
    </app-editor-page>
  `,
})
export class SegmentCrud {
  private readonly groups = inject(GroupsService);
  readonly ugid = input<string>();

  /**
   * Holds the value of the open tab, so it has to start with a value from the list of tabs. The
   * editor page writes to it as well.
   */
  protected readonly segment = signal('group');
  protected readonly draft = itemDraft<SegmentRecord>(segmentCollections, {
    // The id is passed as a function because inputs are not set yet while the fields of a class
    // are initialised; reading it here directly would give undefined.
    id: () => this.ugid(),
    fresh: newSegment,
    changeType: 'groups',
  });

  protected readonly tabs: readonly EditorTab<SegmentRecord>[] = [
    {
      value: 'group',
      label: 'Detail',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Description', key: 'description', control: 'text' },
        { label: 'Icon (non member)', key: 'icon', control: 'icon' },
        { label: 'Icon (member)', key: 'iconMember', control: 'icon' },
      ],
    },
    {
      value: 'join',
      label: 'Join',
      rows: [
        { label: 'App team', key: 'appTeam', control: 'toggle' },
        { label: 'Show existence', key: 'publiclyVisible', control: 'toggle' },
        {
          label: 'Allow self add',
          key: 'allowSelfAdd',
          control: 'toggle',
          // Joining freely and asking to join exclude each other: switching one on hides the
          // other's toggle until it is off again. A segment that isn't publicly visible offers
          // neither.
          when: ({ publiclyVisible, showRequestJoin }) => publiclyVisible && !showRequestJoin,
        },
        {
          label: 'Show request join',
          key: 'showRequestJoin',
          control: 'toggle',
          when: ({ publiclyVisible, allowSelfAdd }) => publiclyVisible && !allowSelfAdd,
        },
      ],
    },
    { value: 'implement', label: 'Implement', when: ({ id }) => !!id },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
    { value: 'settings', label: 'Settings', rows: [{ ...this.draft.collectionRow, label: 'Switch collection' }] },
  ];

  /**
   * The rules come from the same tabs that draw the fields, so a row marked as required is also
   * checked here.
   */
  protected readonly form = form(this.draft.record, (segment) => {
    rulesOf(this.tabs)(segment);
    // The name is checked against the groups service for a new segment only. One that has an id
    // already may keep its name, which would otherwise have to pass the test again on a later
    // edit.
    validate(segment.name, ({ value }) => {
      const message = this.draft.id() ? null : this.groups.nameProblem(value());
      return message ? { kind: 'name', message } : null;
    });
  });
}
