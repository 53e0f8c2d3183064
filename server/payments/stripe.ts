/*
 * Carries out what a `CardProvider` has to do as requests to one Stripe account, and cuts the
 * answers down to the fields that callers use. The requests pass through `asked`, directly or by
 * way of `all` and `ifThere`, so that errors of the library come out as `CardProviderError`. The
 * helpers inside `stripeProvider` share its client, while those after it mostly reshape data. Work
 * whose answer was lost is found again by a name or key in the metadata, or by the idempotency key
 * that events carry. Stripe counts time in seconds, which are converted at the edges.
 */
import Stripe from 'stripe';
import type { IntentCreateResponse, StripeCharge, StripeSubscription } from '#domain/payments';
import { plansIn } from '#domain/subscriptions';
import { type InvoiceEvent, forgottenId } from './invoice-events.ts';
import { CardProviderError, hasEnded, ifKnown, isForOwner, isRefusal, unlessGone } from './provider.ts';
import type { CardMembership, CardProvider, ChangeOfPlan, RefundedCharge, UnpaidInvoice, Webhook } from './provider.ts';

/** The real card provider, with the account that staff have connected. `heard` gets the status of each answer, or 0 when there was none. */
export function stripeProvider(
  secretKey: string,
  config: Stripe.StripeConfig = {},
  heard: (status: number) => void = () => {},
): CardProvider {
  // Sits below the library, so `heard` is told of each attempt, the library's own retries
  // included.
  const ask: typeof fetch = async (...request) => {
    const answer = await fetch(...request).catch((error: unknown) => {
      heard(0);
      // Thrown on, because the library decides on a retry by this error.
      throw error;
    });
    heard(answer.status);
    return answer;
  };
  // An attempt may take 20 seconds and is repeated up to twice, so a call can last a minute and
  // more before it fails. `config` comes last and wins, which lets the tests name another host.
  const stripe = new Stripe(secretKey, {
    maxNetworkRetries: 2,
    timeout: 20_000,
    telemetry: false,
    httpClient: Stripe.createFetchHttpClient(ask),
    ...config,
  });

  return {
    // The uid in the metadata is what `findCustomer` and `customersOf` compare later.
    createCustomer: async ({ uid, email, name }) => (await asked(stripe.customers.create({ email, name, metadata: { uid } }))).id,

    // Null means that the id is unknown, deleted or of somebody else: with the uid 'anna' stored,
    // asking for 'ben' finds nothing.
    async findCustomer(id, uid) {
      const customer = await ifThere(stripe.customers.retrieve(id));
      // older customers have no uid
      if (!customer || customer.deleted || (customer.metadata['uid'] ?? uid) !== uid) return null;
      // The newer field goes before the older one. Either may hold an id or a whole object.
      const chosen = customer.invoice_settings.default_payment_method ?? customer.default_source ?? null;
      return { id, defaultCard: chosen && idOf(chosen) };
    },

    async customersOf(uid) {
      // The uid stands between quotes in the query, so quotes and backslashes in it are escaped:
      // o'b becomes o\'b. Otherwise it could end the text early and change the search.
      const query = `metadata['uid']:'${uid.replace(/['\\]/g, '\\$&')}'`;
      const found = await asked(stripe.customers.search({ query, limit: 100 })).catch((error: unknown) => {
        // not every country has this search, nor does every key allow it
        if (isRefusal(error) || (error instanceof CardProviderError && error.status === 502 && !error.raw.isOpen)) return { data: [] };
        throw error;
      });
      // it takes small letters for capital ones
      return found.data.filter(({ metadata }) => metadata['uid'] === uid).map(({ id }) => id);
    },

    deleteCustomer: async (id) => void (await asked(stripe.customers.del(id))),

    async savedCards(customer) {
      const { data } = await asked(stripe.paymentMethods.list({ customer, type: 'card', limit: 100 }));
      return data.map(({ id, card }) => {
        // `card` is there because only payment methods of the type 'card' were asked for.
        const { brand, last4, exp_month, exp_year } = card!;
        return { id, card: { brand, last4, exp_month, exp_year } };
      });
    },

    /** Older cards are of another kind. */
    removeCard: async (customer, id) =>
      void (await asked<unknown>(id.startsWith('pm_') ? stripe.paymentMethods.detach(id) : stripe.customers.deleteSource(customer, id))),

    async createPayment(customer, amount, currency) {
      // The payment is merely opened here, and the app completes it with these keys. If one of the
      // requests fails, the whole call does.
      const [paymentIntent, keys] = await Promise.all([
        asked(stripe.paymentIntents.create({ customer, amount, currency, allowed_payment_method_types: ['card'] })),
        sheetKeys(customer),
      ]);
      return { customerId: customer, paymentIntent: intent(paymentIntent), ...keys };
    },

    async createSetup(customer) {
      // Nothing is charged. 'off_session' prepares the card for `chargeSaved`, when its holder
      // isn't there.
      const [setupIntent, keys] = await Promise.all([
        // has to match the options of the app's card fields
        asked(stripe.setupIntents.create({ customer, usage: 'off_session', allowed_payment_method_types: ['card'] })),
        sheetKeys(customer),
      ]);
      return { customerId: customer, setupIntent: intent(setupIntent), ...keys };
    },

    async chargeSaved(customer, amount, currency, payment_method, idempotencyKey) {
      // `confirm` charges within this one request, and `off_session` says that the holder is
      // absent.
      const card = { payment_method, allowed_payment_method_types: ['card' as const], off_session: true, confirm: true };
      // With a key, a repeated request gets the first answer again instead of a second charge. The
      // status is passed on because an answer needn't mean that the money came.
      const { id, status } = await asked(
        stripe.paymentIntents.create({ customer, amount, currency, ...card }, idempotencyKey ? { idempotencyKey } : undefined),
      );
      return { id, status };
    },

    async findCharge(key, since) {
      // Looks among payments that succeeded, so null doesn't tell a refused charge from one that
      // was never asked for.
      const made = (await madeWith('payment_intent.succeeded', key, since)) as Stripe.PaymentIntent | null;
      return made && { id: made.id, status: made.status };
    },

    async paidAt(id) {
      const { status, latest_charge: charge } = await asked(stripe.paymentIntents.retrieve(id, { expand: ['latest_charge'] }));
      // Takes the time of the charge, as a payment may have been opened long before somebody paid
      // it.
      return status === 'succeeded' && charge && typeof charge === 'object' ? new Date(charge.created * 1000) : null;
    },

    async closePayment(id) {
      // The service refuses to cancel a payment twice, so the status is read first and closing
      // again does no harm. One that has succeeded can't be cancelled, and the call throws.
      const { status } = await asked(stripe.paymentIntents.retrieve(id));
      if (status !== 'canceled') await asked(stripe.paymentIntents.cancel(id, { cancellation_reason: 'abandoned' }));
    },

    async describePayment(id, type) {
      // `invoiceOf` takes a type as the sign of a payment in the app and then looks for no
      // invoice.
      const { latest_charge: charge } = await asked(stripe.paymentIntents.update(id, { metadata: { type } }));
      // the charge has copied the payment's older metadata
      if (charge) await asked(stripe.charges.update(idOf(charge), { metadata: { type } }));
    },

    async refund({ payment: payment_intent, charge, amount, key: idempotencyKey, name }) {
      // The name stays with the refund, so `findRefund` can look for it later. The key just guards
      // against sending the same request twice.
      const metadata = name ? { [refundName]: name } : undefined;
      // Without an amount, whatever is left of the payment goes back.
      return paymentOf(await asked(stripe.refunds.create({ payment_intent, charge, amount, metadata }, { idempotencyKey })));
    },

    async findRefund({ payment: payment_intent, charge, name }) {
      const refunds = await all(stripe.refunds.list({ payment_intent, charge, limit: 100 }));
      // The name decides. The search among events below is for refunds that have none.
      const named = refunds.find(({ metadata }) => metadata?.[refundName] === name);
      if (named) return { payment: paymentOf(named) };
      // Those of earlier versions have no name. It was their key, which only the events tell.
      const oldest = refunds.findLast(({ metadata }) => !metadata?.[refundName]);
      // If each refund has a name, `oldest` is undefined and no events are read.
      const made = oldest && ((await madeWith('charge.refunded', name, new Date(oldest.created * 1000))) as Stripe.Charge | null);
      // Null says that there was no such refund; `{ payment: null }` says that there was one, of a
      // charge without a payment.
      return made ? { payment: made.payment_intent && idOf(made.payment_intent) } : null;
    },

    async failedRefunds() {
      const events = await all(stripe.events.list({ type: 'refund.failed', limit: 100 }));
      return events.flatMap(({ data }) => {
        const { id, amount, metadata, charge, ...refund } = data.object as Stripe.Refund;
        const payment = paymentOf(refund);
        // Refunds that don't carry a name from `refund` are left out, such as those that staff
        // made with the provider directly.
        if (!metadata?.[refundName]) return [];
        // Names the payment if there is one and the charge otherwise, so the result always points
        // to what the money came from.
        return [{ id, amount, ...(payment ? { payment } : { charge: idOf(charge!) }) }];
      });
    },

    async refundedSince(since) {
      const refunds = await all(stripe.refunds.list({ created: { gte: secondsOf(since) }, expand: ['data.charge'], limit: 100 }));
      // The order matters for the map below, in which a later entry replaces an earlier one with
      // the same id.
      const oldestFirst = refunds.toSorted((a, b) => a.created - b.created);
      // A charge that was refunded at 100 and again at 200 is kept once, with 200.
      const last = new Map(
        oldestFirst.flatMap(({ charge, created }) => (charge && typeof charge === 'object' ? [[charge.id, { charge, created }]] : [])),
      );
      const found: RefundedCharge[] = [];
      for (const { charge, created } of last.values()) {
        const { amount, amount_refunded } = charge;
        const refundedAt = new Date(created * 1000);
        // `amount_refunded` is the total of the charge, so it may include refunds from before
        // `since`.
        found.push({ invoice: await invoiceOf(charge), payment: paymentOf(charge), amount, amount_refunded, refundedAt });
      }
      return found;
    },

    charged: chargeOf,

    async paidWith({ payment, charge }) {
      // One of the two has to be given; the payment goes first.
      const paid = payment ? await chargeOf(payment) : await asked(stripe.charges.retrieve(charge!));
      const { brand, last4 } = paid?.payment_method_details?.card ?? {};
      // Null if nothing was charged yet, or if it wasn't paid by card.
      return brand && last4 ? { brand, last4 } : null;
    },

    async charges({ gte, lte, startingAfter: starting_after }) {
      // Without bounds the filter is left out entirely.
      const created = gte === undefined && lte === undefined ? undefined : { gte, lte };
      const { data, has_more } = await asked(stripe.charges.list({ created, starting_after, limit: 10 }));
      // Up to ten charges a page, and each may need a request of its own for its invoice.
      // `has_more` tells whether to ask again, starting after the last id.
      return { data: await Promise.all(data.map(async (charge) => shownCharge(charge, await invoiceOf(charge)))), has_more };
    },

    async chargesOf(customer) {
      // These are options; within this method they hide the function `all`.
      const all = { customer, limit: 100 };
      // Reads the customer's invoices in one go and matches them below, which saves the request
      // per charge that `charges` makes.
      const [charges, invoices] = await Promise.all([
        asked(stripe.charges.list(all).autoPagingToArray({ limit: mostCharges })),
        asked(stripe.invoices.list({ ...all, expand: ['data.payments'] }).autoPagingToArray({ limit: mostCharges })),
      ]);
      // Pairs of payment and invoice, such as 'pi_3' and 'in_3'. Payments of an invoice without a
      // payment intent can't be matched and are skipped.
      const paid = invoices.flatMap(({ id, payments }) =>
        (payments?.data ?? []).flatMap(({ payment }) => (payment.payment_intent ? [[idOf(payment.payment_intent), id] as const] : [])),
      );
      const byPayment = new Map(paid);
      return charges.map((charge) => shownCharge(charge, (charge.payment_intent && byPayment.get(idOf(charge.payment_intent))) || null));
    },

    async invoice(id) {
      const invoice = await asked(stripe.invoices.retrieve(id));
      const { created: date, amount_paid, currency, lines, customer } = invoice;
      // Callers get a text in any case, an empty one if the line has no description.
      const shown = lines.data.map(({ description, period }) => ({ description: description ?? '', period }));
      return { date, amount_paid, currency, lines: { data: shown }, customer: customer && idOf(customer), plans: plansIn(invoice) };
    },

    // `kind` is the name of a resource on the client. An unknown id gives null instead of an
    // error.
    find: (kind, id) => ifThere<{ currency?: string }>(stripe[kind].retrieve(id) as Promise<{ currency?: string }>),
    createProduct: async (name) => ({ id: (await asked(stripe.products.create({ name }))).id }),
    createPlan: async (plan) => ({ id: (await asked(stripe.plans.create(plan))).id }),

    async subscribe(customer, default_payment_method, price, key, ownerAnswers = false) {
      // The key goes into the metadata, where `findSubscription` finds it if the answer to this
      // request is lost.
      const wanted = { customer, items: [{ price }], metadata: { key }, default_payment_method, payment_settings: keepsCard };
      // With 'error_if_incomplete', a first payment that fails leaves no subscription behind, so
      // trying again can't make a second one next to it.
      const atOnce = { ...wanted, off_session: true, payment_behavior: 'error_if_incomplete' as const };
      const made = await asked(stripe.subscriptions.create(atOnce)).catch((error: unknown) => {
        // Other refusals go back to the caller. A second attempt helps only if the bank wants to
        // hear from the card's owner and somebody is there to answer.
        if (!ownerAnswers || !isForOwner(error)) throw error;
        // This one exists before it is paid. `openPayment` then gives the app what it needs to
        // complete the first payment.
        return asked(stripe.subscriptions.create({ ...wanted, payment_behavior: 'default_incomplete' }));
      });
      return shownSubscription(made);
    },

    async openPayment(id) {
      const { subscription, invoice } = await openInvoice(id);
      const client_secret = invoice?.confirmation_secret?.client_secret;
      // Nothing is open, or it can't be paid this way.
      if (!client_secret) return null;
      // older ones would go on charging the card that was refused
      if (subscription.payment_settings?.save_default_payment_method !== keepsCard.save_default_payment_method)
        await asked(stripe.subscriptions.update(id, { payment_settings: keepsCard }));
      const customerId = idOf(subscription.customer);
      // The secret begins with the id of its payment, so 'pi_1_secret_x' gives 'pi_1'.
      return {
        amount: invoice.amount_remaining,
        currency: invoice.currency,
        customerId,
        paymentIntent: { id: client_secret.split('_secret_')[0]!, client_secret },
        ...(await sheetKeys(customerId, false)),
      };
    },

    // Null if the customer has no subscription that still runs.
    subscribedCurrency: async (customer) => (await openOnes({ customer }))[0]?.currency ?? null,
    // A subscription that has ended isn't found, even with the right key.
    findSubscription: async (customer, key) => (await openOnes({ customer })).find(({ metadata }) => metadata['key'] === key)?.id ?? null,

    // `membership` reads the customer and the invoice as objects, so both have to be expanded
    // here.
    subscription: async (id) => membership(await asked(stripe.subscriptions.retrieve(id, { expand: whatPays }))),

    async openSubscriptions(customer) {
      // In a list the fields lie one level deeper: 'customer' becomes 'data.customer'.
      const expand = whatPays.map((field) => `data.${field}`);
      return (await openOnes({ customer, expand })).map(membership);
    },

    payWith: async (id, default_payment_method) => void (await asked(stripe.subscriptions.update(id, { default_payment_method }))),

    async payUnpaid(id, payment_method) {
      const { invoice } = await openInvoice(id);
      // Does nothing if no invoice is open. The card is given for this invoice; `payWith` sets the
      // one for later periods.
      if (invoice) await asked(stripe.invoices.pay(invoice.id, { payment_method, off_session: true }));
    },

    async costOfChange(id, change) {
      // Both plans are needed, as the answer depends on how they differ.
      const [old, next] = await Promise.all([change.from, change.to].map((plan) => asked(stripe.plans.retrieve(plan))));
      const { currency } = next!;
      // any other change is charged with the next period
      const isRestarted =
        old!.interval !== next!.interval || old!.interval_count !== next!.interval_count || (!old!.amount && !!next!.amount);
      // Null if the subscription is on the new plan already, and then the change costs nothing.
      const subscription_details = await newItems(id, change);
      // From monthly to yearly, or from free to paid, a new period starts and is charged now. From
      // 10 to 20 a month costs 0 at this moment, unless the proration is to be invoiced at once.
      if (!subscription_details || (!isRestarted && change.proration !== 'always_invoice')) return { amount: 0, currency };
      // A preview changes nothing; it tells what the invoice would come to.
      const { amount_due: amount } = await asked(stripe.invoices.createPreview({ subscription: id, subscription_details }));
      return { amount, currency };
    },

    async changePlan(id, change) {
      const changed = await newItems(id, change);
      // If the payment for the change fails, the request does too, and the subscription stays on
      // its old plan.
      if (changed) await asked(stripe.subscriptions.update(id, { ...changed, payment_behavior: 'error_if_incomplete' }));
    },

    async endSubscription(id) {
      // Read first, because one that has ended can't be cancelled again. So this may be repeated.
      if (!hasEnded(await asked(stripe.subscriptions.retrieve(id)))) await asked(stripe.subscriptions.cancel(id));
    },

    async refundSubscription(id) {
      // The way to the money goes from the subscription to its invoices, and from each of them to
      // its paid payments.
      const { data } = await asked(stripe.invoices.list({ subscription: id, limit: 100 }));
      for (const invoice of data) {
        const paid = await asked(stripe.invoicePayments.list({ invoice: invoice.id, status: 'paid' }));
        for (const { payment } of paid.data) {
          // What was settled in another way has no payment that could be refunded here.
          if (!payment.payment_intent) continue;
          // all of it goes back only once, and with a key of ours the service would repeat an error for a day
          await asked(stripe.refunds.create({ payment_intent: idOf(payment.payment_intent) })).catch(unlessGone);
        }
      }
    },

    async invoiceEvents(types, from, until) {
      // Starts an hour early, so a few events from before `from` may be among the results. There
      // is no upper bound: `until` only says where the invoices stand in for events.
      const told = await all(stripe.events.list({ types, created: { gte: secondsOf(from) - hour }, limit: 100 }));
      // If `from` lies 40 days before `until`, the first 10 days come from invoices and the rest
      // from events.
      const events = [...(await forgotten(types, secondsOf(from), secondsOf(until) - month)), ...(told as unknown as InvoiceEvent[])];
      // Oldest first, so that callers can go through them in the order in which things happened.
      return events.sort((a, b) => a.created - b.created);
    },

    async webhooks() {
      const { data } = await asked(stripe.webhookEndpoints.list({ limit: 100 }));
      // the service disables those that it hasn't reached for days
      const called = data.filter(({ status }) => status !== 'disabled');
      // Whatever isn't marked as made by the backend counts as made by staff, also without any
      // metadata.
      return called.map(({ id, url, metadata }) => ({ id, url, by: metadata?.['by'] === 'backend' ? 'backend' : 'staff' }));
    },

    async addWebhook(url, events, by: Webhook['by'] = 'staff') {
      // Listed before the new one is made, so the new one can't be among those that are deleted
      // below.
      const { data } = await asked(stripe.webhookEndpoints.list({ limit: 100 }));
      const enabled_events = events as Stripe.WebhookEndpointCreateParams.EnabledEvent[];
      const wanted = { url, enabled_events, api_version: Stripe.API_VERSION, metadata: { by } };
      // Made before the old ones go, so there is no moment without a webhook. If this fails, the
      // old ones stay. The service shows the secret in this answer only.
      const { id, secret } = await asked(stripe.webhookEndpoints.create(wanted));
      // Others with the same address would report each event a second time.
      for (const old of data) if (old.url === url) await asked(stripe.webhookEndpoints.del(old.id));
      return { id, secret: secret! };
    },
  };

  async function chargeOf(payment: string): Promise<Stripe.Charge | null> {
    const { latest_charge: charge } = await asked(stripe.paymentIntents.retrieve(payment, { expand: ['latest_charge'] }));
    // Null before the first attempt. The latest charge may also be one that failed.
    return charge && typeof charge === 'object' ? charge : null;
  }

  /** The service also lists those whose first payment never came, though they are over. */
  async function openOnes(which: Pick<Stripe.SubscriptionListParams, 'customer' | 'expand'>): Promise<Stripe.Subscription[]> {
    return (await all(stripe.subscriptions.list({ ...which, limit: 100 }))).filter((one) => !hasEnded(one));
  }

  /** What is still to be paid for a subscription that hasn't ended. */
  async function openInvoice(id: string): Promise<{ subscription: Stripe.Subscription; invoice: Stripe.Invoice | null }> {
    // The secret isn't part of the answer unless it is expanded, and `openPayment` needs it.
    const subscription = await asked(stripe.subscriptions.retrieve(id, { expand: ['latest_invoice.confirmation_secret'] }));
    const latest = subscription.latest_invoice as Stripe.Invoice | null;
    // once the last try has failed, the service leaves the next ones as drafts, which nobody can pay
    const invoice =
      latest?.status === 'draft' && subscription.status === 'unpaid'
        ? await asked(stripe.invoices.finalizeInvoice(latest.id, { auto_advance: false, expand: ['confirmation_secret'] }))
        : latest;
    // An invoice that is paid or void counts as none, and so does an open one if the subscription
    // has ended. The subscription is returned in either case.
    return { subscription, invoice: invoice?.status === 'open' && !hasEnded(subscription) ? invoice : null };
  }

  /** What has to be said about a change of plan; null if it is on that plan already. */
  async function newItems(id: string, { from, to, proration: proration_behavior, date }: ChangeOfPlan) {
    const { items } = await asked(stripe.subscriptions.retrieve(id));
    // Comes before the search for the old plan: if a change from gold to silver is sent twice, the
    // second one finds silver and has nothing to do, instead of failing because gold is gone.
    if (items.data.some(({ price }) => price.id === to)) return null;
    const item = items.data.find(({ price }) => price.id === from);
    // Somebody has changed the plan meanwhile, so what the caller knows about it no longer holds.
    if (!item) throw new CardProviderError(404, { code: 'resource_missing', message: 'This subscription is on another plan by now.' });
    // The date belongs to the proration and is dropped if there is none.
    const proration_date = proration_behavior === 'none' ? undefined : date;
    // The item's id makes this a replacement. Without it the new plan would be added next to the
    // old one.
    return { items: [{ id: item.id, price: to }], proration_behavior, proration_date };
  }

  /** What came of a request with this idempotency key. */
  async function madeWith(type: string, key: string, since?: Date): Promise<unknown> {
    // Without `since`, the search goes through the events that the service still has. With it, it
    // starts an hour earlier, so a clock that is a little ahead hides nothing.
    const events = stripe.events.list({ type, ...(since && { created: { gte: secondsOf(since) - hour } }), limit: 100 });
    const search = async () => {
      // Stops at the first match, so further pages are not read.
      for await (const { request, data } of events) if (request?.idempotency_key === key) return data.object;
      return null;
    };
    // The loop runs inside the promise, so an error on a later page is translated as well.
    return asked(search());
  }

  /** The provider keeps its events for 30 days. Of what was paid before, or couldn't be, the invoices are left. */
  async function forgotten(types: string[], from: number, until: number): Promise<InvoiceEvent[]> {
    // `until` lies a month back, so a recent `from` needs no invoices at all.
    if (from >= until) return [];
    // An invoice may be paid weeks after it was made
    const invoices = await all(stripe.invoices.list({ created: { gte: from - month, lt: until }, limit: 100 }));
    return invoices.flatMap((object) => {
      const { id, status, attempted, status_transitions: times } = object;
      const isPaid = status === 'paid';
      const type = isPaid ? 'invoice.payment_succeeded' : 'invoice.payment_failed';
      // An invoice made on the 1st and paid on the 20th counts for the 20th. One that wasn't paid
      // counts from when it was finalized.
      const created = (isPaid ? times.paid_at : times.finalized_at) ?? object.created;
      // An unpaid invoice that nobody has tried to charge is no failure. The start of the range
      // belongs to it and the end doesn't, so ranges that meet don't tell an invoice twice.
      if (!types.includes(type) || (!isPaid && !attempted) || created < from || created >= until) return [];
      return [{ id: forgottenId(id), type, created, data: { object } }];
    });
  }

  async function invoiceOf({ metadata, payment_intent }: Stripe.Charge): Promise<string | null> {
    // payments in the app have a type, and no invoice
    const payment = payment_intent && !metadata['type'] ? { type: 'payment_intent' as const, payment_intent: idOf(payment_intent) } : null;
    // A charge doesn't name its invoice, so it is looked up by payment. No request is made if
    // `payment` is null.
    const invoice = payment && (await asked(stripe.invoicePayments.list({ payment, limit: 1 }))).data[0]?.invoice;
    return invoice ? idOf(invoice) : null;
  }

  /** A card that pays for a subscription is saved in any case. */
  async function sheetKeys(customer: string, asksToSave = true): Promise<Pick<IntentCreateResponse, 'ephemeralKey' | 'customerSession'>> {
    // The key lets the app act for this customer for a short time, and the session sets what its
    // card form offers. With `asksToSave` false, the two fields about saving are left out.
    const [key, session] = await Promise.all([
      asked(stripe.ephemeralKeys.create({ customer }, { apiVersion: Stripe.API_VERSION })),
      asked(
        stripe.customerSessions.create({
          customer,
          components: {
            payment_element: {
              enabled: true,
              features: {
                payment_method_redisplay: 'enabled',
                payment_method_allow_redisplay_filters: ['always', 'limited', 'unspecified'],
                ...(asksToSave && { payment_method_save: 'enabled', payment_method_save_usage: 'off_session' }),
              },
            },
          },
        }),
      ),
    ]);
    return { ephemeralKey: { secret: key.secret! }, customerSession: { client_secret: session.client_secret } };
  }
}

