/*
 * Talks to the documents server over bare web sockets, to see that it holds out when a client
 * sends too much, repeats itself or doesn't read its answers. The helper below opens a socket,
 * introduces itself and matches answers to requests by their number `n`. Each test starts a
 * business of its own and measures from outside: the answers, the rows in the database, the order
 * in which people are served, or the bytes that wait to be sent. Sockets are terminated by the
 * tests themselves.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { WebSocket } from 'ws';
import type { Data } from '#domain/documents';
import { testBusiness, type Person } from '../../tests/business.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

/** A client that keeps to no rules. */
async function attacker(business: TestBusiness, person?: Person, client = 'attacker') {
  // Only the first "http" is replaced, so "https" would become "wss" in the same way.
  const socket = new WebSocket(`${business.url.replace('http', 'ws')}/documents`);
  await once(socket, 'open');
  // Who waits for which number. Messages with a number that nobody asked with `ask` are passed
  // over. Entries stay after the answer, so a number should be used once per socket.
  const waiting = new Map<number, (answer: Data) => void>();
  socket.on('message', (text) => {
    const answer = JSON.parse(String(text)) as Data;
    waiting.get(answer['n'])?.(answer);
  });
  const send = (message: object) => socket.send(JSON.stringify(message));
  // The greeting goes first and says who is speaking; a guest has `null` for a token. Clients made
  // without a third argument share one name, which the test about repeated writes relies on.
  send({ type: 'hello', client, token: person?.token ?? null });
  return {
    socket,
    send,
    ask: (n: number, request: object) =>
      new Promise<Data>((resolve) => {
        // The entry is made before the message is sent, so the answer can't come too early. If the
        // socket closes first, the promise stays open.
        waiting.set(n, resolve);
        send({ n, db: 'business', ...request });
      }),
  };
}

const write = (writes: object[]) => ({ type: 'write', writes });

/**
 * Makes as many changes as asked for, each to a field of its own: 2 gives `f0` = 0 and `f1` = 1.
 */
const update = (path: string, changes: number) => ({
  type: 'update',
  path,
  changes: Array.from({ length: changes }, (_, n) => [`f${n}`, n]),
});

test('what somebody may not write is not worked out first, and what they may is worked out once', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  await business.documents.write([{ type: 'set', path: 'pages/p', data: { title: 'Ours' } }]);
  const guest = await attacker(business);
  const member = await attacker(business, anna);
  const began = performance.now();
  const refused = await guest.ask(1, write([update('pages/p', 100)]));
  assert.match(refused['error'].message, /Only staff may write "pages\/p"\. Sign in first/);
  // An `update` needs a document that exists. Anna may write here, so she is told that it is
  // missing instead of being denied.
  const own = await member.ask(1, write([update(`users/${anna.uid}/customerNotes/n`, 1)]));
  assert.equal(own['error'].code, 'missing');
  // A thousand changes still go through; the first case of `tooMuch` has one more.
  const many = await member.ask(2, write([update(`users/${anna.uid}`, 1000)]));
  assert.ok(many['done']);
  // The time covers all three requests together. The limit is generous, so that a slow machine
  // doesn't fail the test.
  assert.ok(performance.now() - began < 10_000, `everybody had to wait for ${performance.now() - began} ms`);

  const tooMuch: [string, object[]][] = [
    ['changes', [update(`users/${anna.uid}`, 1001)]],
    ['writes', Array.from({ length: 501 }, (_, n) => ({ type: 'set', path: `users/${anna.uid}/things/c${n}`, data: {} }))],
    ['text', [{ type: 'set', path: `users/${anna.uid}/things/c`, data: { text: 'x'.repeat(5_000_000) } }]],
  ];
  for (const [n, [what, writes]] of tooMuch.entries()) {
    // Numbers start at 10 to stay clear of 1 and 2, which this socket has used. The later loop
    // starts at 21 for the same reason.
    const answer = await member.ask(n + 10, write(writes));
    assert.match(answer['error'].message, /too many|too large/, what);
  }
  const list = Array.from({ length: 100_000 }, (_, n) => n);
  const path = `users/${anna.uid}/things/list`;
  assert.ok((await member.ask(20, write([{ type: 'set', path, data: { list } }])))['done']);
  const other = `users/${anna.uid}/things/new`;
  const keys = Object.fromEntries(list.slice(0, 50_000).map((n) => [`k${n}`, n]));
  // These batches keep to the number of writes and are short to send, but each write has to work
  // through something large. Fifty additions to a list of 100,000 come to 5,000,000 entries. In
  // the last case the document doesn't exist before the batch, so its size has to be counted from
  // what the first write makes of it.
  const worked: [string, object[]][] = [
    ['additions to a list', Array.from({ length: 50 }, (_, n) => ({ type: 'merge', path, data: { list: `\x7fu["${n}"]` } }))],
    ['edits of a long list', Array.from({ length: 5 }, () => ({ type: 'edit', path, read: {}, now: { list: [] } }))],
    [
      'changes to what the same batch made large',
      [{ type: 'set', path: other, data: keys }, ...Array.from({ length: 60 }, (_, n) => ({ type: 'merge', path: other, data: { n } }))],
    ],
  ];
  for (const [n, [what, writes]] of worked.entries()) {
    assert.match((await member.ask(n + 21, write(writes)))['error']?.message, /too much to be changed at once/, what);
  }
  // A thousand places are named, though neither `read` nor `now` has a field they could belong to.
  const places = { type: 'edit', path: `users/${anna.uid}`, read: {}, now: {}, byPlace: Array(1000).fill('x') };
  assert.match((await member.ask(30, write([places])))['error']?.message, /makes no sense/);

  guest.send({ type: 'get', n: 2, db: 'business', what: 'x'.repeat(600_000) });
  // The listener is added in the same turn as the message is sent, so the closing can't be missed.
  // The member above sent millions of characters and still got an answer, so the limit for guests
  // is a lower one.
  const [code] = await once(guest.socket, 'close');
  assert.equal(code, 1009, 'large messages of strangers are not even taken in');
  member.socket.terminate();
});

