import { Component, computed, inject } from '@angular/core';
import { ActivatedRoute } from '@angular/router';
import type { NoteCollectionRecord } from '#domain/notes';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { NoteCollectionsService } from '../note-collections.service';

/** The notebooks in which members write, or those in which staff write about them; of one collection or all. */
@Component({
  selector: 'note-book-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="note-collection-groups" />
      <app-member-list [of]="notebooks" [row]="row" />
    </app-member-page>
  `,
})
export class NoteBookIndex {
  private readonly service = inject(NoteCollectionsService);
  private readonly address = inject(ActivatedRoute).snapshot;
  private readonly staff = this.address.url[0]!.path === 'notecollections';
  private readonly ncgid = this.address.paramMap.get('ncgid');

  protected readonly name = collectionName('notebooks', this.ncgid, { name: 'Collections', icon: 'list' });

  protected readonly notebooks = Object.assign(
    computed(() =>
      this.service.noteCollections().filter(({ staff, groupId }) => !!staff === this.staff && (!this.ncgid || groupId === this.ncgid)),
    ),
    { loading: this.service.loading, error: this.service.error },
  );
  protected readonly row = (notebook: NoteCollectionRecord): MemberRow => ({
    heading: notebook.name ?? '',
    line: notebook.description,
    image: notebook.image,
    icon: notebook.icon,
    link: `/${this.staff ? 'notes' : 'mynotes'}/${notebook.id}`,
    actions: notebook.showAssociatedSequenceCompletionsLink
      ? [{ icon: 'timer', label: 'Logs', link: `/mysequencecompletions/notecollection/${notebook.id}` }]
      : [],
  });
}
