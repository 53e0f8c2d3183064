/*
 * Measures the documents of a business that holds a million records: their size on disk, a new
 * question and the reads beside it, writes, and how soon followers see a change. The module runs
 * in three roles, chosen by its arguments: without any it leads, with a folder it fills that, and
 * with an address and a token it plays the users. The leading process starts the other two one
 * after the other, and has the backend open only for the second. The folder must be filled and
 * closed before its size is taken.
 */
import { fork } from 'node:child_process';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { WebSocket as Socket } from 'ws';
import { increment } from '#domain/documents';
import { encode } from '#domain/encoding';
import { createDatabase } from '../../app/platform/documents/client.ts';
import { systemClock } from '../../server/clock.ts';
import { testBusiness } from '../business.ts';
import { figure, median, readsByOthers } from './figure.ts';

/** Documents: the backend in this process, and everybody who uses it in another one. */

const records = 1_000_000;
/** Holds what looks like bookings, but no feature reacts to it: nobody makes a million of them at once. */
const collection = 'staffDisplay';
const followers = 1000;
const day = 24 * 60 * 60 * 1000;

/** Compresses all that it sends when the backend lets it, as browsers do. */
class BrowserSocket extends Socket {
  constructor(url: string) {
    super(url, { perMessageDeflate: { threshold: 0 } });
  }
}

/**
 * The functions below can be called from here, but the constants and the class they use have to
 * stand above, as the work starts at once.
 */
const [, , place, token] = process.argv;
if (place && token) await use(place, token);
else if (place) await fill(place);
else await serve();

async function serve() {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-'));
  const inAnother = (...values: string[]) => new Promise((resolve) => fork(import.meta.filename, values).once('exit', resolve));
  // Else its garbage would be collected while somebody reads.
  await inAnother(dataDir);
  // The mean over the first thousand records, which go through all twenty lengths of the
  // description equally often. The goal then allows the disk a tenth more than that.
  const length = Array.from({ length: 1000 }, (_, n) => encode(booking(n)).length).reduce((sum, one) => sum + one) / 1000;
  figure(
    `Disk for each record of ${Math.round(length)} bytes`,
    statSync(join(dataDir, 'business.db')).size / records,
    'bytes',
    1.1 * length,
  );
  // Leaving the block closes the backend, which has to happen before its folder is deleted.
  {
    await using business = await testBusiness({ dataDir }, systemClock);
    await inAnother(business.url, (await business.owner()).token);
  }
  rmSync(dataDir, { recursive: true });
}

async function fill(dataDir: string) {
  await using business = await testBusiness({ dataDir }, systemClock);
  for (let start = 0; start < records; start += 1000) {
    await business.documents.write(
      Array.from({ length: 1000 }, (_, n) => ({ type: 'set', path: `${collection}/b${start + n}`, data: booking(start + n) })),
    );
  }
}

function booking(n: number) {
  // Follows from the number alone. 7919 shares no factor with 1000, so a thousand records in a row
  // fall on a thousand different days: record 1 starts 919 days after the first. Location and
  // status both go by n % 3, so all of location1 are requests.
  return {
    id: `b${n}`,
    uid: `user${n % 5000}`,
    location: `location${n % 3}`,
    status: ['confirmed', 'request', 'cancelled'][n % 3],
    startTime: new Date(Date.UTC(2026, 0, 1) + ((n * 7919) % 1000) * day),
    bookable: { id: `bookable${n % 40}`, name: 'Morning yoga', description: 'Slow and quiet. '.repeat(40 + (n % 20)) },
    price: n % 50,
  };
}

async function use(url: string, token: string) {
  // Has to come before the first connection is made, so that the class is in place as the global
  // WebSocket by then.
  Object.assign(globalThis, { WebSocket: BrowserSocket });
  const connect = () => createDatabase({ url, token: () => token });

  const one = connect();
  // The number changes the values but not the fields, so one index can serve all of these
  // questions. For 4 it asks for location1 from 5 January 2026 on.
  const someBookings = (n: number) =>
    one.business
      .collection(collection)
      .where('location', '==', `location${n % 3}`)
      .where('startTime', '>=', new Date(Date.UTC(2026, 0, 1 + n)))
      .orderBy('startTime')
      .limit(10);
  const timed = async (work: () => Promise<unknown>) => {
    const began = performance.now();
    await work();
    return performance.now() - began;
  };

  /** Somebody else, who opens one record after the other. */
  const other = connect();
  const open = () => other.business.doc(`${collection}/b${Math.floor(Math.random() * records)}`).get();
  // Connecting is no reading.
  await open();
  const reads: number[] = [];
  let isReading = true;
  // Runs beside the questions below, one read at a time with a short rest after each. It ends only
  // when the flag is taken back, and is then awaited so that the last read is in the list before
  // that is sorted.
  const reading = (async () => {
    while (isReading) {
      reads.push(await timed(open));
      await new Promise((resolve) => setTimeout(resolve, 2));
    }
  })();
  const first = await timed(() => someBookings(0).get());
  // By then it has its index.
  while ((await timed(() => someBookings(1).get())) > 200);
  isReading = false;
  await reading;
  figure(`A question that nobody has asked before, over ${records.toLocaleString('en')} records`, first, 'ms', 1000);
  readsByOthers('until it has its index', reads, 20);
  const times: number[] = [];
  for (let n = 0; n < 300; n++) times.push(await timed(() => someBookings(n).get()));
  figure('The same question from then on', median(times), 'ms');

  const writers = Array.from({ length: 50 }, connect);
  const each = 600;
  const write = async () => {
    const start = performance.now();
    await Promise.all(
      writers.map(async ({ business }, writer) => {
        // Twenty writes are under way on each of the 50 connections, and the next twenty wait
        // until these are acknowledged. That makes up to 1000 at once, and 50 * 600 = 30,000
        // altogether.
        for (let n = 0; n < each; n += 20) {
          await Promise.all(
            Array.from({ length: 20 }, (_, i) =>
              business.doc(`${collection}/${writer}-${n + i}`).set({ n, status: 'open', at: new Date() }),
            ),
          );
        }
      }),
    );
    return (writers.length * each) / ((performance.now() - start) / 1000);
  };
  figure('Writes on disk, each acknowledged', await write(), 'a second');
  for (const writer of writers) writer.close();

  const people = Array.from({ length: followers }, connect);
  let seen = 0;
  let wanted = followers;
  let all = Promise.withResolvers<void>();
  const saw = () => {
    if (++seen === wanted) all.resolve();
  };
  for (const person of people) person.business.collection(collection).orderBy('date', 'desc').limit(10).follow(saw);
  await all.promise;
  const waits: number[] = [];
  for (let n = 0; n < 20; n++) {
    // Set back before the write, as saw counts into whatever these variables hold when it is
    // called. The round ends with the thousandth call.
    [seen, wanted, all] = [0, followers, Promise.withResolvers<void>()];
    const written = performance.now();
    // Not awaited, as the clock is to stop with the last follower and not with the
    // acknowledgement.
    void one.business.doc(`${collection}/n`).merge({ date: new Date(), title: 'Closed on Monday', count: increment(1) });
    await all.promise;
    waits.push(performance.now() - written);
  }
  figure(`One write on the screens of ${followers} followers`, median(waits), 'ms');
  // The followers' connections are still open, and the leading process waits for this one to exit.
  process.exit(0);
}
