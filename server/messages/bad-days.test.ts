/*
 * Lets a whole business send texts, mails and webhook calls to played services that are off, slow,
 * silent or lose their answers, and counts what arrives, how often, and what is left waiting. The
 * tests turn a service bad, send through the outbox, run the jobs that are due, and mostly move a
 * clock by hand so that later tries come due, before or after the service is fine again. What
 * arrived is read from lists that the played services fill, what staff have to decide from the
 * documents. Order matters: a service has to be turned before the send that should meet it.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { emailPath, outagesPath, twilioPath } from '#domain/integrations';
import { type Matter, mattersPath } from '#domain/matters';
import { webhooksPath } from '#domain/webhooks';
import { TestClock, put, testBusiness } from '../../tests/business.ts';
import { type Weather, mailServer, playMessageServices, waitAtMost, weather, webhookReceiver } from '../../tests/outside-services.ts';
import { allDone, sent as waiting } from '../../tests/wait-for-jobs.ts';

/**
 * The type argument keeps the clock a `TestClock`, so that `hours` may call `move` on it.
 */
type Business = Awaited<ReturnType<typeof testBusiness<TestClock>>>;

const badDays: Weather[] = ['off', 'silent', 'slow', 'fails', 'fails afterwards', 'loses answers'];

/**
 * Goes in steps of ten minutes, not in one leap, so that a job which plans its next try while it
 * runs gets that try within the same span. An hour is six steps, and 0.5 is three.
 */
async function hours(business: Business, count: number) {
  for (let minutes = 0; minutes < count * 60; minutes += 10) {
    business.clock.move({ minutes: 10 });
    await allDone(business);
  }
}

/**
 * Sorted, since the order of arrival doesn't matter here, but with duplicates kept: a second text
 * to one number makes the comparison fail.
 */
const numbersIn = (texts: string[]) => texts.map((text) => new URLSearchParams(text).get('To')).sort();

