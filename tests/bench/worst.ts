import '../../server/thread-pool.ts';
import { fork, type ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'ws';
import { type BookableItem, type BookableRecord, bookablesPath, newBookable, withItems } from '#domain/bookables';
import { encode } from '#domain/encoding';
import { createDatabase } from '../../app/platform/documents/client.ts';
import type { BusinessAccounts } from '../../server/accounts/accounts.ts';
import { systemClock } from '../../server/clock.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { testBusiness, type Person } from '../business.ts';
import { figure } from './figure.ts';

/**
 * How long members wait while one client does its worst: the backend, the members and that client are a process each.
 *
 *     node tests/bench/worst.ts                      everything, a few seconds each
 *     node tests/bench/worst.ts 60 300 'slash|large' a minute with 300 members, and only the attacks that are named so
 *
 * It ends by itself. On a quiet machine 99 of 100 answers should come within 50 ms, and none after more than 500. On a busy one compare with
 * who does nothing, and look at the work in one go: that is counted in time of the processor, whatever else it does.
 */

const isChild = process.send !== undefined;
const [seconds = 4, members = 100] = isChild ? [] : process.argv.slice(2, 4).map(Number);
const wanted = isChild ? '' : (process.argv[4] ?? '');
const everything = 'tries all of this for a minute';

/** What a client can try, with as many connections as it likes. */
const attacks: Record<string, (url: string, person: Person) => Promise<unknown>> = {
  'does nothing': async () => {},
  'asks for small records without an end': (url, person) =>
    flood(url, 30, person, (n) => ({ type: 'get', n, what: `content/c${n % 300}` })),
  'asks what nobody has asked before': (url, person) =>
    flood(url, 30, person, (n) => ({ type: 'get', n, what: query('content', [{ field: `f${n}`, op: '!=', value: n }]) })),
  'looks for orders as a guest': (url) => flood(url, 100, null, (n) => ({ type: 'get', n, what: { ...query('orders'), group: true } })),
  'writes large records': (url, person) =>
    flood(url, 10, person, (n) =>
      write(n, { type: 'set', path: `users/${person.uid}/things/c${n % 50}`, data: { n, text: 'x'.repeat(990_000) } }),
    ),
  'asks on 28 connections for 44 MB that they have stored': async (url, person) => {
    const path = `users/${person.uid}/large`;
    const data = { text: 'x'.repeat(990_000) };
    await flood(url, 1, person, (n) => write(n, { type: 'set', path: `${path}/c${n}`, data }), undefined, 44);
    await flood(url, 28, person, (n) => ({ type: 'get', n, what: query(path) }));
  },
  'writes small records': (url, person) =>
    flood(url, 30, person, (n) => write(n, { type: 'set', path: `users/${person.uid}/things/c${n}`, data: { n } })),
  'changes thousands of fields': (url, person) =>
    flood(url, 30, person, (n) =>
      write(n, { type: 'update', path: `users/${person.uid}`, changes: Array.from({ length: 1000 }, (_, i) => [`f${i}`, n]) }),
    ),
  'writes what is refused': (url, person) =>
    flood(url, 30, person, (n) => write(n, { type: 'set', path: `pages/${'x'.repeat(1000)}${n}`, data: {} })),
  'never reads what it asked for': (url, person) =>
    flood(
      url,
      200,
      person,
      (n) => ({ type: 'get', n, what: query('content') }),
      (socket) => socket.pause(),
    ),
  'follows 2000 queries and changes what they find': async (url, person) => {
    const path = `users/${person.uid}/things`;
    await flood(
      url,
      1,
      person,
      (n) => ({ type: 'follow', n, what: { ...query(path, [{ field: 'n', op: '>=', value: -n }]), limit: 1000 } }),
      undefined,
      2000,
    );
    await flood(url, 5, person, (n) => write(n, { type: 'set', path: `${path}/c${n % 1500}`, data: { n } }));
  },
  'opens connections without an end': async (url) => {
    for (;;)
      await Promise.all(
        Array.from({ length: 100 }, () =>
          open(url, null).then(
            (socket) => socket.terminate(),
            () => pause(10),
          ),
        ),
      );
  },
  'signs in with wrong passwords': (url) =>
    requests(100, (n) => post(url, 'sign-in', { email: `somebody${n}@example.com`, password: 'a guess' })),
  'signs in to an account of their own again and again': async (url) => {
    const own = { email: 'attacker@example.com', password: 'secret' };
    await post(url, 'create', own);
    await requests(120, () => post(url, 'sign-in', own));
  },
  'signs in letter by letter': (url) => requests(120, () => letterByLetter(url)),
  'fetches the app without an end': (url) => requests(200, () => fetch(url)),
  'puts 15,000 slashes behind an address': (url) => requests(50, () => fetch(`${url}/functions/a${'/'.repeat(15_000)}b`)),
  'checks a hundred sales at a time': (url, person) => {
    const records = JSON.stringify(Array.from({ length: 100 }, () => ({ price: 10, cart: [{ id: 'x' }, { id: 'y' }] })));
    return requests(100, () => call(url, 'stripeExpressApp/sales/check', person, { kind: 'orders', amount: 1000, records }));
  },
  'checks a hundred classes at a time, all of which can be booked': (url, person) => {
    const records = encode(classes.map(bookingOf));
    return requests(100, () => call(url, 'stripeExpressApp/sales/check', person, { kind: 'bookings', amount: 100_000, records }));
  },
  'books a hundred classes at a time': (url, person) =>
    flood(url, 5, person, (n) =>
      write(
        n,
        ...classes.flatMap((one, place) => {
          const [id, data] = [`b${n}x${place}`, { ...bookingOf(one), uid: person.uid }];
          return [`bookings/${id}`, `users/${person.uid}/bookings/${id}`].map((path) => ({ type: 'set', path, data }));
        }),
      ),
    ),
  'asks for the places of a class, and to count them anew': (url, person) =>
    requests(100, (n) =>
      n % 2
        ? call(url, 'stripeExpressApp/bookings/class/check', person, { bookableId: 'yoga', bookableItemId: `c${n % 100}` })
        : call(url, 'stripeExpressApp/booking/computeClassAvailabilities', person, { bookableId: 'yoga' }),
    ),
  'asks whether a hundred products are in stock': (url, person) => {
    const cart = Array.from({ length: 100 }, (_, n) => ({ id: `l${n}`, quantity: 1, product: { id: `c${n}`, options: [] } }));
    return requests(100, () => call(url, 'stripeExpressApp/product/inventory', person, { cart }));
  },
  'posts to the room that many read': (url, person) =>
    flood(url, 30, person, (n) =>
      write(n, {
        type: 'set',
        path: `interactions/m${n}`,
        data: { interactorId: 'hall', senderUid: person.uid, text: 'x'.repeat(9000) },
      }),
    ),
  'asks for the names of 40,000 people': (url, person) => {
    const uids = Array.from({ length: 40_000 }, (_, n) => `nobody${n}`);
    return requests(100, () => call(url, 'stripeExpressApp/users/exchangeuids', person, { uids }));
  },
  'sends bodies that never end': (url) => requests(450, () => half(url)),
  'registers devices without an end': (url, person) =>
    flood(url, 5, person, (n) =>
      write(
        n,
        ...Array.from({ length: 500 }, (_, i) => {
          const token = `open-${n}x${i}`;
          return { type: 'set', path: `users/${person.uid}/pushTokens/${token}`, data: { token } };
        }),
      ),
    ),
  'signs up 200 at a time': (url) => requests(200, (n) => post(url, 'create', { email: `new${n}@example.com`, password: 'secret' })),
  'uploads large files': (url, person) =>
    requests(20, (n) =>
      fetch(`${url}/files?path=users/${person.uid}/f${n}`, {
        method: 'POST',
        headers: { authorization: `Bearer ${person.token}` },
        body: largeFile,
      }),
    ),
};

/** One for all requests, as the client would run out of memory first. */
const largeFile = new Uint8Array(49_000_000);
const piece = largeFile.subarray(0, 64 * 1024);

/** A hundred dates, each with places for all. */
const hour = 60 * 60 * 1000;
const classes = Array.from({ length: 100 }, (_, n) => {
  const begin = Math.ceil(Date.now() / (24 * hour)) * 24 * hour + n * hour;
  return { id: `c${n}`, name: `c${n}`, price: 10, startTime: new Date(begin), endTime: new Date(begin + hour) };
});
const bookingOf = ({ id, price, startTime }: (typeof classes)[number]) => ({
  bookableId: 'yoga',
  bookableItemId: id,
  bookableItem: { price },
  startTime,
  number: 1,
  status: 'confirmed',
  paid: false,
});

/** Calls a cloud function. */
const call = (url: string, path: string, person: Person | null, body: object) =>
  fetch(`${url}/functions/${path}`, {
    method: 'POST',
    headers: { ...(person && { authorization: `Bearer ${person.token}` }) },
    body: JSON.stringify(body),
  });

const post = (url: string, path: string, body: object, token?: string) =>
  fetch(`${url}/accounts/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: JSON.stringify(body),
  });

/** When the attacker's line is free again. It carries a gigabit a second: without a line, this machine would be flooded by itself. */
let lineIsFree = 0;
function carried(bytes: number) {
  const now = performance.now();
  lineIsFree = Math.max(now, lineIsFree) + bytes / 125_000;
  return pause(lineIsFree - now);
}

/** A request whose body never ends. */
async function half(url: string): Promise<Response> {
  const asked = request(`${url}/functions/stripeExpressApp/users/checkPasswordUnknown`, { method: 'POST' });
  asked.on('error', () => {});
  asked.on('response', () => {});
  while (!asked.destroyed) {
    await carried(piece.length);
    asked.write(piece);
  }
  return new Response();
}

/** One letter every three seconds. */
async function letterByLetter(url: string): Promise<Response> {
  const asked = request(`${url}/accounts/sign-in`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', 'content-length': 1000 },
  });
  asked.on('error', () => {});
  while (!asked.destroyed) {
    asked.write(' ');
    await pause(3000);
  }
  return new Response();
}

const query = (collection: string, where: object[] = []) => ({ collection, where, order: [] });
const write = (n: number, ...writes: object[]) => ({ type: 'write', n, writes });

async function open(url: string, person: Pick<Person, 'token'> | null): Promise<WebSocket> {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/documents`);
  socket.on('error', () => {});
  await once(socket, 'open');
  socket.send(JSON.stringify({ type: 'hello', client: `worst${Math.random()}`, token: person?.token ?? null }));
  return socket;
}