/** Where a refund keeps its name. */
const refundName = 'refund';

/** What it was made of. A bank may still send it back: see `failedRefunds`. */
const paymentOf = ({ payment_intent }: Pick<Stripe.Refund | Stripe.Charge, 'payment_intent'>): string | null =>
  payment_intent && idOf(payment_intent);

/** The next periods are charged to the card that paid last. */
const keepsCard = { save_default_payment_method: 'on_subscription' } as const;

/** Of one customer. */
const mostCharges = 10_000;

/** In seconds. Clocks may differ by less than an hour. */
const hour = 60 * 60;
/**
 * In seconds, like `hour`: 2,592,000.
 */
const month = 30 * 24 * hour;
/**
 * Rounds down, so a bound never moves later: 60,999 milliseconds become 60.
 */
const secondsOf = (time: Date) => Math.floor(time.getTime() / 1000);

/**
 * Reads the list to its end, page after page, and keeps it in memory. If a page fails, the call
 * throws and returns nothing of what it had.
 */
async function all<T>(list: AsyncIterable<T>): Promise<T[]> {
  const found: T[] = [];
  const read = async () => {
    for await (const one of list) found.push(one);
  };
  // `asked` wraps the whole loop, because each further page is a request that can fail.
  await asked(read());
  return found;
}

