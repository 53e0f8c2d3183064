/*
 * Lists the sequences of the collection named by `sgid`, or all of them when the address has none.
 * The live query feeds `asMet`, whose result the list shows, and the same input settles the page's
 * title. Each row leads to the sequence, and its action to the member's runs of it.
 */
import { Component, inject, input } from '@angular/core';
import { features } from '#domain/collections';
import { type SequenceRecord, extentOf } from '#domain/sequences';
import { asMet } from '../../core/as-met';
import { live } from '../../core/live';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';

/** The sequences of a collection, or all of them. */
@Component({
  selector: 'sequences-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="sequencegroups" />
      <app-member-list
        none="What you can follow step by step appears here."
        [said]="name.collection()"
        from="sequences"
        [of]="sequences"
        [row]="row"
      />
    </app-member-page>
  `,
})
export class SequencesIndex {
  private readonly database = inject(DATABASE);
  readonly sgid = input<string>();

  /**
   * Takes the input itself and not its value, which isn't set yet while the fields are
   * initialised.
   */
  protected readonly name = collectionName('sequences', this.sgid, { name: 'Sequences', icon: 'timer' });

  protected readonly sequences = asMet('sequences').all(
    live(() => {
      const all = this.database.collection<SequenceRecord>(features.sequences.items.path);
      // The condition is added only when there is an `sgid`; comparing with undefined would not
      // mean "all". Either way the order is by `index`.
      return (this.sgid() ? all.where('groupId', '==', this.sgid()) : all).orderBy('index');
    }),
  );
  protected readonly row = (sequence: SequenceRecord): MemberRow => ({
    heading: sequence.name ?? '',
    line: extentOf(sequence),
    image: sequence.image,
    icon: sequence.icon,
    link: `/sequences/${sequence.id}`,
    actions: [{ icon: 'folder', label: 'Completions', link: `/mysequencecompletions/sequence/${sequence.id}` }],
  });
}