async function flood(
  url: string,
  connections: number,
  person: Person | null,
  message: (n: number) => object,
  prepare: (socket: WebSocket) => void = () => {},
  most = Infinity,
) {
  let n = 0;
  await Promise.all(
    Array.from({ length: connections }, async () => {
      while (n < most) {
        const socket = await open(url, person).catch(() => null);
        if (!socket) await pause(100);
        else prepare(socket);
        while (socket?.readyState === WebSocket.OPEN && n < most) {
          socket.send(JSON.stringify({ db: 'business', ...message(++n) }));
          if (socket.bufferedAmount > 1_000_000 || n % 100 === 0) await pause(1);
        }
      }
    }),
  );
}

async function requests(atOnce: number, request: (n: number) => Promise<Response>) {
  let n = 0;
  const go = async () => {
    for (;;)
      await request(++n)
        .then((response) => response.arrayBuffer())
        .catch(() => pause(10));
  };
  await Promise.all(Array.from({ length: atOnce }, go));
}

const [, , part, url = '', people = '[]'] = process.argv;
process.once('disconnect', () => process.exit());
if (!isChild) await serve();
else if (part === 'members') await useTheApp(JSON.parse(people) as Person[]);
else {
  const [person] = JSON.parse(people) as Person[];
  await Promise.all((part === everything ? Object.values(attacks) : [attacks[part]!]).map((attack) => attack(url, person!)));
}

