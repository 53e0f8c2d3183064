/*
 * Runs reminders end to end against a test business: members, staff or the server write them, the
 * clock is moved by hand, due jobs run, and then the sent messages, the documents or the played
 * outside services are compared. Each test has its own data, so limits and counts don't spill over
 * from one to another. Within a test they do pile up, and later numbers rest on the earlier steps,
 * so steps can't be reordered or dropped freely. Helpers inside several tests write a reminder
 * that is due at the current moment, run the jobs and hand back what came of it.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { type AddressInfo } from 'node:net';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { dayIn } from '#domain/dates';
import { type Data, newId } from '#domain/documents';
import { twilioPath } from '#domain/integrations';
import { mattersPath } from '#domain/matters';
import { newNote, newNotebook, notebooksPath, notesPath } from '#domain/notes';
import { openAppToken } from '#domain/push-tokens';
import { type ReminderRecord, mostWaiting, newReminder, remindersPath } from '#domain/reminders';
import { type Picked, scheduleOf } from '#domain/schedule';
import { segmentsPath } from '#domain/segments';
import { webhooksPath } from '#domain/webhooks';
import { type Person, TestClock, put, testBusiness } from '../../tests/business.ts';
import { mailServer, playMessageServices, playPushServices, weather } from '../../tests/outside-services.ts';
import { sent, runDueJobs } from '../../tests/wait-for-jobs.ts';
import type { Business } from '../business.ts';

const zone = 'Europe/Berlin';
const single = (time: string): Partial<ReminderRecord> => scheduleOf({ type: 'single', time: new Date(time) } as Picked, zone)!;
/**
 * The time is a wall clock time in Berlin, hour and minute without leading zeros: '9:0' is 08:00
 * UTC in winter and 07:00 UTC from 31 March 2030, when summer time begins.
 */
const daily = (recurranceTime: string, now: Date) =>
  scheduleOf({ type: 'recurring', time: null, recurranceMode: 'daily', weekday: null, monthday: null, recurranceTime }, zone, now)!;

/**
 * One paid order is enough to take a person out of the limits for those who have never paid.
 */
const paidBy = ({ uid }: Person) => put(`orders/${uid}`, { uid, paid: true, price: 5, paymentType: 'cash' });

