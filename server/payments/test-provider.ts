/** Test mode: a fake card provider that moves no money, for development and for trying the app. */

import type { DatabaseSync } from 'node:sqlite';
import { cardProblems, testCards } from '#domain/test-cards';
import type { CardEntry, CardRefusal, TestCard } from '#domain/test-cards';
import { dayjs } from '#domain/dates';
import { newId } from '#domain/documents';
import { plansIn } from '#domain/subscriptions';
import type { IntentCreateResponse, StripeCharge, StripeInvoice, StripePaymentMethod, StripeSubscription } from '#domain/payments';
import type { Clock, Jobs } from '../business.ts';
import { CardProviderError, hasEnded } from './provider.ts';
import type { InvoiceEvent } from './invoice-events.ts';
import type { CardMembership, CardProvider, ChangeOfPlan, Plan } from './provider.ts';
import { prorated } from './test-proration.ts';

interface Intent {
  id: string;
  secret: string;
  customer: string;
  /** 0 when a card is only saved. */
  amount: number;
  currency: string;
  status: 'requires_payment_method' | 'requires_action' | 'succeeded' | 'canceled';
  /** The card, while its bank waits for an answer (3-D Secure). */
  card?: KeptCard;
  save?: boolean;
  /** The idempotency key, and when it came, in seconds. */
  key?: string;
  askedAt?: number;
  /** The subscription that it pays for, and which of its invoices. */
  subscription?: string;
  invoice?: number;
}

interface Charge extends StripeCharge {
  customer: string;
  payment: string | null;
  /** The names of its refunds, or their idempotency keys. */
  refunds: string[];
}

interface Subscription extends StripeSubscription {
  key: string;
  card: string;
  plan: string;
  /** When the first period began, in seconds, and how many are paid since. */
  start: number;
  paid: number;
  /** Refused payments since then, and when the next one is tried, in seconds. */
  refusals: number;
  next?: number;
  /** Paid invoices, also of earlier rhythms; older subscriptions have one for each period. */
  invoices?: number;
  /** In cents: what changes of plan add to the next invoice, or take from it. */
  balance?: number;
}

/** For so many seconds the real provider knows an idempotency key. */
const day = 24 * 60 * 60;

/** After so many refused payments a subscription ends. */
const mostRefusals = 4;

/** A saved card without its number, and how its bank behaves. */
interface KeptCard extends StripePaymentMethod {
  bank: Pick<TestCard, 'refusal' | 'asks'>;
}

/** What the payment sheet sends: a typed card, a saved one, or the answer to the bank's question. */
export interface Confirmation {
  card?: CardEntry;
  savedCard?: string;
  save?: boolean;
  approved?: boolean;
}

export interface TestProvider extends CardProvider {
  /** Ends all test subscriptions. */
  endSubscriptions(): void;
  /** What the payment sheet shows for this client secret. */
  intent(secret: string): { amount: number; currency: string; status: string; cards: StripePaymentMethod[] };
  confirm(secret: string, confirmation: Confirmation): Promise<{ status: string }>;
}

