/*
 * Answers requests to the card service from memory, by replacing the global `fetch`. A request
 * passes the key check and the weather, then `answer` looks for an earlier reply under its
 * idempotency key, and `made` does the work by method and path. Records are shared and changed in
 * place, so payments, invoices and subscriptions see each other's changes at once. An
 * `invoice_payments` record ties an invoice to its payment. Refusals are thrown with `stop` and
 * turned into error answers by `answer`, while the returned methods let a test act on the same
 * records without a request.
 */
import { mock } from 'node:test';
import type { Data } from '#domain/documents';
import { hasEnded } from '../server/payments/provider.ts';
import { type Weather, weather } from './outside-services.ts';

const host = 'api.stripe.com';
/** The service forgets an idempotency key after a day, and its events after a month. */
const day = 24 * 60 * 60;
/** So often it tries to collect an invoice. */
const mostTries = 4;

type Kept = Data & { id: string; created: number };

/**
 * `path` is what follows /v1/, split at the slashes: the kind, then an id, then an act, as in
 * invoices, in_5, pay. Values in `body` come from a form and are text, so amounts need `Number`
 * before anything is added to them.
 */
interface Request {
  method: string;
  path: string[];
  body: Data;
  query: URLSearchParams;
}

/**
 * The card service with an account of its own: it keeps customers, payments, refunds and subscriptions, and repeats its answer for the same
 * idempotency key, a failure too. `turn` changes how it behaves, `pay` is what its payment sheet does, and `all` has what it keeps.
 */
