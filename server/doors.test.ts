/*
 * Knocks at the backend's functions, web addresses, socket and documents as a guest, two members,
 * staff and a manager, and compares what they get with tables written by hand. What a test finds
 * is gathered in the shape of its table and compared as a whole, so an entry on one side alone
 * fails as well. Further tests look at contents rather than at doors: the addresses of rooms, what
 * pages hold, and what is kept for a segment. Each test sets up a business of its own and disposes
 * of it, so they share nothing but the tables and the helpers.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import type { Data } from '#domain/documents';
import type { Answer, Request } from '#domain/socket-protocol';
import { newPermission, newRelator } from '#domain/relators';
import { decode, encode } from '#domain/encoding';
import { features } from '#domain/collections';
import { newSegment, segmentsPath } from '#domain/segments';
import { newSequence } from '#domain/sequences';
import { subscribablesPath } from '#domain/subscriptions';
import { type Person, put, testBusiness } from '../tests/business.ts';
import { openStudio } from '../tests/open-studio.ts';
import { later } from '../tests/studio.ts';
import { businessRows, makerRows } from './documents/access.ts';

/*
 * Every way into the backend, and who gets in. A new one fails these tests until it stands here, too: so somebody has
 * thought about it twice.
 */

const sorted = (doors: Record<string, string[]>) => Object.fromEntries(Object.entries(doors).map(([who, list]) => [who, list.sort()]));

/**
 * The caller has to dispose of the business. The tables of addresses and documents have their
 * columns in the order of the keys of `visitors`, because the tests go through `Object.values`:
 * another order here would shift the answers. `other` and `self` have the same standing, and the
 * tests make `self` the one whose file or record it is.
 */
async function people() {
  // Whether the app has been built by now changes no answer
  const business = await testBusiness({ appDir: 'not-built' });
  const [other, self, staff, manager] = [
    await business.member(),
    await business.member(),
    await business.member('staff'),
    await business.member('manager'),
  ];
  // The guest is `undefined` rather than left out, so that loops over the visitors reach them too.
  // Requests then go without an `authorization` header.
  return { business, visitors: { guest: undefined, other, self, staff, manager } satisfies Record<string, Person | undefined> };
}

/** What a visitor without the right hears. Whoever hears something else was let in, and has sent nonsense. */
const turnedAway =
  /^(Please sign in|Only (staff|managers) may do this|Only apps with a key|You may (do this only for yourself|only change your own files))/;

/** By the least that somebody has to be. */
const functions = {
  anyone: [
    'POST stripeExpressApp/users/checkPasswordUnknown',
    // These want a signature, a password or the secret of a payment
    'POST stripeExpressApp/webhooks/endpoints/data',
    'POST stripeExpressApp/webhook/subscription/payment_succeeded',
    'POST stripeExpressApp/webhook/subscription/payment_failed',
    'POST localCards/intent',
    'POST localCards/confirm',
  ],
  member: [
    'POST stripeExpressApp/users/changeEmail',
    'POST stripeExpressApp/user/delete',
    'POST stripeExpressApp/users/exchangeuids',
    'POST stripeExpressApp/discounts/claim',
    'POST stripeExpressApp/discounts/automatic',
    'POST stripe/intents/create',
    'POST stripe/intents/made',
    'POST stripe/intents/unused',
    'POST stripe/methods/list',
    'POST stripe/methods/remove',
    'POST stripe/subscribe',
    'GET stripeExpressApp/customer',
    'POST stripeExpressApp/createCustomer',
    'GET stripeExpressApp/charges/getUser',
    'POST stripeExpressApp/invoice',
    'POST stripeExpressApp/subscription/retrieve',
    'POST stripeExpressApp/subscription/open',
    'POST stripeExpressApp/subscription/card',
    'POST stripeExpressApp/subscribe/cost',
    'POST stripeExpressApp/unsubscribe/cost',
    'POST stripeExpressApp/subscribe/edit',
    'PUT stripeExpressApp/unsubscribe',
    // Adds only who has confirmed their address: `relators.test.ts`
    'POST relators/members/add',
    // Only for what is shown to them: `segments.test.ts`
    'POST stripeExpressApp/rewards/stored',
    'POST stripeExpressApp/rewards/pressed',
    'POST stripeExpressApp/bookings/check',
    'POST stripeExpressApp/bookings/class/check',
    // Keeps a place from others only for who has paid here before: `newcomers.test.ts`
    'POST stripeExpressApp/sales/check',
    'POST stripeExpressApp/sales/left',
    'POST stripeExpressApp/product/inventory',
    'POST stripeExpressApp/booking/computeClassAvailabilities',
    'POST stripeExpressApp/booking/computeEventAvailabilities',
    'POST stripeExpressApp/booking/computeCalendarAvailabilities',
  ],
  staff: [
    'POST app/app/charges',
    'POST stripeExpressApp/bookings/till/check',
    'POST relators/levels/only',
    'POST stripeExpressApp/autoprocess',
    'POST stripeExpressApp/autoprocess/remove',
    'POST stripeExpressApp/createProspectCustomer',
    'POST stripeExpressApp/users/internationalPhones',
    'POST stripeExpressApp/retrieveSubordinateCustomer',
    // These only say that they are closed
    'POST stripe/refund',
    'POST stripeExpressApp/charges/refund',
    // Only the first ones: others take a manager and the password, see `card-keys.test.ts`
    'POST stripeExpressApp/keys',
    'POST stripeExpressApp/charges/getUser/staff',
    'POST stripeExpressApp/sales/refund',
    'POST stripeExpressApp/sales/refunding',
    'POST stripe/intents/payment/pos',
    'POST stripe/intents/payment/pos/return',
    'POST stripeExpressApp/product/add',
    'POST stripeExpressApp/product/addplan',
    'POST stripeExpressApp/webhook/add',
    'POST stripeExpressApp/test/notifications',
    'POST stripeExpressApp/test/webhook',
    'POST stripeExpressApp/webhooks/endpoints/create_user',
    'POST stripeExpressApp/rewards/add',
    'POST stripeExpressApp/records/held',
    'POST stripeExpressApp/records/returning',
    'POST stripeExpressApp/bookables/update',
    'POST stripeExpressApp/bookings/callOff',
    'POST stripeExpressApp/notifications/reach',
    'POST stripeExpressApp/notifications/late',
    'POST stripeExpressApp/users/get',
    'POST stripeExpressApp/users/havePaid',
    'POST stripeExpressApp/users/getByLastActive',
    'POST stripeExpressApp/users/getByEngagement',
    'POST stripeExpressApp/users/getByReward',
    'POST stripeExpressApp/users/getByCart',
    'POST matters/answer',
    'POST library/files/offer',
    'POST library/files/take',
  ],
  manager: [
    'POST stripeExpressApp/charges/getAll',
    'POST stripeExpressApp/charges/getAllBetween',
    // From a list, only to who is surely meant: `guards.test.ts`
    'POST stripeExpressApp/users/giveRoles',
    'POST stripeExpressApp/deleteAll',
  ],
  // Apps of other installations that have a key: `common-library.test.ts`
  nobody: ['GET library/known'],
};

