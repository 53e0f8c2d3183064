/**
 * The second at which a course opens: members with a phone in hand, each with a line of their own, book as their app does it.
 *
 * In January 2027 this went from 250 to 650 bookings a second on four quiet cores, and the last of 500 knew after one second instead of two.
 */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BookableRecord, bookablesPath, newBookable, newClassItem } from '#domain/bookables';
import { type BookingRecord, gone } from '#domain/bookings';
import { type Choices, bookingsOf, fresh, partsOf } from '../../app/bookings/member/selection.ts';
import { setCopies } from '../../app/core/update-copies.ts';
import { createDatabase } from '../../app/platform/documents/client.ts';
import type { Database } from '../../app/platform/documents/database.ts';
import type { BusinessAccounts } from '../../server/accounts/accounts.ts';
import { systemClock } from '../../server/clock.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { type Person, put, testBusiness } from '../business.ts';
import { figure } from './figure.ts';
import { importThousand } from './list.ts';

const people = 500;
const places = 20;
const atOnce = 50;
/** Dates that each of them books. */
const each = 40;
/** Phones are played by so many processes, as one would be slower than the backend. */
const processes = 2;
const day = 24 * 60 * 60 * 1000;
/**
 * What each booking here is made with: one place, no discount and no claims.
 */
const alone: Choices = { number: 1, discountCode: null, claims: null };

/** A class each day from tomorrow on. */
function course(id: string, dates: number, capacity: number): BookableRecord {
  // The first date is 24 hours from now and each further one a day later, so none has begun when
  // it is booked.
  const bookableItems = Array.from({ length: dates }, (_, n) => {
    const startTime = new Date(Date.now() + (n + 1) * day);
    const endTime = new Date(startTime.getTime() + 60 * 60 * 1000);
    return { ...newClassItem(`${id}-${n}`), name: 'Slow flow', price: 20, capacity, startTime, endTime };
  });
  return {
    ...newBookable(),
    id,
    name: 'Yoga',
    description: 'Slow and quiet. '.repeat(40),
    type: 'recurring',
    availableAt: firstLocation,
    inappPayment: 'optional',
    recurringOptions: { eventMaxCapacity: null, bookableItems },
  };
}

/**
 * What a phone reports for a booking. The time is that of the system clock, since it is compared
 * across processes, until play turns it into milliseconds since the beginning.
 */
interface Answer {
  at: number;
  status: BookingRecord['status'];
}

/**
 * The parts that a forked process can play, by the name it gets as its first argument. All are
 * called with an address, the name of a course and the people to play, so a new one has to take
 * the same.
 */
const work = { many, rush, staffList };
type Part = keyof typeof work;
const [, , part, url = '', name = '', whose = '[]'] = process.argv;
// Starts at once, so the constants that the functions use have to stand above this line.
if (part) await work[part as Part](url, name, JSON.parse(whose) as Person[]);
else await serve();

/**
 * Sets up the backend, the people and the courses, and then has other processes play the phones:
 * first many bookings with room for all, then 500 people for 20 places, and the same again during
 * an import.
 */
async function serve() {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-'));
  {
    await using business = await testBusiness({ dataDir }, systemClock);
    const { accounts, documents } = business;
    const members: Person[] = [];
    for (let n = 0; n < people; n++) {
      // Without a password, which takes longer to make than all the rest
      const email = `somebody${n}@example.com`;
      const uid = await accounts.create({ email });
      members.push({ uid, email, password: '', token: (await (accounts as BusinessAccounts).sessions.start(uid)).token });
    }
    await business.paidBefore(...members);
    // The first course never fills up: 50 people book each of its 40 dates, which have 100 places.
    // The other two have one date with 20 places, and are separate so that the second rush starts
    // with none taken.
    const courses = [course('many', each, 2 * atOnce), course('autumn', 1, places), course('winter', 1, places)];
    await documents.write(courses.map((one) => put(`${bookablesPath}/${one.id}`, one)));
    await documents.settled();

    const inAnother = (part: Part, name: string, who: Person[]) => {
      // Without the flags that this process was started with, which a fork would otherwise take
      // over.
      const other = fork(import.meta.filename, [part, business.url, name, JSON.stringify(who)], { execArgv: [] });
      // Gives the child itself, as once returns what it is called on. A child that fails ends the
      // whole run with its code, while one that is killed has null for a code and passes, as the
      // import does.
      return other.once('exit', (code) => code && process.exit(code));
    };

    /** Plays these phones, and gives what they have heard, in milliseconds since all of them were told to begin. */
    async function play(part: Part, name: string, who: Person[]): Promise<Answer[]> {
      // 500 people make two shares of 250, and 50 make two of 25.
      const share = Math.ceil(who.length / processes);
      const players = Array.from({ length: processes }, (_, n) => inAnother(part, name, who.slice(n * share, (n + 1) * share)));
      // The first message of a player says that its phones show the course. The clock starts only
      // after all have sent it, so connecting isn't measured.
      await Promise.all(players.map((player) => once(player, 'message')));
      const began = Date.now();
      // Each player is told to begin and listened to in the same step, so its answers can't arrive
      // before somebody waits for them.
      const heard = players.map(async (player) => {
        player.send('begin');
        const [answers] = (await once(player, 'message')) as [Answer[]];
        return answers;
      });
      const answers = (await Promise.all(heard)).flat();
      return answers.map(({ at, status }) => ({ at: at - began, status }));
    }
    const last = (answers: Answer[]) => Math.max(...answers.map(({ at }) => at));

    const booked = await play('many', 'many', members.slice(0, atOnce));
    // Bookings by the time of the last one: 50 * 40 = 2000 of them within 4000 ms would be 500 a
    // second.
    figure(`Members' own bookings, ${atOnce} at once, judged and confirmed`, booked.length / (last(booked) / 1000), 'a second', 1000);

    for (const name of ['autumn', 'winter']) {
      const importing = name === 'winter' ? inAnother('staffList', '', [await business.owner()]) : null;
      // Waits until the first thousand are imported, so that the rush falls into an import that is
      // well under way.
      if (importing) await once(importing, 'message');
      const answers = await play('rush', name, members);
      // The import has no end of its own.
      importing?.kill();
      const those = (wanted: Answer['status']) => answers.filter(({ status }) => status === wanted);
      const [sure, waiting] = [those('confirmed'), those('request')];
      figure(
        `${people} for ${places} places${importing ? ' during an import' : ''}: ${sure.length} know they have one`,
        last(sure),
        'ms',
        300,
      );
      figure(`… and ${waiting.length} know that they wait`, last(waiting), 'ms', 600);
    }
  }
  rmSync(dataDir, { recursive: true });
}

