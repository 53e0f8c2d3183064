import type { UserRecord } from './user-records.ts';

/** `users/{uid}/support/{id}`: what a member and the staff write to each other. */
export interface SupportMessageRecord {
  id: string | null;
  /** Who wrote it. */
  uid: string;
  firstName: string | null;
  lastName: string | null;
  profileImage: string | null;
  email: string | null;
  staff: boolean;
  /** The member whose chat it is. */
  customerUid: string;
  customerFirstName: string | null;
  customerLastName: string | null;
  customerProfileImage: string | null;
  customerActiveLocation: string | null;
  messageType: 'text';
  messageContent: string;
  sentAt: Date;
}

/** A message that a member sends to the staff. */
export function memberMessage(member: UserRecord, messageContent: string, sentAt = new Date()): SupportMessageRecord {
  const { uid, firstName = null, lastName = null, photo = null, email, activeLocation = null } = member;
  return {
    id: null,
    uid,
    firstName,
    lastName,
    profileImage: photo,
    email,
    staff: false,
    customerUid: uid,
    customerFirstName: firstName,
    customerLastName: lastName,
    customerProfileImage: photo,
    customerActiveLocation: activeLocation,
    messageType: 'text',
    messageContent,
    sentAt,
  };
}