/** Members ask for the names of others. */
const aboutOthers = ['POST stripeExpressApp/users/exchangeuids'];

/** Whoever holds a phone that is signed in doesn't get far without the password. */
const withPassword: Record<string, (uid: string) => Data> = {
  'POST stripeExpressApp/users/changeEmail': (uid) => ({ uid }),
  'POST stripeExpressApp/user/delete': (uid) => ({ uid }),
  'POST stripeExpressApp/users/giveRoles': (uid) => ({ given: [{ uid, role: 'staff' }] }),
  'POST stripeExpressApp/deleteAll': () => ({}),
};

test('who may call each function', async () => {
  const { business, visitors } = await people();
  // Disposes of the business when the test ends, also when an assertion throws.
  await using _ = business;
  const { guest, other, self, staff, manager } = visitors;
  // Gives 'password' if the door wants one, false if the visitor is turned away, and true for
  // anything else. A 400 about nonsense in the body therefore counts as being let in: who gets
  // that far has passed the guard.
  const call = async (door: string, body: Data, person?: Person) => {
    const [method, path] = door.split(' ');
    const response = await fetch(`${business.url}/functions/${path}`, {
      method,
      headers: { ...(person && { authorization: `Bearer ${person.token}` }) },
      ...(method !== 'GET' && { body: JSON.stringify(body) }),
    });
    // Read as text first, because a failure has to show it even where it isn't JSON.
    const text = await response.text();
    assert.ok(response.status < 500, `${door} breaks: ${text}`);
    // After a success there is nothing to parse and `message` stays undefined. The pattern then
    // looks at the word "undefined", which it doesn't match, so the result is true.
    const { message, passwordNeeded } = response.status >= 400 ? JSON.parse(text) : {};
    return passwordNeeded ? 'password' : !turnedAway.test(message);
  };

  const found: Record<string, string[]> = { anyone: [], member: [], staff: [], manager: [], nobody: [] };
  // Goes by the functions that the backend has, not by the table. A new one thus turns up in
  // `found` and makes the comparison at the end fail until the table has it.
  for (const door of business.functions.all.keys()) {
    const enters: unknown[] = [];
    // The empty body names nobody, so this is about the role alone. `!!` turns 'password' into
    // true, since somebody who is asked for it has the right role.
    for (const person of [guest, self, staff, manager]) enters.push(!!(await call(door, {}, person)));
    // With [false, false, true, true] this is 2, which makes the door one for staff. If nobody
    // enters it is -1, the lookup gives undefined, and the door goes to `nobody`.
    const least = enters.indexOf(true);
    found[['anyone', 'member', 'staff', 'manager'][least] ?? 'nobody']!.push(door);
    // Roles build on each other: from the least that enters upwards, all have to. [false, true,
    // false, true] would fail here, although `least` alone would look like a door for members.
    assert.ok(least < 0 || !enters.slice(least).includes(false), `${door} lets in some, and not those above them`);
    // The checks below name a person in the body, and a GET is sent without one.
    if (door.startsWith('GET')) continue;
    const asks = withPassword[door];
    if (asks) {
      // Somebody who has the role asks, and about themselves, so that the password is the one
      // thing that can still stop them. For index 3 that takes the manager; `self` would be turned
      // away by role.
      const by = least === 3 ? manager : self;
      assert.equal(await call(door, asks(by.uid), by), 'password', door);
    }
    const mayName = aboutOthers.includes(door);
    // One member names another by `uid`. That has to be refused at doors for anyone as well,
    // except those in `aboutOthers`. A request for the password would fail too, as 'password'
    // equals neither true nor false.
    assert.equal(await call(door, { uid: self.uid }, other), mayName, `${door} for another member`);
  }
  assert.deepEqual(sorted(found), sorted(functions));
});

// Follows one member of staff through a run of deletions. The count builds up from call to call,
// so the order of the assertions below matters.
test('staff delete single accounts at once, and whole lists with their password', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const { staff } = visitors;
  // Makes a new member for each attempt, so that no deletion fails just because the account is
  // gone already. Without an argument the body has no password at all, as JSON leaves out
  // undefined.
  const remove = async (password?: string) => {
    const { uid } = await business.member();
    const { status, body } = await business.call('stripeExpressApp/user/delete', { uid, password }, staff);
    // Checks the account itself and not just the answer: it has to be gone after a 200, and still
    // there after anything else.
    assert.equal(!business.accounts.byId(uid), status === 200);
    return body?.passwordNeeded ? 'password' : status;
  };
  // A wrong password is refused even while none would be needed. It doesn't use up one of the
  // deletions that are free, as ten still follow.
  assert.equal(await remove('wrong'), 'password');
  for (let count = 0; count < 10; count++) assert.equal(await remove(), 200);
  // The eleventh without a password is stopped. With the right one, the next fifteen go through,
  // so the limit is on deletions without it.
  assert.equal(await remove(), 'password');
  for (let count = 0; count < 15; count++) assert.equal(await remove(staff.password), 200);
});