test('a reminder comes once, at its time, also when the backend has just been restarted or stood still', async (context) => {
  // Three businesses follow each other on this one directory and one clock. Leaving a block
  // disposes of its business, which plays the restart, so what the next one knows comes from the
  // files.
  const dataDir = await mkdtemp(join(tmpdir(), 'reminders-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock('2030-03-29T07:00:00Z');
  let anna: Person;
  {
    await using business = await testBusiness({ dataDir }, clock);
    anna = await business.member();
    const own = business.connect(anna).business.collection(remindersPath(anna.uid));
    await own.doc('once').set(newReminder({ uid: anna.uid, title: 'Call', ...single('2030-03-29T07:55:00Z') }));
    await own.doc('daily').set(newReminder({ uid: anna.uid, title: 'Stretch', ...daily('9:0', clock.now()) }));
    // It is now 07:54 UTC, one minute before the single reminder and six before the daily one.
    clock.move({ minutes: 54 });
    // An edit at the last moment doesn't swallow what is due.
    await own.doc('daily').update({ message: 'Five minutes' });
  }
  // A push and a mail give the same string as long as the reminder has no message, so 'Call: '
  // fits whichever way it went.
  const titles = (business: Business) =>
    sent(business).map((message) =>
      message.kind === 'push' ? `${message.title}: ${message.text}` : message.kind === 'email' && `${message.subject}: `,
    );
  {
    await using business = await testBusiness({ dataDir }, clock);
    clock.move({ minutes: 1 });
    await runDueJobs(business);
    assert.deepEqual(titles(business.business), ['Call: ']);
    clock.move({ minutes: 5 });
    await runDueJobs(business);
    assert.deepEqual(titles(business.business).slice(1), ['Stretch: Five minutes']);
    // At 20:00 UTC today's turn is over and tomorrow's is not yet due, so the count has to stay at
    // 2.
    clock.move({ hours: 12 });
    await runDueJobs(business);
    assert.equal(sent(business).length, 2);
    await business.documents.write([
      { type: 'set', path: `${remindersPath(anna.uid)}/late`, data: newReminder({ title: 'Late', ...single('2030-03-31T10:00:00Z') }) },
    ]);
  }
  // The clock jumps to 5 April, 20:00 UTC, while no business is running. Seven daily turns, from
  // 30 March to 5 April, and the single one of 31 March fall into the gap.
  clock.move({ days: 7 });
  await using business = await testBusiness({ dataDir }, clock);
  await runDueJobs(business);
  const last = 'Stretch: Five minutes\nThis was for Fri 5 Apr, 09:00.';
  assert.deepEqual(titles(business.business).slice(2), [last, 'Late: '], 'of the daily one only the last');
  const read = (id: string) => business.documents.read(`${remindersPath(anna.uid)}/${id}`) as unknown as ReminderRecord;
  // The seven missed turns count as one run, which makes 2 with that of 29 March. The daily
  // reminder has no end and isn't archived, unlike the two single ones.
  assert.deepEqual(
    [read('once').archived, read('late').archived, read('daily').archived, read('daily').ranOccurances],
    [true, true, false, 2],
  );
  assert.equal(read('daily').hhmmutc, '7:0', 'nine is seven in UTC by now');
  // This is 07:00 UTC on 6 April, just nine in Berlin by summer time. Had the hour in UTC stayed
  // at eight, the fifth message would not be there yet.
  clock.move({ hours: 11 });
  await runDueJobs(business);
  assert.equal(sent(business).length, 5);
});

for (const { own, title } of [
  { title: 'as its first note had', own: { date: new Date('2030-01-02') } },
  { title: 'where the notebook shows them', own: {} },
])
  test(`a recurring note leaves its notes in the notebook, with their days ${title}, and stops at its limit`, async () => {
    // In the first case the template has a date and the notebook doesn't show dates, in the second
    // it is the other way round. Both have to end with the same dated notes.
    await using business = await testBusiness();
    const { clock, documents } = business;
    const anna = await business.member();
    await documents.write([{ type: 'set', path: `${notebooksPath}/diary`, data: { ...newNotebook(), showDate: !own.date } }]);
    const noteTemplate = newNote({ title: 'Weight', note: '… kg', collection: 'diary', ...own });
    const made = newReminder({ uid: anna.uid, push: false, noteTemplate, runOccurances: 2, ...daily('12:0', clock.now()) });
    const path = `${remindersPath(anna.uid)}/r`;
    await business.connect(anna).business.doc(path).set(made);
    // Four days pass for a limit of two runs, so the last two show that nothing more is written
    // once the limit is reached.
    for (let day = 0; day < 4; day++) {
      clock.move({ days: 1 });
      await runDueJobs(business);
    }
    const notes = documents.query({ collection: notesPath(anna.uid), where: [], order: [{ field: 'index', direction: 'asc' }] });
    // Noon in Berlin is 11:00 UTC in January. The date of each note is the day of its own turn,
    // not the 2 January of the template.
    assert.deepEqual(
      notes.map(({ title, collection, addedBy, addedAt, date }) => [
        title,
        collection,
        addedBy,
        addedAt.toISOString().slice(0, 16),
        dayIn(date),
      ]),
      ['07', '08'].map((day) => ['Weight', 'diary', 'customer', `2030-01-${day}T11:00`, `2030-01-${day}`]),
    );
    assert.deepEqual([documents.read(path)?.['archived'], documents.read(path)?.['ranOccurances']], [true, 2]);
  });

test('members make reminders for themselves by push, mail and SMS, and later change only what they say', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  // The person who acts and the owner of the collection are given apart, so that staff can write
  // among Anna's reminders and Anna can try Ben's.
  const at = (person: Person, id: string, whose = anna) => business.connect(person).business.doc(`${remindersPath(whose.uid)}/${id}`);
  const make = (own: Data = {}) => ({ ...newReminder({ uid: anna.uid, title: 'Water', ...single('2030-02-01T10:00:00Z') }), ...own });
  const note = newNote({ title: 'Weight' });

  await at(anna, 'own').set(make({ email: true, sms: true }));
  await at(anna, 'note').set(make({ noteTemplate: note, ...daily('9:0', new Date()) }));
  // These fields are taken out to play a script that doesn't send them. The stored document must
  // have them again with the values of newReminder, and id, since and ownWords besides.
  const { automationTrigger, automationSource, notAfter, local, staffOnly, noteTemplate, ...documented } = make();
  await at(anna, 'scripted').set(documented);
  assert.deepEqual(business.documents.read(`${remindersPath(anna.uid)}/scripted`), {
    ...documented,
    automationTrigger,
    automationSource,
    notAfter,
    local,
    staffOnly,
    noteTemplate,
    id: 'scripted',
    since: business.clock.now(),
    ownWords: true,
  });
  // It has to go, or it would turn up in the list of her reminders below.
  await at(anna, 'scripted').delete();
  // This one still has its push, so Anna may see, change and delete it. The next has nothing but a
  // task, which makes it a matter of the staff that she can't even read.
  await at(sam, 'staffs').set(make({ task: true, webhook: true, addedBy: 'staff' }));
  await at(sam, 'task').set(make({ push: false, task: true, addedBy: 'staff' }));
  await at(anna, 'own').update({ title: 'Drink', message: 'A glass' });
  await at(anna, 'note').update({ 'noteTemplate.note': 'Before breakfast' });
  await at(anna, 'staffs').update({ message: 'Thanks' });

  // The pattern is that of a valid daily reminder except for recurrance, which is no proper value
  // here.
  const noTime = { ...daily('9:0', new Date()), recurrance: { daily: true } };
  // Each entry is a function, so nothing is tried before the loop below, and its label names the
  // case if an attempt should succeed.
  const refused: [string, () => Promise<unknown>][] = [
    ['a task', () => at(anna, 'x').set(make({ task: true }))],
    ['a webhook', () => at(anna, 'x').set(make({ webhook: true }))],
    ['a segment', () => at(anna, 'x').set(make({ grouper: true }))],
    ['as staff', () => at(anna, 'x').set(make({ addedBy: 'staff' }))],
    ['for somebody else', () => at(anna, 'x').set(make({ uid: ben.uid }))],
    ["among another's", () => at(anna, 'x', ben).set(make({ uid: ben.uid }))],
    ['without a time', () => at(anna, 'x').set(make({ time: null }))],
    ['a time that is none', () => at(anna, 'x').set(make(noTime))],
    ['a note by staff', () => at(anna, 'x').set(make({ noteTemplate: { ...note, addedBy: 'staff' } }))],
    ['what concerns staff', () => at(anna, 'task').get()],
    ['or delete it', () => at(anna, 'task').delete()],
    ['or list it', () => business.connect(anna).business.collection(remindersPath(anna.uid)).get()],
    ['another time', () => at(anna, 'own').update({ time: new Date('2030-01-08') })],
    ['another channel', () => at(anna, 'own').update({ task: true })],
    ['once more', () => at(anna, 'own').update({ ranOccurances: 0, since: new Date(0) })],
    ['another notebook', () => at(anna, 'note').update({ 'noteTemplate.collection': 'staff' })],
  ];
  for (const [what, write] of refused) await assert.rejects(write, { code: 'denied' }, what);
  // The condition on staffOnly is needed: the same list without it is among the refused attempts
  // above. The reminder 'task' is therefore not in the result.
  const hers = business.connect(anna).business.collection(remindersPath(anna.uid)).where('staffOnly', '==', false);
  assert.deepEqual(
    (await hers.get()).map(({ id }) => id),
    ['note', 'own', 'staffs'],
  );
  await at(anna, 'staffs').delete();

  // Written through documents directly, these fill the number that may wait. Only the next one
  // goes through Anna's connection, where the limit is enforced.
  const many = Array.from({ length: mostWaiting }, (_, id) => ({
    type: 'set' as const,
    path: `${remindersPath(anna.uid)}/${id}`,
    data: make(),
  }));
  await business.documents.write(many);
  await assert.rejects(() => at(anna, 'more').set(make()), { code: 'denied' });
});

test('each channel does its work once, for staff and automations', async (context) => {
  const calls: string[] = [];
  let isAway = true;
  // The body is read in either state but recorded only while the hook is up, so calls holds just
  // the deliveries that were answered with 200.
  const hook = createServer(async (request, answer) => {
    for await (const chunk of request) if (!isAway) calls.push(String(chunk));
    answer.writeHead(isAway ? 503 : 200).end();
  }).listen(0, '127.0.0.1');
  await once(hook, 'listening');
  context.after(() => hook.close());

  await using business = await testBusiness({ privateWebhooks: true });
  const { clock, documents } = business;
  const anna = await business.member();
  // The title is the document's id, so using a title again overwrites the earlier reminder. It is
  // due at the current moment and has no push unless the caller asks for one.
  const remind = async (own: Partial<ReminderRecord>) => {
    const path = `${remindersPath(anna.uid)}/${own.title}`;
    await documents.write([put(path, newReminder({ push: false, ...single(clock.now().toISOString()), ...own }))]);
    await runDueJobs(business);
    return documents.read(path)!;
  };
  // Two entries are incomplete or odd on purpose. Twilio has no token or number, so SMS counts as
  // closed, and 'manager' is a role although a segment document of that name exists.
  await documents.write([
    { type: 'merge', path: `users/${anna.uid}`, data: { firstName: 'anna', lastName: 'bell', phone: '+49170' } },
    put(`${webhooksPath}/hook`, { url: `http://127.0.0.1:${(hook.address() as AddressInfo).port}`, password: 'secret', asset: 'reminder' }),
    put(twilioPath, { accountSid: 'AC1' }),
    put(`${segmentsPath}/regulars`, { name: 'Regulars' }),
    put(`${segmentsPath}/manager`, { name: 'Managers' }),
  ]);

  await remind({ title: 'Task', task: true, taskText: 'Ring her', taskDueHours: 2 });
  const [task] = documents.query({
    collection: `users/${anna.uid}/staffTasks`,
    where: [{ field: 'complete', op: '==', value: false }],
    order: [],
  });
  // The business starts at 09:00 UTC on 7 January, and two hours more make 11:00.
  assert.deepEqual([task?.['name'], task?.['userName'], task?.['dueTime']], ['Ring her', 'Anna Bell', new Date('2030-01-07T11:00:00Z')]);

  // The hook answers 503 for now, so the message has to wait. What is kept of it must not contain
  // the password, which is added at the time of the call.
  await remind({ title: 'Hook', webhook: true, webhookId: 'hook' });
  assert.doesNotMatch(JSON.stringify(sent(business)), /secret/);
  isAway = false;
  // A minute later the waiting message is tried again, and exactly one delivery is recorded.
  clock.move({ minutes: 1 });
  await runDueJobs(business);
  // The name keeps the small letters of the user record here, whereas the task above shows it as
  // 'Anna Bell'.
  const called = { name: 'anna bell', firstName: 'anna', lastName: 'bell', email: anna.email, phone: '+49170', password: 'secret' };
  assert.deepEqual(calls, [JSON.stringify(called)]);
  await documents.write([{ type: 'merge', path: `${webhooksPath}/hook`, data: { type: 'endpoint' } }]);
  await remind({ title: 'Endpoint', webhook: true, webhookId: 'hook' });
  // Taking this call off the list leaves one, which the last comparison of this test relies on.
  assert.deepEqual(calls.pop(), JSON.stringify({ ...called, password: null }), 'the password of an endpoint goes nowhere');

  const groups = () => documents.query({ collection: `users/${anna.uid}/groups`, where: [], order: [] }).map(({ id }) => id);
  // Of the four only 'regulars' may be joined: 'manager' is a role in spite of its segment
  // document, and 'nowhere' has no such document.
  for (const grouperUserGroupId of ['regulars', 'manager', 'staff', 'nowhere']) {
    await remind({ title: 'Join', grouper: true, grouperOperation: 'add', grouperUserGroupId });
  }
  assert.deepEqual(groups(), ['regulars']);
  await remind({ title: 'Leave', grouper: true, grouperOperation: 'remove', grouperUserGroupId: 'regulars' });
  assert.deepEqual(groups(), []);

  // Push and SMS are filtered out, so the task is the first that works. The webhook after it gets
  // no turn, and the number of calls stays at 1.
  const adaptive = { adaptive: true, adaptivePriorities: ['push', 'sms', 'task', 'webhook'] as const };
  const tried = await remind({ title: 'Adaptive', ...adaptive, adaptivePriorities: [...adaptive.adaptivePriorities], taskText: 'Ask her' });
  assert.deepEqual(
    [tried['adaptiveModeRun'], tried['archived'], calls.length],
    ['task', true, 1],
    'she has no device, and SMS is only half set up',
  );
});

test("a member's own words are mailed to a confirmed address only, and texted a few times a day", async () => {
  await using business = await testBusiness();
  const { clock, documents, db } = business;
  const anna = await business.member();
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { phone: '+49170' } }]);
  const own = business.connect(anna).business.collection(remindersPath(anna.uid));
  // Adding through her own connection makes the words hers. The result lists the kinds of
  // everything sent so far, not just of this reminder, so the expected lists grow.
  const remind = async (on: Partial<ReminderRecord>) => {
    await own.add(newReminder({ uid: anna.uid, title: 'Buy now', push: false, ...single(clock.now().toISOString()), ...on }));
    await runDueJobs(business);
    return sent(business).map(({ kind }) => kind);
  };
  // Her address isn't confirmed yet, so addressOf gives null and nothing goes out. The next line
  // confirms it in the accounts table.
  assert.deepEqual(await remind({ email: true }), []);
  db.prepare('UPDATE accounts SET email_verified = 1 WHERE uid = ?').run(anna.uid);
  assert.deepEqual(await remind({ email: true }), ['email']);
  // The refused text is replaced by a mail, as she has no device. In the case after it the email
  // channel speaks already, so no second mail takes the place of the text.
  assert.deepEqual(await remind({ sms: true }), ['email', 'email'], 'who has never paid gets no text');
  assert.deepEqual(await remind({ sms: true, email: true }), ['email', 'email', 'email'], 'nor the same twice');
  await documents.write([paidBy(anna)]);
  // Six texts are tried and three go. The two refused before she paid took nothing from that
  // allowance, or only one would be left.
  for (let text = 0; text < 5; text++) await remind({ sms: true });
  assert.equal((await remind({ sms: true })).filter((kind) => kind === 'sms').length, 3);
  // Exactly 24 hours later the earlier times no longer count as recent, so one more text goes and
  // makes four.
  clock.move({ days: 1 });
  assert.equal((await remind({ sms: true })).filter((kind) => kind === 'sms').length, 4);

  // What staff wrote goes out at any rate, but not what she has made of it.
  const staffs = (id: string) => ({
    type: 'set' as const,
    path: `${remindersPath(anna.uid)}/${id}`,
    data: newReminder({ title: 'Class', push: false, sms: true, ...single('2030-01-08T10:00:00Z') }),
  });
  await documents.write([staffs('hers'), staffs('theirs')]);
  // Her edit turns the words into her own. With the text sent above and the two of the loop below,
  // her three for the day are gone before 'hers' is due, while 'theirs' doesn't ask for her
  // allowance.
  await own.doc('hers').update({ title: 'Buy now' });
  for (let text = 0; text < 2; text++) await remind({ sms: true });
  clock.move({ hours: 1 });
  await runDueJobs(business);
  assert.deepEqual(sent(business).slice(-1), [{ kind: 'sms', to: '+49170', text: 'Class' }]);
});