/**
 * The service gives an id, or the whole object where that was expanded.
 */
const idOf = (named: string | { id: string }): string => (typeof named === 'string' ? named : named.id);

/**
 * Copies field by field, so the rest of the charge, such as billing details, isn't passed on.
 */
function shownCharge(charge: Stripe.Charge, invoice: string | null): StripeCharge {
  const { id, amount, amount_refunded, currency, created, status, paid, refunded, failure_code, metadata } = charge;
  return { id, amount, amount_refunded, currency, created, status, paid, refunded, failure_code, metadata, invoice };
}

/**
 * Leaves the intent's other fields behind, as this goes out to the app.
 */
const intent = ({ id, client_secret }: { id: string; client_secret: string | null }) => ({ id, client_secret: client_secret! });

const shownSubscription = ({ id, status, customer }: Stripe.Subscription): StripeSubscription => ({ id, status, customer: idOf(customer) });

/** To be expanded for `membership`. */
const whatPays = ['latest_invoice', 'customer'];

/**
 * Expects a subscription whose `whatPays` fields were expanded. `isLast` holds both for one that
 * stops with its period and for one with a set date.
 */
function membership(subscription: Stripe.Subscription): CardMembership {
  const { created, items, metadata, pause_collection, default_payment_method, default_source } = subscription;
  // of one that was deleted, only the id is left
  const customer = subscription.customer as Partial<Stripe.Customer>;
  // The subscription's own card goes before the customer's default, and with both the newer field
  // before the older one. This is the order in which the service picks the card that it charges.
  const card = default_payment_method ?? default_source ?? customer.invoice_settings?.default_payment_method ?? customer.default_source;
  return {
    ...shownSubscription(subscription),
    created,
    plans: items.data.map(({ price }) => price.id),
    key: metadata['key'] ?? null,
    payer: { uid: customer.metadata?.['uid'] ?? null, email: customer.email ?? null, name: customer.name ?? null },
    card: card ? idOf(card) : null,
    isPaused: !!pause_collection,
    isLast: subscription.cancel_at_period_end || !!subscription.cancel_at,
    endedUnpaid: subscription.cancellation_details?.reason === 'payment_failed',
    unpaid: unpaidOf(subscription),
  };
}