/** The answers to a guest, another member, the member whose file or account it is, staff and a manager. */
const routes: Record<string, [path: string, ...answers: number[]]> = {
  'GET /': ['/', 404, 404, 404, 404, 404],
  'GET /app.webmanifest': ['/app.webmanifest', 200, 200, 200, 200, 200],
  'GET /*': ['/no-such-file', 404, 404, 404, 404, 404],
  'GET /push/key': ['/push/key', 200, 200, 200, 200, 200],
  'GET /go': ['/go', 404, 404, 404, 404, 404],
  'GET /go/*': ['/go/nowhere', 404, 404, 404, 404, 404],
  // Only on the machine itself, which these come from
  'GET /outbox': ['/outbox', 200, 200, 200, 200, 200],
  'GET /outbox/messages': ['/outbox/messages', 200, 200, 200, 200, 200],
  'POST /files': ['/files?path=users/SELF/a.txt', 401, 403, 200, 200, 200],
  // Whoever has been given its address
  'GET /files/:token': ['FILE', 200, 200, 200, 200, 200],
  'DELETE /files': ['/files?path=users/SELF/a.txt', 401, 403, 204, 204, 204],
  // Each function and each document has its own door
  'GET /functions/*': ['/functions/none', 404, 404, 404, 404, 404],
  'POST /functions/*': ['/functions/none', 404, 404, 404, 404, 404],
  'PUT /functions/*': ['/functions/none', 404, 404, 404, 404, 404],
  'GET /documents': ['/documents', 404, 404, 404, 404, 404],
  // Staff of apps with another library, which has its own door for them: `common-library.test.ts`
  'GET /library/documents': ['/library/documents', 404, 404, 404, 404, 404],
  // What these need is in the mail, the password or the secret that is sent along
  'POST /accounts/create': ['/accounts/create', 400, 400, 400, 400, 400],
  'POST /accounts/sign-in': ['/accounts/sign-in', 400, 400, 400, 400, 400],
  'POST /accounts/sign-out': ['/accounts/sign-out', 400, 400, 400, 400, 400],
  'POST /accounts/renew': ['/accounts/renew', 400, 400, 400, 400, 400],
  'POST /accounts/send-password': ['/accounts/send-password', 400, 400, 400, 400, 400],
  'GET /accounts/password': ['/accounts/password', 410, 410, 410, 410, 410],
  'POST /accounts/password': ['/accounts/password', 400, 400, 400, 400, 400],
  'GET /accounts/address': ['/accounts/address', 410, 410, 410, 410, 410],
  'POST /accounts/address': ['/accounts/address', 400, 400, 400, 400, 400],
  'POST /accounts/send-address': ['/accounts/send-address', 401, 200, 200, 200, 200],
  'GET /unsubscribe': ['/unsubscribe?code=ab12', 404, 404, 404, 404, 404],
  'POST /unsubscribe': ['/unsubscribe?code=ab12', 404, 404, 404, 404, 404],
};

test('who gets an answer from each address', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const { self } = visitors;
  // Another name than the `a.txt` that the table uploads and deletes. The file behind 'FILE' is
  // therefore untouched by those requests, whatever their order.
  const { url: file } = await business.files.save({ path: `users/${self.uid}/b.txt`, type: 'text/plain', bytes: Buffer.from('Hello') });
  const ask = async (method: string, path: string, person?: Person, headers = {}) => {
    // 'FILE' stands for the address that saving gave, which can't be known in the table. SELF
    // becomes the uid of `self` for each visitor, so the third column is the owner's and the
    // second that of a stranger.
    const address = path === 'FILE' ? file : business.url + path.replace('SELF', self.uid);
    // Only these addresses are sent JSON that says so. Other POSTs carry the same '{}' without the
    // header.
    const json = path.startsWith('/accounts') && method === 'POST';
    const response = await fetch(address, {
      method,
      headers: {
        ...headers,
        ...(person && { authorization: `Bearer ${person.token}` }),
        ...(json && { 'content-type': 'application/json' }),
      },
      ...(method === 'POST' && { body: '{}' }),
    });
    // Nobody looks at the body, but reading it to its end lets go of the connection.
    await response.arrayBuffer();
    return response.status;
  };

  // Compares the addresses in both directions before anything is asked: one that the server has
  // and the table lacks fails, and so does one that the server no longer has.
  assert.deepEqual(addressesOf(business.http.printRoutes()).sort(), Object.keys(routes).sort());
  const answers: typeof routes = {};
  for (const [door, [path]] of Object.entries(routes)) {
    answers[door] = [path];
    // One after the other and in the order of the table, since requests build on each other:
    // uploads of `a.txt` come before its deletion. Awaiting them together would make the answers
    // depend on chance.
    for (const person of Object.values(visitors)) answers[door].push(await ask(door.split(' ')[0]!, path, person));
  }
  assert.deepEqual(answers, routes);
  // The table has 200 for these, as the test runs on the same machine. With the header of a proxy
  // that passes on a request from outside, even a manager gets 404.
  for (const path of ['/outbox', '/outbox/messages']) {
    assert.equal(await ask('GET', path, visitors.manager, { 'x-forwarded-for': '203.0.113.9' }), 404, `${path} from elsewhere`);
  }
});

