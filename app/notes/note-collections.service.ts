import { Service, computed, inject } from '@angular/core';
import { byIndex } from '#domain/collections';
import { type CustomerNoteRecord, type NoteCollectionRecord, type NoteSide, notebooksPath, notesPath } from '#domain/notes';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import type { Query } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** All notebooks, in their order. */
@Service()
export class NoteCollectionsService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);

  private readonly stored = live(() => this.database.collection<NoteCollectionRecord>(notebooksPath), []);
  readonly noteCollections = computed(() => this.stored().toSorted(byIndex));
  readonly loading = this.stored.loading;
  readonly error = this.stored.error;

  returnNoteCollection(id: string | null): string {
    return this.noteCollections().find((notebook) => notebook.id === id)?.name ?? 'not found';
  }

  /** Whether this person may begin something in it. What they have written before stays theirs to read. */
  isOpen = (notebook: NoteCollectionRecord): boolean => this.auth.entersControls() || this.auth.checkAssetRestrictedPassed(notebook);

  /** Where notes of this side are seen afterwards. */
  notebooksOf(side: NoteSide): NoteCollectionRecord[] {
    return this.noteCollections().filter((notebook) => !!notebook.staff === (side === 'staff') && this.isOpen(notebook));
  }

  /**
   * This person's notes that none of their notebooks shows any more: staff have deleted it, or given it to the other side. Null until the
   * notebooks are known. Further ones count as gone if they aren't `shown`.
   */
  left(side: NoteSide, shown: (notebook: NoteCollectionRecord) => boolean = () => true): Query<CustomerNoteRecord> | null {
    const uid = this.auth.uid();
    if (!uid || this.loading() || this.error()) return null;
    const its = this.noteCollections().filter((notebook) => !!notebook.staff === (side === 'staff') && shown(notebook));
    return this.database
      .collection<CustomerNoteRecord>(notesPath(uid))
      .where('addedBy', '==', side)
      .where('collection', 'not-in', [null, ...its.map(({ id }) => id)]);
  }

  /** Where notes are to be moved. Null when the person thinks better of it. */
  async choose(side: NoteSide, message?: string): Promise<string | null> {
    const { data, role } = await this.overlays.ask({
      header: 'Choose',
      message,
      inputs: this.notebooksOf(side).map(({ id, name }) => ({ type: 'radio', value: id, label: name ?? 'unnamed' })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Move', role: 'move' },
      ],
    });
    return role === 'move' ? (data?.values ?? null) : null;
  }
}
