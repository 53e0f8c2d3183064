import { isRole } from '#domain/roles';
import type { Accounts, Change } from '../business.ts';

/** What makes somebody a colleague. */
export const roles = 'users/{uid}/groups/{group}';

/** Whether somebody leaves the staff with this change of their `roles`, also by deleting the account. */
export const losesLastRole = ({ rolesOf }: Pick<Accounts, 'rolesOf'>, { params, after }: Change) =>
  !after && isRole(params['group']) && !rolesOf(params['uid']!).length;