/** What a guest hears who sends each command of the documents' socket about a record of somebody else. */
const commands: { [Type in Request['type']]: [Extract<Request, { type: Type }>, answer: string | null] } = {
  hello: [{ type: 'hello', client: 'guest', token: 'invented' }, null],
  get: [{ type: 'get', n: 1, db: 'business', what: 'media/a' }, 'denied'],
  follow: [{ type: 'follow', n: 2, db: 'business', what: 'media/a' }, 'denied'],
  stop: [{ type: 'stop', n: 2 }, null],
  write: [{ type: 'write', n: 3, db: 'business', writes: [{ type: 'delete', path: 'media/a' }] }, 'denied'],
  ping: [{ type: 'ping' }, 'pong'],
};

test('what the socket tells a guest', { timeout: 20_000 }, async () => {
  await using business = await testBusiness();
  // The same address as `GET /documents`, which answers 404 to a plain request. Replacing "http"
  // makes "ws", and would make "wss" of "https".
  const socket = new WebSocket(`${business.url.replace('http', 'ws')}/documents`);
  await once(socket, 'open');
  // Commands with null are left out, since nothing comes back for them. That leaves four answers:
  // three times 'denied', and 'pong'.
  const expected = Object.values(commands).flatMap(([, answer]) => answer ?? []);
  const heard: string[] = [];
  // Listens before anything is sent, so that no answer is lost. If fewer come than expected, this
  // never resolves and the timeout of the test ends it.
  const all = new Promise<void>((resolve) => {
    socket.onmessage = ({ data }) => {
      const answer = decode(String(data)) as Answer;
      // An error counts by its code. Any other answer counts by the names of its fields, so one
      // with the single field `pong` becomes 'pong'.
      heard.push('error' in answer ? answer.error.code : Object.keys(answer).join());
      if (heard.length === expected.length) resolve();
    };
  });
  // Sends everything without waiting in between, with `hello` first and its invented token. The
  // guest remains a guest after that: the commands that follow are still denied.
  for (const [request] of Object.values(commands)) socket.send(encode(request));
  await all;
  socket.close();
  // Sorted on both sides, because this is about which answers come and not about their order.
  assert.deepEqual(heard.sort(), expected.sort());
});

/** "GET /files/:token" and so on, from the tree in which the web server prints them. */
function addressesOf(tree: string): string[] {
  // The parts on the way from the top of the tree down to the line at hand. It lives across lines,
  // so they have to be read from top to bottom.
  const above: string[] = [];
  return tree.split('\n').flatMap((line) => {
    // Takes a line apart into its indentation, its part of the address and the methods in
    // brackets. Lines that don't fit, such as the empty last one, leave everything undefined and
    // give nothing.
    const [, branch, part, methods] = /^([│ ]*)[├└]── (\S+)(?: \(([A-Z, ]+)\))?/.exec(line) ?? [];
    if (branch === undefined || !part) return [];
    // Each level is indented by four characters. A line `files (POST)` after eight of them is at
    // depth 2: the first two parts stay, deeper ones and its former neighbour go, and `files`
    // takes their place. With "/" at depth 1 this makes "/files", and so "POST /files".
    above.splice(branch.length / 4, Infinity, part);
    // The first one says that there is no root
    const path = above.slice(1).join('');
    // A part without methods is just a fork in the tree and gives no address, but stays in `above`
    // for the lines below it. HEAD and OPTIONS are left out, so the table needn't have them.
    return (methods?.split(', ') ?? []).filter((method) => !['HEAD', 'OPTIONS'].includes(method)).map((method) => `${method} ${path}`);
  });
}

/**
 * What a guest, another member, the member whose record it is, staff and a manager may do with each document: read all or
 * some of it, create, write and delete it. A capital is for a guard who looks at what is written, and refuses this.
 */
