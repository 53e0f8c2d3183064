/** User records: profile, memberships and badges. */

/** `users/{uid}`: one for each account, made with it. Names are stored trimmed and in lower case. */
export interface UserRecord {
  id: string;
  uid: string;
  email: string;
  firstName?: string;
  lastName?: string;
  phone?: string;
  photo?: string;
  activeLocation?: string | null;
  stripeCustomerId?: string | null;
  signedUp?: Date;
  /** Absent before the first one. */
  lastPurchase?: Date | null;
  validatedEmail?: boolean;
  passwordUnknown?: boolean;
  version?: string;
  /** Has no account: somebody whom staff have met. */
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

/** As far as it is known. */
export const fullName = ({ firstName, lastName }: { firstName?: string | null; lastName?: string | null }): string =>
  [firstName, lastName].filter(Boolean).join(' ');

/** For staff's lists, in which a name that is missing can be seen. */
export const listedName = ({ firstName, lastName }: { firstName?: string | null; lastName?: string | null }): string =>
  `${firstName || 'fnu'} ${lastName || 'lnu'}`;

/** What members learn of each other. */
export type PersonRecord = Pick<UserRecord, 'uid' | 'firstName' | 'lastName' | 'photo'>;

/** `users/{uid}/groups/{groupId}`: belonging to a segment, a subscribable, a notification group or the staff. */
export interface MembershipRecord {
  id: string;
  name: string;
  index: number;
  type: 'group' | 'subscription' | 'notifications';
}

/** `users/{uid}/badges/badges` */
export interface BadgesRecord {
  newSupportMessages?: number;
  newVersion?: boolean;
}
