import type { Data } from '#domain/documents';
import { formsPath } from '#domain/forms/form';
import {
  type RelatorRecord,
  type Sharer,
  type SharedRights,
  implementationsPath,
  rightsIn,
  visibleObject,
  visiblePart,
} from '#domain/relators';
import { isStaff } from '#domain/roles';
import type { Writer } from '../business.ts';
import type { Right, Situation } from './rights.ts';

/** Holds a new number whenever somebody's rights in a shared record have changed. */
export const rightsChangedPath = 'relatorRights/changed';

export const sharerOf = (caller: Writer | null): Sharer => ({ uid: caller?.uid ?? null, staff: isStaff(caller?.roles ?? []) });

type Read = (path: string) => Data | null;

/** A shared record and what somebody may do in it, or null where one of both is gone. */
export function rightsAt(read: Read, rid: string | undefined, riid: string | undefined, who: Sharer) {
  const relator = read(`relators/${rid}`) as RelatorRecord | null;
  const shared = read(`${implementationsPath(rid ?? '')}/${riid}`);
  return relator && shared ? { relator, shared, rights: rightsIn(relator, shared, who) } : null;
}

/** Who may see the records that were made under another one. */
function sees(read: Read, { parent, parentRelator, parentForm }: Data, who: Sharer): boolean {
  if (!parent || !parentRelator || !parentForm) return false;
  const above = rightsAt(read, parentRelator, parent, who);
  return !!above?.rights.isPermissionAvailable(parentForm, 'r');
}

const asOf = ({ caller, read }: Situation) => `${caller?.uid} ${read(rightsChangedPath)?.['count'] ?? 0}`;

/** Everybody finds the shared records in which they have a level, and reads as much of them as that allows. */
export const sharer: Right = {
  says: 'those who share it',
  holds: ({ caller }) => caller !== null,
  asOf,
  part({ caller, params, records: [record], read }) {
    const relator = read(`relators/${params['rid']}`) as RelatorRecord | null;
    if (!relator || !record) return null;
    const who = sharerOf(caller);
    const base = relator.baseFormId ? read(`${formsPath}/${relator.baseFormId}`) : null;
    return visiblePart(relator, base as never, record, who, () => sees(read, record, who));
  },
};

export const objectSharer: Right = {
  says: 'those who share it',
  holds: (situation) => !!rightsTo(situation),
  asOf,
  part(situation) {
    const [object] = situation.records;
    const its = rightsTo(situation);
    return object && its ? visibleObject(its.relator, object, sharerOf(situation.caller), its.rights) : null;
  },
};

function rightsTo({ caller, params, read }: Situation): { relator: RelatorRecord; rights: SharedRights } | null {
  const its = rightsAt(read, params['rid'], params['riid'], sharerOf(caller));
  return its?.rights.isPermissionAvailable(params['form'], 'r') ? its : null;
}
