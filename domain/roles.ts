/** Roles (authorization): the groups that make somebody staff. Other groups can't have these ids. */
export const roleIds = ['staff', 'manager', 'director', 'developer'] as const;
export type Role = (typeof roleIds)[number];

/** A developer sees more tools, but the role alone opens no staff page. */
export const isStaff = (groupIds: readonly string[]) => groupIds.some((id) => id === 'staff' || id === 'manager' || id === 'director');

export const isManager = (groupIds: readonly string[]) => groupIds.some((id) => id === 'manager' || id === 'director');