/** Their phones, with the page of the course open. */
async function open(url: string, name: string, members: Person[]) {
  // Each phone has its own connection and follows the course, but keeps only the first version it
  // hears of, as a promise resolves once. In a rush that version is soon out of date, which is why
  // rush asks again before it books.
  const phones = await Promise.all(
    members.map(async ({ uid, token }) => {
      const { business: database } = createDatabase({ url, token: () => token });
      const shown = Promise.withResolvers<BookableRecord>();
      database.doc<BookableRecord>(`${bookablesPath}/${name}`).follow((bookable) => shown.resolve(bookable!));
      return { uid, token, database, seen: await shown.promise };
    }),
  );
  // The counterpart of play: says that the phones are ready, then holds them back until it hears
  // "begin".
  process.send!('ready');
  await once(process, 'message');
  return phones;
}

async function tell(answers: Answer[]) {
  // Exits only after the message has been handed over, as it could be lost otherwise.
  await new Promise((resolve) => (process as unknown as ChildProcess).send(answers, resolve));
  process.exit();
}

/**
 * Books the given dates, or all of the course, as one booking. Its copies go into a single batch,
 * so they are stored together or not at all. The time is taken after the commit, when the phone
 * knows; the status is the one the booking was sent with. A refused commit throws, which rush
 * relies on.
 */
async function book(database: Database, uid: string, bookable: BookableRecord, items = bookable.recurringOptions.bookableItems) {
  const own = { uid, location: firstLocation, sentAt: new Date() };
  const selection = { bookable, items, time: null };
  const [booking] = bookingsOf(selection, partsOf(selection, alone), alone, own, () => database.newId());
  const batch = database.batch();
  setCopies(batch, 'bookings', booking!);
  await batch.commit();
  return { at: Date.now(), status: booking!.status };
}

async function many(url: string, name: string, members: Person[]) {
  const phones = await open(url, name, members);
  const answers: Answer[] = [];
  await Promise.all(
    phones.map(async ({ uid, database, seen }) => {
      // Each phone books its dates one after the other, so no more bookings are under way than
      // there are phones.
      for (const item of seen.recurringOptions.bookableItems) answers.push(await book(database, uid, seen, [item]));
    }),
  );
  await tell(answers);
}

/** Who reads that somebody was faster presses once more, and waits for a place. */
async function rush(url: string, name: string, members: Person[]) {
  const phones = await open(url, name, members);
  const press = async ({ uid, token, database, seen }: (typeof phones)[number]): Promise<Answer> => {
    // Asks the backend how many places of a date are confirmed, with the member's own token.
    const ask = async (bookableId: string, bookableItemId: string, number: number) => {
      const headers = { 'content-type': 'application/json', authorization: `Bearer ${token}` };
      const body = JSON.stringify({ bookableId, bookableItemId, number });
      const answer = await fetch(`${url}/functions/stripeExpressApp/bookings/class/check`, { method: 'POST', headers, body });
      return ((await answer.json()) as { numberConfirmed: number }).numberConfirmed;
    };
    const stored = (id: string) => database.doc<BookableRecord>(`${bookablesPath}/${id}`).get();
    const selection = { bookable: seen, items: seen.recurringOptions.bookableItems, time: null };
    // Each round looks at the course anew and books by what it finds. If the place went to
    // somebody else between the look and the commit, the next round counts again; any other error
    // ends the run.
    for (;;) {
      const now = await fresh(selection, 1, { stored, numberConfirmed: ask, isFree: async () => false });
      try {
        return await book(database, uid, now.bookable, [...now.items]);
      } catch (error) {
        if ((error as Error).message !== gone.place) throw error;
      }
    }
  };
  // All phones press at the same moment, and nothing is reported before the last of them has its
  // booking.
  await tell(await Promise.all(phones.map(press)));
}

/** Goes on until this process is ended. */
async function staffList(url: string, _name: string, [owner]: Person[]) {
  const { business } = createDatabase({ url, token: () => owner!.token });
  // Each round takes the next thousand numbers, so it adds bookings instead of writing over those
  // of the round before.
  for (let start = 0; ; start += 1000) {
    await importThousand(business, start);
    // Said once, after the first thousand, when start is still 0.
    if (!start) process.send!('ready');
  }
}