async function serve() {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-'));
  {
    await using business = await testBusiness({ dataDir }, systemClock);
    const fill = async (collection: string, count: number, record: (n: number) => object) => {
      for (let start = 0; start < count; start += 1000) {
        const length = Math.min(1000, count - start);
        await business.documents.write(
          Array.from({ length }, (_, i) => ({ type: 'set', path: `${collection}/c${start + i}`, data: record(start + i) })),
        );
      }
    };
    const text = 'Slow and quiet. ';
    await fill('orders', 5_000, (n) => ({ uid: `user${n % 5000}`, price: n % 50, text: text.repeat(40) }));
    await fill('content', 300, (n) => ({ index: n, html: text.repeat(200) }));
    await fill('products', 100, (n) => ({ title: `Mat ${n}`, type: 'physical', basePrice: 20, price: 20, options: [] }));
    const own = {
      id: 'yoga',
      name: 'yoga',
      type: 'recurring',
      availableAt: firstLocation,
      allowDoubleBook: true,
      inappPayment: 'optional',
    };
    const yoga = withItems({ ...newBookable(), ...own } as BookableRecord, classes as BookableItem[]);
    await business.documents.write([{ type: 'set', path: `${bookablesPath}/yoga`, data: yoga }]);
    await business.documents.settled();
    const persons: Person[] = [];
    const accounts = business.accounts as BusinessAccounts;
    for (let n = 0; n <= members; n++) {
      // Without a password, which takes longer to make than all the rest.
      const email = `somebody${n}@example.com`;
      const uid = await accounts.create({ email });
      persons.push({ uid, email, password: '', token: (await accounts.sessions.start(uid)).token });
    }
    for (const [n, roles] of ([[], ['staff']] as const).entries()) {
      const person = { email: `entering${n}@example.com`, password: 'secret' };
      await accounts.create({ ...person, roles });
      persons.push(await business.signIn(person));
    }
    const crowd = fork(import.meta.filename, ['members', business.url, JSON.stringify(persons.slice(1))]);
    await once(crowd, 'message');
    for (const name of [...Object.keys(attacks), everything].filter((name) => new RegExp(wanted).test(name))) {
      const worst = fork(import.meta.filename, [name, business.url, JSON.stringify([persons[0]])], {
        stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
      });
      await pause(1000);
      const held = mostWork();
      const taken = mostMemory();
      const { waits, entering } = await measure(crowd, name === everything ? 60 : seconds);
      const [most, memory] = [held(), taken()];
      // Nobody would have been held up by it
      if (worst.exitCode ?? worst.signalCode) throw new Error(`Who ${name} gave up: ${worst.exitCode ?? worst.signalCode}`);
      worst.kill('SIGKILL');
      figure(`99 of 100 answers to ${members} members, while somebody ${name}`, waits[Math.floor(0.99 * (waits.length - 1))]!, 'ms');
      figure('  the slowest', waits.at(-1)!, 'ms');
      figure('  the slowest sign-in on the same address', entering.at(-1) ?? Infinity, 'ms');
      figure('  the most work in one go, while everybody waits', most, 'ms');
      figure('  the most memory of the backend', memory / 1_000_000, 'MB');
      await pause(1000);
    }
    crowd.kill();
    // What was asked last is answered first
    await pause(1000);
  }
  rmSync(dataDir, { recursive: true });
}

