/** Groups that rules can name: segments, subscribables, notification topics and roles. */

/** Anything that a membership can point at: a group of people, a subscribable, a notification topic or a role. */
export interface CatalogueGroup {
  id: string;
  name: string;
  index?: number;
  publiclyVisible?: boolean;
  [key: string]: unknown;
}

export const reservedGroups: readonly CatalogueGroup[] = [
  { name: 'staff', id: 'staff', index: 0 },
  { name: 'manager', id: 'manager', index: 1 },
  { name: 'director', id: 'director', index: 1 },
  { name: 'developer', id: 'developer', index: 1 },
];

interface GroupSources {
  groups: readonly CatalogueGroup[];
  subscribables: readonly CatalogueGroup[];
  notificationtopics: readonly CatalogueGroup[];
}

/** The one list from which staff pick groups. */
export const allGroups = ({ groups, subscribables, notificationtopics }: GroupSources): CatalogueGroup[] => [
  ...groups,
  ...subscribables,
  ...notificationtopics,
  ...reservedGroups,
];

/** Groups that this person may know of: the public ones, and those that they are in. */
export const visibleGroups = (groups: readonly CatalogueGroup[], memberships: readonly string[]) =>
  groups.filter((group) => group.publiclyVisible === true || memberships.includes(group.id));

/** Whether a group name is free. Compared exactly: pass lower case to ignore the case. */
export function checkGroupName(name: string | null | undefined, sources: GroupSources): { available: boolean; error: string | null } {
  const taken = (groups: readonly CatalogueGroup[]) => groups.some((group) => group.name === name);
  const exists = (where: string) => `name unavailable: a group named '${name}' already exists in your ${where}`;
  const refused = (error: string) => ({ available: false, error });

  if (!name) return refused('group name cannot be empty.');
  if (taken(sources.subscribables)) return refused(exists('subscribables'));
  if (taken(sources.groups)) return refused(exists('custom user groups'));
  if (taken(sources.notificationtopics)) return refused(exists('custom notification groups'));
  if (taken(reservedGroups)) return refused(`name unavailable: the name '${name}' is a reserved group name.`);
  return { available: true, error: null };
}
