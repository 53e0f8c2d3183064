import type { Data } from '#domain/documents';
import { cleanEmail } from '../accounts/accounts.ts';
import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import type { Business } from '../business.ts';

const nobody = { firstName: null, lastName: null, typedNames: null, email: null, phone: null, photo: null, note: null };
const noPicture = { photo: null };

/** Paid or unpaid sales have to be kept for accounting, with the name. */
const isOwed = ({ paid, status, bookableItem }: Data) => paid || (status !== 'cancelled' && bookableItem?.price > 0);

/** What is kept after an account is deleted (GDPR, erasure), in each collection, and which fields are removed. */
const kept: [collection: string, whose: string, without: (record: Data) => Data][] = [
  ...['bookings', 'bookingsArchive'].map((name): (typeof kept)[number] => [name, 'uid', (one) => (isOwed(one) ? noPicture : nobody)]),
  ...['orders', 'ordersArchive', 'subscriptions'].map((name): (typeof kept)[number] => [name, 'uid', () => noPicture]),
  ...['subscriptionPayments', 'subscriptionPaymentsArchive'].map((name): (typeof kept)[number] => [
    ...([name, 'uid'] as const),
    () => ({ subscription: noPicture }),
  ]),
  // a signed waiver stays valid for the past
  ...['formSubmissions', 'formSubmissionArchive'].map((name): (typeof kept)[number] => [name, 'uid', () => ({ profileImage: null })]),
  // messages stay, without the name, as others have answered them
  ['interactions', 'senderUid', () => ({ senderName: 'Deleted account', senderProfileImage: null })],
  ['engagements', 'uid', () => ({ displayName: 'Deleted account', profileImage: null })],
];

export function cleanUpDeletedAccounts(business: Business) {
  const { documents, outbox } = business;

  afterAccountDeleted(business, 'records of a deleted person', async (uid) => {
    for (const [collection, whose, without] of kept) {
      const paths = await documents.seek({ collection, where: [{ field: whose, op: '==', value: uid }], order: [] });
      for (const path of paths) {
        const record = documents.read(path);
        if (record) await documents.write([{ type: 'merge', path, data: without(record) }]);
      }
    }
  });

  afterAccountDeleted(business, 'messages to a deleted person', (uid, { email, phone, internationalPhone }) => {
    const isShared = (number: string) =>
      documents.query({ collection: 'users', where: [{ field: 'phone', op: '==', value: number }], order: [], limit: 1 }).length > 0;
    const number: string | null = phone && !isShared(phone) ? internationalPhone : null;
    return outbox.forget([uid, ...(email ? [cleanEmail(email)] : []), ...(number ? [number] : [])]);
  });
}
