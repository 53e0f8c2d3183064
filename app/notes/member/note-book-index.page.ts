import { Component, computed, inject, input } from '@angular/core';
import { type CustomerNoteRecord, type NoteCollectionRecord, newNotebook, notesPath } from '#domain/notes';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { NoteCollectionsService } from '../note-collections.service';

/** The notebooks in which members write, or those in which staff write about them; of one collection or all. */
@Component({
  selector: 'note-book-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="note-collection-groups" />
      <app-member-list none="Notebooks appear here." [said]="name.collection()" from="notebooks" [of]="notebooks" [row]="row" />
    </app-member-page>
  `,
})
export class NoteBookIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly service = inject(NoteCollectionsService);
  readonly ncgid = input<string>();
  private readonly staff = pagePath().segments[0] === 'notecollections';

  protected readonly name = collectionName('notebooks', this.ncgid, { name: 'Collections', icon: 'list' });

  /** A note whose notebook staff have deleted, or that is closed to this person by now. */
  private readonly left = live(() => {
    const uid = this.auth.uid();
    if (!uid || this.service.loading() || !this.auth.viewerKnown()) return null;
    const listed = this.service.noteCollections().filter((notebook) => this.auth.checkAssetRestrictedPassed(notebook));
    return this.database
      .collection<CustomerNoteRecord>(notesPath(uid))
      .where('addedBy', '==', this.staff ? 'staff' : 'customer')
      .where('collection', 'not-in', [null, ...listed.map(({ id }) => id)])
      .limit(1);
  }, []);
  protected readonly notebooks = Object.assign(
    computed(() => [
      ...this.service
        .noteCollections()
        .filter(({ staff, groupId }) => !!staff === this.staff && (!this.ncgid() || groupId === this.ncgid())),
      ...(this.left().length
        ? [{ ...newNotebook(), name: 'All notes', description: 'Also those of earlier notebooks', icon: 'albums' }]
        : []),
    ]),
    { loading: this.service.loading, error: this.service.error },
  );
  protected readonly row = (notebook: NoteCollectionRecord): MemberRow => ({
    heading: notebook.name ?? '',
    line: notebook.description,
    image: notebook.image,
    icon: notebook.icon,
    link: `/${this.staff ? 'notes' : 'mynotes'}${notebook.id ? `/${notebook.id}` : ''}`,
    actions: notebook.showAssociatedSequenceCompletionsLink
      ? [{ icon: 'timer', label: 'Logs', link: `/mysequencecompletions/notecollection/${notebook.id}` }]
      : [],
  });
}