// prettier-ignore
const documents: Record<string, string[]> = {
  'r r r rwdc rwdc': [
    'theme/{id}', 'pages/{id}', 'content/{id}', 'contentContainers/{id}', 'contentSettings/{id}', 'contentContainerSettings/{id}',
    'profileSettings/{id}', 'location/{id}', 'location/{x}/locations/{id}', 'forms/{id}', 'forms/{x}/forms/{id}', 'formCollections/{id}',
    'custom/display/{form}/{id}', 'bookables/{id}', 'bookables/{x}/bookables/{id}', 'bookableGroups/{id}',
    'bookableGroups/{x}/bookableGroups/{id}', 'products/{id}', 'productOptions/{id}', 'productOptions/{x}/productOptions/{id}',
    'collections/{id}', 'collections/{x}/collections/{id}', 'shipping/{id}', 'shipping/{x}/shippingMethods/{id}', 'subscribables/{id}',
    'subscribables/{x}/subscribables/{id}', 'subscribableGroups/{id}', 'rewardPrograms/{id}', 'rewardPrograms/{x}/programs/{id}',
    'rewardPrograms/{x}/programs/{id}/leaderboard/{uid}', 'rewardProgramGroups/{id}', 'groups/{id}', 'groups/{x}/groups/{id}',
    'groups/{x}/collections/{id}', 'noteCollections/{id}', 'noteCollections/{x}/noteCollections/{id}', 'noteCollectionGroups/{id}',
    'sequences/{id}', 'sequenceGroups/{id}', 'notificationSettings/{id}', 'notificationSettings/{x}/notificationTopics/{id}',
    'engagers/{id}', 'interactorConfigs/{id}', 'relators/{id}', 'config/stripe/publishable/publishable',
    'config/analytics/trackingId/trackingId', 'news/{id}',
  ],
  '- - - rwdc rwdc': [
    'products/{id}/inventory/{id}', 'custom/staff/{form}/{id}', 'staffDisplay/{id}', 'media/{id}', 'buildConfigs/{id}',
    'autoprocessors/{id}', 'bookingPlaceholders/{id}', 'subscriptionPaymentsArchive/{id}', 'formSubmissionArchive/{id}',
    'users/{uid}/staffNotes/{id}', 'users/{uid}/staffTasks/{id}', 'users/{uid}/rewardlogs/{id}', 'config/stripe/secret/secret',
    'config/stripe/hooks/{id}', 'maker: users/{id}/assets/{id}', 'maker: users/{id}/packages/{id}', 'maker: links/{id}',
  ],
  'r r r r r': ['features/{id}', 'maker: terms/{id}', 'maker: users/{id}/config/{display}'],
  '- s s rwdc rwdc': ['checkoutSettings/{id}', 'config/email/sender/sender', 'config/twilio/config/config', 'config/tuvo/webhooks/{id}'],
  '- - - - -': ['users/{uid}/cards/{id}', 'users/{uid}/earned/{id}', 'users/{uid}/sent/{id}'],
  '- - - rc rc': ['trackedChanges/{id}', 'config/openai/apikey/apikey'],
  // A message that comes again changes nothing
  '- - - rwc rwc': ['maker: users/{id}/messages/{id}'],
  '- - - rd rd': ['osSupportRequests/{id}'],
  // Five that aren't paid at most, of these and of orders, for who has never paid here: `newcomers.test.ts`
  '- s rWC rwdc rwdc': ['bookings/{id}'],
  '- - rWC rwdc rwdc': ['orders/{id}', 'subscriptions/{id}'],
  '- - - wc rwdc': ['bookingsArchive/{id}', 'ordersArchive/{id}'],
  '- - r rwdc rwdc': ['subscriptionPayments/{id}', 'users/{uid}/custom/staff/{form}/{id}', 'users/{uid}/rewards/{id}'],
  '- - rwc rwdc rwdc': ['formSubmissions/{id}', 'users/{uid}/support/{id}'],
  '- - rw rwDc rwDc': ['users/{uid}'],
  '- - rWdC rwdc rwdc': ['users/{uid}/groups/{group}', 'users/{uid}/reminders/{id}'],
  '- - rwdc rwdc rwdc': ['users/{uid}/custom/display/{form}/{id}', 'users/{uid}/{collection}/{id}'],
  '- - rwdc c c': ['users/{uid}/custom/user/{form}/{id}'],
  '- - rd - -': ['users/{uid}/pushTokens/{token}/messages/{id}'],
  '- - r - -': ['users/{uid}/received/{id}'],
  '- r rwdc rd rd': ['interactions/{id}', 'engagements/{id}'],
  '- swc swc swdc swdc': ['interactorStatus/{room}'],
  '- r r r r': ['engagementSummary/{subject}'],
  '- WDC sWDC rwdC rwdC': ['relators/{rid}/implementations/{riid}'],
  '- WDC rWDC rwdc rwdc': ['relators/{rid}/implementations/{riid}/{form}/{id}'],
  'r r r rw rw': ['maker: users/{id}'],
  '- - - r r': ['formerBookables/{id}', 'newsSent/{id}', 'outages/{id}', 'matters/{id}', 'maker: lessons/{id}', 'maker: lessonTypes/{id}', 'maker: releases/{id}', 'maker: announcements/{id}'],
};

// Tries each kind of document with each visitor, in the order of the letters: read, write, delete,
// create. The letters of the five make a key such as 'r r r rwdc rwdc', under which the row is
// filed as in the table.
test('who may do what with each document', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const { uid } = visitors.self;
  const clients = Object.values(visitors).map((person) => business.connect(person));
  // Staff and manager, the last two visitors. It relies on the order in `people`.
  const trusted = clients.slice(-2);
  // One record that has what any of the rights asks for
  const news = { title: 'Hello', type: 'all', topic: 'all', status: 'sent' };
  // `whole` is the mark by which `partOf` tells a full record from one with fields left out. `uid`
  // and `senderUid` make `self` the owner, and `keeps` lists them under the name that the
  // permission below is made with.
  const record = { ...news, uid, senderUid: uid, interactorId: 'room', subjectId: 'subject', staffOnly: false, keeps: [uid], whole: true };
  // 'form' is also what the gap `{form}` turns into in the paths below, so this level covers the
  // rows with forms of an implementation.
  const level = { ...newPermission('keeps'), readForms: ['form', 'members'], updateForms: ['form'] };
  // What has to exist around a record for its rights to be worked out. The ids match the paths
  // made below: `rid` and `riid` come from the gaps, and `subject` is the `subjectId` of the
  // record. The account's own record is read once, here, so that it can be put back after a test
  // has deleted it.
  const around: [string, Data][] = [
    [`users/${uid}`, { ...business.documents.read(`users/${uid}`), ...record }],
    ['interactions/subject', record],
    ['relators/rid', { ...newRelator(), permissions: [level] }],
    ['relators/rid/implementations/riid', record],
  ];

  const found: Record<string, string[]> = {};
  const rows = [
    ...businessRows.map(([row]) => ({ name: 'business', row }) as const),
    ...makerRows.map(([row]) => ({ name: 'maker', row }) as const),
  ];
  for (const { name, row } of rows) {
    const store = name === 'maker' ? business.maker : business.documents;
    // Each gap is filled with its own name: 'bookables/{x}/bookables/{id}' becomes
    // 'bookables/x/bookables/id'. Only `{uid}` in rows that start with "users" gets the real uid
    // of `self`, which makes them the owner there.
    const path = row.replace(/\{(\w+)\}/g, (_gap, key) => (key === 'uid' && row.startsWith('users') ? uid : key));
    // The first group is greedy, so this splits at the last slash: 'bookables/x/bookables' and
    // 'id'.
    const [, collection, id] = /^(.+)\/(.+)$/.exec(path)!;
    // Puts everything back as it was, through the stores and not through a client. The
    // surroundings come first and are set, which undoes what a visitor has changed in them. The
    // record is merged after that, as it may be one of them: `users/{uid}` has to keep what the
    // account needs.
    const isThere = () =>
      business.documents
        .write(around.map(([path, data]) => ({ type: 'set', path, data })))
        .then(() => store.write([{ type: 'merge', path, data: record }]));
    const rights: string[] = [];
    for (const client of clients) {
      const document = client[name].doc(path);
      await isThere();
      // 'r' for all of it, 's' for some, and nothing for a refusal, which `closed` turns into
      // null. An error for another reason fails the test.
      let does = partOf(await document.get().catch(closed));
      let stop = () => {};
      // The first thing that comes settles the promise, be it the record or a refusal, and what
      // follows changes nothing. Then it stops, so that the writes below aren't followed.
      const followed = await new Promise<Data | null>((resolve) => (stop = document.follow(resolve, (error) => resolve(closed(error)))));
      stop();
      assert.equal(partOf(followed), does, `${path} shows something else when it is followed`);
      // The same record has two more ways out: the list of its collection, and that of all
      // collections with the same last name.
      for (const list of [client[name].collection(collection!), client[name].collectionGroup(collection!.split('/').at(-1)!)]) {
        const listed = (await list.get().catch(closed))?.find((one) => one['id'] === id);
        // Goes one way only: a list may leave out or refuse what a visitor can read by its path,
        // but it must not show what they can't.
        assert.ok(!listed || does, `${path} is found by those who may not read it`);
        // Staff who share a room follow a part of it, too
        assert.ok(
          !listed?.['whole'] || does === 'r' || trusted.includes(client),
          `All of ${path} is found by those who may read some of it`,
        );
      }
      // The order of these attempts is that of the letters in the table.
      does += await letter('w', document.merge({ more: 1 }));
      // Needed again, because the write may have changed the record or its surroundings, and the
      // deletion has to be judged by the same state.
      await isThere();
      does += await letter('d', document.delete());
      // The deletion may have been refused. Only if the record is surely gone does `set` count as
      // creating it and not as writing.
      await store.write([{ type: 'delete', path }]);
      does += await letter('c', document.set(record));
      // Clears what was created, so that the next visitor starts from the same state.
      await store.write([{ type: 'delete', path }]);
      rights.push(does || '-');
    }
    // A guest who may only read gives 'r', and staff who may do everything 'rwdc'. One row has one
    // key, and rows with the same rights share a list.
    (found[rights.join(' ')] ??= []).push(name === 'maker' ? `maker: ${row}` : row);
  }
  assert.deepEqual(sorted(found), sorted(documents));
});

