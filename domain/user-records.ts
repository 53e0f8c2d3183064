/** User records: profile, memberships and badges; how people are called. */

import { capitalise, storedName, typedName } from './users.ts';

/** `users/{uid}`: one for each account, made with it. Names are stored trimmed and in lower case. */
export interface UserRecord {
  id: string;
  uid: string;
  email: string;
  firstName?: string;
  lastName?: string;
  /** As they were typed, for showing: "McKenzie". The backend keeps it. A name that has changed since then counts no more. */
  typedNames?: TypedNames | null;
  /** As it was typed. */
  phone?: string;
  /** The same as it is dialled from everywhere, "+61412345678". The backend keeps it. */
  internationalPhone?: string | null;
  /** By what staff find them: `people-search.ts`. The backend keeps it. */
  searchTexts?: string[];
  photo?: string;
  activeLocation?: string | null;
  stripeCustomerId?: string | null;
  signedUp?: Date;
  /** Absent before the first one. */
  lastPurchase?: Date | null;
  validatedEmail?: boolean;
  passwordUnknown?: boolean;
  version?: string;
  /** Has no account: somebody whom staff have met. With an address the backend makes one, under the same id. */
  noAuth?: boolean;
  /** Came with a list or from another system, and from which one. */
  import?: boolean;
  source?: string | null;
  phoneHome?: string | null;
  /** The segment of staff, and the one among them, who look after this member. */
  teamOwnerId?: string | null;
  staffOwnerId?: string | null;
  linkLinkedin?: string | null;
  linkFacebook?: string | null;
  linkInstagram?: string | null;
  linkTwitter?: string | null;
  linkTiktok?: string | null;
}

/** Whether the app can tell somebody anything. Null: a record that isn't there. */
export const hasAccount = (person: Pick<UserRecord, 'noAuth'> | null): boolean => !!person && !person.noAuth;

/** Whoever knows an address can sign up with it. Who got their account from staff is known, and so is who has paid here. */
export const mayBeStranger = ({ noAuth, validatedEmail, passwordUnknown }: Partial<UserRecord>): boolean =>
  !noAuth && !validatedEmail && !passwordUnknown;

export interface TypedNames {
  firstName?: string;
  lastName?: string;
}

export interface Named {
  firstName?: string | null;
  lastName?: string | null;
  typedNames?: TypedNames | null;
}

/** As stored, and as far as it is known. */
export const fullName = ({ firstName, lastName }: Named): string => [firstName, lastName].filter(Boolean).join(' ');

/** One of somebody's names as people read it. */
export function shownName(person: Named | null | undefined, field: 'firstName' | 'lastName'): string {
  const [name, typed] = [person?.[field], person?.typedNames?.[field]].map((text) => String(text ?? '').trim()) as [string, string];
  return typed && storedName(typed) === storedName(name) ? typed : capitalise(name);
}

/** Both, or nothing where somebody has told none. */
export const toldName = (person: Named | null | undefined): string =>
  [shownName(person, 'firstName'), shownName(person, 'lastName')].filter(Boolean).join(' ');

/**
 * What people read as somebody's name. Who has told none is their email address where that is known, on staff's pages and their own,
 * and "Member" elsewhere.
 */
export const nameOf = (person: (Named & { email?: string | null }) | null | undefined): string =>
  toldName(person) || person?.email || 'Member';

/** What tells people of the same name apart. Who has told no name is their address already. */
export const contactOf = (person: Pick<UserRecord, 'email' | 'phone'> & Named): string =>
  [person.email, person.phone].filter((text) => text && text !== nameOf(person)).join(' | ');

/** A name that a record keeps as one text. Older ones have it in small letters. */
export const keptName = (text: string | null | undefined): string => (text?.includes('@') ? text : typedName(text ?? '')) || 'Member';

/** What members learn of each other. */
export type PersonRecord = Pick<UserRecord, 'uid' | 'firstName' | 'lastName' | 'typedNames' | 'photo'>;

/** `users/{uid}/groups/{groupId}`: belonging to a segment, a subscribable, a notification group or the staff. */
export interface MembershipRecord {
  id: string;
  name: string;
  index: number;
  type: 'group' | 'subscription' | 'notifications';
  /** Came with a list, which starts no automation. */
  import?: boolean;
}

/** `users/{uid}/badges/badges` */
export interface BadgesRecord {
  newSupportMessages?: number;
  newVersion?: boolean;
}
