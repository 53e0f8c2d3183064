/*
 * Follows three catalogues, of groups, subscribables and notification topics, and merges them into
 * one list for lookups by id and name. Following starts once the person's own groups are loaded.
 * The rest is computed from these signals and the memberships, so it changes along with them.
 */
import { Injectable, computed, effect, inject } from '@angular/core';
import { CatalogueGroup, allGroups, checkGroupName, reservedGroups, visibleGroups } from '#domain/groups';
import { DATABASE } from '../platform/hosts';
import { AuthService } from './auth.service';
import { live } from './live';

/** Every group that a rule can name, and those that the person belongs to. */
@Injectable({ providedIn: 'root' })
export class GroupsService {
  private readonly database = inject(DATABASE);
  /**
   * Has to stand above mygroups, whose initialiser reads it at once.
   */
  private readonly auth = inject(AuthService);

  readonly mygroups = this.auth.myMemberships;
  readonly groups = this.follow('groups/groups/groups');
  readonly notificationtopics = this.follow('notificationSettings/notificationSettings/notificationTopics');
  private readonly subscribableRecords = this.follow('subscribables/subscribables/subscribables');
  /**
   * Their title goes under name, the key that nameProblem compares.
   */
  readonly subscribables = computed(() => this.subscribableRecords().map(({ title, id, index }) => ({ name: title as string, id, index })));
  readonly reserveddefaults = reservedGroups;

  readonly visibleGroups = computed(() => visibleGroups(this.groups(), this.auth.mygroups()));
  private readonly sources = computed(() => ({
    groups: this.groups(),
    subscribables: this.subscribables(),
    notificationtopics: this.notificationtopics(),
  }));
  readonly allgroups = computed(() => allGroups(this.sources()));
  /**
   * Asks subscribableRecords, since the computed subscribables has no loading of its own.
   */
  readonly loading = computed(() => [this.groups, this.subscribableRecords, this.notificationtopics].some(({ loading }) => loading()));

  constructor() {
    effect(() => {
      for (const { name, type } of this.mygroups()) console.debug(`in segment: ${name} - ${type}`);
    });
  }

  private follow(path: string) {
    // The signal is read inside the callback, so that the null gives way to the query when the
    // memberships arrive.
    return live(() => (this.auth.mygroupsloaded() ? this.database.collection<CatalogueGroup>(path) : null), []);
  }

  /** Everybody is in "all", guests too. */
  checkIfUserIsInGroup(id: string): boolean {
    return id === 'all' || this.auth.mygroups().includes(id);
  }

  returnGroup(id: string): CatalogueGroup | undefined {
    return this.allgroups().find((group) => group.id === id);
  }

  /** Why a new group can't have this name, or null. Names that differ only in capitals count as equal. */
  nameProblem(typed: string | null | undefined, id?: string): string | null {
    const name = typed?.trim().toLowerCase();
    // Leaving out the group with this id lets it keep its own name. Typed " Yoga " becomes "yoga"
    // and finds "YOGA", and the check below then gets "YOGA" as it is spelled there. Blank input
    // finds nothing and gives null.
    const same = name && this.allgroups().find((group) => group.id !== id && group.name?.toLowerCase() === name);
    return same ? this.checkIfGroupNameIsUsed(same.name).error : null;
  }

  checkIfGroupNameIsUsed(name: string | null | undefined) {
    return checkGroupName(name, this.sources());
  }
}