test('no search tells members the address of a room', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const { self, other, staff } = visitors;
  // The room's address is in the message as `interactorId`, and is the id of the document in
  // `interactorStatus` as well. So a list of either would give it away.
  const said = { interactorId: 'long-and-secret', senderUid: self.uid };
  await business.documents.write([
    put('interactions/hello', said),
    put('engagements/like', { subjectId: 'hello', uid: self.uid }),
    put('engagementSummary/hello', { comments: 1 }),
    put('interactorStatus/long-and-secret', { participants: [self.uid] }),
  ]);
  // Counts what eight lists give: for each of the four names first the collection, then the group.
  // A refusal counts as 0, just like an empty list, since either tells nothing.
  const found = async (person: Person) => {
    const { business: database } = business.connect(person);
    const lists = ['interactions', 'engagements', 'engagementSummary', 'interactorStatus'].flatMap((name) => [
      database.collection(name),
      database.collectionGroup(name),
    ]);
    const results = await Promise.all(lists.map((list) => list.get().catch(closed)));
    return results.map((records) => records?.length ?? 0);
  };
  assert.deepEqual(await found(other), [0, 0, 0, 0, 0, 0, 0, 0]);
  // The last two zeros are for `interactorStatus`: even who takes part in the room doesn't get its
  // address from a list.
  assert.deepEqual(await found(self), [1, 1, 1, 1, 0, 0, 0, 0], 'what they have written themselves');
  assert.deepEqual(await found(staff), [1, 1, 1, 1, 1, 1, 1, 1]);
  const { business: database } = business.connect(other);
  // The other way round, a stranger who names the exact address finds the message, in the
  // collection as in the group. The condition itself shows that they know it.
  for (const messages of [database.collection('interactions'), database.collectionGroup('interactions')]) {
    assert.equal((await messages.where('interactorId', '==', 'long-and-secret').get()).length, 1, 'whoever knows it reads');
  }
});

