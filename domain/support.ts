/** The support chat between a member and the staff. */

import type { TypedNames, UserRecord } from './user-records.ts';

/** `users/{uid}/support/{id}`: what a member and the staff write to each other. */
export interface SupportMessageRecord {
  id: string | null;
  /** Who wrote it. */
  uid: string;
  firstName: string | null;
  lastName: string | null;
  typedNames?: TypedNames | null;
  profileImage: string | null;
  email: string | null;
  staff: boolean;
  /** The member whose chat it is. */
  customerUid: string;
  customerFirstName: string | null;
  customerLastName: string | null;
  customerProfileImage: string | null;
  customerActiveLocation: string | null;
  messageType: 'text' | 'image' | 'appointment';
  /** The text, or the address of the image. */
  messageContent: string | Appointment;
  /** The backend's time, so that an answer stands below its question whatever the phones' clocks say. */
  sentAt: Date;
  /** Kept by the backend: whether the member had asked nothing before that is still open. */
  opensRequest?: boolean;
  /** Kept by the backend: it opens a request, or comes a day after all in there was answered, as not everybody archives them. */
  asksAnew?: boolean;
  /** Kept by the backend: whether a push message or a mail has told the member of this answer. */
  told?: boolean;
}

export interface Appointment {
  /** When it begins, in ISO 8601. */
  content: string;
  /** Minutes. */
  length: number;
  location: string;
}

/** `osSupportRequests/{id}`: what a member has asked a location, until staff say that it is done. The backend keeps it. */
export interface SupportRequestRecord {
  id: string;
  uid: string;
  firstName: string | null;
  lastName: string | null;
  typedNames?: TypedNames | null;
  /** Many who write have told no name. Requests from before this was kept have none. */
  email?: string | null;
  photo: string | null;
  activeLocation: string | null;
  lastMessageContent: string | null;
  lastMessageFrom: string | null;
  lastMessageAt: Date | null;
  /** What nobody has answered yet. */
  unseenNoBadge: number;
}

export const supportPath = (uid: string) => `users/${uid}/support`;
export const supportRequestsPath = 'osSupportRequests';

/** Whose chat it is, as a message tells it. */
export type Customer = Pick<UserRecord, 'uid' | 'firstName' | 'lastName' | 'typedNames' | 'photo' | 'activeLocation'>;

type Sent = Pick<SupportMessageRecord, 'messageType' | 'messageContent'>;

function message(sender: UserRecord, customer: Customer, staff: boolean, { messageType, messageContent }: Sent): SupportMessageRecord {
  return {
    id: null,
    uid: sender.uid,
    firstName: sender.firstName ?? null,
    lastName: sender.lastName ?? null,
    typedNames: sender.typedNames ?? null,
    profileImage: sender.photo ?? null,
    email: sender.email,
    staff,
    customerUid: customer.uid,
    customerFirstName: customer.firstName ?? null,
    customerLastName: customer.lastName ?? null,
    customerProfileImage: customer.photo ?? null,
    customerActiveLocation: customer.activeLocation ?? null,
    messageType,
    messageContent,
    sentAt: new Date(),
  };
}

/** A message that a member sends to the staff. */
export const memberMessage = (member: UserRecord, text: string) =>
  message(member, member, false, { messageType: 'text', messageContent: text });

/** A message that a member gets from the staff. */
export const staffMessage = (staff: UserRecord, customer: Customer, sent: Sent) => message(staff, customer, true, sent);

/** The chat with a member, as staff see it. */
export const staffChat = (uid: string) => `/supportStaffResponder;uid=${uid}`;

/** Whether a message leads to the chat that the page at this address shows. */
export const isChatOpen = (address: string, route: unknown) =>
  typeof route === 'string' &&
  /^\/(support(StaffResponder;uid=\w+)?|staffSupport)$/.test(route) &&
  address.split(/;(?!uid=)|\?/)[0] === route;

interface TextPart {
  text: string;
  /** An address outside, or a page of the app. */
  link?: string;
}

const links = /\b(?:https?:\/\/|mailto:|tel:|sms:|geo:)[^\s<>"]+/gi;

/** A text cut up into what can be opened and what stands around it. What begins with "/" names a page of the app. */
export function textParts(text: string): TextPart[] {
  if (/^\/(?!\/)/.test(text)) return [{ text, link: text.trim() }];
  const parts: TextPart[] = [];
  let end = 0;
  for (const { 0: found, index } of text.matchAll(links)) {
    // The sentence around it ends, not the address
    const link = found.replace(found.includes('(') ? /(?<![.,;:!?'*_])[.,;:!?'*_]+$/ : /(?<![.,;:!?'*_)\]])[.,;:!?'*_)\]]+$/, '');
    if (index > end) parts.push({ text: text.slice(end, index) });
    parts.push({ text: link, link });
    end = index + link.length;
  }
  if (end < text.length) parts.push({ text: text.slice(end) });
  return parts;
}
