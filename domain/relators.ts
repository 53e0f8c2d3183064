/** Shared records ("relators"): what each level of membership allows (permissions). */

import type { Data } from './documents.ts';
import { answerKey } from './forms/answers.ts';
import type { FormRecord } from './forms/form.ts';

/** A level at which people share a record. Its lists name forms, or "members" or "assignments". */
export const newPermission = (id: string) => ({
  id,
  name: null as string | null,
  readForms: [] as string[],
  createForms: [] as string[],
  updateForms: [] as string[],
  deleteForms: [] as string[],
  autoAssign: false,
});

export type RelatorPermission = ReturnType<typeof newPermission> & {
  /** Levels that staff have deleted. Who held nothing else came to this one. */
  replaces?: string[];
};

/** A role that people can have for one object, such as "responsible". */
export const newAssignment = (id: string) => ({
  id,
  name: null as string | null,
  requiresReview: false,
  onReviewSetUserAsAssignment: null as string | null,
  noManualManagement: false,
  icon: null as string | null,
});

export type RelatorAssignment = ReturnType<typeof newAssignment>;

/** `relators/{rid}`: a kind of shared record that staff define. */
export const newRelator = () => ({
  id: null as string | null,
  name: null as string | null,
  description: null as string | null,
  icon: null as string | null,
  image: null as string | null,
  index: 0,
  baseFormId: null as string | null,
  baseFormNameFieldId: null as string | null,
  whoCanCreate: null as 'anyone' | 'staff' | 'segment' | null,
  whoCanCreatreSegment: null as string | null,
  canCreateNoneMessage: null as string | null,
  cannotCreateNoneMessage: null as string | null,
  customPageId: null as string | null,
  /** Lowest power first. */
  permissions: [] as RelatorPermission[],
  assignments: [] as RelatorAssignment[],
});

export type RelatorRecord = ReturnType<typeof newRelator>;

/** `relators/{rid}/implementations/{riid}`: one shared record. Each level's id names the list of those who hold it. */
export type RelatorImplementationRecord = Data & {
  id: string;
  name: string;
  /** The shared record of another kind under which it was made, which the backend remembers with its kind and form. */
  parent: string | null;
  parentRelator?: string;
  parentForm?: string;
};

export const implementationsPath = (rid: string) => `relators/${rid}/implementations`;

const letters = { c: 'createForms', r: 'readForms', u: 'updateForms', d: 'deleteForms' } as const;
export type PermissionLetter = keyof typeof letters;

type Levels = Pick<RelatorRecord, 'permissions'>;

/** The field with the people assigned under this role. */
export const assigneesField = ({ id }: Pick<RelatorAssignment, 'id'>) => `${id}Uids`;

export const peopleIn = (list: unknown): string[] => (Array.isArray(list) ? list : []);

const returnPermissionAppropriate = (entry: string, letter: PermissionLetter, level: RelatorPermission): boolean =>
  level[letters[letter]]?.includes(entry) ?? false;

/** The id of the highest level that somebody holds. */
export const returnPeakPermission = (uid: string, { permissions }: Levels, shared: Data): string | undefined =>
  permissions.findLast(({ id }) => peopleIn(shared[id]).includes(uid))?.id;

/** A level includes those below it, except one that everybody gets automatically. */
function returnUsersPermissions(peak: string | undefined, { permissions }: Levels): RelatorPermission[] {
  const place = permissions.findIndex(({ id }) => id === peak);
  return place < 0 ? permissions.filter(({ autoAssign }) => autoAssign).slice(0, 1) : permissions.slice(0, place + 1);
}

/** Whether those at this level can do nothing yet: neither it nor a level below it names anything. One that is new stands above all. */
export function allowsNothing(level: RelatorPermission, { permissions }: Levels): boolean {
  const place = permissions.findIndex(({ id }) => id === level.id);
  const below = place < 0 ? permissions : permissions.slice(0, place);
  return [...below, level].every((one) => Object.values(letters).every((list) => !one[list]?.length));
}