test('what nobody on the staff has sent is texted ten times a day to a number, and fifty times to people who have never paid', async () => {
  const texts = weather();
  texts.turn('off');
  playMessageServices({ texts });
  await using business = await testBusiness();
  const { clock, documents } = business;
  // Anna and Ben share one number and the other six have one each. Anna alone has paid at first,
  // so the texts to her count for the number but not towards the fifty.
  const people = await Promise.all(Array.from({ length: 8 }, () => business.member()));
  const [anna, ben, ...others] = people as [Person, Person, ...Person[]];
  const dial = ({ uid }: Person, phone: string) => ({ type: 'merge' as const, path: `users/${uid}`, data: { phone } });
  const dear = '+881600000';
  await documents.write([paidBy(anna), dial(anna, dear), dial(ben, dear), ...others.map((one, i) => dial(one, `+4917000${i}`))]);
  // Neither the trigger nor addedBy points to the staff, so these reminders fall under the limits
  // unless a case overrides them.
  const thanks = { automation: 'thanks', automationTrigger: 'order', addedBy: 'automation' } as const;
  /** How many of so many at once went as texts, how many in another way, and what staff read of it. */
  const tell = async (person: Person, times: number, own: Partial<ReminderRecord> = thanks) => {
    // Remembering the count lets each call look at its own messages only. The matters for the
    // staff are read as a whole and stay on the list through later calls.
    const before = sent(business).length;
    const step = newReminder({ title: 'Thanks', push: false, sms: true, ...single(clock.now().toISOString()), ...own });
    await documents.write(
      Array.from({ length: times }, () => ({ type: 'set', path: `${remindersPath(person.uid)}/${newId()}`, data: step })),
    );
    await runDueJobs(business);
    const kinds = sent(business)
      .slice(before)
      .map(({ kind }) => kind);
    const matters = documents.query({ collection: mattersPath, where: [], order: [] }).map(({ about }) => about);
    return [kinds.filter((kind) => kind === 'sms').length, kinds.filter((kind) => kind === 'email').length, ...matters];
  };
  assert.deepEqual(await tell(anna, 11), [11, 0], 'nothing is connected that could cost anything');
  await documents.write([put(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1' })]);
  // The eleven sent before Twilio was connected were not counted, or these six would be over the
  // ten already.
  assert.deepEqual(await tell(anna, 6), [6, 0]);
  // Anna's six leave four of the ten for the number they share, so two of Ben's go by mail.
  assert.deepEqual(await tell(ben, 6), [4, 2, 'number'], 'the number is the same');
  assert.deepEqual(await tell(anna, 2, { ownWords: false }), [2, 0, 'number'], 'staff have written it');
  assert.deepEqual(await tell(anna, 2, { ...thanks, automationTrigger: 'manual' }), [2, 0, 'number'], 'staff have started it');

  // Ben's four and these forty make 44 of the fifty. The next person gets the remaining six, and
  // the other two of the eight are mailed, although that number is still below its own ten.
  for (const one of others.slice(0, 4)) assert.deepEqual(await tell(one, 10), [10, 0, 'number']);
  assert.deepEqual(await tell(others[4]!, 8), [6, 2, 'newcomers', 'number']);
  // SMS is the only priority and is refused, so no channel is left and the mail comes from the
  // replacement in remind.
  const adaptive = { ...thanks, sms: false, adaptive: true, adaptivePriorities: ['sms' as const] };
  assert.deepEqual((await tell(others[4]!, 1, adaptive)).slice(0, 2), [0, 1]);
  assert.deepEqual((await tell(others[4]!, 1, { ...thanks, email: true })).slice(0, 2), [0, 1], 'once');
  // Having paid, this person gets texts although the fifty are used up.
  await documents.write([paidBy(others[5]!)]);
  assert.deepEqual((await tell(others[5]!, 3)).slice(0, 2), [3, 0]);

  // The three texts to the old number still count for the person, so seven of eight go and one is
  // mailed.
  await documents.write([dial(others[5]!, '+4917111')]);
  assert.deepEqual((await tell(others[5]!, 8)).slice(0, 2), [7, 1], 'another number brings no more');

  // After a day the counts have run out and the matters are gone from the list too, as the result
  // has no 'number' any more.
  clock.move({ days: 1 });
  await runDueJobs(business);
  assert.deepEqual(await tell(ben, 3), [3, 0], 'it is over by itself');
});

test('who allows no notifications gets reminders by email and in the open app, and staff see which steps reached nobody', async () => {
  await using server = await mailServer();
  await using business = await testBusiness({ smtpUrl: server.url });
  const { clock, documents, db } = business;
  const anna = await business.member();
  db.prepare('UPDATE accounts SET email_verified = 1 WHERE uid = ?').run(anna.uid);
  const own = business.connect(anna).business;
  // This token stands for an open app rather than a device that takes pushes: messages for it are
  // kept as documents below it, where the helper reads them.
  const token = `users/${anna.uid}/pushTokens/${openAppToken('phone')}`;
  // Steps of an automation are written by the server, everything else by Anna herself, so both
  // ways into the reminders are covered.
  const remind = async (title: string, on: Partial<ReminderRecord> = {}) => {
    const path = `${remindersPath(anna.uid)}/${title}`;
    const data = newReminder({ uid: anna.uid, title, message: 'At the desk', ...single(clock.now().toISOString()), ...on });
    await (on.automation ? documents.write([{ type: 'set', path, data }]) : own.doc(path).set(data));
    await runDueJobs(business);
    // Taking the mails out of the server's list, and deleting what is below the token further
    // down, lets each call see its own results only.
    const mails = server.mails.splice(0).map((mail) => /^Subject: (.*?)\r?$/m.exec(mail)?.[1]);
    const shown = documents.query({ collection: `${token}/messages`, where: [], order: [] }).map((message) => message['title']);
    for (const below of documents.below(token)) await documents.write([{ type: 'delete', path: below }]);
    return { mails, shown, reachedNobody: documents.read(path)?.['reachedNobody'] };
  };
  const step = { automation: 'welcome', addedBy: 'automation' } as const;
  // Without a device the push turns into a mail. The automation step after it has push alone by
  // choice of the staff, so it is not mailed and reaches nobody.
  assert.deepEqual(await remind('Water'), { mails: ['Water'], shown: [], reachedNobody: false });
  assert.deepEqual(await remind('Welcome', step), { mails: [], shown: [], reachedNobody: true });

  // From here on the app is open, so what is mailed is expected to show there as well.
  await own.doc(token).set({ token: openAppToken('phone'), time: clock.now() });
  const both = (title: string) => ({ mails: [title], shown: [title], reachedNobody: false });
  assert.deepEqual(await remind('Stretch'), both('Stretch'));
  assert.deepEqual(await remind('Mail', { push: false, email: true }), both('Mail'));
  assert.deepEqual(await remind('Both', { email: true }), both('Both'));
  // Being shown in the open app isn't enough: the step still counts as having reached nobody, as
  // no device takes pushes and no mail goes along.
  assert.deepEqual(await remind('Step', step), { mails: [], shown: ['Step'], reachedNobody: true });
  assert.deepEqual(await remind('Letter', { ...step, push: false, email: true }), both('Letter'));
  // The mail server knows no templates: the step's own words go out
  assert.deepEqual(await remind('Template', { ...step, push: false, email: true, templateId: 'd-1' }), both('Template'));
  const tried = { ...step, push: false, adaptive: true, adaptivePriorities: ['push', 'email'] } as const;
  // Push is first in the priorities but closed, so email is chosen and the open app gets a copy.
  assert.deepEqual(await remind('Tried', { ...tried, adaptivePriorities: [...tried.adaptivePriorities] }), both('Tried'));
  // Anna has no phone number, so the text comes to nothing and just the copy in the open app is
  // left.
  assert.deepEqual(await remind('Text', { ...step, push: false, sms: true }), { mails: [], shown: ['Text'], reachedNobody: true });

  // The open app goes and a real device takes its place, one whose push service answers 410 for a
  // device that no longer exists.
  await own.doc(token).delete();
  const services = playPushServices();
  services.answers.set('phone', 410);
  await documents.write([put(`users/${anna.uid}/pushTokens/${services.device('phone')}`, {})]);
  const gone = { ...step, adaptive: true, adaptivePriorities: ['push' as const, 'email' as const] };
  // Push counts as open when the channel is chosen, and only the attempt shows that the device is
  // gone. Then the mail carried inside the push goes out.
  assert.deepEqual(await remind('Gone', gone), { mails: ['Gone'], shown: [], reachedNobody: false });
  assert.deepEqual(services.asked, ['phone']);
  // With neither an open app nor a phone number there is nothing to show and nothing to send.
  assert.deepEqual(await remind('Nobody', { ...step, push: false, sms: true }), { mails: [], shown: [], reachedNobody: true });
});

test('what members cause alone is mailed fifty times a day, and what staff send always', async () => {
  await using business = await testBusiness();
  const { clock, documents } = business;
  const anna = await business.member();
  // Each reminder gets an id of its own, so many can be due at once, and the result counts only
  // the mails of this call.
  const mails = async (times: number, own: Partial<ReminderRecord>) => {
    const before = sent(business).length;
    const step = newReminder({ title: 'Thanks', push: false, email: true, ...single(clock.now().toISOString()), ...own });
    await documents.write(Array.from({ length: times }, () => put(`${remindersPath(anna.uid)}/${newId()}`, step)));
    await runDueJobs(business);
    return sent(business)
      .slice(before)
      .filter(({ kind }) => kind === 'email').length;
  };
  const thanks = { automation: 'thanks', automationTrigger: 'form', addedBy: 'automation' } as const;
  // Fifty of sixty are mailed and the other ten are not sent at all, since addressOf gives no
  // address for them.
  assert.equal(await mails(60, thanks), 50);
  // The limit is used up at this point, but a step started by hand counts as the staff's and skips
  // it.
  assert.equal(await mails(2, { ...thanks, automationTrigger: 'manual' }), 2);
  clock.move({ days: 1 });
  assert.equal(await mails(1, thanks), 1);
});