/** Begins to look for the longest piece of work on this thread. */
function mostWork(): () => number {
  let most = 0;
  let before = process.threadCpuUsage();
  const timer = setInterval(() => {
    const { user, system } = process.threadCpuUsage(before);
    most = Math.max(most, (user + system) / 1000);
    before = process.threadCpuUsage();
  }, 1);
  return () => {
    clearInterval(timer);
    return most;
  };
}

function mostMemory(): () => number {
  let most = 0;
  const timer = setInterval(() => (most = Math.max(most, process.memoryUsage.rss())), 20);
  return () => {
    clearInterval(timer);
    return most;
  };
}

interface Waits {
  waits: number[];
  /** Of a member and of staff who sign in at the attacker's address, which takes a hash each time. */
  entering: number[];
}

async function measure(crowd: ChildProcess, seconds: number): Promise<Waits> {
  crowd.send('begin');
  await pause(seconds * 1000);
  crowd.send('end');
  const [{ waits, entering }] = (await once(crowd, 'message')) as [Waits];
  const sorted = (list: number[]) => list.sort((a, b) => a - b);
  return { waits: sorted(waits), entering: sorted(entering) };
}

/** Everybody looks at something twice a second, and changes something. Who has a password signs in again and again. */
async function useTheApp(persons: Person[]) {
  let waits: number[] = [];
  let entering: number[] = [];
  const timed = async (work: () => Promise<unknown>, list = () => waits) => {
    const began = performance.now();
    await work().catch((error: unknown) => console.error(String(error)));
    list().push(performance.now() - began);
  };
  const enter = async ({ email, password }: Person) => {
    let devices = '';
    for (;;) {
      await timed(
        async () => {
          const answer = await post(url, 'sign-in', { email, password, devices });
          const { device, secret, token, message } = (await answer.json()) as Record<string, string>;
          if (!answer.ok) throw new Error(message);
          devices = device!;
          const renewed = await post(url, 'renew', { secret }, token);
          if (!renewed.ok) throw new Error(await renewed.text());
          (await open(url, { token: token! })).terminate();
        },
        () => entering,
      );
      await pause(500);
    }
  };
  const use = async ({ uid, token }: Person, n: number) => {
    const { business: documents } = createDatabase({ url, token: () => token });
    await new Promise<void>(
      (resolve) =>
        void documents
          .collection('content')
          .orderBy('index')
          .limit(20)
          .follow(() => resolve()),
    );
    const hall = documents.collection('interactions').where('interactorId', '==', 'hall').orderBy('time', 'desc').limit(20);
    // All of them share one processor here, which would be busy with nothing but reading
    if (n % 10 === 0) hall.follow(() => {});
    void (async () => {
      await pause(Math.random() * 500);
      for (let turn = 0; ; turn++) {
        await timed(() => documents.doc(`content/c${(n * 7 + turn) % 300}`).get());
        await timed(() => documents.doc(`users/${uid}/things/c`).merge({ turn }));
        await pause(500);
      }
    })();
  };
  await Promise.all(persons.filter(({ password }) => !password).map(use));
  for (const person of persons) if (person.password) void enter(person);
  process.on('message', (message) => {
    if (message === 'begin') [waits, entering] = [[], []];
    else process.send!({ waits, entering });
  });
  process.send!('ready');
}
