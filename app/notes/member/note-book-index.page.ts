/*
 * Lists the notebooks of one side, staff or members, as the first segment of the address tells,
 * narrowed to one collection if the address names it. The notebooks come from
 * NoteCollectionsService. A separate query looks for notes left outside them, and if it finds one,
 * a last row leads to all notes.
 */
import { Component, computed, inject, input } from '@angular/core';
import { type NoteCollectionRecord, newNotebook } from '#domain/notes';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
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
      <app-member-list none="Notebooks appear here." [said]="name.collection()" from="notebooks" [of]="notebooks" [row]="row" />
    </app-member-page>
  `,
})
export class NoteBookIndex {
  private readonly auth = inject(AuthService);
  private readonly service = inject(NoteCollectionsService);
  /**
   * Without it the filter lets the notebooks of every group through.
   */
  readonly ncgid = input<string>();
  private readonly staff = pagePath().segments[0] === 'notecollections';

  protected readonly name = collectionName('notebooks', this.ncgid, { name: 'Collections', icon: 'list' });

  /** A note that stands in none of these notebooks, or in one that is closed to this person by now. */
  private readonly left = live(() => {
    const isOpen = (notebook: NoteCollectionRecord) => this.auth.checkAssetRestrictedPassed(notebook);
    // Waits until the viewer is known, because isOpen asks the auth service about this person. One
    // note is enough, since only the emptiness of the result counts.
    return this.auth.viewerKnown() ? (this.service.left(this.staff ? 'staff' : 'customer', isOpen)?.limit(1) ?? null) : null;
  }, []);
  /**
   * The !! makes a missing staff flag count as false, so such a notebook belongs to the members'
   * side. Loading and error are those of the service, not of the query for left notes.
   */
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
  /**
   * A notebook without an id gets the bare address: on the staff side the id n1 leads to
   * /notes/n1, and no id leads to /notes.
   */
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