/** Who holds one of these levels, and none of the `others`. */
export function holdOnly(levels: readonly string[], others: readonly string[], shared: Data): string[] {
  const on = (ids: readonly string[]) => new Set(ids.flatMap((id) => peopleIn(shared[id])));
  const safe = on(others);
  return [...on(levels)].filter((uid) => !safe.has(uid));
}

/** The levels as they are stored once people move from those that are `gone` to another one. */
export function withReplaced(permissions: readonly RelatorPermission[], gone: readonly string[], by: string): RelatorPermission[] {
  return permissions.map((level) => {
    const before = level.replaces ?? [];
    const others = before.filter((id) => !gone.includes(id));
    if (level.id === by) return { ...level, replaces: [...others, ...gone] };
    // What stays the same object gives way to others who delete it
    return others.length === before.length ? level : { ...level, replaces: others };
  });
}

/** Whose rights are asked for. Guests have none. */
export interface Sharer {
  uid: string | null;
  staff: boolean;
}

/** What somebody may do in one shared record. */
export interface SharedRights {
  peak: RelatorPermission | null;
  levels: RelatorPermission[];
  isPermissionAvailable(entry: string | null | undefined, letter: PermissionLetter): boolean;
}

export function rightsIn(relator: Levels, shared: Data, { uid, staff }: Sharer): SharedRights {
  const peak = uid ? returnPeakPermission(uid, relator, shared) : undefined;
  const levels = uid ? returnUsersPermissions(peak, relator) : [];
  return {
    peak: relator.permissions.find(({ id }) => id === peak) ?? null,
    levels,
    isPermissionAvailable: (entry, letter) =>
      staff || (!!entry && levels.some((level) => returnPermissionAppropriate(entry, letter, level))),
  };
}

/** Whether this person may give others a level: only one that they hold themselves. */
export const mayGive = (relator: Levels, rights: SharedRights, levelId: string, who: Sharer): boolean =>
  rights.isPermissionAvailable('members', 'c') && reaches(relator, rights, levelId, who);

/** Whether this person may take somebody off a level: only who holds no higher one than they do. */
export const mayTakeOff = (relator: Levels, shared: Data, rights: SharedRights, uid: string, who: Sharer): boolean =>
  rights.isPermissionAvailable('members', 'd') && reaches(relator, rights, returnPeakPermission(uid, relator, shared), who);

function reaches({ permissions }: Levels, { levels }: SharedRights, levelId: string | undefined, { staff }: Sharer): boolean {
  const place = permissions.findIndex(({ id }) => id === levelId);
  return place >= 0 && (staff || permissions.slice(0, place + 1).every((level) => levels.includes(level)));
}

/** The lists that change when somebody gets a level: it brings those beneath it along. */
export function withMember({ permissions }: Levels, shared: Data, levelId: string, uid: string): Record<string, string[]> {
  const place = Math.max(
    permissions.findIndex(({ id }) => id === levelId),
    permissions.findLastIndex(({ id }) => peopleIn(shared[id]).includes(uid)),
  );
  const lacking = permissions.slice(0, place + 1).filter(({ id }) => !peopleIn(shared[id]).includes(uid));
  return Object.fromEntries(lacking.map(({ id }) => [id, [...peopleIn(shared[id]), uid]]));
}

/** A relator without levels can't have records: nobody would have access. */
export function mayCreate(
  relator: Pick<RelatorRecord, 'whoCanCreate' | 'whoCanCreatreSegment' | 'permissions'>,
  who: Sharer,
  isIn: (group: string) => boolean,
) {
  const { whoCanCreate, whoCanCreatreSegment: segment } = relator;
  if (!who.uid || !relator.permissions.length) return false;
  if (whoCanCreate === 'staff') return who.staff;
  return whoCanCreate === 'anyone' || (whoCanCreate === 'segment' && !!segment && (segment === 'all' || isIn(segment)));
}

type BaseForm = Pick<
  FormRecord,
  'items' | 'object_property' | 'object_heading_property' | 'object_subheading_property' | 'object_image_property'
