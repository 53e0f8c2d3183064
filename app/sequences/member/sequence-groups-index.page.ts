/*
 * Lists the collections of sequences, in the order of their `index`, as rows built from a live
 * query. A row leads to the collection's sequences, and its action to the member's runs within
 * that collection.
 */
import { Component, inject } from '@angular/core';
import { features } from '#domain/collections';
import type { SequenceGroupRecord } from '#domain/sequences';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of sequences. */
@Component({
  selector: 'sequence-groups-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Groups', icon: 'timer' }">
      <app-member-list none="What you can follow step by step appears here." capitalize [of]="sequenceGroups" [row]="row" />
    </app-member-page>
  `,
})
export class SequenceGroupsIndex {
  private readonly database = inject(DATABASE);
  /**
   * The path comes from the shared feature table, not from a string written here, so a change
   * there moves this query along with it.
   */
  protected readonly sequenceGroups = live(() =>
    this.database.collection<SequenceGroupRecord>(features.sequences.collections.path).orderBy('index'),
  );
  /**
   * An arrow function in a field, so the list can call it by itself without losing `this`. Only
   * the heading needs a fallback; the other values go on as they are.
   */
  protected readonly row = ({ id, name, description, photo, icon }: SequenceGroupRecord): MemberRow => ({
    heading: name ?? '',
    line: description,
    image: photo,
    icon,
    link: `/sequencegroups/${id}`,
    actions: [{ icon: 'folder', label: 'Completions', link: `/mysequencecompletions/group/${id}` }],
  });
}