test('who gets what pages hold', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const { guest, other, self, staff } = visitors;
  // This document makes `self` a member of "gold". The test deletes it and writes it again further
  // down, to see open pages follow.
  const join = `users/${self.uid}/groups/gold`;
  // By `topicId` a page lies in a container, here the closed one. The four pages then differ in
  // their own `requiredGroups`. `sold` names two groups, and "gold" alone opens it. `within` names
  // none and is as closed as its container. `all` is open to everybody despite it, and `free` lies
  // in the open container.
  const holds = { heading: 'Yoga', content: [{ codehtml: 'film' }], ctas: [{ route: '/film' }], videoUrl: 'm', topicId: 'sold' };
  await business.documents.write([
    put('contentContainers/sold', { requiredGroups: ['gold'] }),
    put('contentContainers/open', {}),
    put('content/sold', { ...holds, requiredGroups: ['gold', 'silver'], restrictedMessage: 'Buy it' }),
    put('content/within', { ...holds, requiredGroups: [] }),
    put('content/free', { ...holds, topicId: 'open' }),
    put('content/all', { ...holds, requiredGroups: ['all'] }),
    put(join, {}),
  ]);

  const idsOf = (records: Data[]) => records.map(({ id }) => id as string).sort();
  // Whether a page came with what it holds. Closed pages are found as well, but with these lists
  // empty.
  const full = ({ content, ctas }: Data) => content.length === 1 && ctas.length === 1;
  // In alphabetical order, as `idsOf` sorts. Staff see everything without being in a group.
  const inLists = {
    guest: ['all', 'free'],
    other: ['all', 'free'],
    self: ['all', 'free', 'sold', 'within'],
    staff: ['all', 'free', 'sold', 'within'],
  };
  for (const [name, person] of Object.entries({ guest, other, self, staff })) {
    const { business: database } = business.connect(person);
    const pages = database.collection('content');
    const open = inLists[name as keyof typeof inLists];
    for (const list of [pages, pages.orderBy('heading').limit(10), pages.where('id', '!=', 'x'), database.collectionGroup('content')]) {
      const found = await list.get();
      // Everybody finds all four pages, and only the open ones are full. Sorting, limits and
      // conditions must not change that, as each may take another way through the search.
      assert.deepEqual([found.length, idsOf(found.filter(full))], [4, open], name);
    }
    const sold = await database.doc('content/sold').get();
    // A closed page still shows its heading and the message that says how to get in.
    assert.deepEqual([sold!['heading'], sold!['restrictedMessage'], full(sold!)], ['Yoga', 'Buy it', open.includes('sold')], name);
    const within = await database.doc('content/within').get();
    assert.equal(full(within!), open.includes('within'), `${name} opens a page without groups by its address`);
    // Here closed pages must not be found at all. Even an emptied page among the results would
    // tell that it holds this link.
    const searched = await pages.where('ctas', 'array-contains', { route: '/film' }).get();
    assert.deepEqual(idsOf(searched), open, `${name} searches for what pages hold`);
    // `videoUrl` is 'm' on all four pages, so each of these would match them if the stored value
    // counted. With ranges like up to 'n', somebody could close in on it letter by letter. The
    // null is there in case a hidden field is taken for an empty one.
    const guesses = [
      pages.orderBy('videoUrl').endAt('n'),
      pages.orderBy('videoUrl', 'desc').startAt('n'),
      pages.where('videoUrl', '!=', 'x'),
      pages.where('videoUrl', 'in', [null, 'm']),
    ];
    for (const guess of guesses) assert.deepEqual(idsOf(await guess.get()), open, `${name} guesses an address bit by bit`);
  }

  // Open pages follow: somebody who loses the group, then a collection that is closed
  const { business: database } = business.connect(self);
  // Both followers write here, so the list and the page can be waited for together.
  const seen: Record<string, string[]> = {};
  const [stopList, stopPage] = [
    database.collection('content').follow((found) => (seen['list'] = idsOf(found.filter(full)))),
    database.doc('content/sold').follow((page) => (seen['page'] = page && full(page) ? ['sold'] : [])),
  ];
  // Changes arrive by the socket some time after a write. This looks every 20 ms, for about two
  // seconds at most, and then compares once more, so that a failure shows the difference.
  const shows = async (list: string[], page: string[]) => {
    for (let tries = 0; tries < 100 && !isDeepStrictEqual(seen, { list, page }); tries++) await pause(20);
    assert.deepEqual(seen, { list, page });
  };
  await shows(['all', 'free', 'sold', 'within'], ['sold']);
  await business.documents.write([{ type: 'delete', path: join }]);
  // Nothing was written to the pages themselves: losing the group is enough to empty them for
  // somebody who has them open.
  await shows(['all', 'free'], []);
  await business.documents.write([put('contentContainers/open', { requiredGroups: ['gold'] })]);
  // `free` has no groups of its own, so it closes with its container. `all` stays.
  await shows(['all'], []);
  await business.documents.write([put(join, {})]);
  // Back in "gold", `free` is open too, since its container now asks for that very group.
  await shows(['all', 'free', 'sold', 'within'], ['sold']);
  stopList();
  stopPage();
});