test('refused writes leave nothing behind, and are not taken for made when they come again', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const rows = () => {
    // Indexes, and the entries that they look things up in, are still being made meanwhile
    const tables = business.db
      .prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE '%_indexes' AND name NOT LIKE '%_entries'")
      .all();
    // Adds up the rows of the tables found. The name of a table can't be passed as a parameter, so
    // it is put into the query in quotes.
    return tables.reduce(
      (sum, { name }) => sum + Number(business.db.prepare(`SELECT count(*) AS n FROM "${String(name)}"`).get()!['n']),
      0,
    );
  };
  // What follows from a new account is written a moment later
  await business.documents.settled();
  const before = rows();
  const first = await attacker(business, anna);
  const set = (path: string) => write([{ type: 'set', path, data: { n: 1 } }]);
  // Fifty refusals under new numbers, and below that an empty write by a client with a name of its
  // own. The count of rows must be the same afterwards, or strangers could fill the database
  // without being allowed to write.
  for (let n = 1; n <= 50; n++) assert.ok((await first.ask(n, set('pages/p')))['error']);
  const guest = await attacker(business, undefined, 'guest');
  assert.ok((await guest.ask(1, write([])))['done']);
  guest.socket.terminate();
  assert.equal(rows(), before);

  // Sent together, so that the second one is made before anybody hears of the first.
  const [refused, made] = await Promise.all([first.ask(51, set('pages/p')), first.ask(52, set(`users/${anna.uid}/things/c`))]);
  assert.deepEqual([refused['error'].code, made['done']], ['denied', true]);
  first.socket.terminate();
  // The same person and client name on a new socket, as after a lost connection.
  const again = await attacker(business, anna);
  // Both numbers come again, 52 with a path that Anna may not write to. That it is answered with
  // `done` shows that the number was known and the write wasn't tried anew. 51 was refused, and
  // must not pass for made just because 52 after it was.
  const answers = await Promise.all([again.ask(51, set('pages/p')), again.ask(52, set('users/x/things/c'))]);
  assert.deepEqual([answers[0]['error']?.code, answers[1]['done']], ['conflict', true]);
  again.socket.terminate();
});

test('many clients of one person have one person’s share', async () => {
  await using business = await testBusiness();
  const pages = Array.from({ length: 2000 }, (_, n) => ({ type: 'set' as const, path: `pages/p${n}`, data: { n } }));
  await business.documents.write(pages);
  const [greedy, ben] = [await business.member(), await business.member()];
  const { business: documents } = business.connect(ben);
  // Ben gets an answer before the crowd arrives, so that connecting doesn't count in what is
  // measured later.
  await documents.doc('pages/p1').get();
  const clients = await Promise.all(Array.from({ length: 20 }, () => attacker(business, greedy)));
  // Pages have an `n` from 0 to 1999, so nothing matches and the answers are small. What the
  // requests take up is the server's time, not the line.
  const what = { collection: 'pages', where: [{ field: 'n', op: '<', value: 0 }], order: [{ field: 'other', direction: 'asc' }] };
  let answers = 0;
  for (const client of clients) {
    client.socket.on('message', () => answers++);
    // Twenty clients with 30 requests each make 600 in all, sent without waiting for answers.
    for (let n = 1; n <= 30; n++) client.send({ type: 'get', n, db: 'business', what });
  }
  // Measuring starts once the crowd is being served. Earlier, Ben might simply have come first.
  while (answers === 0) await pause(1);
  const before = answers;
  for (let i = 0; i < 5; i++) await documents.doc('pages/p1').get();
  // Ben asks five times in a row, so fewer than 60 means about a dozen others per turn at most. If
  // each client had a share of its own, he would wait for 20 of them each time.
  assert.ok(answers - before < 60, `${answers - before} others came first`);
  for (const { socket } of clients) socket.terminate();
});

