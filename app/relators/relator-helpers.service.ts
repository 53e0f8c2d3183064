import { Service, computed, inject } from '@angular/core';
import type { Data } from '#domain/documents';
import {
  type RelatorImplementationRecord,
  type RelatorRecord,
  type SharedRights,
  type Sharer,
  implementationsPath,
  mayCreate,
  rightsIn,
} from '#domain/relators';
import { AuthService } from '../core/auth.service';
import { GroupsService } from '../core/groups.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import type { Query } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';

/** What every page of shared records asks: who may do what, and which ones are this person's. */
@Service()
export class RelatorHelpersService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);

  readonly viewer = computed<Sharer>(() => ({ uid: this.auth.uid(), staff: this.auth.entersControls() }));

  rightsIn(relator: Pick<RelatorRecord, 'permissions'>, shared: Data): SharedRights {
    return rightsIn(relator, shared, this.viewer());
  }

  canUserCreate(relator: RelatorRecord | null | undefined): boolean {
    return !!relator && mayCreate(relator, this.viewer(), (group) => this.groups.checkIfUserIsInGroup(group));
  }

  /** The records of a kind in which this person holds the lowest level, as whoever holds any does. */
  held({ id, permissions: [lowest] }: RelatorRecord): Query<RelatorImplementationRecord> | null {
    const { uid } = this.viewer();
    if (!lowest) console.warn('incorrectly set up... no permissions');
    if (!lowest?.id || !uid) return null;
    return this.database.collection<RelatorImplementationRecord>(implementationsPath(id!)).where([lowest.id], 'array-contains', uid);
  }

  /** Makes a shared record, which its maker holds alone, and gives the address at which it is filled in. */
  async addRelatorImplementation(rid: string, parent: string | null): Promise<string | null> {
    const id = this.database.newId();
    const added = this.database.doc(`${implementationsPath(rid)}/${id}`).set({ id, name: '', parent });
    if (!(await this.feedback.saved(added))) return null;
    return `/relators/${rid}/${id}?add=true${parent ? `&parent=${encodeURIComponent(parent)}` : ''}`;
  }
}
