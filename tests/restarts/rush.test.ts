/*
 * Lets a crowd of members book the few places of one class over web sockets and HTTP while a long
 * staff import runs and the server process is killed twice. `furnish` writes the records with a
 * business inside the test, then `run` starts a separate process on the same data folder. The
 * members share the map `known`: it holds what each last read about their booking, ends their own
 * loops, and its size tells `kill` when to strike. Afterwards the clock is moved ahead, the
 * process is stopped, and the test opens the database itself to compare bookings, copies and
 * charges with what was read.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type BookableRecord, bookablesPath, newBookable, newClassItem } from '#domain/bookables';
import { type BookingRecord, gone } from '#domain/bookings';
import type { Data } from '#domain/documents';
import { encode } from '#domain/encoding';
import { toCents } from '#domain/money';
import { type Choices, bookingsOf, fresh, partsOf } from '../../app/bookings/member/selection.ts';
import { setCopies } from '../../app/core/update-copies.ts';
import { type Connection, createDatabase } from '../../app/platform/documents/client.ts';
import type { BusinessAccounts } from '../../server/accounts/accounts.ts';
import { systemClock } from '../../server/clock.ts';
import { openDatabase } from '../../server/database.ts';
import { openDocuments } from '../../server/documents/documents.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { importThousand } from '../bench/list.ts';
import { type Person, put, testBusiness } from '../business.ts';
import { mailServer } from '../outside-services.ts';
import { persist, random } from './crowd.ts';
import { run } from './running.ts';

/** To try it as on the day: `PEOPLE=500 npx node --test tests/restarts/rush.test.ts` */
const people = Number(process.env['PEOPLE'] || 150);
/**
 * Also the exact number of confirmed bookings expected at the end, so `PEOPLE` has to be at least
 * this many.
 */
const places = 20;
const price = 20;
const hour = 60 * 60_000;
const alone: Choices = { number: 1, discountCode: null, claims: null };

/** A course, and people of whom every other one has paid here before. */
async function furnish(dataDir: string, inappPayment: BookableRecord['inappPayment']) {
  // Disposed when this function returns, before `run` starts another process on the same data.
  await using business = await testBusiness({ dataDir }, systemClock);
  const { accounts, documents } = business;
  const members: Person[] = [];
  for (let n = 0; n < people; n++) {
    // without a password, which takes longer to make than all the rest
    const email = `somebody${n}@example.com`;
    const uid = await accounts.create({ email });
    members.push({ uid, email, password: '', token: (await (accounts as BusinessAccounts).sessions.start(uid)).token });
  }
  // Odd places in the list have paid before, even ones are newcomers. `press` relies on this: with
  // optional payment it lets n = 1, 5, 9 … pay, who are all among the odd ones.
  await business.paidBefore(...members.filter((_, n) => n % 2));
  // Sixty days ahead, so the class is still to come when the clock has been moved by four hours in
  // all.
  const startTime = new Date(Date.now() + 60 * 24 * hour);
  const endTime = new Date(startTime.getTime() + hour);
  await documents.write([
    put(`${bookablesPath}/autumn`, {
      ...newBookable(),
      type: 'recurring',
      availableAt: firstLocation,
      inappPayment,
      // whoever waits can be given a place
      allowUserCancel: true,
      autoRefundOnUserCancelPercentage: 100,
      recurringOptions: { bookableItems: [{ ...newClassItem('first'), name: 'Slow flow', price, capacity: places, startTime, endTime }] },
    }),
  ]);
  await documents.settled();
  return { members, owner: await business.owner() };
}