function unpaidOf({ status, collection_method, latest_invoice }: Stripe.Subscription): UnpaidInvoice | null {
  const invoice = latest_invoice as Stripe.Invoice | null;
  // who gets invoices by mail isn't charged
  if (!invoice || !['past_due', 'unpaid'].includes(status) || collection_method === 'send_invoice') return null;
  // What remains may be less than the invoice's total, if part of it was paid.
  const { amount_remaining: amount, currency, next_payment_attempt: next } = invoice;
  // While it is 'past_due', the service tries again at `next`. Once it is 'unpaid' it has given
  // up, so there is no next time.
  return { amount, currency, next: next && status !== 'unpaid' ? new Date(next * 1000) : null };
}

const ifThere = <T>(answer: Promise<T>) => ifKnown(asked(answer));

async function asked<T>(answer: Promise<T>): Promise<T> {
  try {
    return await answer;
  } catch (error) {
    // Errors from elsewhere, such as mistakes in the code, aren't turned into answers of the
    // provider.
    if (!(error instanceof Stripe.errors.StripeError)) throw error;
    // If no answer came at all, there is no status, and it counts as 502.
    const { message, code, decline_code, statusCode = 502 } = error;
    // What was asked with the same key before, in other words, may have been done.
    const isUnknown = statusCode >= 500 || error instanceof Stripe.errors.StripeIdempotencyError;
    // problems of the account (a revoked key, a missing permission) are no business of members
    if (statusCode === 401 || statusCode === 403 || isUnknown) {
      // The service's own words go to the log; callers get a general text instead.
      console.error(`Card payments: ${message}`);
      const told = { message: 'Card payments are not working right now. Please try again later.', code };
      // `isOpen` says that the request may have been carried out, as after a broken connection. A
      // 401 or 403 doesn't get it, and by that `customersOf` recognizes a key that may not search.
      throw new CardProviderError(502, statusCode >= 500 ? { ...told, isOpen: true } : told);
    }
    // The rest, such as a declined card, keeps its status and codes, which callers need to tell
    // one refusal from another.
    throw new CardProviderError(statusCode, { message, code, decline_code });
  }
}
