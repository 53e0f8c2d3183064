/*
 * Lets members and an owner use a business over HTTP and its document connection at the same time,
 * at random, while it may be stopped and started. Each person repeats deeds picked by chance until
 * told to leave. What a deed achieved is noted in `answered` only after its awaited calls have
 * returned, so that list holds what the business must not lose. Errors end a deed but not the
 * person, and are counted in `outcomes`.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { Owned } from '#domain/copies';
import type { Data } from '#domain/documents';
import { toCents } from '#domain/money';
import { newNotification } from '#domain/notifications';
import { newSubscription } from '#domain/subscriptions';
import { setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Connection, createDatabase } from '../../app/platform/documents/client.ts';
import type { Business } from '../../server/business.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import type { Person, testBusiness } from '../business.ts';
import { buying } from '../lifecycles/buying.ts';
import { payForPlan } from '../subscription-fixture.ts';
import type { Answered } from './agreement.ts';
import { type furnish, classes } from './furnish.ts';

/**
 * A whole number from 0 to `most` - 1, so `!random(100)` is true once in a hundred times.
 */
export const random = (most: number) => Math.floor(Math.random() * most);

/** Whoever gets no answer tries again, as people do, unless they have had enough. */
export async function persist<T>(task: () => Promise<T>, hasEnough = () => !random(100)): Promise<T> {
  for (;;) {
    try {
      return await task();
    } catch (error) {
      // `fetch` rejects with a TypeError when there is no connection. Other errors go to the
      // caller at once, and an answer with an error status isn't an error here.
      if (!(error instanceof TypeError) || hasEnough()) throw error;
      await pause(100);
    }
  }
}

interface Offer extends Omit<Awaited<ReturnType<typeof furnish>>, 'people'> {
  url: string;
  /** What is sold. It doesn't change, so it is read from a copy. */
  documents: Business['documents'];
  clock: { now(): Date };
  /** The time of the people's own devices, which is right. */
  deviceTime(): number;
}