/** Stored in the business's own database, without card numbers. It sends the same events as the real provider. */
export function testProvider(db: DatabaseSync, clock: Clock, jobs: Jobs, tell: (event: InvoiceEvent) => Promise<void>): TestProvider {
  db.exec(`CREATE TABLE IF NOT EXISTS local_cards (
    id TEXT PRIMARY KEY, kind TEXT NOT NULL, owner TEXT NOT NULL, record TEXT NOT NULL
  ) STRICT`);
  const insert = db.prepare(
    'INSERT INTO local_cards (id, kind, owner, record) VALUES (?, ?, ?, ?) ON CONFLICT (id) DO UPDATE SET record = excluded.record',
  );
  const remove = db.prepare("DELETE FROM local_cards WHERE (kind = 'customer' AND id = ?) OR (kind = 'card' AND owner = ?)");
  const removeOne = db.prepare("DELETE FROM local_cards WHERE kind = 'card' AND owner = ? AND id = ?");
  const select = db.prepare('SELECT record FROM local_cards WHERE kind = ? AND id = ?');
  const selectAll = db.prepare('SELECT record FROM local_cards WHERE kind = ? ORDER BY rowid DESC');
  const selectOwned = db.prepare('SELECT record FROM local_cards WHERE kind = ? AND owner = ? ORDER BY rowid DESC');

  const keep = <T extends { id: string }>(kind: string, owner: string, record: T) =>
    insert.run(record.id, kind, owner, JSON.stringify(record));
  const read = (row: Record<string, unknown> | undefined) => row && JSON.parse(row['record'] as string);
  const cardsOf = (customer: string): KeptCard[] => selectOwned.all('card', customer).map(read);
  const subscriptionsOf = (customer: string): Subscription[] => selectOwned.all('subscription', customer).map(read);
  const seconds = () => Math.floor(clock.now().getTime() / 1000);

  /** The stored object, or the provider's "no such …" error. */
  const found = (kind: string, id: string) => read(select.get(kind, id)) ?? missing(`No such ${kind}: '${id}'`);
  const cardOf = (customer: string, id: string | undefined) =>
    cardsOf(customer).find((card) => card.id === id) ?? missing('This card is no longer saved.');

  jobs.handle('local subscription', async ({ id }) => {
    const subscription: Subscription = found('subscription', id);
    if (subscription.status !== 'canceled') await bill(subscription);
  });

  return {
    createCustomer({ uid }) {
      const id = testId('cus');
      keep('customer', uid, { id });
      return Promise.resolve(id);
    },

    findCustomer(id, uid) {
      const own = selectOwned.all('customer', uid).some((row) => read(row).id === id);
      return Promise.resolve(own ? { id, defaultCard: null } : null);
    },

    customersOf: (uid) => Promise.resolve(selectOwned.all('customer', uid).map((row) => read(row).id as string)),

    async deleteCustomer(id) {
      found('customer', id);
      for (const one of subscriptionsOf(id)) keep('subscription', id, { ...one, status: 'canceled' });
      remove.run(id, id);
    },

    savedCards: (customer) => Promise.resolve(cardsOf(customer).map(shown)),
    removeCard: async (customer, id) => void removeOne.run(customer, id),
    createPayment: (customer, amount, currency) => Promise.resolve(open(customer, amount, currency)),
    createSetup: (customer) => Promise.resolve(open(customer, 0, '')),

    intent(secret) {
      const { amount, currency, status, customer } = opened(secret);
      return { amount, currency, status, cards: cardsOf(customer).map(shown) };
    },

    async confirm(secret, { card, savedCard, save, approved }) {
      const intent = opened(secret);
      // the first answer may have been lost; paying again must not charge twice
      if (intent.status === 'succeeded' || isPaidMeanwhile(intent)) return { status: 'succeeded' };
      if (approved !== undefined) {
        const waiting = intent.status === 'requires_action' ? intent.card : undefined;
        if (!waiting || !approved) return refuse(intent, notAuthenticated);
        return succeed(intent, waiting);
      }

      const chosen = card ? checked(card, clock.now()) : cardOf(intent.customer, savedCard);
      const refusal = refusalOf(chosen);
      if (refusal) {
        if (intent.amount) charge(intent.customer, intent.amount, { currency: intent.currency, payment: intent.id, refusal });
        return refuse(intent, refusal);
      }
      intent.save = !!card && (save === true || intent.amount === 0 || !!intent.subscription);
      if (!chosen.bank.asks) return succeed(intent, chosen);
      keep('intent', intent.customer, Object.assign(intent, { status: 'requires_action', card: chosen }));
      return { status: intent.status };
    },

    async chargeSaved(customer, amount, currency, cardId, key) {
      const before =
        key &&
        selectOwned
          .all('intent', customer)
          .map(read)
          .find((one: Intent) => one.key === key && one.askedAt! > seconds() - day);
      if (before) return { id: before.id, status: before.status };
      const card = cardOf(customer, cardId);
      const { paymentIntent } = open(customer, amount, currency);
      const intent: Intent = Object.assign(found('intent', paymentIntent!.id), { key, askedAt: seconds() });
      const refusal = refusalOf(card) ?? (card.bank.asks && holderNeeded);
      if (!refusal) return { id: intent.id, ...(await succeed(intent, card)) };
      charge(customer, amount, { currency, payment: intent.id, refusal });
      return refuse(intent, refusal);
    },

    async findCharge(key) {
      const made = selectAll.all('intent').map(read).find((one: Intent) => one.key === key && one.status === 'succeeded'); // prettier-ignore
      return made ? { id: made.id, status: made.status } : null;
    },

    async paidAt(id) {
      found('intent', id);
      const paid = chargesOf().find(({ payment, status }) => payment === id && status === 'succeeded');
      return paid ? new Date(paid.created * 1000) : null;
    },

    async closePayment(id) {
      const intent: Intent = found('intent', id);
      if (intent.status === 'succeeded') throw new CardProviderError(400, { message: 'This payment has been made.' });
      keep('intent', intent.customer, Object.assign(intent, { status: 'canceled' }));
    },

    async describePayment(id, type) {
      for (const one of chargesOf()) if (one.payment === id) change(one, { metadata: { type } });
    },

    async refund({ payment, charge: id, amount, key = newId(), name = key }) {
      const paid = chargesOf().find((one) => one.status === 'succeeded' && (id ? one.id === id : one.payment === payment));
      if (!paid) return missing('There is no such charge.');
      if (paid.refunds.includes(name)) return paid.payment;
      const rest = paid.amount - paid.amount_refunded;
      if (!rest) throw new CardProviderError(400, { code: 'charge_already_refunded', message: 'This charge has already been refunded.' });
      if ((amount ?? rest) > rest) throw new CardProviderError(400, { message: 'This is more than is left of the charge.' });
      const amount_refunded = paid.amount_refunded + (amount ?? rest);
      change(paid, { amount_refunded, refunded: amount_refunded === paid.amount, refunds: [...paid.refunds, name] });
      return paid.payment;
    },

    async findRefund({ name }) {
      const paid = chargesOf().find(({ refunds }) => refunds.includes(name));
      return paid ? { payment: paid.payment } : null;
    },

    failedRefunds: async () => [],
    refundedSince: async () => [],

    charged: async (id) => chargesOf().find(({ payment, status }) => payment === id && status === 'succeeded') ?? null,

    async paidWith({ payment }) {
      const paid: Intent | undefined = payment && read(select.get('intent', payment));
      return paid?.card?.card ?? null;
    },

    async charges({ gte = 0, lte = Infinity, startingAfter }) {
      const all = chargesOf();
      const rest = all.slice(all.findIndex(({ id }) => id === startingAfter) + 1).filter(({ created }) => created >= gte && created <= lte);
      return { data: rest.slice(0, 10).map(shownCharge), has_more: rest.length > 10 };
    },

    chargesOf: async (customer) => chargesOf(customer).map(shownCharge),

    invoice: async (id) => {
      const invoice = found('invoice', id);
      return { ...invoice, plans: plansIn(invoice) };
    },

    find: (kind, id) => Promise.resolve(read(select.get(kind === 'plans' ? 'plan' : 'product', id)) ?? null),

    async createProduct(name) {
      const product = { id: testId('prod'), name };
      keep('product', '', product);
      return product;
    },

    async createPlan(plan) {
      found('product', plan.product);
      const kept = { ...plan, id: testId('plan') };
      keep('plan', plan.product, kept);
      return kept;
    },

    async subscribe(customer, card, plan, key, ownerAnswers = false) {
      const { amount, currency }: Plan = found('plan', plan);
      const own = currencyOf(customer);
      if (own && own !== currency)
        throw new CardProviderError(400, { message: `You cannot combine currencies on a single customer. This one pays in ${own}.` });
      const refusal = (amount ? refusalWithoutOwner : refusalOf)(cardOf(customer, card));
      const isOpen = ownerAnswers && refusal === holderNeeded;
      if (refusal && !isOpen) throw new CardProviderError(402, refusal);
      const subscription = { id: testId('sub'), key, customer, card, plan, status: 'incomplete', start: seconds(), paid: 0, refusals: 0 };
      if (isOpen) keep('subscription', customer, subscription);
      else await bill(subscription);
      return subscription;
    },

    async openPayment(id) {
      const subscription: Subscription = found('subscription', id);
      const { customer, status, plan } = subscription;
      if (!['incomplete', 'past_due'].includes(status)) return null;
      const { currency }: Plan = found('plan', plan);
      const amount = dueOf(subscription);
      const opened = open(customer, amount, currency);
      const intent: Intent = found('intent', opened.paymentIntent!.id);
      keep('intent', customer, { ...intent, subscription: id, invoice: invoicesOf(subscription) });
      return { amount, currency, ...opened };
    },

    subscribedCurrency: async (customer) => currencyOf(customer),

    async findSubscription(customer, key) {
      return subscriptionsOf(customer).find((one) => one.key === key && one.status !== 'canceled')?.id ?? null;
    },

    subscription: async (id) => membership(found('subscription', id)),
    openSubscriptions: async (customer) =>
      (customer === undefined ? selectAll.all('subscription').map(read) : subscriptionsOf(customer))
        .map(membership)
        .filter((one) => !hasEnded(one)),

    async payWith(id, card) {
      const subscription: Subscription = found('subscription', id);
      const { customer } = subscription;
      keep('subscription', customer, { ...subscription, card: cardOf(customer, card).id });
    },

    async payUnpaid(id, card) {
      const subscription: Subscription = found('subscription', id);
      const { customer, status, plan } = subscription;
      if (status !== 'past_due') return;
      const refusal = refusalWithoutOwner(cardOf(customer, card));
      if (!refusal) return bill({ ...subscription, card });
      // it doesn't count as one of the tries
      charge(customer, dueOf(subscription), { currency: found('plan', plan).currency, invoice: invoiceId(subscription), refusal });
      throw new CardProviderError(402, refusal);
    },

    async costOfChange(id, change) {
      const { currency }: Plan = found('plan', change.to);
      const its = changed(found('subscription', id), change);
      return { amount: its?.isDueNow ? Math.max(0, its.total) : 0, currency };
    },

    async changePlan(id, change) {
      const subscription: Subscription = found('subscription', id);
      const its = changed(subscription, change);
      if (!its) return;
      const { isRestarted, isDueNow, total, end } = its;
      const { customer, card } = subscription;
      const isCharged = isDueNow && total > 0;
      const refusal = isCharged && refusalWithoutOwner(cardOf(customer, card));
      if (refusal) throw new CardProviderError(402, refusal);
      const next: Subscription = { ...subscription, plan: change.to, balance: total };
      if (isRestarted) return bill({ ...next, start: seconds(), paid: 0, balance: total - found('plan', change.to).amount });
      if (!isCharged) return void keep('subscription', customer, next);
      const event = together(() => {
        keep('subscription', customer, { ...next, invoices: invoicesOf(next) + 1, balance: 0 });
        return invoiced(next, { amount: total, period: { start: seconds(), end } });
      });
      await tell(event);
    },

    async endSubscription(id) {
      const subscription: Subscription = found('subscription', id);
      keep('subscription', subscription.customer, { ...subscription, status: 'canceled' });
    },

    async refundSubscription(id) {
      const { customer }: Subscription = found('subscription', id);
      for (const one of chargesOf(customer)) {
        if (one.paid && one.invoice?.startsWith(`in_${id}_`)) change(one, { amount_refunded: one.amount, refunded: true });
      }
    },

    endSubscriptions() {
      const all: Subscription[] = selectAll.all('subscription').map(read);
      for (const one of all) keep('subscription', one.customer, { ...one, status: 'canceled' });
    },

    async invoiceEvents(types, since) {
      const events: InvoiceEvent[] = selectAll.all('event').map(read).reverse();
      return events.filter(({ type, created }) => types.includes(type) && created * 1000 >= since.getTime());
    },

    webhooks: async () => [],
    addWebhook: async () => missing('Test mode needs no webhooks.'),
  };

  /** A kill between a charge and the note that it is paid would charge it again. */
  function together<T>(work: () => T): T {
    db.exec('SAVEPOINT cards');
    try {
      return work();
    } catch (error) {
      db.exec('ROLLBACK TO cards');
      throw error;
    } finally {
      db.exec('RELEASE cards');
    }
  }

  function chargesOf(customer?: string): Charge[] {
    return (customer === undefined ? selectAll.all('charge') : selectOwned.all('charge', customer)).map(read);
  }

  /** Stores a charge, or its refusal. */
  function charge(customer: string, amount: number, how: { currency: string; payment?: string; invoice?: string; refusal?: CardRefusal }) {
    const { currency, payment = null, invoice = null, refusal } = how;
    const status = refusal ? 'failed' : 'succeeded';
    const kept: Charge = {
      id: testId('ch'),
      amount,
      currency,
      amount_refunded: 0,
      created: seconds(),
      status,
      paid: !refusal,
      refunded: false,
      failure_code: refusal?.code ?? null,
      invoice,
      metadata: {},
      payment,
      refunds: [],
      customer,
    };
    keep('charge', customer, kept);
  }

  function change(kept: Charge, changes: Partial<Charge>) {
    keep('charge', '', { ...kept, ...changes });
  }

  function refusalOf({ card, bank }: KeptCard): CardRefusal | undefined {
    const now = clock.now();
    const isOver = card.exp_year * 12 + card.exp_month < now.getFullYear() * 12 + now.getMonth() + 1;
    return isOver ? { code: 'expired_card', message: 'Your card has expired.' } : bank.refusal;
  }

  /** While nobody is there to answer the bank. */
  function refusalWithoutOwner(card: KeptCard): CardRefusal | undefined {
    return refusalOf(card) ?? (card.bank.asks ? holderNeeded : undefined);
  }

  function periodOf({ plan, start }: Subscription, period: number) {
    const { interval }: Plan = found('plan', plan);
    const begin = (period: number) => dayjs.unix(start).utc().add(period, interval).unix();
    return { start: begin(period), end: begin(period + 1) };
  }

  function membership(subscription: Subscription): CardMembership {
    const { id, status, customer, key, start, plan, card, refusals, next = seconds() + day } = subscription;
    const unpaid = () => ({ amount: dueOf(subscription), currency: found('plan', plan).currency, next: new Date(next * 1000) });
    return {
      id,
      status,
      customer,
      created: start,
      plans: [plan],
      key,
      payer: { uid: null, email: null, name: null },
      card,
      isPaused: false,
      isLast: false,
      endedUnpaid: status === 'canceled' && refusals >= mostRefusals,
      unpaid: status === 'past_due' ? unpaid() : null,
    };
  }

  function dueOf({ plan, balance = 0 }: Subscription): number {
    return Math.max(0, found('plan', plan).amount + balance);
  }

  /** What a change of plan comes to, together with what earlier ones have left; null if it is on that plan already. */
  function changed(subscription: Subscription, { from, to, proration, date = seconds() }: ChangeOfPlan) {
    const { plan, paid, balance = 0 } = subscription;
    if (plan === to) return null;
    if (plan !== from) return missing('This subscription is on another plan by now.');
    const { start, end } = periodOf(subscription, paid - 1);
    const left = Math.min(1, Math.max(0, (end - date) / (end - start)));
    const { amount, ...how } = prorated(found('plan', plan), found('plan', to), left, proration);
    return { ...how, total: amount + balance, end };
  }

  /** Charges the current period, and schedules the next one. `payment` is what its owner has just paid for it. */
  async function bill(subscription: Subscription, payment?: Intent) {
    const { event, next } = together(() => charged(subscription, payment));
    if (event) await tell(event);
    if (subscription.status === 'canceled') return;
    const { id } = subscription;
    await jobs.schedule({ kind: 'local subscription', key: id, at: new Date(next * 1000), data: { id } });
  }

  /** What is told of the charge, if one was due, and when the next one is, in seconds. */
  function charged(subscription: Subscription, payment?: Intent): { event?: InvoiceEvent; next: number } {
    const { customer, card, plan, paid, refusals, balance = 0 } = subscription;
    const period = periodOf(subscription, paid);
    if (payment) keep('intent', customer, payment);
    if (period.start > seconds()) return { next: period.start };
    const amount = dueOf(subscription);
    const holder = cardsOf(customer).find((one) => one.id === card);
    const refused = holder ? refusalWithoutOwner(holder) : { code: 'resource_missing', message: 'This card is no longer saved.' };
    const refusal = amount && !payment ? refused : undefined;
    const event = invoiced(subscription, { amount, period, payment: payment?.id, refusal });
    if (refusal) {
      const status = refusals + 1 < mostRefusals ? 'past_due' : 'canceled';
      Object.assign(subscription, { status, refusals: refusals + 1, next: seconds() + day });
    } else {
      const left = Math.min(0, found('plan', plan).amount + balance);
      Object.assign(subscription, {
        status: 'active',
        paid: paid + 1,
        invoices: invoicesOf(subscription) + 1,
        refusals: 0,
        balance: left,
      });
    }
    keep('subscription', customer, subscription);
    return { event, next: refusal ? subscription.next! : period.end };
  }

  /** Stores an invoice with its charge, and what is told of it. */
  function invoiced(
    subscription: Subscription,
    how: { amount: number; period: { start: number; end: number }; payment?: string; refusal?: CardRefusal },
  ): InvoiceEvent {
    const { id, customer, plan, refusals } = subscription;
    const { amount, period, payment, refusal } = how;
    const { currency, nickname }: Plan = found('plan', plan);
    const lines = { data: [{ description: nickname ?? 'Subscription', period, plan }] };
    const invoice: StripeInvoice & { id: string; customer: string } = {
      id: invoiceId(subscription),
      customer,
      date: period.start,
      amount_paid: refusal ? 0 : amount,
      currency,
      lines,
    };
    keep('invoice', customer, invoice);
    if (amount) charge(customer, amount, { currency, payment, invoice: invoice.id, refusal });
    const event: InvoiceEvent = {
      id: `evt_${invoice.id}_${refusals}`,
      type: `invoice.payment_${refusal ? 'failed' : 'succeeded'}`,
      created: seconds(),
      data: { object: { ...invoice, subscription: id, amount_due: amount } },
    };
    keep('event', customer, event);
    return event;
  }

  /** The provider may have charged a subscription by itself since its owner was asked to pay. */
  function isPaidMeanwhile({ subscription: id, invoice }: Intent): boolean {
    if (!id) return false;
    const subscription: Subscription = found('subscription', id);
    return subscription.status === 'canceled' ? missing('This payment is no longer open.') : invoicesOf(subscription) > invoice!;
  }

  function currencyOf(customer: string): string | null {
    const own = subscriptionsOf(customer).find(({ status }) => status !== 'canceled');
    return own ? found('plan', own.plan).currency : null;
  }

  function open(customer: string, amount: number, currency: string): IntentCreateResponse {
    const id = testId(amount ? 'pi' : 'seti');
    const secret = `${id}_secret_${newId()}`;
    const intent: Intent = { id, secret, customer, amount, currency, status: 'requires_payment_method' };
    keep('intent', customer, intent);
    return {
      customerId: customer,
      [amount ? 'paymentIntent' : 'setupIntent']: { id, client_secret: secret },
      ephemeralKey: { secret: testId('ek') },
    };
  }

  function opened(secret: string): Intent {
    const intent: Intent | undefined = read(select.get('intent', secret.split('_secret_')[0]!));
    return intent?.secret === secret && intent.status !== 'canceled' ? intent : missing('This payment is no longer open.');
  }

  async function succeed(intent: Intent, card: KeptCard) {
    const { customer, amount, currency, subscription } = intent;
    Object.assign(intent, { status: 'succeeded', card });
    if (intent.save) keep('card', customer, card);
    // the next periods are charged to the card that paid last
    if (subscription) await bill({ ...found('subscription', subscription), card: card.id }, intent);
    else
      together(() => {
        if (amount) charge(customer, amount, { currency, payment: intent.id });
        keep('intent', customer, intent);
      });
    return { status: intent.status };
  }

  function refuse(intent: Intent, reason: CardProviderError['raw']): never {
    keep('intent', intent.customer, Object.assign(intent, { status: 'requires_payment_method', card: undefined }));
    throw new CardProviderError(402, reason);
  }
}

