import type { Data } from './documents.ts';

/** A level at which people share a record. Its lists name forms, or "members" or "assignments". */
export interface RelatorPermission {
  id: string;
  name: string | null;
  readForms: string[];
  createForms: string[];
  updateForms: string[];
  deleteForms: string[];
  autoAssign: boolean;
}

export interface RelatorAssignment {
  id: string;
  name: string | null;
  noManualManagement: boolean;
  icon: string | null;
}

/** `relators/{rid}`: a kind of shared record that staff define. */
export interface RelatorRecord {
  id: string;
  baseFormId: string | null;
  /** Lowest power first. */
  permissions: RelatorPermission[];
  assignments: RelatorAssignment[];
}

/** `relators/{rid}/implementations/{riid}`: one shared record. Each level's id names the list of those who hold it. */
export type RelatorImplementationRecord = Data & { id: string };

const letters = { c: 'createForms', r: 'readForms', u: 'updateForms', d: 'deleteForms' } as const;
export type PermissionLetter = keyof typeof letters;

/** What is assigned to an object under a type stands in this field. */
export const assigneesField = ({ id }: Pick<RelatorAssignment, 'id'>) => `${id}Uids`;

export const peopleIn = (list: unknown): string[] => (Array.isArray(list) ? list : []);

export const returnPermissionAppropriate = (entry: string, letter: PermissionLetter, level: RelatorPermission): boolean =>
  level[letters[letter]]?.includes(entry) ?? false;

/** The id of the highest level that somebody holds. */
export const returnPeakPermission = (
  uid: string,
  { permissions }: Pick<RelatorRecord, 'permissions'>,
  shared: RelatorImplementationRecord,
): string | undefined => permissions.findLast(({ id }) => peopleIn(shared[id]).includes(uid))?.id;

/** A level brings those beneath it along, but one that everybody gets by itself comes alone. */
export function returnUsersPermissions(peak: string | undefined, { permissions }: Pick<RelatorRecord, 'permissions'>): RelatorPermission[] {
  const place = permissions.findIndex(({ id }) => id === peak);
  return place < 0 ? permissions.filter(({ autoAssign }) => autoAssign).slice(0, 1) : permissions.slice(0, place + 1);
}