/** What keeps people in the segment "gold" for themselves, and how others try it. Each is refused, or gives nothing. */
const keptForGold: Record<string, (studio: Awaited<ReturnType<typeof openStudio>>, person: Person) => Promise<boolean>> = {
  // The sequence can be found by everybody, and what is kept back are its intervals. Both ways
  // have to show them for this to be true.
  async 'a sequence in its collection'(business, person) {
    const { business: database } = business.connect(person);
    const found = [await database.doc('sequences/run').get(), ...(await database.collection('sequences').get())];
    return found.every((one) => one!['intervals'].length > 0);
  },
  // The line names the product by its id alone, so the refusal has to come from looking the
  // product up.
  async 'a product in its collection'(business, person) {
    const line = { product: { id: 'mat' }, quantity: 1, discountActive: null, rewardActive: null };
    return isTaken(business.connect(person).business.collection(`users/${person.uid}/cart`).add(line), /not for sale/);
  },
  async 'a class in its collection'(business, person) {
    return isTaken(business.store(person, business.booking(person, { startTime: later })), /can't be booked any more/);
  },
  // The payment method doesn't exist, so no subscription need come of this. Any answer but 403
  // means that the person got past the question whether the plan is open to them.
  async 'a plan in its collection'(business, { uid, ...person }) {
    const asked = { uid, planId: 'monthly', paymentMethodId: 'none' };
    return (await business.call('stripe/subscribe', asked, { uid, ...person })).status !== 403;
  },
  'a segment that it lets in by a press on a page in its collection': (business, person) =>
    opens(business, person, 'pressed', { page: 'course', element: 'in', segment: 'pressers' }),
  // The completion is written by the backend, so it is there for each person. What is tested is
  // whether it counts when the sequence itself is closed to them.
  async 'a segment that it lets in after a sequence'(business, person) {
    await business.documents.write([put(`users/${person.uid}/sequenceCompletions/one`, { sequenceId: 'run' })]);
    return opens(business, person, 'stored', { kind: 'sequenceCompletions', id: 'one' });
  },
  // The segment allows people to add themselves, but asks for "gold" first.
  async 'a segment that people join by themselves'(business, person) {
    const path = `users/${person.uid}/groups/inner`;
    return isTaken(business.connect(person).business.doc(path).set({ id: 'inner' }), /isn’t open to you/);
  },
};

/**
 * Gives true if the attempt succeeds and false if it is refused for the expected reason. Another
 * error fails the test, so that a typing mistake or a broken set-up can't pass for a refusal.
 */
const isTaken = (attempt: Promise<unknown>, refusal: RegExp) =>
  attempt.then(
    () => true,
    (error: Error) => {
      assert.match(error.message, refusal);
      return false;
    },
  );

/**
 * Goes by the groups that are stored afterwards and not by the answer, as a request may be
 * answered well and still give nothing. Somebody who is in the segment already would count as not
 * let in, so the attempts with this helper use different segments.
 */
async function opens({ call, documents }: Awaited<ReturnType<typeof openStudio>>, person: Person, what: string, body: Data) {
  const held = () => documents.paths({ collection: `users/${person.uid}/groups`, where: [], order: [] }).length;
  const before = held();
  await call(`stripeExpressApp/rewards/${what}`, body, person);
  return held() > before;
}

test('who gets what is kept for a segment', async () => {
  await using business = await openStudio();
  const { change, documents } = business;
  // Only `self` is put into "gold" below. Staff get in by their role.
  const [other, self, staff] = [await business.member(), await business.member(), await business.member('staff')];
  // Each kind of collection gets one with the id `closed`. So `groupId`, `topicId` and
  // `collection` below can all name the same id, whatever kind they belong to.
  const kinds = Object.values(features).map(({ collections }) => collections.path);
  const segments = ['gold', 'pressers', 'runners'].map((id) => put(`${segmentsPath}/${id}`, newSegment({ name: id })));
  await documents.write([
    ...kinds.map((path) => put(`${path}/closed`, { requiredGroups: ['gold'] })),
    ...segments,
    put(`${segmentsPath}/inner`, newSegment({ allowSelfAdd: true, requiredGroups: ['gold'] })),
    put('sequences/run', { ...newSequence(), groupId: 'closed', intervals: [{ name: 'Breathe' }], addToGroup: 'runners' }),
    put('products/mat', { title: 'mat', basePrice: 20, price: 20, options: [], collection: 'closed' }),
    put('content/course', { topicId: 'closed', ctas: [{ id: 'in', addToGroup: 'pressers' }] }),
    put(`${subscribablesPath}/gym`, { title: 'Gym', groupId: 'closed', plans: [{ stripePlanId: 'monthly' }] }),
    put(`users/${self.uid}/groups/gold`, {}),
  ]);
  await change('yoga', ['inappPayment', 'optional'], ['group', 'closed']);
  for (const [what, attempt] of Object.entries(keptForGold)) {
    // One after the other, because attempts write to the same business. The results are those of a
    // stranger, a member of "gold" and staff, hence false, true, true.
    const tried = [await attempt(business, other), await attempt(business, self), await attempt(business, staff)];
    assert.deepEqual(tried, [false, true, true], what);
  }
});

// Hidden fields could still speak through the search: if `== null` found one closed page and not
// another, that would tell which of them is empty. So neither may be found by a condition on these
// fields, nor by sorting.
test('no search tells whether a closed page holds anything', async () => {
  const { business, visitors } = await people();
  await using _ = business;
  const holds = { content: [{ codehtml: 'film' }], ctas: [{ route: '/film' }], videoUrl: 'm', audioUrl: 'm' };
  // Two closed pages that differ only in whether they hold something. Nobody but staff may be able
  // to tell them apart.
  await business.documents.write([
    put('content/full', { ...holds, requiredGroups: ['gold'] }),
    put('content/empty', { content: [], ctas: [], videoUrl: null, audioUrl: null, requiredGroups: ['gold'] }),
  ]);
  // Adds up what 32 searches find: four for each of the four fields, in the collection and in the
  // group. A single page found by any of them makes the sum more than 0.
  const foundBy = async (person?: Person) => {
    const { business: database } = business.connect(person);
    const searches = [database.collection('content'), database.collectionGroup('content')].flatMap((pages) =>
      Object.keys(holds).flatMap((field) => [
        pages.where(field, '==', null),
        pages.where([field], '==', []),
        pages.where(field, 'not-in', ['x']),
        pages.orderBy(field),
      ]),
    );
    return (await Promise.all(searches.map((search) => search.get()))).flat().length;
  };
  // `self` is in no group here, so they are as much outside as the guest.
  assert.deepEqual([await foundBy(), await foundBy(visitors.self)], [0, 0]);
  // Shows that the searches do find these pages for who may see them. Without it, the zeros above
  // could come from searches that find nothing for anybody.
  assert.ok(await foundBy(visitors.staff));
});

/**
 * Tells a refusal by right from one by a guard who has looked at what is written. `letter` depends
 * on this: the first gives no letter, the second a capital.
 */
const noRight = /^(Only .+|Nobody) may (read "|\w+ ".+\/)/;

/**
 * For `catch`: a refusal by right becomes null, like a record that isn't there. Anything else,
 * such as a lost connection, fails the test instead of looking like a closed door.
 */
function closed(error: Error): null {
  assert.match(error.message, noRight);
  return null;
}

/**
 * Works only with records that were stored with `whole`. If it has been left out for the reader,
 * they see just some of the fields.
 */
const partOf = (record: Data | null) => (record ? (record['whole'] ? 'r' : 's') : '');

/**
 * With 'w' this gives 'w' when it works, nothing when the visitor has no right to it, and 'W' when
 * they have the right but what they write is refused.
 */
const letter = (what: string, attempt: Promise<unknown>) =>
  attempt.then(
    () => what,
    ({ message }: Error) => (noRight.test(message) ? '' : what.toUpperCase()),
  );