const invoiceId = (subscription: Subscription) => `in_${subscription.id}_${invoicesOf(subscription)}`;

const invoicesOf = ({ invoices, paid }: Subscription) => invoices ?? paid;

const shownCharge = ({ payment: _payment, refunds: _refunds, ...shown }: Charge): StripeCharge => shown;

/** The ids show that it was a test. */
const testId = (kind: string) => `${kind}_local_test_${newId()}`;

const shown = ({ id, card }: KeptCard): StripePaymentMethod => ({ id, card });

function missing(message: string): never {
  throw new CardProviderError(404, { code: 'resource_missing', message });
}

const holderNeeded: CardRefusal = {
  code: 'authentication_required',
  message: 'Your card was declined. This transaction requires authentication.',
};

const notAuthenticated = {
  code: 'payment_intent_authentication_failure',
  message: 'We are unable to authenticate your payment method. Please choose a different payment method and try again.',
};

function checked(typed: CardEntry, now: Date): KeptCard {
  const entry = { number: String(typed.number), month: Number(typed.month), year: Number(typed.year), code: String(typed.code) };
  const problem = Object.values(cardProblems(entry, now))[0];
  if (problem) throw new CardProviderError(402, { code: 'invalid_card', message: problem });
  const known = testCards.find(({ number }) => number === entry.number);
  if (!known) {
    throw new CardProviderError(402, {
      code: 'card_declined',
      decline_code: 'test_mode_live_card',
      message: 'Your card was declined. This is a test, and only the test cards work here.',
    });
  }
  const { brand, refusal, asks } = known;
  return {
    id: testId('pm'),
    card: { brand, last4: entry.number.slice(-4), exp_month: entry.month, exp_year: entry.year },
    bank: { refusal, asks },
  };
}
