/** Roles (authorization): the groups that make somebody staff. Other groups can't have these ids. */
export const roleIds = ['staff', 'manager', 'director', 'developer'] as const;
export type Role = (typeof roleIds)[number];

export const isRole = (group: unknown): group is Role => roleIds.some((role) => role === group);

/** Whether a document at this path gives somebody a role. */
export function isRolePath(path: string): boolean {
  const [users, , groups, group, ...more] = path.split('/');
  return users === 'users' && groups === 'groups' && isRole(group) && more.length === 0;
}

/** A developer sees more tools, but the role alone opens no staff page. */
export const isStaff = (groupIds: readonly string[]) => groupIds.some((id) => id === 'staff' || id === 'manager' || id === 'director');

export const isManager = (groupIds: readonly string[]) => groupIds.some((id) => id === 'manager' || id === 'director');