export function cardService({ secretKey = 'sk_test_good', now = () => new Date() } = {}) {
  // Taken before the mock is set. Calls to other hosts go on to this one; through the global name
  // they would reach the mock again without end.
  const { fetch } = globalThis;
  const seconds = () => Math.floor(now().getTime() / 1000);
  // By kind, then by id. A Map keeps the order in which records were added, and `list` and
  // `search` reverse it to give the newest first.
  const kept = new Map<string, Map<string, Kept>>();
  const answered = new Map<string, { at: number; asked: string; status: number; text: string }>();
  /** Cards that a bank refuses, and those whose bank asks their owner first. */
  const refused = new Map<string, string>();
  const asksFirst = new Set<string>();
  const asked: { method: string; path: string; body: Data }[] = [];
  const outside = weather();
  // Nothing turns this one. Requests that `hit` leaves out go through it.
  const fine = weather();
  /** The kind of requests that the weather is for; all without one. */
  let hit: string | undefined;
  /** How long it takes until its list of events has what it did, in seconds. */
  let lag = 0;
  /** What becomes of a subscription with the last refusal, as its owner has set it up. */
  let afterLastTry: 'canceled' | 'unpaid' | 'past_due' = 'canceled';
  // One counter for all kinds, so two records don't share a number even if their prefixes differ.
  let count = 0;

  const all = (kind: string): Kept[] => [...(kept.get(kind)?.values() ?? [])];
  // Gives the record itself and not a copy, so a change to the result is a change to what is kept.
  const one = (kind: string, id: unknown): Kept =>
    kept.get(kind)?.get(String(id)) ?? stop(404, { code: 'resource_missing', message: `No such ${kind}: '${String(id)}'` });
  // `data` is spread last, so an id or metadata that the caller sends replaces the one made here.
  // Later code changes the returned record in place.
  function keep(kind: string, prefix: string, data: Data): Kept {
    const record: Kept = { id: `${prefix}_${++count}`, object: kind, created: seconds(), metadata: {}, ...data };
    if (!kept.has(kind)) kept.set(kind, new Map());
    kept.get(kind)!.set(record.id, record);
    return record;
  }
  // The clone holds the object as it was at this moment. Without it, an old event would change
  // along with its record.
  const tell = (type: string, object: Data, key: string | null = null) =>
    keep('events', 'evt', { type, data: { object: structuredClone(object) }, request: { idempotency_key: key } });

  /** Charges the card of a payment, or throws what its bank says. */
  function charge(intent: Kept, card: string, key: string | null) {
    const { amount, currency, customer, metadata } = intent;
    const of = {
      amount,
      currency,
      customer,
      metadata,
      payment_intent: intent.id,
      amount_refunded: 0,
      refunded: false,
      payment_method: card,
      payment_method_details: { type: 'card', card: { brand: 'visa', last4: '4242' } },
    };
    // A refused charge is kept as failed before the error is thrown, so it shows up in lists. The
    // payment keeps its earlier status and can be charged again with another card.
    const reason = refused.get(card);
    if (reason) {
      keep('charges', 'ch', { ...of, status: 'failed', paid: false, failure_code: reason });
      stop(402, { code: 'card_declined', decline_code: reason, message: 'Your card was declined.' });
    }
    const made = keep('charges', 'ch', { ...of, status: 'succeeded', paid: true, failure_code: null });
    Object.assign(intent, { status: 'succeeded', latest_charge: made.id, payment_method: card });
    tell('payment_intent.succeeded', intent, key);
  }

  // Finds the charge by its own id or as the latest one of a payment, and without an amount gives
  // back all that is left. Of a charge of 1000 with 300 refunded, 700 is left: asking for 800 is
  // refused, while asking for 700 or for nothing in particular sets `refunded` to true.
  function refund({ payment_intent, charge: id, amount, metadata = {} }: Data, key: string | null) {
    const paid = id ? one('charges', id) : one('charges', one('payment_intents', payment_intent)['latest_charge']);
    const left = paid['amount'] - paid['amount_refunded'];
    if (!left) stop(400, { code: 'charge_already_refunded', message: `Charge ${paid.id} has already been refunded.` });
    if (paid['disputed']) stop(400, { code: 'charge_disputed', message: `Charge ${paid.id} has been charged back.` });
    // The amount arrives as text, and `+=` would join it to the number instead of adding.
    const cents = Number(amount ?? left);
    if (cents > left) stop(400, { message: `Refund amount is greater than unrefunded amount on charge.` });
    paid['amount_refunded'] += cents;
    paid['refunded'] = paid['amount_refunded'] === paid['amount'];
    tell('charge.refunded', paid, key);
    const of = { charge: paid.id, payment_intent: paid['payment_intent'], currency: paid['currency'] };
    return keep('refunds', 're', { ...of, amount: cents, status: 'succeeded', metadata });
  }

  /** What a bank does with a refund for a closed card, days later. */
  function sendBack(id: string) {
    // The charge gets the amount back as not refunded. If 1000 was refunded as 300 and 700 and the
    // 700 fails, `amount_refunded` is 300 again.
    const failed = Object.assign(one('refunds', id), { status: 'failed' });
    const paid = one('charges', failed['charge']);
    Object.assign(paid, { amount_refunded: paid['amount_refunded'] - failed['amount'], refunded: false });
    tell('refund.failed', failed);
  }

  // Either charges the card now and starts as active, or, with `default_incomplete`, leaves an
  // open invoice whose payment waits for the payment sheet. Every check that needs no charge comes
  // before the first `keep`, so a request refused there leaves no records. A card refused in
  // `charge` leaves a payment and a failed charge, but no subscription.
  function subscribe(body: Data, key: string | null) {
    const price = one('plans', body['items'][0].price);
    const card: string = body['default_payment_method'] ?? one('customers', body['customer'])['invoice_settings'].default_payment_method;
    const of = { amount: Number(price['amount']), currency: price['currency'], customer: body['customer'] };
    // Only subscriptions that haven't ended hold a customer to their currency.
    const isOther = (one: Data) => one['customer'] === of.customer && !hasEnded(one as never) && one['currency'] !== of.currency;
    if (all('subscriptions').some(isOther)) stop(400, { message: 'You cannot combine currencies on a single customer.' });
    const isLater = body['payment_behavior'] === 'default_incomplete';
    if (!isLater) withoutOwner(card);
    const intent = keep('payment_intents', 'pi', { ...of, status: 'requires_confirmation', latest_charge: null });
    if (!isLater) charge(intent, card, key);
    // The body comes first so that `items` can replace the list that was sent: the price there is
    // only an id, and here it becomes the whole plan that `renew` and `invoiceAfter` read.
    const made = keep('subscriptions', 'sub', {
      ...body,
      currency: of.currency,
      status: isLater ? 'incomplete' : 'active',
      items: { data: [{ id: `si_${++count}`, price }] },
      default_payment_method: card,
    });
    invoiced(made, intent);
    return made;
  }

  /** The invoice for the period that begins now, which this payment has paid or still has to. */
  function invoiced(subscription: Kept, intent: Kept): Kept {
    const { amount: amount_due, currency, customer } = intent;
    const pricing = { price_details: { price: subscription['items'].data[0].price.id } };
    const lines = { data: [{ description: '1 × plan', period: { start: seconds(), end: seconds() + 30 * day }, pricing }] };
    const parent = { subscription_details: { subscription: subscription.id } };
    const of = { amount_due, currency, customer, lines, parent, subscription: subscription.id };
    const invoice = keep('invoices', 'in', { ...of, amount_paid: 0, amount_remaining: amount_due, status: 'open', attempt_count: 0 });
    const payment = { type: 'payment_intent', payment_intent: intent.id };
    // This link has to exist before `collected` runs, which looks it up and counts on finding it.
    keep('invoice_payments', 'inpay', { invoice: invoice.id, status: 'open', payment });
    subscription['latest_invoice'] = invoice.id;
    // A payment that was charged beforehand settles its invoice at once, as the first attempt.
    // Otherwise the invoice stays open with no attempts.
    if (intent['status'] === 'succeeded') collected(invoice, true);
    return invoice;
  }

  // Notes one attempt to collect an invoice, good or bad, and tells it as an event. Refusals one
  // to three set the next attempt three days ahead; the fourth sets none. The invoice stays open
  // after a refusal, and that is how `renew` knows to try it again.
  function collected(invoice: Kept, isPaid: boolean) {
    const transitions = { finalized_at: invoice.created, paid_at: isPaid ? seconds() : null };
    const attempt_count = invoice['attempt_count'] + 1;
    const next_payment_attempt = isPaid || attempt_count >= mostTries ? null : seconds() + 3 * day;
    Object.assign(invoice, { attempted: true, attempt_count, next_payment_attempt, status_transitions: transitions });
    const payment = all('invoice_payments').find((one) => one['invoice'] === invoice.id)!;
    if (isPaid) Object.assign(invoice, { status: 'paid', amount_paid: invoice['amount_due'], amount_remaining: 0 });
    if (isPaid) payment['status'] = 'paid';
    tell(`invoice.payment_${isPaid ? 'succeeded' : 'failed'}`, invoice);
  }

  /** Takes the next payment of a subscription, or tries an open one again. With the fourth refusal it ends, unless `leaves` says otherwise. */
  function renew(id: string) {
    const subscription = one('subscriptions', id);
    const last = one('invoices', subscription['latest_invoice']);
    const { amount, currency } = subscription['items'].data[0].price;
    const of = { amount: Number(amount), currency, customer: subscription['customer'], status: 'requires_confirmation' };
    // An open invoice is tried again with its own payment, so the attempts add up on it. Only when
    // the last one is settled does a new period begin, at the price the subscription has now.
    const invoice = last['status'] === 'open' ? last : invoiced(subscription, keep('payment_intents', 'pi', of));
    const { payment } = all('invoice_payments').find((one) => one['invoice'] === invoice.id)!;
    try {
      withoutOwner(subscription['default_payment_method']);
      charge(one('payment_intents', payment.payment_intent), subscription['default_payment_method'], null);
      collected(invoice, true);
      subscription['status'] = 'active';
    } catch (error) {
      // Only a refusal counts as an attempt. Other errors are mistakes in the code and have to
      // reach the test.
      if (!(error instanceof Refusal)) throw error;
      collected(invoice, false);
      // `collected` has just raised the count, so the fourth refusal reads 4 here and takes the
      // status set through `leaves`.
      subscription['status'] = invoice['attempt_count'] < mostTries ? 'past_due' : afterLastTry;
      if (subscription['status'] === 'canceled') subscription['cancellation_details'] = { reason: 'payment_failed' };
    }
  }

  /** While nobody is there to answer the bank of a card. */
  function withoutOwner(card: string) {
    // Throws before a charge is made, so no failed one is kept. `pay` doesn't ask this, because
    // the owner is there to answer.
    if (asksFirst.has(card)) stop(402, { code: 'authentication_required', message: 'This transaction requires authentication.' });
  }

  /** What the payment sheet has paid, which may be the invoice of a subscription. */
  function paid({ id }: Kept) {
    const payment = all('invoice_payments').find((one) => one['payment'].payment_intent === id);
    // A payment without an invoice is an ordinary purchase, and `charge` has done all there is to
    // do for it.
    if (!payment) return;
    const invoice = one('invoices', payment['invoice']);
    collected(invoice, true);
    const subscription = one('subscriptions', invoice['subscription']);
    subscription['status'] = 'active';
    // the next periods are charged to the card that paid last, where that is wanted
    if (subscription['payment_settings']?.save_default_payment_method === 'on_subscription')
      subscription['default_payment_method'] = one('payment_intents', id)['payment_method'];
  }

  /** With a card whose owner isn't asked. */
  function payInvoice(invoice: Kept, { payment_method: card }: Data, key: string | null): Kept {
    if (invoice['status'] !== 'open') stop(400, { message: 'Invoice is already paid' });
    const { payment } = all('invoice_payments').find((one) => one['invoice'] === invoice.id)!;
    // A refusal here or in `charge` goes straight to the caller. Unlike in `renew`, it doesn't
    // count as an attempt, and the subscription keeps its status.
    withoutOwner(card);
    const intent = one('payment_intents', payment.payment_intent);
    charge(intent, card, key);
    paid(intent);
    return invoice;
  }

  /** The next invoice after a change of plan, which comes at once or with the next period. All changes are made as the period begins. */
  function invoiceAfter({ items }: Kept, { items: [wanted], proration_behavior: how = 'create_prorations' }: Data) {
    // From a plan of 1000 to one of 1500 with the same interval, `always_invoice` gives 500 now.
    // `create_prorations` gives 2000 with the next period: 1500 for it and 500 for the present
    // one. `none` gives 1500 then. A cheaper plan of 600 taken now would come to -400, which
    // becomes 0.
    const [old, next] = [items.data[0].price, one('plans', wanted.price)];
    const [price, unused] = [Number(next['amount']), how === 'none' ? 0 : Number(old.amount)];
    // A change of interval, as from month to year, is invoiced at once whatever the request says.
    const isNow = how === 'always_invoice' || old.interval !== next['interval'];
    return { isNow, next, amount_due: Math.max(0, isNow ? price - unused : price + (unused && price - unused)) };
  }

  function changePlan(subscription: Kept, body: Data, key: string | null) {
    const { isNow, next, amount_due: amount } = invoiceAfter(subscription, body);
    const { currency, customer, default_payment_method: card } = subscription;
    // The charge comes before the new price is set, so a refused card leaves the subscription on
    // its old plan. Nothing is charged when the amount is 0.
    if (isNow && amount) {
      withoutOwner(card);
      charge(keep('payment_intents', 'pi', { amount, currency, customer }), card, key);
    }
    subscription['items'].data[0].price = next;
    return subscription;
  }

  // Picks the work by method, kind, id and act, and the order matters. Words such as `search` and
  // `create_preview` stand where an id would, so they are handled before ids are looked up. Acts
  // such as `pay` and `cancel` come before the general update, which would merge the body into the
  // record and ignore them.
  function made(request: Request, key: string | null): Data {
    const { method, path, body, query } = request;
    const [kind, id, act] = path as [string, string?, string?];
    if (method === 'DELETE') {
      const gone = one(kind, id);
      // A canceled subscription stays and can still be read, while records of other kinds are
      // gone.
      if (kind === 'subscriptions') return Object.assign(gone, { status: 'canceled', canceled_at: seconds() });
      kept.get(kind)!.delete(gone.id);
      return { id, deleted: true };
    }
    if (method === 'GET' && id === 'search') return search(kind, query.get('query')!);
    if (method === 'GET' && id) return expanded(one(kind, id), query);
    if (method === 'GET') return list(kind, query);
    if (kind === 'invoices' && act === 'pay') return payInvoice(one(kind, id), body, key);
    if (kind === 'invoices' && act === 'finalize') return Object.assign(one(kind, id), { status: 'open' });
    if (kind === 'payment_methods' && act === 'detach') return Object.assign(one(kind, id), { customer: null });
    if (kind === 'payment_intents' && act === 'cancel') {
      const intent = one(kind, id);
      if (intent['status'] === 'succeeded')
        stop(400, { code: 'payment_intent_unexpected_state', message: 'It has a status of succeeded.' });
      return Object.assign(intent, { status: 'canceled' });
    }
    if (id === 'create_preview') {
      const subscription = one('subscriptions', body['subscription']);
      return { currency: subscription['currency'], ...invoiceAfter(subscription, body['subscription_details']) };
    }
    if (id) {
      const record = one(kind, id);
      if (kind === 'subscriptions' && body['items']) return changePlan(record, body, key);
      // Fields that were sent replace the old ones, but metadata is merged name by name, so names
      // that weren't sent keep their values.
      return Object.assign(record, body, { metadata: { ...record['metadata'], ...body['metadata'] } });
    }
    if (kind === 'refunds') return refund(body, key);
    if (kind === 'subscriptions') return subscribe(body, key);
    if (kind === 'customers')
      return keep(kind, 'cus', { invoice_settings: { default_payment_method: null }, default_source: null, ...body });
    // The text is built before `keep` raises the counter, hence the 1: with the counter at 7, the
    // id is `we_8` and the secret `whsec_8`.
    if (kind === 'webhook_endpoints') return keep(kind, 'we', { ...body, secret: `whsec_${count + 1}` });
    if (['ephemeral_keys', 'customer_sessions'].includes(kind)) return { id: 'key', secret: 'secret', client_secret: 'secret' };
    // Any other kind is simply stored, with its name less the last letter as prefix: `plans` gives
    // ids like `plan_9`, unless the body brings an id.
    if (kind !== 'payment_intents') return keep(kind, kind.slice(0, -1), { client_secret: `${kind}_secret`, ...body });
    const amount = Number(body['amount']);
    const intent = keep(kind, 'pi', { status: 'requires_payment_method', latest_charge: null, ...body, amount });
    // Set afterwards because it contains the id, which `keep` hands out.
    intent['client_secret'] = `${intent.id}_secret`;
    if (!body['confirm']) return intent;
    // The payment is kept and waits for its owner, whereas `withoutOwner` would refuse it with an
    // error.
    if (asksFirst.has(body['payment_method'])) return Object.assign(intent, { status: 'requires_action' });
    charge(intent, body['payment_method'], key);
    return intent;
  }

  /** Payments are told with the whole charge, and invoices with what paid them, where that is asked for. */
  function expanded(record: Kept, query: URLSearchParams): Data {
    // In a list the names begin with `data.`, so `data.latest_charge` and `latest_charge` mean the
    // same here. The result is a copy, and the record goes on holding plain ids.
    const wanted = [...query].flatMap(([name, value]) => (name.startsWith('expand') ? [value.replace('data.', '')] : []));
    // An unpaid payment has no charge yet; its null stays as it is, since looking it up would
    // answer 404.
    const charge = wanted.includes('latest_charge') && record['latest_charge'];
    const payments = all('invoice_payments').filter(({ invoice }) => invoice === record.id);
    return {
      ...record,
      ...(charge && { latest_charge: one('charges', charge) }),
      ...(wanted.includes('charge') && { charge: one('charges', record['charge']) }),
      ...(wanted.includes('customer') && { customer: one('customers', record['customer']) }),
      ...(wanted.includes('latest_invoice') && { latest_invoice: one('invoices', record['latest_invoice']) }),
      ...(wanted.includes('latest_invoice.confirmation_secret') && {
        latest_invoice: withSecret(one('invoices', record['latest_invoice'])),
      }),
      ...(wanted.includes('payments') && { payments: { data: payments } }),
    };
  }

  function withSecret(invoice: Kept): Data {
    const { payment } = all('invoice_payments').find((one) => one['invoice'] === invoice.id)!;
    return { ...invoice, confirmation_secret: { client_secret: `${payment.payment_intent}_secret_1` } };
  }

  /** By one value of the metadata, whatever letters are capital ones. */
  function search(kind: string, query: string) {
    // Understands a single form, such as `metadata['uid']:'Abc'`, which also finds `abc`. Anything
    // else is refused with 400.
    const [, name, value] =
      /^metadata\['(\w+)'\]:'(.*)'$/.exec(query) ?? stop(400, { message: 'We were unable to parse your search query.' });
    const has = ({ metadata }: Kept) => metadata[name!]?.toLowerCase() === value!.toLowerCase();
    return { object: 'search_result', data: all(kind).filter(has).reverse(), has_more: false };
  }

  /** The newest first, as far as the service still has them. */
  function list(kind: string, query: URLSearchParams) {
    // A bound that wasn't sent becomes NaN, and every comparison with NaN is false. The filter
    // below therefore asks whether a record is not outside the bounds, which lets all pass where
    // there is no bound.
    const [from, until] = ['gte', 'lt'].map((end) => Number(query.get(`created[${end}]`) ?? NaN));
    // Only fields named in the query narrow the list, and the value `all` matches everything.
    const fields = ['customer', 'subscription', 'invoice', 'payment_intent', 'charge', 'type', 'status'].filter((name) => query.has(name));
    const paidWith = query.get('payment[payment_intent]');
    const types = [...query].flatMap(([name, value]) => (name.startsWith('types') ? [value] : []));
    // Events also have to be younger than 30 days and at least `lag` seconds old: with a lag of
    // 300, one from 200 seconds ago is still hidden. Canceled subscriptions are left out unless
    // the query has a status.
    const found = all(kind)
      .filter(
        ({ created }) =>
          !(created < from!) &&
          !(created >= until!) &&
          (kind !== 'events' || (created > seconds() - 30 * day && created <= seconds() - lag)),
      )
      .filter((record) => fields.every((name) => query.get(name) === 'all' || record[name] === query.get(name)))
      .filter(({ payment }) => !paidWith || payment.payment_intent === paidWith)
      .filter((record) => !types.length || types.includes(record['type']))
      .filter((record) => kind !== 'subscriptions' || query.has('status') || record['status'] !== 'canceled')
      .reverse();
    // `findIndex` gives -1 for an id that is absent or unknown, so the page then starts at 0. With
    // 25 records, a limit of 10 and the tenth id, it has records 11 to 20, and `has_more` is true
    // because 25 is over 20.
    const after = found.findIndex(({ id }) => id === query.get('starting_after')) + 1;
    const most = Number(query.get('limit') ?? 10);
    return {
      object: 'list',
      data: found.slice(after, after + most).map((record) => expanded(record, query)),
      has_more: found.length > after + most,
    };
  }

  /** As the service does it: what was answered once stands for this key, whatever it was. */
  function answer(request: Request, key: string | null, today: Weather): Response {
    // Without a key nothing is looked up or remembered, and the same request does its work again.
    // An answer older than a day no longer counts and is overwritten below.
    const before = key ? answered.get(key) : null;
    // Sending the same key with another path or body is refused instead of answered from memory.
    const asked = JSON.stringify([request.path, request.body]);
    if (before && before.at > seconds() - day) {
      if (before.asked === asked) return new Response(before.text, { status: before.status });
      const message = 'Keys for idempotent requests can only be used with the same parameters they were first used with.';
      return Response.json({ error: { type: 'idempotency_error', message } }, { status: 400 });
    }
    let [status, data]: [number, Data] = [200, {}];
    try {
      // This failure comes before the work, so nothing has changed. The one after `made` leaves
      // the work done and only hides the result. Both are remembered under the key, so a repeat
      // with the same key gets the 500 again.
      if (today === 'fails') stop(500, { type: 'api_error', message: 'Something went wrong on our end.' });
      data = made(request, key);
      if (today === 'fails afterwards') stop(500, { type: 'api_error', message: 'Something went wrong on our end.' });
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      // `said` is spread last, so an error that brings its own type, like `api_error`, keeps it.
      [status, data] = [error.status, { error: { type: 'invalid_request_error', ...error.said } }];
    }
    const text = JSON.stringify(data);
    if (key) answered.set(key, { at: seconds(), asked, status, text });
    return new Response(text, { status });
  }

  mock.method(globalThis, 'fetch', async (url: string | URL, init: RequestInit = {}) => {
    const { host: name, pathname, searchParams: query } = new URL(url);
    if (name !== host) return fetch(url, init);
    const headers = new Headers(init.headers);
    // Checked before the weather, so a wrong key gets 401 in any weather, and the request isn't
    // noted in `asked`.
    if (headers.get('authorization') !== `Bearer ${secretKey}`) {
      return Response.json({ error: { type: 'invalid_request_error', message: 'Invalid API Key provided' } }, { status: 401 });
    }
    if (pathname === '/v1/account') {
      // The account is answered outside `through` and isn't noted in `asked`. When the weather is
      // meant for certain requests only, this one always succeeds; otherwise it fails with the
      // error that `fetch` throws for a broken connection.
      if (hit || ['fine', 'fails afterwards'].includes(outside.now())) return Response.json({ id: 'acct_1' });
      throw new TypeError('fetch failed');
    }
    const { method = 'GET' } = init;
    const request = { method, path: pathname.replace('/v1/', '').split('/'), body: nested(String(init.body ?? '')), query };
    // Compares the beginning of method and path: "POST refunds" hits `POST refunds` and `POST
    // refunds/re_4`, but not `GET refunds`.
    const sky = hit && !`${method} ${request.path.join('/')}`.startsWith(hit) ? fine : outside;
    return sky.through(() => {
      asked.push({ method, path: request.path.join('/'), body: request.body });
      return answer(request, headers.get('idempotency-key'), sky.now());
    }, init.signal);
  });

  return {
    all,
    one,
    /** What it has been asked, whether it was answered or not. */
    asked,
    refused,
    asksFirst,
    renew,
    sendBack,
    /** `only` says which requests it hits, as "POST refunds". */
    turn(next: Weather, times?: number, only?: string) {
      // Each turn sets this anew, so leaving out `only` makes the weather apply to all requests
      // again.
      hit = only;
      outside.turn(next, times);
    },
    hangUp: outside.hangUp,
    leaves: (status: typeof afterLastTry) => void (afterLastTry = status),
    // Kept in seconds, like `created`, with which `list` compares it.
    tellLate: ({ minutes }: { minutes: number }) => void (lag = minutes * 60),
    addCard: (customer: string) =>
      keep('payment_methods', 'pm', { customer, type: 'card', card: { brand: 'visa', last4: '4242', exp_month: 12, exp_year: 2040 } }).id,
    /** What the payment sheet does when somebody pays there. */
    pay(payment: string, card = 'pm_typed') {
      // Works on the records directly, so it isn't noted in `asked` and has no idempotency key.
      // `charge` comes first: if the card is refused, the error reaches the test and the invoice
      // stays open.
      const intent = one('payment_intents', payment);
      charge(intent, card, null);
      paid(intent);
    },
  };
}

