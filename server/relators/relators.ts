import type { Data } from '#domain/documents';
import { compareValues } from '#domain/queries';
import {
  assigneesField,
  type PermissionLetter,
  peopleIn,
  type RelatorImplementationRecord,
  type RelatorRecord,
  returnPeakPermission,
  returnPermissionAppropriate,
  returnUsersPermissions,
} from '#domain/relators';
import type { Business, Guarded } from '../business.ts';
import { refuse } from '../documents/guards.ts';

type Allows = (entry: string, letter: PermissionLetter) => boolean;

const verbs = { c: 'add', r: 'see', u: 'change', d: 'remove' };

/** Members change a shared record as far as the levels allow that they hold in it. */
export function addRelators({ documents }: Business) {
  const open = ({ params, caller }: Guarded, shared: Data | null) => {
    const relator = documents.read(`relators/${params['rid']}`) as RelatorRecord | null;
    const peak = relator && shared && returnPeakPermission(caller?.uid ?? '', relator, shared as RelatorImplementationRecord);
    const levels = relator && shared ? returnUsersPermissions(peak ?? undefined, relator) : [];
    const allows: Allows = (entry, letter) => levels.some((level) => returnPermissionAppropriate(entry, letter, level));
    return { relator, allows };
  };

  documents.guard('relators/{rid}/implementations/{riid}', (write) => {
    const { before, after, trusted } = write;
    // Whoever begins one holds every level of it.
    if (trusted || !before) return;
    const { relator, allows } = open(write, before);
    const base = relator?.baseFormId ?? '';
    if (!after) return need(allows, 'd', base, 'this');
    const holders = relator?.permissions.map(({ id }) => id) ?? [];
    for (const field of changedFields(before, after)) {
      if (holders.includes(field)) needForPeople(allows, before[field], after[field], 'members');
      else need(allows, 'u', base, 'this');
    }
  });

  documents.guard('relators/{rid}/implementations/{riid}/{form}/{id}', (write) => {
    const { params, before, after, trusted } = write;
    if (trusted) return;
    const { relator, allows } = open(write, documents.read(`relators/${params['rid']}/implementations/${params['riid']}`));
    const form = params['form'] ?? '';
    if (!before) need(allows, 'c', form, 'this');
    if (!after) return ['u', 'd'].forEach((letter) => need(allows, letter as PermissionLetter, form, 'this'));
    const types = new Map(relator?.assignments.map((type) => [assigneesField(type), type]));
    for (const field of changedFields(before ?? {}, after)) {
      const type = types.get(field);
      if (type?.noManualManagement) refuse(`Nobody is assigned as "${type.name}" by hand.`);
      if (type) needForPeople(allows, before?.[field], after[field], 'assignments');
      else if (before) need(allows, 'u', form, 'this');
    }
  });
}

const changedFields = (before: Data, after: Data) =>
  [...new Set([...Object.keys(before), ...Object.keys(after)])].filter((field) => compareValues(before[field], after[field]) !== 0);

function need(allows: Allows, letter: PermissionLetter, entry: string, what: string) {
  if (!allows(entry, letter)) refuse(`You may not ${verbs[letter]} ${what} here.`);
}

function needForPeople(allows: Allows, before: unknown, after: unknown, what: 'members' | 'assignments') {
  const [old, now] = [peopleIn(before), peopleIn(after)];
  // Whoever may add nobody can't fill the list with anything else either.
  const isList = after == null || (Array.isArray(after) && new Set(after).size === after.length);
  if (!isList || now.some((uid) => !old.includes(uid))) need(allows, 'c', what, what);
  if (old.some((uid) => !now.includes(uid))) need(allows, 'd', what, what);
}
