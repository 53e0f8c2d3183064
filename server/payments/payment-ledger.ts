import { type Data, type Write, increment } from '#domain/documents';
import { fromCents, sharesOf, sum, toCents } from '#domain/money';
import type { SoldThing, UnusedPayment } from '#domain/payments';
import { nameOf } from '#domain/user-records';
import { type Business, CallError, type Caller, type Documents, type Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { currencyOf, priceText } from '../locations/location-of.ts';
import type { CardRefunds, OpenRefund } from './card-refunds.ts';
import { type Cards, atOnce } from './cards.ts';
import { ifKnown, unlessGone } from './provider.ts';

/**
 * `cardPayments/{id}`, the ledger: what people have paid by card, and which records used it. Guards can't wait for the provider, so what
 * it said is kept here, readable by the backend alone.
 */
export interface CardPayment extends Data {
  uid: string;
  /** In cents, minus refunds by staff. */
  amount: number;
  /** Only sales in this currency can use it. Payments of earlier versions have none, and were in that of the payer's location. */
  currency?: string;
  /** Paid by the member in the app. Such a payment is refunded if no record uses it. */
  own: boolean;
  begunAt: Date;
  paidAt: Date | null;
  type: SoldThing | null;
  /** Price of each record that uses this payment, by path, in cents without fees. */
  uses: Record<string, number>;
  /** The card fee of each of these records, by path, in cents. */
  fees?: Record<string, number>;
  /** What these records cost together with fees, in cents. The rest is refunded after an hour. */
  cost?: number;
  /** Refund for each of these records, by path, in cents, and as `rest` for what was paid too much. */
  refunds: Record<string, number>;
  givenBack: boolean;
  /** Its refund was begun, and is kept in `cardRefunds` until it is done. Version 6.1 didn't say so. */
  refundBegun?: boolean;
  /** Nothing had used it when the backup was made from which this data was restored. */
  fromBackup?: boolean;
}

export const pathOf = (id: string) => `cardPayments/${id}`;
const hour = 60 * 60 * 1000;
const undescribed = 'kind of a payment';
const usedUp = 'This payment has already been used for something else.';

export const paymentOf = (documents: Pick<Documents, 'read'>, id: unknown) =>
  typeof id === 'string' && id && !id.includes('/') ? (documents.read(pathOf(id)) as CardPayment | null) : null;

export const isUsed = ({ uses }: CardPayment) => Object.keys(uses).length > 0;

export const newPayment = (own: Pick<CardPayment, 'uid' | 'amount' | 'begunAt'> & Partial<CardPayment>): CardPayment => ({
  own: true,
  paidAt: null,
  type: null,
  uses: {},
  refunds: {},
  givenBack: false,
  ...own,
});

interface Use {
  paymentId: unknown;
  type: SoldThing;
  /** Without fees. */
  price: number;
}

type Reader = Pick<Documents, 'read'>;

const givenBack = 'This payment has been given back, since nothing came of it for an hour. Please pay again.';

/** To be called in the guard of every record that names a payment. From then on the payment isn't refunded by itself. */
export function noteUse(documents: Reader, { path, write, caller }: Guarded, { paymentId, type, price }: Use) {
  const payment = paymentOf(documents, paymentId);
  if (payment?.givenBack && caller) refuse(givenBack);
  if (payment) write({ type: 'merge', path: pathOf(payment['id']), data: { type, uses: { [path]: toCents(price) } } });
}

/**
 * The same for members' records: refuses the write if the payment doesn't cover the price. Several records can share a payment, if it
 * covers their sum with `fees`.
 */
export function usePayment(
  documents: Reader & Pick<Documents, 'query'>,
  change: Guarded,
  use: Use,
  payer: { uid: string; currency: string; fees(total: number): number },
) {
  const payment = paymentOf(documents, use.paymentId);
  // a charge by staff was for something else
  if (payment?.uid !== payer.uid || !payment.own) refuse('This has not been paid: there is no such payment of yours.');
  if (payment.givenBack) refuse(givenBack);
  if (!payment.paidAt) refuse('This payment has not come in yet. Please try again in a moment.');
  if (currencyOf(documents, payment) !== payer.currency)
    refuse('This was paid in another currency, and goes back within the hour. Please pay again.');
  // an archived or deleted record has used its share, too
  if (Object.hasOwn(payment.uses, change.path)) refuse(usedUp);
  // nobody buys at the terms of back then
  if (change.time.getTime() >= payment.paidAt.getTime() + hour) refuse(isUsed(payment) ? usedUp : givenBack);
  const total = fromCents(sum(Object.values({ ...payment.uses, [change.path]: toCents(use.price) })));
  const cost = toCents(sum([total, payer.fees(total)]));
  if (cost > payment.amount) refuse(isUsed(payment) ? usedUp : 'This costs more than what was paid.');
  noteUse(documents, change, use);
  change.write({ type: 'merge', path: pathOf(payment['id']), data: { cost } });
}

/**
 * The card fee in what a record costs that has just used this payment. Records that are paid at once stand in one batch, and share the fee
 * by their prices: `together` has all that name this payment.
 */
export function feeOf(
  documents: Reader,
  { path, write }: Pick<Guarded, 'path' | 'write'>,
  paymentId: unknown,
  together: () => readonly { path: string; price: number }[],
  feesFor: (total: number) => number,
): number {
  const { id, uses, fees: known = {} } = paymentOf(documents, paymentId)!;
  if (known[path] !== undefined) return fromCents(known[path]);
  const fresh = together().filter((one) => known[one.path] === undefined);
  const before = Object.keys(known).map((one) => fromCents(uses[one] ?? 0));
  const fees = feesFor(sum([...before, ...fresh.map(({ price }) => price)]));
  const shares = sharesOf(sum([fees, -fromCents(sum(Object.values(known)))]), fresh.map(({ price }) => price)); // prettier-ignore
  const shared = Object.fromEntries(fresh.map((one, place) => [one.path, toCents(shares[place]!)]));
  write({ type: 'merge', path: pathOf(id), data: { fees: shared } });
  return fromCents(shared[path]!);
}

interface Refund {
  cents: number;
  /** What else goes back once it is known what became of a refund by staff, in cents. */
  later: number;
  writes: Write[];
}

const nothing: Refund = { cents: 0, later: 0, writes: [] };

/** The refund for one record and the write that starts it. Never more than once. */
function refund(payment: CardPayment, path: string, wanted: number): Refund {
  const left = payment.amount - sum(Object.values(payment.refunds));
  const cents = payment.refunds[path] ? 0 : Math.floor(Math.min(wanted, left));
  if (cents < 1) return nothing;
  return { cents, later: 0, writes: [{ type: 'merge', path: pathOf(payment['id']), data: { refunds: { [path]: cents } } }] };
}

/** `cardRefunds/{id}`: what is on its way back to a card. Staff refund each record in one go after the other. */
export const refundPath = (id: string) => `cardRefunds/${id.replaceAll('/', '-')}`;

/** While staff are refunding the same record, that counts as given: only what is more follows it, or all if it is refused. */
function refundAfterStaff(documents: Reader, payment: CardPayment, path: string, wanted: number): Refund {
  const back = refund(payment, path, wanted);
  const open = refundPath(path);
  if (!back.cents || !documents.read(open)) return back;
  return { cents: 0, later: back.cents, writes: [{ type: 'merge', path: open, data: { promised: back.cents } }] };
}

/** Refunds this amount for a cancelled record. Returns the cents and the writes. */
export function giveBack(documents: Reader, path: string, paymentId: unknown, amount: number) {
  const payment = paymentOf(documents, paymentId);
  return payment ? refundAfterStaff(documents, payment, path, Math.min(amount, payment.uses[path] ?? 0)) : nothing;
}

/** Refunds everything, fees included, for a record that nobody got anything for. */
export function giveAllBack(documents: Reader, path: string, paymentId: unknown, amount: number) {
  const payment = paymentOf(documents, paymentId);
  return payment ? refundAfterStaff(documents, payment, path, amount) : nothing;
}

/** What was promised for a record while staff were refunding it, without what they have given. */
export function givePromised(documents: Reader, path: string, paymentId: unknown, { promised }: OpenRefund, given: number): Refund {
  const payment = paymentOf(documents, paymentId);
  return payment ? refund({ ...payment, amount: payment.amount - given }, path, (promised ?? 0) - given) : nothing;
}

/**
 * Notes a refund by staff, so that the same money can't be used or refunded again. What they refund of a sale is no part of what was paid
 * too much, which goes back all the same.
 */
export function refundNote(documents: Reader, paymentId: string | null, amount: number): Write[] {
  const payment = paymentOf(documents, paymentId);
  if (!payment) return [];
  const less = increment(-amount);
  const data = { amount: less, ...(payment.cost !== undefined && { cost: less }) };
  return [{ type: 'merge', path: pathOf(payment['id']), data }];
}

/** What should have gone back of this charge as far as the ledger knows, in cents. Refunds by staff have lowered its amount. */
export const toldBack = ({ refunds, amount }: CardPayment, charge: { amount: number }): number =>
  sum([...Object.values(refunds), charge.amount, -amount]);

export const nameFor = (payment: string, path: string): string => `${payment}-${path}`;

/** Whether this gives back what a record has cost, and not what was paid too much. */
export const isForRecord = ({ id, uses }: CardPayment, { name }: OpenRefund): boolean =>
  Object.keys(uses).some((path) => nameFor(id, path) === name);

/** Checks that each payment is used by a record. After an hour without one it is refunded, and so is what was paid too much. */
export function watchPayments({ clock, documents, jobs, matters }: Business, { provider }: Cards, refunds: CardRefunds) {
  const lookAgain = (id: string, from: Date) =>
    jobs.schedule({ kind: 'unused payment', key: id, at: new Date(from.getTime() + hour), data: { id } });

  /** When it was paid, by this machine's clock: the provider's may be an hour behind it. */
  async function paidAt({ id, begunAt }: CardPayment) {
    const time = await provider(id).paidAt(id);
    return time && time < begunAt ? begunAt : time;
  }

  const missing = matters.kind('payment as a backup was made', async (answer, id) => {
    if (answer === 'back') await giveBackUnused(id, { fromBackup: false });
    await missing.settle(id);
  });

  /** Its record may have come a moment after the backup. */
  async function askStaff({ id, uid, amount, currency }: CardPayment) {
    const charge = await ifKnown(provider(id).charged(id));
    // it may also have gone back since
    if (charge && charge.amount_refunded >= charge.amount) return;
    const person = find(documents, 'users', uid);
    await missing.raise({
      about: id,
      heading: `${nameOf(person)} paid ${priceText(documents, fromCents(amount), { currency, uid })} as the backup was made`,
      line: 'What they bought may be missing since the restore. Enter it again, or give the money back.',
      route: person && `/controls/users/${uid}`,
      answers: [
        { id: 'back', label: 'Give it back by card' },
        { id: 'keep', label: 'Keep it' },
      ],
    });
  }

  async function giveBackUnused(id: string, more: Partial<CardPayment> = {}) {
    // a record may have used it while the provider was asked
    const payment = { ...paymentOf(documents, id)!, ...more };
    if (isUsed(payment) || payment.refundBegun) return;
    if (payment.fromBackup) return askStaff(payment);
    const name = `unused-${id}`;
    const note: Write = { type: 'merge', path: pathOf(id), data: { ...more, givenBack: true, refundBegun: true } };
    await refunds.begin(name, { payment: id, name, begunAt: payment.begunAt }, [note]);
  }

  /** Somebody has paid more than what they have bought with it. */
  async function giveBackRest({ id, own, amount, cost = amount, paidAt }: CardPayment) {
    if (!own || !paidAt || amount <= cost) return;
    if (paidAt.getTime() + hour > clock.now().getTime()) return lookAgain(id, paidAt);
    await documents.write([{ type: 'merge', path: pathOf(id), data: { refunds: { rest: amount - cost } } }]);
  }

  async function closeUnused(payment: CardPayment) {
    const { id } = payment;
    // what is known to be paid goes back, or staff read why not, also if the provider doesn't know it any more
    const time = payment.paidAt ?? (await paidAt(payment));
    if (!time) {
      await provider(id).closePayment(id);
      return documents.write([{ type: 'delete', path: pathOf(id) }]);
    }
    if (time.getTime() + hour > clock.now().getTime()) return lookAgain(id, time);
    await giveBackUnused(id, { paidAt: time });
  }

  jobs.handle(
    'unused payment',
    async ({ id }) => {
      const payment = paymentOf(documents, id);
      if (payment) await (isUsed(payment) ? giveBackRest(payment) : closeUnused(payment).catch(unlessGone));
    },
    atOnce,
  );

  documents.react('what a payment was for', 'cardPayments/{id}', async ({ params, before, after }) => {
    if (!after?.['type'] || after['type'] === before?.['type']) return;
    await jobs.schedule({ kind: undescribed, key: params['id']!, at: clock.now(), data: { id: params['id'] } });
  });

  jobs.handle(
    undescribed,
    async ({ id }) => {
      const type = paymentOf(documents, id)?.type;
      if (type) await provider(id).describePayment(id, type).catch(unlessGone);
    },
    atOnce,
  );

  documents.react('what goes back to the card', 'cardPayments/{id}', async ({ params, before, after, time }) => {
    const payment = params['id']!;
    for (const [path, amount] of Object.entries<number>(after?.['refunds'] ?? {})) {
      const name = nameFor(payment, path);
      if (!before?.['refunds'][path]) await refunds.begin(name, { payment, amount, name, begunAt: time });
    }
  });

  /** The app says that a payment was made. The provider is asked whether that is true. */
  async function made(id: string, { uid }: Caller) {
    const payment = paymentOf(documents, id);
    if (payment?.uid !== uid) throw new CallError(404, 'There is no such payment.');
    const time = payment.paidAt ?? (await paidAt(payment));
    if (time && !payment.paidAt) {
      await documents.write([{ type: 'merge', path: pathOf(id), data: { paidAt: time } }]);
      if (payment.own) await lookAgain(id, time);
    }
    return { paid: !!time };
  }

  return {
    giveBackUnused,
    made,

    /** What somebody has paid in the app, and can still buy with. The app may have been closed before it could say that they paid. */
    async unused(caller: Caller): Promise<UnusedPayment[]> {
      const now = clock.now().getTime();
      const mine = { field: 'uid', op: '==', value: caller.uid } as const;
      // nobody can pay later than an hour after they began to
      const lately = { field: 'begunAt', op: '>', value: new Date(now - 2 * hour) } as const;
      const own = () =>
        (documents.query({ collection: 'cardPayments', where: [mine, lately], order: [] }) as CardPayment[]).filter(
          (payment) => payment.own && !payment.givenBack && !isUsed(payment),
        );
      const unheard = own().filter(({ paidAt }) => !paidAt);
      await Promise.all(unheard.map(({ id }) => made(id, caller).catch(unlessGone)));
      return own()
        .filter(({ paidAt }) => paidAt && paidAt.getTime() + hour > now)
        .map((payment) => ({
          id: payment['id'],
          amount: payment.amount,
          currency: currencyOf(documents, payment),
          paidAt: payment.paidAt!.getTime(),
        }));
    },

    /** Whether its payer makes it themselves: then somebody looks what has become of it. */
    async begun(id: string, payment: Pick<CardPayment, 'uid' | 'amount' | 'currency' | 'own'>, byPayer = payment.own) {
      const begunAt = clock.now();
      await documents.write([{ type: 'set', path: pathOf(id), data: newPayment({ ...payment, begunAt }) }]);
      if (byPayer) await lookAgain(id, begunAt);
    },
  };
}