for (const bad of badDays) {
  test(`each member gets a text once, and a mail, after the services were "${bad}" for an hour`, async (context) => {
    for (const print of ['log', 'error'] as const) context.mock.method(console, print, () => {});
    const clock = new TestClock();
    const [mails, texts] = [weather(), weather()];
    waitAtMost(context, 30);
    const sent = playMessageServices({ mails, texts, now: clock.now });
    await using business = await testBusiness({}, clock);
    await business.documents.write([
      put(emailPath, { senderEmail: 'hi@studio.example', apiKey: 'SG.good' }),
      put(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1' }),
    ]);
    const numbers = ['+1001', '+1002', '+1003'];
    for (const outside of [mails, texts]) outside.turn(bad);
    for (const to of numbers) {
      await business.outbox.send({ kind: 'sms', to, text: `Your class is off, ${to}` });
      await business.outbox.send({ kind: 'email', to: `${to}@example.com`, subject: 'Your class', text: 'It is off' });
    }
    // The first tries are made with the clock still at the start, before the bad hour begins to
    // pass.
    await allDone(business);
    await hours(business, 1);
    for (const outside of [mails, texts]) outside.turn('fine');
    await hours(business, 2);
    // Texts and mails arrive in one list. A mail is JSON and begins with a brace, while a text is
    // an encoded form, and that alone tells them apart.
    const letters = sent.filter((body) => body.startsWith('{')).map((body) => JSON.parse(body).personalizations[0].to[0].email);
    assert.deepEqual([numbersIn(sent.filter((body) => !body.startsWith('{'))), waiting(business)], [numbers, []]);
    assert.deepEqual(
      [...new Set(letters)].sort(),
      numbers.map((to) => `${to}@example.com`),
    );
    // The mail service doesn't tell what it has sent. Each goes once more, and one of them finds out whether that helps
    const most = ['slow', 'loses answers'].includes(bad) ? 2 * numbers.length + 1 : numbers.length;
    // With three members, up to seven mails pass for “slow” and “loses answers”, and three
    // otherwise. For “fails afterwards” no upper limit holds, only that each address got at least
    // one.
    if (bad !== 'fails afterwards') assert.ok(letters.length <= most, `${letters.length} mails`);
  });
}

test('a text that is too long and an address that is none are given up alone', async (context) => {
  const log = context.mock.method(console, 'error', () => {});
  const clock = new TestClock();
  const sent = playMessageServices({ now: clock.now });
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: server.url }, clock);
  const { documents, outbox } = business;
  const own = { messagePrefix: 'Studio:', messageAppendedLink: 'https://studio.example' };
  await documents.write([put(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1', ...own })]);
  // What staff have set around a text counts towards its length: 1600 less 8 for the prefix with
  // its space and 23 for the link with its own leaves 1569.
  const most = 1600 - 'Studio: '.length - ' https://studio.example'.length;
  // These come to 1601 up to 1604 characters once prefix and link are added, so even the shortest
  // is one too long.
  for (let n = 0; n < 4; n++) await outbox.send({ kind: 'sms', to: '+1001', text: 'x'.repeat(most + 1 + n) });
  for (let n = 0; n < 4; n++) await outbox.send({ kind: 'email', to: 'none', subject: `Hello ${n}`, text: 'Hello' });
  await allDone(business);
  // Four failures in a row of either kind are no outage, as they lie in the message and not in the
  // service.
  assert.equal(documents.query({ collection: outagesPath, where: [], order: [] }).length, 0);
  assert.deepEqual([sent.length, server.mails.length, log.mock.callCount()], [0, 0, 0]);

  // Exactly at the limit it goes out, which also shows that the failures before hold up nothing
  // that comes later.
  await outbox.send({ kind: 'sms', to: '+1001', text: 'x'.repeat(most) });
  await outbox.send({ kind: 'email', to: 'anna@example.com', subject: 'Hello', text: 'Hello' });
  await allDone(business);
  assert.deepEqual([new URLSearchParams(sent[0]).get('Body')!.length, server.mails.length], [1600, 1]);
});

test(
  'a mail server that takes connections and says nothing holds up no webhook, text or other job',
  { timeout: 60_000 },
  async (context) => {
    for (const print of ['log', 'error'] as const) context.mock.method(console, print, () => {});
    const clock = new TestClock();
    const sent = playMessageServices({ now: clock.now });
    await using server = await mailServer();
    await using receiver = await webhookReceiver();
    await using business = await testBusiness({ smtpUrl: server.url, privateWebhooks: true }, clock);
    const { documents, jobs, outbox } = business;
    await documents.write([
      put(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1' }),
      put(`${webhooksPath}/till`, { type: 'hook', url: receiver.url }),
    ]);
    await server.turn('silent');
    for (let n = 0; n < 30; n++) await outbox.send({ kind: 'email', to: `p${n}@example.com`, subject: 'Hello', text: 'Hello' });
    for (let n = 0; n < 30; n++) await outbox.sendInTurn({ kind: 'email', to: `p${n}@example.com`, subject: 'News', text: 'Hello' });
    // The handler has to be there before the job is scheduled below. If the silent mails held up
    // that job, this promise would stay open and the test would run into its timeout.
    const refunded = new Promise<void>((done) => jobs.handle('refund', () => done()));
    await outbox.send({ kind: 'webhook', to: 'till', text: '{}' });
    await outbox.sendInTurn({ kind: 'sms', to: '+1001', text: 'Hello' });
    await jobs.schedule({ kind: 'refund', key: '', at: clock.now() });
    await refunded;
    // Waits in real time, for about ten seconds at most, because the clock of the business stands
    // still in this test.
    for (let tries = 0; tries < 1000 && !(receiver.calls.length && sent.length); tries++) await pause(10);
    assert.deepEqual([receiver.calls.length, sent.length], [1, 1]);
    // Turned back before the scope ends, where the business is disposed of first and the mail
    // server last.
    await server.turn('right');
  },
);

test('a webhook that is slow gets a call twice at most, with the same id, and then staff say what becomes of it', async (context) => {
  context.mock.method(console, 'error', () => {});
  waitAtMost(context, 1000);
  await using receiver = await webhookReceiver();
  await using business = await testBusiness({ privateWebhooks: true });
  const { documents, outbox } = business;
  const sam = await business.member('staff');
  await documents.write([put(`${webhooksPath}/till`, { type: 'hook', name: 'Till', url: receiver.url })]);
  const matters = () => documents.query({ collection: mattersPath, where: [], order: [] }) as unknown as Matter[];
  const answer = async (answer: string) => {
    // Signs in anew for every answer, as more than thirty hours have passed on the clock by the
    // first one.
    const here = await business.signIn(sam);
    assert.equal((await business.call('matters/answer', { id: matters()[0].id, answer }, here)).status, 200);
    await allDone(business);
  };
  const order = async () => {
    // Empties the receiver's own list in place, so that the counts below begin again with each
    // order.
    receiver.calls.length = 0;
    await outbox.send({ kind: 'webhook', to: 'till', text: '{"name":"Anna","order_id":"a"}' });
    await allDone(business);
  };
  const ids = () => receiver.calls.map(({ headers }) => headers['webhook-id']);

  await receiver.turn('slow');
  await order();
  assert.deepEqual([ids().length, matters()], [1, []]);
  await hours(business, 0.5);
  assert.equal(ids().length, 1);
  await hours(business, 30);
  // Two calls, one id between them, one matter: the second try is recognisable as a repeat, and
  // after it staff are asked instead of a third being made.
  assert.deepEqual([ids().length, new Set(ids()).size, matters().length], [2, 1, 1]);
  assert.deepEqual(receiver.calls[0].body, { name: 'Anna', order_id: 'a', password: null });
  assert.match(matters()[0].line, /Anna/);
  await receiver.turn('fine');
  await answer('again');
  // “again” makes a third call, still under the same id, and settles the matter.
  assert.deepEqual([ids().length, new Set(ids()).size, matters(), waiting(business)], [3, 1, [], []]);

  await receiver.turn('loses answers');
  await order();
  await hours(business, 2);
  await answer('there');
  // “there” settles it without another call, so it stays at the two made before.
  assert.deepEqual([ids().length, matters(), waiting(business)], [2, [], []]);

  // Nobody has taken these
  for (const bad of ['off', 'fails'] as const) {
    await receiver.turn(bad);
    await order();
    await hours(business, 2);
    await receiver.turn('fine');
    await hours(business, 4);
    // Here the call is made up for without staff: one stands in the list, and no matter is left.
    assert.deepEqual([ids().length, matters(), waiting(business)], [1, [], []], bad);
  }
});

test('a webhook that refuses calls stands on the dashboard until it takes them, or has another address', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using receiver = await webhookReceiver();
  await using business = await testBusiness({ privateWebhooks: true });
  const { documents, outbox } = business;
  const sam = await business.member('staff');
  const shown = () => documents.query({ collection: mattersPath, where: [], order: [] }).map(({ heading }) => String(heading));
  // Within this test the name hides the `test` of node:test. It gives back the sentence that staff
  // get to read about a call made at once to the given address.
  const test = async (url: string) => (await business.call('stripeExpressApp/test/webhook', { url, payload: { a: 1 } }, sam)).body.answer;
  await documents.write([put(`${webhooksPath}/till`, { type: 'hook', name: 'Till', url: receiver.url })]);
  const fail = async () => {
    await receiver.turn('fails');
    await outbox.send({ kind: 'webhook', to: 'till', text: '{}' });
    await allDone(business);
    // Stands there after the first failed try already, as the clock hasn't moved. Exactly one
    // heading is expected, so nothing may be left over from an earlier round.
    assert.deepEqual(shown(), ['“Till” doesn’t take calls']);
  };

  await fail();
  assert.match(await test(receiver.url), /refused \(500\)/);
  await receiver.turn('fine');
  assert.match(await test(receiver.url), /arrived/);
  assert.deepEqual(receiver.calls.at(-1)!.body, { a: 1 });
  assert.match(await test('nowhere'), /hasn’t worked/);
  // Gives the call that failed time to be tried again, now that the receiver is fine.
  business.clock.move({ hours: 1 });
  await allDone(business);
  assert.deepEqual(shown(), []);

  await fail();
  // Only the address changes, as a merge leaves name and type. No job runs and no time passes
  // before the next check, so the write itself has to clear the dashboard.
  await documents.write([{ type: 'merge', path: `${webhooksPath}/till`, data: { url: `${receiver.url}new` } }]);
  assert.deepEqual(shown(), []);
});
