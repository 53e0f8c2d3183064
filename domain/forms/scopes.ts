/** Where the records of an entity form are stored, and who may edit them. */

import type { FormRecord, ObjectType } from './form.ts';

interface ObjectScope {
  type: ObjectType;
  /** "Per app. Admins manage, only admins view" */
  per: string;
  rule: string;
}

/** Where the records of an entity form lie, and who works with them. The backend's table of rights says the same. */
export const objectScopes: readonly ObjectScope[] = [
  { type: 'staff', per: 'app', rule: 'Admins manage, only admins view' },
  { type: 'staff_display', per: 'app', rule: 'Admins manage, all users view' },
  { type: 'staff_user', per: 'user', rule: 'Admin can manage. Relevant user view' },
  { type: 'user_display', per: 'user', rule: 'Relevant user and admins manage and view' },
  { type: 'user', per: 'user', rule: 'Only relevant user can manage and view' },
  { type: 'relator', per: 'related group of users', rule: 'Only a specific group of users can manage and view' },
];

type Scoped = Pick<FormRecord, 'id' | 'object_type' | 'object_relevant_relator_id'>;

export interface Whose {
  uid?: string | null;
  /** The shared record in which a form of the scope "relator" was opened. */
  riid?: string | null;
}

/** Null where it isn't known whose records they are. */
export function objectsPath({ id, object_type, object_relevant_relator_id: rid }: Scoped, { uid, riid }: Whose = {}): string | null {
  if (!id) return null;
  switch (object_type) {
    case 'staff':
      return `custom/staff/${id}`;
    case 'staff_display':
      return `custom/display/${id}`;
    case 'staff_user':
      return uid ? `users/${uid}/custom/staff/${id}` : null;
    case 'user':
      return uid ? `users/${uid}/custom/user/${id}` : null;
    case 'user_display':
      return uid ? `users/${uid}/custom/display/${id}` : null;
    case 'relator':
      return rid && riid ? `relators/${rid}/implementations/${riid}/${id}` : null;
    default:
      return null;
  }
}

/** Whether something with this path can be a record of an entity form. Staff choose the ids of forms, so other collections may be called like one. */
export const isObjectPath = (path: string): boolean =>
  /^((users\/[^/]+\/)?custom\/(staff|user|display)|relators\/[^/]+\/implementations\/[^/]+)\/[^/]+\/[^/]+$/.test(path);

/** Records that only staff add, change and delete, whoever sees them. */
export const isStaffs = (type: ObjectType | null | undefined): boolean => !!type?.startsWith('staff');