>;

/** Reserved fields of a shared record. No question may use these names. */
export const reservedKeys = ['id', 'index', 'parent', 'parentRelator', 'parentForm'];

type Answered = Pick<FormRecord, 'items' | 'object_property'> | null | undefined;

/** The fields of an object that its form answers. */
export const objectKeys = (form: Answered): string[] =>
  (form?.items ?? []).map((field) => answerKey(field, form!.object_property)).filter((key) => key && key !== 'id');

/** The fields of a shared record that answer its base form. */
export const answerKeys = (form: Answered, { permissions }: Levels): string[] => {
  const taken = [...reservedKeys, ...permissions.map(({ id }) => id)];
  return objectKeys(form).filter((key) => !taken.includes(key));
};

/** What the fields of a base form hold, as a shared record keeps it: nothing is converted. */
export function answersIn(form: Pick<FormRecord, 'items' | 'object_property'>, relator: Levels): Data {
  const keys = answerKeys(form, relator);
  const answers = form.items.map(({ value, ...field }) => [answerKey(field, form.object_property), value ?? null] as const);
  return Object.fromEntries(answers.filter(([key]) => keys.includes(key)));
}

type Tied = Pick<FormRecord, 'id' | 'index' | 'object_relevant_relator_id' | 'object_parent_relator_id'>;

/**
 * How a form belongs to a relator: as its base form, as a link to records of another relator, or for objects attached to it. Null for a
 * link from another relator to this one.
 */
export function partOf({ id, baseFormId }: Pick<RelatorRecord, 'id' | 'baseFormId'>, form: Tied): 'base' | 'link' | 'attached' | null {
  if (form.id === baseFormId) return 'base';
  if (form.object_parent_relator_id) return form.object_parent_relator_id === id ? 'link' : null;
  return form.object_relevant_relator_id === id ? 'attached' : null;
}

/** The forms of a kind of shared record in the order of staff; of those with the same place, the base form first. */
export function formsOf<F extends Tied>(relator: Pick<RelatorRecord, 'id' | 'baseFormId'>, forms: readonly F[]): F[] {
  const its = new Map(forms.filter((form) => partOf(relator, form)).map((form) => [form.id, form]));
  const isBase = ({ id }: F) => Number(id === relator.baseFormId);
  return [...its.values()].sort((a, b) => a.index - b.index || isBase(b) - isBase(a));
}

/** The part of a shared record that a person may see, or null. `isFound`: they may see records made under it, and so find it, too. */
export function visiblePart(relator: RelatorRecord, base: BaseForm | null, shared: Data, who: Sharer, isFound: () => boolean): Data | null {
  if (who.staff) return shared;
  const { levels, isPermissionAvailable } = rightsIn(relator, shared, who);
  if (!who.uid || (!levels.length && !isFound())) return null;
  const summary = [base?.object_heading_property, base?.object_subheading_property, base?.object_image_property];
  const keys = [...reservedKeys, ...(isPermissionAvailable(relator.baseFormId, 'r') ? answerKeys(base, relator) : summary)];
  const part: Data = {};
  for (const key of keys) if (key && Object.hasOwn(shared, key)) part[key] = shared[key];
  const all = isPermissionAvailable('members', 'r') || isPermissionAvailable('assignments', 'r');
  for (const { id } of relator.permissions) {
    if (shared[id]) part[id] = all ? shared[id] : peopleIn(shared[id]).filter((uid) => uid === who.uid);
  }
  return part;
}

/** The part of an object that a person may see. */
export function visibleObject({ assignments }: Pick<RelatorRecord, 'assignments'>, object: Data, who: Sharer, rights: SharedRights): Data {
  if (rights.isPermissionAvailable('assignments', 'r')) return object;
  const part = { ...object };
  for (const type of assignments ?? []) {
    const field = assigneesField(type);
    if (part[field]) part[field] = peopleIn(part[field]).filter((uid) => uid === who.uid);
  }
  return part;
}
