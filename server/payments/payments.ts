/*
 * Sets up card payments for one business and registers the cloud functions for them. It first
 * settles which key is published, since that key decides between the built-in test provider and
 * the real one. Then it starts the watchers for refunds, people, webhooks and memberships, and
 * only after those adds the functions. All of them share the cards object, whose provider function
 * picks the provider anew at each use, so a changed key takes effect without a restart. Provider
 * errors pass through one wrapper on their way to the app.
 */
import { brandName, isTestKey, testKey } from '#domain/test-cards';
import type { Data } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { isStaff } from '#domain/roles';
import { toldName } from '#domain/user-records';
import { isTestPayment } from '#domain/payments';
import { CallError } from '../business.ts';
import type { Business, Call, CloudFunction } from '../business.ts';
import { currencyOf } from '../locations/location-of.ts';
import { Limits, tooMany } from '../rate-limit.ts';
import { singleFlight } from '../single-flight.ts';
import { apiKey } from '../api-key.ts';
import { watchArrears } from './arrears.ts';
import { type Cards, checkAmount } from './cards.ts';
import { cardKeys } from './card-keys.ts';
import { noteCards } from './card-on-account.ts';
import { chargeFunctions } from './charges.ts';
import { watchCardService } from './failing-payments.ts';
import { followNewKeys } from './new-keys.ts';
import { hasPaid } from './has-paid.ts';
import { invoiceEvents } from './invoice-events.ts';
import { testProvider } from './test-provider.ts';
import type { Confirmation, TestProvider } from './test-provider.ts';
import { followPeople } from './customers.ts';
import { followMemberships } from './memberships.ts';
import { fetchMissedEvents } from './missed-events.ts';
import { CardProviderError } from './provider.ts';
import type { CardProvider } from './provider.ts';
import { cardRefunds } from './card-refunds.ts';
import { findFailedRefunds } from './failed-refunds.ts';
import { findLostRefunds } from './lost-refunds.ts';
import { followRefundsAtProvider } from './refunds-at-provider.ts';
import { refundFunctions } from './refunds.ts';
import { removeCardFunction } from './remove-card.ts';
import { testWebhooks, withoutTestWebhooks } from './test-webhooks.ts';
import { savedCardFunctions } from './saved-card.ts';
import { stripeProvider } from './stripe.ts';
import { planFunctions } from './subscriptions.ts';
import { watchPayments } from './payment-ledger.ts';
import { enableWebhooks, webhookFunctions } from './webhooks.ts';

/** How often a member can begin to pay. A script would try stolen cards, or ask the card service until it answers nobody here. */
const beginnings = { most: 60, minutes: 60 };

/** Of how many people staff can ask at once whether they have ever paid. */
const mostAsked = 20;

