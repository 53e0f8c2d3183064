import type { NotificationRecord } from '#domain/notifications';
import type { Business, Message } from '../business.ts';
import { devicesInUse, devicesOf } from './devices.ts';
import { sharedLimits } from '../rate-limit.ts';
import { wordingOf } from './wording.ts';

type Parts = Pick<Business, 'documents' | 'accounts' | 'settings' | 'url'>;

/** Whether a push message reaches them while the app is closed. */
export const allowsPush = ({ documents }: Pick<Parts, 'documents'>, uid: string) => devicesInUse(documents, uid).length > 0;

/** Whether a push message shows at least in the open app. */
export const showsPush = ({ documents }: Pick<Parts, 'documents'>, uid: string) => devicesOf(documents, uid).length > 0;

/** Whether what becomes of their bookings reaches them. Who came with a list has a record, but no account: staff tell them. */
export const canBeTold = ({ accounts }: Pick<Parts, 'accounts'>, uid: string | null): uid is string => !!uid && !!accounts.byId(uid);

/** What one member has to know: a push message, or an email where no device allows that. The open app shows it in any case. */
export const messageTo = (business: Parts, uid: string, text: string, route: string): Message | null =>
  pushOrMail(business, uid, { title: null, description: text, route }, business.accounts.byId(uid)?.email);

/** The same with a title, and for an address that may be none. */
export function pushOrMail(
  business: Parts,
  uid: string,
  said: Pick<NotificationRecord, 'title' | 'description' | 'route'>,
  address: string | null | undefined,
): Message | null {
  const { push, email } = wordingOf(business, { ...said, imageUrl: null });
  const letter = address ? ({ ...email, to: address } as Message) : null;
  return showsPush(business, uid) ? ({ ...push, to: uid, ...(letter && { otherwise: letter }) } as Message) : letter;
}

/**
 * Whether one more mail may go to this address today of those that its member causes alone. People choose their address themselves, and a
 * script could fill the mailbox of a stranger, or use up what the mail service sends.
 */
export const mayCauseMail = (business: Pick<Business, 'clock' | 'documents'>, address: string): boolean =>
  sharedLimits(business).take(`mails caused for ${address}`, { most: 50, minutes: 24 * 60 });