/**
 * Marks an answer that the service means to give, with its HTTP status and error fields. `answer`
 * and `renew` tell it apart from real errors by its class.
 */
class Refusal extends Error {
  readonly status: number;
  readonly said: Data;
  constructor(status: number, said: Data) {
    super(said['message']);
    this.status = status;
    this.said = said;
  }
}

/**
 * The return type `never` lets it stand after `??`, where the value then counts as present.
 */
function stop(status: number, said: Data): never {
  throw new Refusal(status, said);
}

/** "items[0][price]=gold" as `{ items: [{ price: 'gold' }] }`. */
function nested(text: string): Data {
  const body: Data = {};
  for (const [name, value] of new URLSearchParams(text)) {
    const keys = name.split(/\[|\]\[|\]/).filter(Boolean);
    const last = keys.pop()!;
    let place = body;
    // Whether a new place is a list or an object depends on the key that follows. For
    // `items[0][price]`, `items` is followed by 0 and becomes a list, and 0 is followed by `price`
    // and becomes an object. `??=` keeps a place that exists, so further fields of the same item
    // join it.
    for (const [i, key] of keys.entries()) place = place[key] ??= /^\d+$/.test(keys[i + 1] ?? last) ? [] : {};
    place[last] = value;
  }
  return body;
}
