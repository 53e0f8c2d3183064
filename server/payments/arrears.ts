import { dateText } from '#domain/dates';
import type { Data } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { fromCents, toCents } from '#domain/money';
import { type StatusStep, stepLists } from '#domain/status-steps';
import {
  type Arrears,
  type SubscriptionPaymentRecord,
  type SubscriptionRecord,
  subscriptionSettingsPath,
  whatFollows,
} from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import type { Business } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { priceText, zoneOf } from '../locations/location-of.ts';
import { messageTo } from '../messages/member-message.ts';
import { endLater, noteEnd, recordsOf } from './card-subscriptions.ts';
import type { Cards } from './cards.ts';
import { titleOf } from './invoice-taxes.ts';
import { type CardMembership, type UnpaidInvoice, hasEnded } from './provider.ts';

const day = 24 * 60 * 60 * 1000;

/** Why such a membership has ended, by which its member is told. */
const wasNotPaid = 'It was not paid for any more';

/** Staff can pause one membership, or all. The card service may know of neither. */
export const isPaused = ({ documents }: Pick<Business, 'documents'>, theirs: CardMembership, record?: Data): boolean =>
  theirs.isPaused || !!record?.['manualPause'] || !!documents.read(subscriptionSettingsPath)?.['allPaused'];

/** Memberships whose card was refused: their members hear of it once, and after the last try they end. */
export function watchArrears(business: Business, { provider }: Pick<Cards, 'provider'>) {
  const { clock, documents, matters, outbox } = business;

  const active = (id: string) => (recordsOf(documents, id) as SubscriptionRecord[]).filter(({ status }) => status === 'active');

  /** Whoever reads it first after the last try has a week to pay, as it may have been long ago. */
  function arrearsOf({ amount, currency, next }: UnpaidInvoice, known: Arrears | null | undefined): Arrears {
    const now = clock.now();
    const ends = next ? null : (known?.ends ?? new Date(now.getTime() + (known ? 1 : 7) * day));
    return { since: known?.since ?? now, amount: fromCents(amount), currency, next, ends };
  }

  /**
   * Brings the records in line with what is unpaid at the card service. What is `new` comes from a job alone: right after a refusal the
   * service doesn't know yet when it tries again.
   */
  async function note(theirs: CardMembership, which: 'known' | 'new' = 'known'): Promise<void> {
    for (const record of active(theirs.id)) {
      if (which === 'known' && !record.unpaid) continue;
      const unpaid = theirs.unpaid && !isPaused(business, theirs, record) ? arrearsOf(theirs.unpaid, record.unpaid) : null;
      if (textOf(unpaid) !== textOf(record.unpaid ?? null))
        await documents.write(changeCopies(documents, 'subscriptions', record, { unpaid }));
    }
  }

  /** What staff say to whose payment has failed, if they have a step for that. */
  function wordsOfStaff(): string | null {
    const { settings, field } = stepLists.subscriptionPayments;
    const step = documents.read(settings)?.[field]?.find(({ name }: StatusStep) => name === 'failed') as StatusStep | undefined;
    return (step?.notify && step.notificationMessage) || null;
  }

  function refusal(record: SubscriptionRecord, unpaid: Arrears): string {
    const zone = zoneOf(documents, record);
    const price = priceText(documents, unpaid.amount, { ...record, currency: unpaid.currency });
    const then = whatFollows(unpaid, (day) => dateText(day, zone, 'day', clock.now()));
    return `Your card could not pay ${price} for “${record.subscribableTitle}”. Please choose another one here. ${then}`;
  }

  /** Somebody may have the same twice. */
  function pageOf({ id, uid, subscribableId }: SubscriptionRecord): string {
    const own = documents.query({ collection: 'subscriptions', where: [{ field: 'uid', op: '==', value: uid }], order: [] });
    return own.some((one) => one['id'] !== id && one['subscribableId'] === subscribableId && one['status'] === 'active')
      ? id
      : subscribableId;
  }

  // In the transaction that says so, or two who find it out at once would both tell
  documents.guard('subscriptions/{id}', ({ before, after }) => {
    if (before?.['status'] !== 'active' || !after) return;
    const record = after as SubscriptionRecord;
    const { uid, subscribableId, subscribableTitle, unpaid, status, reasonWhyCancelled } = record;
    const tell = (text: string, page: string, id = subscribableId) => {
      const message = messageTo(business, uid, text, `/subscriptions/${page}/${id}`);
      if (message) void outbox.send(message);
    };
    if (status === 'active' && unpaid && !before['unpaid']) tell(wordsOfStaff() ?? refusal(record, unpaid), 'unsubscribe', pageOf(record));
    if (status === 'cancelled' && reasonWhyCancelled === wasNotPaid)
      tell(`“${subscribableTitle}” has ended, as it could not be paid. You can subscribe again here.`, 'subscribe');
  });

  /** For what has ended at the card service. */
  async function end(id: string, endedUnpaid = false): Promise<void> {
    const records = active(id);
    const isUnpaid = endedUnpaid || records.some(({ unpaid }) => unpaid);
    await noteEnd(business, records, isUnpaid ? wasNotPaid : 'It ended at the card service');
  }

  // A payment sheet may have stood open meanwhile, or the card service couldn't be told of the end
  const late = matters.kind('paid after the end', (_answer, id) => late.settle(id));
  documents.react('paid after the end', 'subscriptionPayments/{id}', async ({ before, after, params }) => {
    const record = find(documents, 'subscriptions', after?.['subscription']?.id) as SubscriptionRecord | null;
    const { amount_paid: cents, currency }: Data = after?.['invoice']?.data?.object ?? {};
    if (cents && toCents(after!['refundedAmount'] ?? 0) >= cents) return late.settle(params['id']!);
    if (before || after?.['status'] === 'failed' || !cents || record?.status !== 'cancelled') return;
    if (after!['date'] < record.cancelledDate! || active(record.subscriptionId).length) return;
    const price = priceText(documents, fromCents(cents), { ...record, currency });
    const otherwise = record.reasonWhyCancelled === wasNotPaid ? ', or let them subscribe again for free.' : '. It ends there now, too.';
    await late.raise({
      about: params['id']!,
      heading: `${nameOf(record)} paid for “${titleOf(after as Data & SubscriptionPaymentRecord)}” after it had ended`,
      line: `Please give ${price} back at the card service${otherwise}`,
      route: `/controls/users/${record.uid}/subscriptions`,
      answers: [{ id: 'done', label: 'Done' }],
    });
    await endLater(business, record.subscriptionId, record);
  });

  return {
    note,
    end,

    /** The same, and ends what nobody has paid for in time. Whether there is still something to look after. */
    async follow(theirs: CardMembership): Promise<boolean> {
      const { id } = theirs;
      if (!hasEnded(theirs)) {
        await note(theirs, 'new');
        const isOver = active(id).some(({ unpaid }) => unpaid?.ends && unpaid.ends <= clock.now());
        if (!isOver) return !!theirs.unpaid;
        await provider(id).endSubscription(id);
      }
      await end(id, theirs.endedUnpaid);
      return false;
    },
  };
}
