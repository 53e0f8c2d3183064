/*
 * Compares what a business has stored with what its users were told, and with what the mail
 * server, the webhook and the card service saw. Five checks read the same lists of orders,
 * bookings and subscriptions and add a sentence to one shared list for whatever doesn't fit; an
 * empty list means that all agrees. The business must be at rest, since a message still on its way
 * would read as lost.
 */
import { isDeepStrictEqual } from 'node:util';
import { type Copied, type Owned, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import { sum, toCents } from '#domain/money';
import { balancesPath } from '#domain/rewards';
import type { Business } from '../../server/business.ts';
import type { Person } from '../business.ts';
import { classes, mats, places, readers, thanks } from './furnish.ts';

/** What was answered as done. */
export interface Answered {
  /**
   * Only what was answered belongs here. A record without an answer may exist as well, because the
   * answer can be lost after the write.
   */
  saved: { kind: Copied; record: Owned }[];
  cancelled: string[];
  news: string[];
}

interface Outside {
  people: readonly Person[];
  /** As the mail server took them. */
  mails: readonly string[];
  /** What the webhook was sent. */
  calls: readonly string[];
}

/** All that doesn't fit together in a business that has come to rest. */
export function disagreements(
  { db, documents }: { db: Business['db']; documents: Pick<Business['documents'], 'read' | 'query'> },
  answered: Answered,
  { people, mails, calls }: Outside,
): string[] {
  const wrong: string[] = [];
  // Collects instead of throwing, so that one run shows the disagreements side by side.
  const same = (what: string, found: unknown, expected: unknown) => {
    if (!isDeepStrictEqual(found, expected)) wrong.push(`${what}: ${JSON.stringify(found)} instead of ${JSON.stringify(expected)}`);
  };
  const all = (collection: string) => documents.query({ collection, where: [], order: [] });
  const [orders, bookings, subscriptions] = [all('orders'), all('bookings'), all('subscriptions')];

  function checkRecords() {
    for (const { kind, record } of answered.saved)
      same(`${kind}/${record.id} is there`, !!documents.read(copiesOf(kind, record).business), true);
    for (const id of answered.cancelled) same(`booking ${id}`, documents.read(`bookings/${id}`)?.['status'], 'cancelled');
    for (const [kind, records] of Object.entries({ orders, bookings, subscriptions })) {
      const members = people.flatMap(({ uid }) => all(`users/${uid}/${kind}`));
      // The count finds a member's copy that the business lacks; the comparison below finds one
      // that is missing or differs. Neither is enough alone.
      same(`members' ${kind}`, members.length, records.length);
      for (const record of records)
        same(
          `the member's ${kind}/${record['id']}`,
          members.find(({ id }) => id === record['id']),
          record,
        );
    }
  }

  // A cancelled booking gives back its place and its stamp, so only confirmed ones count for these
  // two.
  const coming = bookings.filter(({ status }) => status === 'confirmed');
  const matsIn = ({ cart }: Data) => sum(cart.map(({ quantity }: Data) => quantity));

  function checkPlaces() {
    for (let id = 0; id < classes; id++) {
      const taken = coming.filter(({ bookableItemId }) => bookableItemId === `${id}`).length;
      if (taken > places) wrong.push(`class ${id} has ${taken} people for ${places} places`);
    }
    // Orders of 2, 1 and 2 mats out of 60 must leave 55: less means a mat was taken without an
    // order, more that one was sold without being taken.
    same('mats left', documents.read('products/mat')!['inventoryTrackers'][0].number, mats - sum(orders.map(matsIn)));
  }

  function checkStamps() {
    for (const { uid } of people) {
      const [bought, booked] = [orders, coming].map((records) => records.filter((record) => record['uid'] === uid));
      // One stamp for each mat and each confirmed booking: 3 mats and 2 classes make 5. Who has no
      // balance yet counts as 0.
      same(`stamps of ${uid}`, documents.read(balancesPath(uid))?.['points'] ?? 0, sum([...bought!.map(matsIn), booked!.length]));
    }
  }

  /** What the card service has kept of each payment is what its records cost, and each day of a subscription is paid once. */
  function checkMoney() {
    const rows = db.prepare("SELECT record FROM local_cards WHERE kind = 'charge'").all();
    const kept = new Map<string, number>();
    for (const row of rows) {
      // The charge of a renewal has no payment of its own and goes by its invoice, whose id starts
      // with `in_`.
      const { payment, invoice, amount, amount_refunded: back } = JSON.parse(row['record'] as string) as Data;
      if (kept.has(payment ?? invoice)) wrong.push(`${payment ?? invoice} was charged twice`);
      kept.set(payment ?? invoice, amount - back);
    }
    // Adds up by payment, as classes booked together share one: those at 10 and 13 cost 2300
    // cents. Cancelled bookings stay in, less what was refunded.
    const cost = new Map<string, number>();
    for (const { paymentIntentId: id, price, bookableItem, refundedAmount = 0 } of [...orders, ...bookings])
      cost.set(id, (cost.get(id) ?? 0) + toCents((bookableItem?.price ?? price) - refundedAmount));
    // Ids from both sides are taken, so money kept without a record shows as well as a record
    // without money.
    for (const id of new Set([...cost.keys(), ...kept.keys()])) {
      if (!id.startsWith('in_')) same(`kept of ${id}`, kept.get(id) ?? 0, cost.get(id) ?? 0);
    }

    const paid = [...kept].flatMap(([id, amount]) => (id.startsWith('in_') && amount > 0 ? [id] : []));
    same('records of renewals', all('subscriptionPayments').map(({ invoice }) => invoice.data.object.id).sort(), paid.toSorted()); // prettier-ignore
    const expected = subscriptions.flatMap(({ subscriptionId }) => {
      const its = paid.filter((id) => id.startsWith(`in_${subscriptionId}_`));
      // Invoices are numbered by day from 0, so three of them must end in 0, 1 and 2. A skipped
      // day leaves a gap that doesn't match, and an invoice of an unknown subscription has no
      // counterpart.
      return its.map((_, day) => `in_${subscriptionId}_${day}`);
    });
    same('renewals', paid.toSorted(), expected.sort());
  }

  /** What a kill cut off before the mail server's answer is sent again, under the same id, by which mail services drop it. */
  function checkMessages() {
    const field = (text: string, name: string) => new RegExp(`^${name}: (.*)$`, 'm').exec(text)?.[1];
    // Keyed by Message-ID, so a mail that was sent again under its id counts once.
    const reached = new Map(mails.map((text) => [field(text, 'Message-ID'), { to: field(text, 'To'), subject: field(text, 'Subject') }]));
    const about = (subject: string) => [...reached.values()].filter((mail) => mail.subject === subject).map(({ to }) => to);
    const everybody = readers + people.length + 1;
    for (const id of answered.news) same(`news ${id} is there`, !!documents.read(`news/${id}`), true);
    // After days without power, staff are asked whether the rest should still go out
    const kept = db
      .prepare("SELECT message ->> '$.subject' AS subject, message ->> '$.to' AS reader FROM outbox WHERE waits = 'staff'")
      .all();
    // The id of a news item is also its title, and so the subject of its mails. Whoever got the
    // mail or has it waiting for staff counts as a reader; an item marked as missed must have
    // reached nobody.
    for (const { id, missed } of all('news')) {
      const late = kept.flatMap(({ subject, reader }) => (subject === id ? [reader as string] : []));
      same(`readers of news ${id}`, new Set([...about(id), ...late]).size, missed ? 0 : everybody);
      // The same reader twice would mean two mails with different ids, which a mail service would
      // deliver both.
      same(`mails of news ${id}`, about(id).length, new Set(about(id)).size);
    }
    same('thanks', about(thanks).length, orders.length);
    // The webhook may hear of an order more than once; it must not miss one or hear of one that
    // isn't stored.
    const told = new Set(calls.map((text) => JSON.parse(text).order_id as string));
    same('orders that the other system knows', [...told].sort(), orders.map(({ id }) => id as string).sort());
  }

  for (const check of [checkRecords, checkPlaces, checkStamps, checkMoney, checkMessages]) check();
  return wrong;
}