/** People who use a business in another process, through whatever happens to it. */
export function crowd({ url, documents, clock, deviceTime, planId, subscribable }: Offer) {
  const answered: Answered = { saved: [], cancelled: [], news: [] };
  const connections: Connection[] = [];
  /** What became of everything they tried. */
  const outcomes: Record<string, number> = {};
  // Read before each deed, so a deed that has begun is still finished after `leave`.
  let goesOn = true;

  const post = (path: string, body: Data, person?: Person): Promise<{ status: number; text: string; body: Data }> =>
    persist(async () => {
      // The token is asked for within the retried task, so that an attempt after a long wait
      // doesn't carry an old one.
      const headers = { 'content-type': 'application/json', ...(person && { authorization: `Bearer ${await tokenOf(person)}` }) };
      const response = await fetch(url + path, { method: 'POST', headers, body: JSON.stringify(body) });
      const text = await response.text();
      return { status: response.status, text, body: response.headers.get('content-type')?.includes('json') ? JSON.parse(text) : null };
    });

  // Holds promises, so calls that start together share one sign-in.
  const tokens = new Map<string, { since: number; token: Promise<string> }>();
  /** A device renews it by its own clock. */
  function tokenOf({ email, password }: Person): Promise<string> {
    const known = tokens.get(email);
    if (known && deviceTime() - known.since < 55 * 60_000) return known.token;
    // Signing in passes no person, otherwise `post` would ask for a token again without end.
    const token = post('/accounts/sign-in', { email, password }).then(({ body }) => body['token'] as string);
    tokens.set(email, { since: deviceTime(), token });
    return token;
  }

  const call = (path: string, body: Data, person?: Person) => post(`/functions/${path}`, body, person);
  // Offers just what the shared helpers for buying and subscribing use of a test business, which
  // is why it needs the cast.
  const business = {
    documents,
    clock,
    call,
    connect(person: Person) {
      const connection = createDatabase({ url, token: () => tokenOf(person) });
      connections.push(connection);
      return connection;
    },
    async pay(person: Person, amount: number) {
      const { paymentIntent } = (await call('stripe/intents/create', { uid: person.uid, amount: toCents(amount) }, person)).body;
      const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
      await call('localCards/confirm', { clientSecret: paymentIntent.client_secret, card });
      // One in ten stops after the card was confirmed and before the business is told, which
      // leaves a payment without an order or booking.
      if (!random(10)) throw new Error('The phone is empty.');
      await call('stripe/intents/made', { paymentIntentId: paymentIntent.id }, person);
      return paymentIntent.id as string;
    },
  } as unknown as Awaited<ReturnType<typeof testBusiness>>;

  async function keepDoing(deeds: (() => Promise<unknown>)[], longestPause: number) {
    while (goesOn) {
      // Success and failure both become a text, so nothing thrown ends the loop. Runs of 20 word
      // characters, such as ids, are replaced, or the same error would be counted apart for each
      // record.
      const outcome = await deeds[random(deeds.length)]!().then(
        () => 'done',
        (error: Error) => error.message.replace(/\w{20}/g, '…').slice(0, 200),
      );
      outcomes[outcome] = (outcomes[outcome] ?? 0) + 1;
      await pause(random(longestPause));
    }
  }

  function visit(person: Person) {
    const { database, fill, order, book } = buying(business, person);
    // What this person can still cancel. A booking is taken off before the attempt, so it is tried
    // once, and it is noted as cancelled only if the update returns.
    const booked: Owned[] = [];
    const buyMats = async () => {
      await fill('mat', 1 + random(2));
      answered.saved.push({ kind: 'orders', record: await order() });
    };
    const bookClasses = async () => {
      // The set drops a class that was drawn twice: 3 and 3 book one class, 3 and 5 book two.
      const bookings = await book('yoga', { items: [...new Set([random(classes), random(classes)].map(String))] });
      answered.saved.push(...bookings.map((record) => ({ kind: 'bookings' as const, record })));
      booked.push(...bookings);
    };
    const cancel = async () => {
      const booking = booked.pop();
      if (!booking) return;
      await updateCopies(database, 'bookings', booking, { status: 'cancelled', cancelledBy: 'user' });
      answered.cancelled.push(booking.id);
    };
    const subscribe = async () => {
      const subscriptionId = await payForPlan(business, person, planId);
      if (!subscriptionId) return;
      const its = { id: database.newId(), subscriptionId, customerId: null, planId, location: firstLocation, shippingAddress: null };
      const record = newSubscription((await database.doc(`users/${person.uid}`).get()) as never, subscribable, its);
      // The copies of the subscription go into one batch, so that they are stored together or not
      // at all.
      const batch = database.batch();
      setCopies(batch, 'subscriptions', record);
      await batch.commit();
      answered.saved.push({ kind: 'subscriptions', record });
    };
    // A deed listed more often is picked more often: of the seven entries, three book classes and
    // two buy mats.
    return keepDoing([buyMats, buyMats, bookClasses, bookClasses, bookClasses, cancel, subscribe], 40);
  }

  function manage(owner: Person) {
    const { business: database } = business.connect(owner);
    const write = async () => {
      const id = database.newId();
      // Half of the news is scheduled for 0 to 4 minutes ahead by the clock of the business, not
      // that of the device.
      const scheduledTime = random(2) ? new Date(clock.now().getTime() + random(5) * 60_000) : null;
      const when = { status: scheduledTime ? ('scheduled' as const) : ('sent' as const), scheduledTime };
      // The id serves as the title, by which the mails of this item are found again afterwards.
      await database.doc(`news/${id}`).set(newNotification({ id, title: id, description: 'News', push: false, email: true, ...when }));
      answered.news.push(id);
    };
    const refund = async () => {
      // One of the last five orders, or none if there aren't that many yet.
      const sold = answered.saved.filter(({ kind }) => kind === 'orders').at(-1 - random(5));
      if (!sold) return;
      const { id, uid } = sold.record;
      // The amount refunded so far is read first and sent along with the new one.
      const { refundedAmount: refunded = 0 } = (await database.doc<Data>(`orders/${id}`).get()) ?? {};
      await call('stripeExpressApp/sales/refund', { kind: 'orders', id, uid, refunded, amount: 100 + random(300) }, owner);
    };
    return keepDoing([write, refund], 1500);
  }

  return {
    answered,
    outcomes,
    /** Until `leave`. */
    come: (people: readonly Person[], owner: Person) => Promise.all([...people.map(visit), manage(owner)]),
    // Only asks people to stop. The promise from `come` tells when they have.
    leave: () => void (goesOn = false),
    close: () => connections.forEach((connection) => connection.close()),
  };
}