test('a member has a limited number of clients, and the oldest ones go', async () => {
  await using business = await testBusiness();
  const anna = await business.member();
  const clients: Awaited<ReturnType<typeof attacker>>[] = [];
  for (let n = 0; n < 32; n++) {
    clients.push(await attacker(business, anna));
    // Waiting for an answer makes sure that the server knows this client before the next one
    // comes. So their age follows their place in the list.
    await clients.at(-1)!.ask(1, { type: 'get', what: 'theme/theme' });
  }
  const states = () => clients.map(({ socket }) => socket.readyState === socket.OPEN);
  // Closing takes a moment to arrive here. Of 32 clients 30 may stay, so the first two have to go
  // and the third is still open.
  while (states().filter(Boolean).length > 30) await pause(1);
  assert.deepEqual(states().slice(0, 3), [false, false, true]);
  for (const { socket } of clients) socket.terminate();
});

test('a slow client gets what it has missed bit by bit', async () => {
  await using business = await testBusiness();
  const text = 'x'.repeat(3_000_000);
  const pages = Array.from({ length: 12 }, (_, n) => `pages/p${n}`);
  const change = (turn: number) => business.documents.write(pages.map((path) => ({ type: 'set', path, data: { turn, text } })));
  await change(0);
  const slow = await attacker(business);
  const seen = new Map<string, number>();
  slow.socket.on('message', (message) => {
    // A message brings its documents in `records` or in `put`. If `put` is absent, `records` takes
    // its place, and a message with neither gives an empty list.
    const { records = [], put = records } = JSON.parse(String(message)) as { records?: [string, Data][]; put?: [string, Data][] };
    for (const [path, { turn }] of put) seen.set(path, turn as number);
  });
  const until = async (turn: number) => {
    // Only the latest turn of each page is kept, so this waits until all twelve have arrived at
    // `turn`. Turns in between may be left out.
    while ([...seen.values()].filter((other) => other === turn).length < pages.length) await pause(1);
  };
  for (const [n, path] of pages.entries()) slow.send({ type: 'follow', n: n + 1, db: 'business', what: path });
  await until(0);

  let most = 0;
  const timer = setInterval(() => {
    // Looks every millisecond at what the server still holds for its sockets, and keeps the
    // highest value.
    for (const { bufferedAmount } of business.http.websocketServer.clients) most = Math.max(most, bufferedAmount);
  }, 1);
  slow.socket.pause();
  // One turn is 12 pages of 3,000,000 characters, so three turns would be 108 million if
  // everything were queued. The limit below is 15 million, the size of five pages.
  for (const turn of [1, 2, 3]) await change(turn);
  await pause(200);
  slow.socket.resume();
  await until(3);
  // A running interval would keep the process from ending.
  clearInterval(timer);
  assert.ok(most < 15_000_000, `${most} bytes were waiting`);
  slow.socket.terminate();
});

test('clients that read nothing don’t fill the memory', async () => {
  await using business = await testBusiness();
  await business.documents.write([{ type: 'set', path: 'pages/p', data: { text: 'x'.repeat(5_000_000) } }]);
  const clients = await Promise.all(Array.from({ length: 70 }, () => attacker(business)));
  for (const { socket } of clients) socket.pause();
  const open = () => [...business.http.websocketServer.clients].filter(({ readyState }) => readyState === WebSocket.OPEN);
  // Turns false as soon as the server has closed one of the connections, which is what the loop
  // below waits for.
  const areAllOpen = () => open().length === clients.length;
  // Some systems take in many megabytes for each connection, which don't wait here
  for (let n = 1; areAllOpen(); n++) {
    for (const { send } of clients) send({ type: 'get', n, db: 'business', what: 'pages/p' });
    // Gives the server up to about a second to close somebody, before the next round asks for
    // more.
    for (let tries = 0; tries < 100 && areAllOpen(); tries++) await pause(10);
  }
  const { business: documents } = business.connect();
  // While the others are stuck, a new guest must still get the whole page.
  assert.equal((await documents.doc('pages/p').get())?.['text'].length, 5_000_000);
  // One page for each of the 70 clients would already be 350 million, so the limit holds only if
  // the server doesn't keep an answer for everybody.
  assert.ok(open().reduce((sum, { bufferedAmount }) => sum + bufferedAmount, 0) < 300_000_000);
  for (const { socket } of clients) socket.terminate();
});