/** Card payments: the cloud functions that the app calls, answered by the provider that the business uses. */
export async function addCardPayments(business: Business): Promise<void> {
  const { documents, functions, jobs, settings } = business;
  // With no public address test mode is allowed; with one, only if localCards is set.
  const allowsTestMode = settings.publicUrl === null || settings.localCards;
  const receive = invoiceEvents(business);
  const testMode = testProvider(business.db, business.clock, jobs, receive);
  const heard = watchCardService(business);
  // The real provider together with the secret key it was built for, kept until that key changes.
  let real: { key: string; provider: CardProvider } | undefined;

  const key = documents.read(stripePublishablePath)?.['publishableKey'];
  // Only fills a gap: a key that is already there, real or not, stays.
  if (allowsTestMode && !key) await documents.write([{ type: 'merge', path: stripePublishablePath, data: { publishableKey: testKey } }]);
  // A test key left from before the business had a public address goes, in the same write as its
  // webhooks, so neither stays without the other.
  if (!allowsTestMode && isTestKey(key))
    await documents.write([{ type: 'delete', path: stripePublishablePath }, ...withoutTestWebhooks(documents)]);
  // Has to follow the two writes above, because activeTestProvider reads the key that they may
  // have just set or deleted.
  if (activeTestProvider()) await documents.write(testWebhooks(documents));

  /** The test provider, while the published key is the test mode's. The app decides by the same key. */
  function activeTestProvider(): TestProvider | null {
    return allowsTestMode && isTestKey(documents.read(stripePublishablePath)?.['publishableKey']) ? testMode : null;
  }

  // With a payment's id, a payment made in test mode stays with the test provider even after a
  // real key has been published. Without one, the current key decides.
  function provider(of?: string): CardProvider {
    const test = isTestPayment(of) ? testMode : activeTestProvider();
    if (test) return test;
    const key = apiKey(documents.read(stripeSecretPath)?.['secretKey']);
    if (!key) throw new CallError(503, 'Card payments are not set up yet.');
    // The same key gives the same provider object again; a new secret key replaces it at the next
    // use.
    if (real?.key !== key) real = { key, provider: stripeProvider(key, {}, heard) };
    return real!.provider;
  }

  function person(uid: unknown): Data {
    // The uid becomes part of a document path, so it must be a non-empty string without a slash.
    // Otherwise 'abc/groups/staff' would read a document below the person instead of the person.
    const record = typeof uid === 'string' && /^[^/]+$/.test(uid) ? documents.read(`users/${uid}`) : null;
    if (!record) throw new CallError(404, 'There is no such person.');
    return record;
  }

  // The uid goes along with the customer's id, so a record that names somebody else's customer
  // finds none. Gives null when the record names no customer.
  async function customerOf({ id: uid, stripeCustomerId }: Data) {
    return typeof stripeCustomerId === 'string' && stripeCustomerId ? provider().findCustomer(stripeCustomerId, uid) : null;
  }

  const making = singleFlight<string>();

  /** The person's customer at the provider, made if there is none. Single flight: simultaneous calls make only one. */
  async function ensureCustomer(uid: unknown): Promise<string> {
    const record = person(uid);
    const known = await customerOf(record);
    // Covers both a record without a customer and one whose customer was not found. Flights are
    // kept by the person's id, so two people never wait for each other's customer.
    return known?.id ?? making(record['id'], () => makeCustomer(record));
  }

  async function makeCustomer(record: Data) {
    const { id: uid, email } = record;
    const name = toldName(record);
    // A restored record may not name the one that its owner has. Another one does as well while nobody can say
    const [known] = await provider()
      .customersOf(uid)
      .catch(() => []);
    // A customer that the provider already has for this uid is used before a new one is made. A
    // failed search counts as none found. Empty strings are left out, not sent as an email or
    // name.
    const stripeCustomerId = known ?? (await provider().createCustomer({ uid, email: email || undefined, name: name || undefined }));
    // Stored before the id is returned, so the next lookup finds this customer instead of making
    // another.
    await documents.write([{ type: 'update', path: `users/${uid}`, changes: [['stripeCustomerId', stripeCustomerId]] }]);
    return stripeCustomerId;
  }

  async function savedCardsOf(uid: unknown) {
    const { id } = person(uid);
    // Taken before the provider is asked, so that the note is dated by the question and not by a
    // slow answer.
    const askedAt = business.clock.now();
    const customer = await customerOf(person(uid));
    const cards = customer ? await provider().savedCards(customer.id) : [];
    // Noted also when there are none: without a customer the list is empty and the note says
    // false.
    await noteCards(documents, id, cards.length > 0, askedAt);
    return { customer, cards };
  }

  /** The customer with their cards, in the format that the app expects. */
  async function shownCustomer(uid: unknown) {
    const { customer, cards } = await savedCardsOf(uid);
    // The default card may be unset or no longer among the cards; then the first one stands in.
    // With no cards this is undefined and is shown as null.
    const defaultCard = cards.find(({ id }) => id === customer?.defaultCard) ?? cards[0];
    // the app takes the first card for the default
    const sources = cards.toSorted((a, b) => Number(b === defaultCard) - Number(a === defaultCard));
    return {
      id: customer?.id ?? null,
      default_source: defaultCard?.id ?? null,
      sources: {
        object: 'list',
        data: sources.map((saved) => ({ id: saved.id, object: 'card', ...saved.card, brand: brandName(saved.card.brand) })),
      },
    };
  }

  // Only for functions that require a signed-in caller; one open to anyone may have none.
  const own = ({ caller }: Call) => caller!.uid;
  // Holds the provider function, not its result, so that the modules given this object notice a
  // new key.
  const cards: Cards = { provider, person, customerOf, ensureCustomer };
  const refunds = cardRefunds(business, cards);
  const payments = watchPayments(business, cards, refunds);
  // The awaited steps from here on finish before any function is added below, so no call for a
  // card payment is answered half way through them.
  await findLostRefunds(business, cards, refunds);
  await findFailedRefunds(business, cards, refunds);
  await followRefundsAtProvider(business, cards);
  followNewKeys(business, cards, testMode);
  followPeople(business, cards);
  await enableWebhooks(business, cards);
  await fetchMissedEvents(business, cards, receive);
  // Made before the memberships and the plan functions, which are both given it.
  const arrears = watchArrears(business, cards);
  await followMemberships(business, cards, arrears);

  const tries = new Limits(business.clock);
  const calls: CloudFunction[] = [
    {
      path: 'stripeExpressApp/users/havePaid',
      who: 'staff',
      run({ body: { uids } }) {
        // 20 uids pass and 21 are refused. The answer is the part of the list that has paid, and
        // entries that are not strings are dropped.
        if (!Array.isArray(uids) || uids.length > mostAsked) throw new CallError(400, 'Who has paid?');
        return uids.filter((uid) => typeof uid === 'string' && hasPaid(documents, uid));
      },
    },
    {
      path: 'stripe/intents/create',
      who: 'member',
      async run({ caller, body: { uid, amount, location } }) {
        // Comes before the limit, so a malformed amount does not use up one of the member's tries.
        // 0 is allowed here.
        checkAmount(amount, 0);
        // Counts by who calls, not by whom the payment is for. The 61st beginning within the hour
        // gets the error of tooMany.
        if (!isStaff(caller!.roles) && !tries.take(caller!.uid, beginnings)) throw tooMany();
        const customer = await ensureCustomer(uid);
        // An amount of 0 only saves a card, so no currency is needed and nothing is entered as a
        // begun payment.
        if (!amount) return provider().createSetup(customer);
        // at the place that sells, wherever the payer is at home
        const currency = currencyOf(documents, { location, uid });
        const answer = await provider().createPayment(customer, amount, currency);
        // Recorded before the app gets the client secret, so the payment is known here before
        // anybody can confirm it. own tells a member's own payment from one that staff began for
        // them.
        await payments.begun(answer.paymentIntent!.id, { uid, amount, currency, own: uid === caller!.uid });
        return answer;
      },
    },
    {
      path: 'stripe/intents/made',
      who: 'member',
      run: ({ caller, body }) => payments.made(String(body['paymentIntentId']), caller!),
    },
    {
      path: 'stripe/intents/unused',
      who: 'member',
      run: ({ caller }) => payments.unused(caller!),
    },
    {
      path: 'stripe/methods/list',
      who: 'member',
      async run({ body: { uid } }) {
        const { cards } = await savedCardsOf(uid);
        // Adds the name to show, such as American Express, next to the card, whose own brand keeps
        // the short code amex.
        return { object: 'list', data: cards.map((card) => ({ ...card, brand: brandName(card.card.brand) })), has_more: false };
      },
    },
    {
      method: 'GET',
      path: 'stripeExpressApp/customer',
      who: 'member',
      // Only looks: a person without a customer gets null and an empty list, while createCustomer
      // below makes one.
      run: (call) => shownCustomer(own(call)),
    },
    {
      path: 'stripeExpressApp/createCustomer',
      who: 'member',
      run: async (call) => ({ id: await ensureCustomer(own(call)) }),
    },
    {
      path: 'stripeExpressApp/createProspectCustomer',
      who: 'staff',
      // A body without a user gives an undefined uid, which ends as 404 and not as a crash.
      run: async ({ body }) => ({ id: await ensureCustomer(body['user']?.uid) }),
    },
    {
      path: 'stripeExpressApp/retrieveSubordinateCustomer',
      who: 'staff',
      run: ({ body }) => shownCustomer(body['uid']),
    },
  ];
  functions.add(
    ...[
      ...calls,
      cardKeys(business),
      ...chargeFunctions(documents, cards),
      ...refundFunctions(business, cards, refunds),
      removeCardFunction(business, cards, savedCardsOf),
      ...savedCardFunctions(business, cards, payments),
      ...planFunctions(business, cards, arrears),
      ...webhookFunctions(business, cards, receive),
    ].map(withProviderErrors),
  );

  // Where test mode is not allowed, the localCards functions do not exist at all.
  if (!allowsTestMode) return;

  /** Functions for the payment sheet of the test mode. As with a real provider, the client secret is what allows somebody to pay. */
  const sheet = (path: string, run: (cards: TestProvider, secret: string, body: Confirmation) => unknown): CloudFunction => ({
    path: `localCards/${path}`,
    who: 'anyone',
    async run({ body }) {
      // Asked on each call, because a real key may have been published since the functions were
      // added.
      const cards = activeTestProvider();
      if (!cards) throw new CallError(404, 'This business takes real payments.');
      const answer = await run(cards, String(body['clientSecret']), body);
      // on disk, as a real provider knows it whatever happens here
      await documents.write([]);
      return answer;
    },
  });
  functions.add(
    ...[
      sheet('intent', (cards, secret) => cards.intent(secret)),
      sheet('confirm', (cards, secret, body) => cards.confirm(secret, body)),
    ].map(withProviderErrors),
  );
}

/** Errors contain the provider's own error as `raw`. */
function withProviderErrors(call: CloudFunction): CloudFunction {
  return {
    ...call,
    async run(request) {
      try {
        // The await matters: without it, a promise that rejects later would leave this try block
        // and miss the catch.
        return await call.run(request);
      } catch (error) {
        // The status is kept too, so a declined card reaches the app as 402 with its code in raw.
        // Other errors, CallError among them, go on unchanged.
        if (error instanceof CardProviderError) throw new CallError(error.status, error.message, { raw: error.raw });
        throw error;
      }
    },
  };
}