for (const inappPayment of ['optional', 'required'] as const) {
  const what = `hundreds book a class in the same second (payment: ${inappPayment}), staff import a list, the process is killed`;
  test(`${what}: all places are taken once, and everybody knows`, { timeout: 5 * 60_000 }, async (t) => {
    // Apps complain while nobody answers
    t.mock.method(console, 'error', () => {});
    const folder = mkdtempSync(join(tmpdir(), 'rush-'));
    await using mail = await mailServer();
    // `run` looks for `data` in the same folder, so this name has to stay the same in both.
    const { members, owner } = await furnish(join(folder, 'data'), inappPayment);
    const { url, end, restart, rest } = await run(folder, { SMTP_URL: mail.url });
    const connections: Connection[] = [];
    let isOver = false;
    // Also runs after a failed assertion. `isOver` comes first, so that the import and the waiting
    // in `kill` stop before their server goes. The folder is removed last, once the process that
    // writes to it has ended.
    t.after(async () => {
      isOver = true;
      for (const connection of connections) connection.close();
      await end('SIGKILL');
      rmSync(folder, { recursive: true });
    });
    const connect = ({ token }: Person) => {
      const connection = createDatabase({ url, token: () => token });
      connections.push(connection);
      return connection.business;
    };
    // An answer other than 200 throws just as a broken connection does, so `persist` meets both as
    // a failed attempt. An empty body becomes an empty object, which callers can take apart.
    const post = (path: string, body: Data, { token }: Person) =>
      persist(
        async () => {
          const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
          const response = await fetch(`${url}/functions/${path}`, { method: 'POST', headers, body: JSON.stringify(body) });
          const text = await response.text();
          assert.equal(response.status, 200, `${path}: ${text}`);
          return JSON.parse(text || '{}') as Data;
        },
        () => isOver,
      );

    /** Who may buy this pays by card, and gives the payment's id. */
    async function pay(person: Person, booking: BookingRecord): Promise<string> {
      const amount = toCents(price);
      const { message } = await post('stripeExpressApp/sales/check', { kind: 'bookings', amount, records: encode([booking]) }, person);
      // A refusal comes as a message within a 200 answer. Thrown here, before there is an intent,
      // it leaves nothing to pay back, and `press` decides whether to start over.
      if (message) throw new Error(message);
      const { paymentIntent } = await post('stripe/intents/create', { uid: person.uid, amount }, person);
      const card = { number: '4242424242424242', month: 12, year: 2031, code: '123' };
      await post('localCards/confirm', { clientSecret: paymentIntent.client_secret, card }, person);
      await post('stripe/intents/made', { paymentIntentId: paymentIntent.id }, person);
      return paymentIntent.id;
    }

    const phones = await Promise.all(
      members.map(async (person) => {
        const database = connect(person);
        const shown = Promise.withResolvers<BookableRecord>();
        // Later changes call this again, but a promise resolves once: `seen` stays the class as
        // first shown, and grows old during the rush.
        database.doc<BookableRecord>(`${bookablesPath}/autumn`).follow((bookable) => shown.resolve(bookable!));
        return { person, database, seen: await shown.promise };
      }),
    );
    /** What each of them reads about their booking. */
    const known = new Map<string, BookingRecord>();

    /** Who reads that somebody was faster presses once more, and waits for a place. */
    async function press({ person, database, seen }: (typeof phones)[number], n: number) {
      const { uid } = person;
      const numberConfirmed = async (bookableId: string, bookableItemId: string, number: number) =>
        (await post('stripeExpressApp/bookings/class/check', { bookableId, bookableItemId, number }, person))['numberConfirmed'];
      const stored = (id: string) => database.doc<BookableRecord>(`${bookablesPath}/${id}`).get();
      // a newcomer's money would bring them in beside those who haven't paid
      const pays = inappPayment === 'required' || n % 4 === 1;
      const terms = pays ? { paid: true, paymentMethod: 'stripe', paymentAmount: price } : {};
      // Ends with the first commit that succeeds. A round that came too late leaves `known` as it
      // was, so the next one builds a new booking with a new id.
      while (!known.has(uid)) {
        const selection = { bookable: seen, items: seen.recurringOptions.bookableItems, time: null };
        // The class seen at the start can't tell how many places are left by now, so each round is
        // given the means to ask for the record and the number confirmed.
        const now = await fresh(selection, 1, { stored, numberConfirmed, isFree: async () => false });
        const own = { uid, location: firstLocation, sentAt: new Date(), ...terms } as Partial<BookingRecord>;
        const booking = bookingsOf(now, partsOf(now, alone), alone, own, () => database.newId())[0]!;
        try {
          const batch = database.batch();
          // `pay` is awaited before `setCopies` is called, so a refused payment leaves the batch
          // empty.
          setCopies(batch, 'bookings', pays ? { ...booking, paymentIntentId: await pay(person, booking) } : booking);
          await batch.commit();
          // Set at once, so that the loop ends and `kill` can count this person, then replaced by
          // whatever the followed booking becomes.
          known.set(uid, booking);
          database.doc<BookingRecord>(`users/${uid}/bookings/${booking.id}`).follow((one) => one && known.set(uid, one));
        } catch (error) {
          // Just these two refusals mean that somebody was faster. Any other error ends the test.
          if (![gone.place, gone.first].includes((error as Error).message)) throw error;
        }
      }
    }

    const importing = async () => {
      const database = connect(owner);
      // Starts at 0, 1000 and so on up to 19000, then at 0 again, until the last person has
      // booked.
      for (let start = 0; !isOver; start = (start + 1000) % 20_000) await importThousand(database, start);
    };
    const kill = async () => {
      // The first kill comes while the places are being taken, the second once the class can be
      // full: with 150 people at 20 + `random(75)` known bookings.
      for (const many of [random(places), places + random(people / 2)]) {
        // Without `isOver` this would wait forever if the bookings failed before so many were
        // known.
        while (known.size < many && !isOver) await pause(2);
        await restart('SIGKILL');
      }
    };
    const booking = Promise.all(phones.map(press)).finally(() => (isOver = true));
    await Promise.all([booking, importing(), kill()]);
    await rest();
    // `rest` looks at the database alone. What was written last still has to reach the phones.
    await pause(500);
    // A copy, since followers may go on changing `known`. What people read now has to hold after
    // the restarts too.
    const read = new Map(known);
    // Payments that nothing came of go back within the hour
    for (let times = 0; times < 2; times++) {
      await restart('SIGTERM', 2 * hour);
      await rest();
    }
    // Ended before the test opens the same database.
    await end('SIGTERM');

    const { db, close } = openDatabase(join(folder, 'data'));
    const { documents, close: closeDocuments } = openDocuments(db, systemClock);
    const bookingsIn = (collection: string) =>
      documents
        .query({ collection, where: [{ field: 'bookableId', op: '==', value: 'autumn' }], order: [] })
        .map((one) => ({ id: one['id'], status: one['status'], paymentIntentId: one['paymentIntentId'] }));
    const stored = bookingsIn('bookings');
    const charges = db.prepare("SELECT record FROM local_cards WHERE kind = 'charge'").all();
    const copies = new Map(members.map(({ uid }) => [uid, bookingsIn(`users/${uid}/bookings`)]));
    await closeDocuments();
    close();
    // One booking for each person, however often they pressed or the process died: with 150 people
    // that is [150, 20].
    assert.deepEqual([stored.length, stored.filter(({ status }) => status === 'confirmed').length], [people, places]);
    const byId = new Map(stored.map((one) => [one.id, one]));
    for (const { uid } of members) {
      const { id, status } = read.get(uid)!;
      // The list of copies has to be exactly the one stored booking, with the same id, status and
      // payment.
      assert.deepEqual([byId.get(id)?.status, copies.get(uid)], [status, [byId.get(id)]]);
    }
    for (const { record } of charges) {
      const { payment, amount, amount_refunded: back } = JSON.parse(record as string) as Data;
      const its = stored.filter(({ paymentIntentId }) => paymentIntentId === payment);
      // What is kept of a charge has to match the bookings that carry its payment: the price for
      // one, nothing for none, so a payment without a booking has to be refunded in full.
      assert.equal(amount - back, its.length * toCents(price), `${payment} is for ${its.length} bookings`);
    }
  });
}
