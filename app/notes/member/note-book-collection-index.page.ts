/*
 * Lists the groups of notebooks in the order of their index, with a link from each row to the
 * notebooks of that group. One component serves both sides, and the first segment of the address
 * decides which side the links lead to.
 */
import { Component, inject } from '@angular/core';
import { features } from '#domain/collections';
import type { NoteCollectionGroupRecord } from '#domain/notes';
import { pagePath } from '../../core/address';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of notebooks. They lead to those that members write in, or to those in which staff write about them. */
@Component({
  selector: 'note-book-collection-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Groups', icon: 'list-circle' }">
      <app-member-list none="Notebooks appear here." [of]="collections" [row]="row" />
    </app-member-page>
  `,
})
export class NoteBookCollectionIndex {
  private readonly database = inject(DATABASE);
  /**
   * With the id g1, a first segment ending in -staff gives /notecollections/g1, and another gives
   * /mynotecollections/g1. NoteBookIndex tells its side by that same first segment, so the two
   * must agree.
   */
  private readonly notebooks = pagePath().segments[0]!.endsWith('-staff') ? 'notecollections' : 'mynotecollections';

  protected readonly collections = live(() =>
    this.database.collection<NoteCollectionGroupRecord>(features.notebooks.collections.path).orderBy('index'),
  );
  protected readonly row = ({ id, name, photo, icon }: NoteCollectionGroupRecord): MemberRow => ({
    heading: name ?? '',
    image: photo,
    icon,
    link: `/${this.notebooks}/${id}`,
  });
}
