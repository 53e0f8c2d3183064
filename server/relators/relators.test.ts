/*
 * Checks who may do what with shared records by acting as different people on a test business,
 * over client connections and function calls. Most tests begin with studio(), which sets up two
 * kinds of record, four people and a start() that puts record "a" of both kinds back into a known
 * state. Writes made directly through documents name no caller, so they prepare a case without
 * being checked as a member's change. What the tests assert is which attempts are denied and what
 * the lists of people hold afterwards.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Data, type Write, arrayRemove, arrayUnion } from '#domain/documents';
import { type RelatorPermission, newPermission, newRelator, withReplaced } from '#domain/relators';
import { put, testBusiness } from '../../tests/business.ts';
import { sent } from '../../tests/wait-for-jobs.ts';

/**
 * The heading is "title", which decides how much a person on an automatic level gets to see: in
 * the table below they find "Garden", but neither "Gold" nor "Silver".
 */
const form = (id: string, names: string[], more: object = {}) => ({
  id,
  object: true,
  object_type: 'relator',
  object_property: 'replace_name',
  object_heading_property: 'title',
  items: names.map((name) => ({ id: name, name, type: 'input' })),
  ...more,
});

/** Families, with the levels "sees" and "keeps"; and clubs, which everybody may look at. */
async function studio() {
  const business = await testBusiness();
  const { documents } = business;
  const [sees, keeps, stranger, staff] = [
    await business.member(),
    await business.member(),
    await business.member(),
    await business.member('staff'),
  ];
  // Levels run from the lowest to the highest. "keeps" names no forms to read, and start() lists
  // its holder under "sees" as well, just as the server does when it adds somebody to a level.
  const levels = [
    { ...newPermission('sees'), readForms: ['base', 'task', 'members', 'assignments'], createForms: ['task'] },
    {
      ...newPermission('keeps'),
      createForms: ['members', 'assignments'],
      updateForms: ['base', 'task'],
      deleteForms: ['base', 'task', 'members', 'assignments'],
    },
  ];
  // These become the fields doesUids and ownsUids of a task. The second can't be changed by hand,
  // not even by staff.
  const assignments = [
    { id: 'does', name: 'Does it', noManualManagement: false },
    { id: 'owns', name: 'Owns it', noManualManagement: true },
  ];
  // `more` comes last, so a test can override any of the settings before it.
  const kind = (id: string, permissions: object[], more: object = {}) => ({
    ...newRelator(),
    id,
    name: id,
    baseFormId: 'base',
    whoCanCreate: 'anyone',
    permissions,
    assignments,
    ...more,
  });
  const set = (path: string, data: object): Write => ({ type: 'set', path, data });
  // The task form has an answer "Parent", so a task may carry a `parent` of its own, as in "add a
  // task", although nobody but staff may change the `parent` of a shared record.
  await documents.write([
    set('forms/forms/forms/base', form('base', ['title', 'secret', 'Name'])),
    set('forms/forms/forms/task', form('task', ['text', 'Parent'])),
    set('relators/family', kind('family', levels)),
    set('relators/club', kind('club', [{ ...newPermission('all'), autoAssign: true, createForms: ['task'] }, ...levels])),
  ]);
  // Besides setting the records afresh, this clears what attempts leave behind: the task "new",
  // and the marker gone-a that the server writes whenever record "a" is deleted.
  const start = () => {
    // The holder of "keeps" is on both lists, the other member on "sees" alone. In the club the
    // list `all` is empty, which shows that an automatic level works without naming anybody.
    const record = { name: 'Silver', title: 'Garden', secret: 'Gold', parent: null, sees: [sees.uid, keeps.uid], keeps: [keeps.uid] };
    const writes = ['family', 'club'].flatMap((rid) => [
      set(`relators/${rid}/implementations/a`, { ...record, id: 'a', ...(rid === 'club' && { all: [] }) }),
      set(`relators/${rid}/implementations/a/task/t`, { text: 'Water', index: 1, doesUids: [sees.uid], ownsUids: [keeps.uid] }),
      { type: 'delete' as const, path: `relators/${rid}/implementations/a/task/new` },
      { type: 'delete' as const, path: 'relatorRights/gone-a' },
    ]);
    return documents.write(writes);
  };
  return { ...business, business, sees, keeps, stranger, staff, start };
}

/**
 * Derived from what connect() returns, so the attempts below take the connection of a guest as
 * well as that of a member or staff.
 */
type Client = ReturnType<Awaited<ReturnType<typeof testBusiness>>['connect']>['business'];

test('everybody sees and changes of a shared record what their level allows', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, stranger, staff, start, connect } = its;
  const [s, k] = [sees.uid, keeps.uid];
  // An answer that lacks the text throws "hidden", which the loop below counts as "may not", just
  // like a refusal. So a row passes for somebody who gets an answer only if the answer shows them
  // the text. Undefined becomes null first, since JSON.stringify would otherwise give no string to
  // search.
  const holds = (answer: unknown, what: string) => assert.ok(JSON.stringify(answer ?? null).includes(what), 'hidden');
  const one = (d: Client, rid: string) => d.doc(`relators/${rid}/implementations/a`);
  const all = (d: Client, rid: string) => d.collection(`relators/${rid}/implementations`);
  const task = (d: Client, rid: string) => one(d, rid).collection('task').doc('t');

  type Attempt = (d: Client, rid: string) => Promise<unknown>;
  // The last column names who succeeds, in the order in which `people` lists them, separated by
  // spaces. An empty one means that the attempt fails for everybody, staff included.
  const table: [what: string, attempt: Attempt, whoMay: string][] = [
    ['find it', async (d, r) => holds(await one(d, r).get(), 'Garden'), 'auto sees keeps staff'],
    ['learn that it is there', async (d, r) => holds(await one(d, r).get(), '"a"'), 'auto sees keeps staff'],
    ['find it in a list', async (d, r) => holds(await all(d, r).get(), 'Garden'), 'auto sees keeps staff'],
    ['read its answers', async (d, r) => holds(await one(d, r).get(), 'Gold'), 'sees keeps staff'],
    ['read what it is called', async (d, r) => holds(await one(d, r).get(), 'Silver'), 'sees keeps staff'],
    ['search by an answer', async (d, r) => holds(await all(d, r).where('secret', '==', 'Gold').get(), 'Garden'), 'sees keeps staff'],
    ['order by an answer', async (d, r) => holds(await all(d, r).orderBy('secret').get(), 'Garden'), 'sees keeps staff'],
    ['see who shares it', async (d, r) => holds(await one(d, r).get(), k), 'sees keeps staff'],
    ['search by who shares it', async (d, r) => holds(await all(d, r).where('keeps', 'array-contains', k).get(), 'a'), 'sees keeps staff'],
    ['change an answer', (d, r) => one(d, r).update({ title: 'Park' }), 'keeps staff'],
    ['change what it is called', (d, r) => one(d, r).update({ name: 'Green' }), 'keeps staff'],
    ['change where it belongs', (d, r) => one(d, r).update({ parent: 'b' }), 'staff'],
    ['write a longer list', (d, r) => one(d, r).update({ keeps: [s, k] }), 'staff'],
    ['write it along with an answer', (d, r) => one(d, r).update({ title: 'Park', keeps: [s, k] }), 'staff'],
    ['take somebody off', (d, r) => one(d, r).update({ sees: [k] }), 'keeps staff'],
    ['delete it', (d, r) => one(d, r).delete(), 'keeps staff'],
    ['read tasks', async (d, r) => holds(await one(d, r).collection('task').get(), 'Water'), 'sees keeps staff'],
    ['read tasks anywhere', async (d) => holds(await d.collectionGroup('task').get(), 'Water'), 'staff'],
    [
      'add a task',
      (d, r) => one(d, r).collection('task').doc('new').set({ text: 'Dig', parent: 'Anna', index: 2 }),
      'auto sees keeps staff',
    ],
    ['add one of another form', (d, r) => one(d, r).collection('idea').doc('new').set({ text: 'Fly' }), 'staff'],
    ['change a task', (d, r) => task(d, r).update({ text: 'Sow' }), 'keeps staff'],
    ['delete a task', (d, r) => task(d, r).delete(), 'keeps staff'],
    ['assign somebody', (d, r) => task(d, r).update({ doesUids: [s, k] }), 'keeps staff'],
    ['unassign somebody', (d, r) => task(d, r).update({ doesUids: [] }), 'keeps staff'],
    ['assign a stranger', (d, r) => task(d, r).update({ doesUids: [s, stranger.uid] }), ''],
    ['assign nonsense', (d, r) => task(d, r).update({ doesUids: 'everybody' }), ''],
    ['assign by hand what goes by itself', (d, r) => task(d, r).update({ ownsUids: [s] }), ''],
  ];
  // "stranger" and "auto" are the same account. Only the kind of record differs: the family gives
  // them nothing, while the club has a level that everybody gets.
  const people: Record<string, [Client, string]> = {
    guest: [connect().business, 'club'],
    stranger: [connect(stranger).business, 'family'],
    auto: [connect(stranger).business, 'club'],
    sees: [connect(sees).business, 'family'],
    keeps: [connect(keeps).business, 'family'],
    staff: [connect(staff).business, 'family'],
  };
  for (const [what, attempt, whoMay] of table) {
    const may: string[] = [];
    for (const [who, [client, rid]] of Object.entries(people)) {
      // Set back before each single attempt, or one person's successful deletion would make the
      // next person's attempt fail for the wrong reason.
      await start();
      // Only a refusal or a hidden answer counts as "may not". Any other error fails the test, so
      // a broken attempt can't pass for a denied one.
      await attempt(client, rid).then(
        () => may.push(who),
        (error) => assert.ok(error.code === 'denied' || error.message === 'hidden', `${who}: ${what}: ${error}`),
      );
    }
    // For "change an answer" the names collected are "keeps staff". One person too many or too few
    // makes the strings differ, and `what` tells which row it was.
    assert.equal(may.join(' '), whoMay, what);
  }
});

test('people come by their address, on a level that whoever adds them has', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, stranger, staff, start, documents, call, accounts, business } = its;
  // Marks all addresses as confirmed. Without this, adding somebody would end in status 409 and a
  // mail instead of a new member.
  business.db.exec('UPDATE accounts SET email_verified = 1');
  const emailOf = ({ uid }: typeof sees) => accounts.byId(uid)!.email;
  // Gives the message of a call that went through, else the status, so one comparison covers both
  // "User not found" and 403.
  const add = async (by: typeof sees, level: string, email: string) => {
    const { status, body } = await call('relators/members/add', { rid: 'family', riid: 'a', level, email }, by);
    return status === 200 ? body.message : status;
  };
  const lists = () => ['sees', 'keeps'].map((level) => documents.read('relators/family/implementations/a')![level]);
  await start();
  // "sees" has no right to create "members", and the stranger has no level at all. Both are turned
  // away before the address is looked up.
  assert.equal(await add(sees, 'sees', emailOf(stranger)), 403);
  assert.equal(await add(stranger, 'keeps', emailOf(stranger)), 403);
  assert.equal(await add(keeps, 'keeps', 'nobody@example.com'), 'User not found');
  assert.equal(await add(keeps, 'keeps', emailOf(keeps)), 'User already in group');
  // Spaces around the address and capital letters don't matter for finding the account.
  assert.equal(await add(keeps, 'keeps', ` ${emailOf(stranger).toUpperCase()} `), 'Added user');
  // Added to "keeps", the stranger is on the lower list "sees" as well.
  assert.deepEqual(lists(), [
    [sees.uid, keeps.uid, stranger.uid],
    [keeps.uid, stranger.uid],
  ]);
  // Staff may add people without being on a list themselves.
  assert.equal(await add(staff, 'keeps', emailOf(sees)), 'Added user');
  // The unknown address above used up one try, while "already in group" and "Added user" gave
  // theirs back. With these twenty the limit of 20 within an hour is reached, so the next call
  // gets 429.
  for (let i = 0; i < 20; i++) await add(keeps, 'keeps', `guess${i}@example.com`);
  assert.equal(await add(keeps, 'keeps', 'nobody@example.com'), 429);
});

test('nobody takes those off who hold a higher level', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, stranger, staff, start, connect, documents } = its;
  // The lower level now gets the right to take members off. Otherwise its holder would be refused
  // for lacking that right, and the comparison of levels would go untested.
  const [low, high] = documents.read('relators/family')!['permissions'];
  const permissions = [{ ...low, deleteForms: ['members'] }, high];
  await documents.write([{ type: 'update', path: 'relators/family', changes: [['permissions', permissions]] }]);
  // The last column tells whether the removal goes through. Leaving a level oneself is allowed on
  // both levels.
  const table: [by: typeof sees, level: string, whom: typeof sees, isDone: boolean][] = [
    [sees, 'keeps', keeps, false],
    // It would leave their list, where they find it
    [sees, 'sees', keeps, false],
    [sees, 'sees', stranger, true],
    [sees, 'sees', sees, true],
    [keeps, 'sees', sees, true],
    [keeps, 'keeps', keeps, true],
    [staff, 'keeps', keeps, true],
  ];
  for (const [by, level, whom, isDone] of table) {
    await start();
    const path = 'relators/family/implementations/a';
    // start() has just reset the lists, so the stranger has to be put on "sees" again in each
    // round for there to be somebody to take off.
    await documents.write([{ type: 'update', path, changes: [['sees', arrayUnion(stranger.uid)]] }]);
    const removed = connect(by)
      .business.doc(path)
      .update([[[level], arrayRemove(whom.uid)]]);
    // A refusal must also leave the list as it was, so the stored record is checked in both cases.
    await (isDone ? removed : assert.rejects(removed, { code: 'denied' }));
    assert.equal(documents.read(path)![level].includes(whom.uid), !isDone);
  }
});

test('nothing is shared with an address that somebody may have taken from its owner', async () => {
  const its = await studio();
  await using _ = its.business;
  const { keeps, stranger, start, documents, call, clock, business } = its;
  await start();
  const add = async () => {
    // Signs in afresh for each call, as the clock jumps by more than a day in between.
    const by = await business.signIn(keeps);
    const { status } = await call('relators/members/add', { rid: 'family', riid: 'a', level: 'sees', email: stranger.email }, by);
    const isIn = documents.read('relators/family/implementations/a')!['sees'].includes(stranger.uid);
    // Status and list have to agree: whoever is reported as added is on the list, and after a
    // refusal they are not.
    assert.equal(isIn, status === 200);
    return isIn;
  };
  const mails = () => sent(business).filter(({ to }) => to === stranger.email);
  // Two attempts bring only one mail, because an account is asked to confirm its address at most
  // once in 24 hours, whoever wants to add it.
  assert.deepEqual([await add(), await add(), mails().length], [false, false, 1]);
  // 25 hours are just past that limit, so the next attempt sends a second mail, though it still
  // adds nobody.
  clock.move({ hours: 25 });
  assert.deepEqual([await add(), mails().length], [false, 2]);

  // Takes the code out of the link in the newer mail and posts it, as the page behind the link
  // would. From then on the address counts as confirmed and the same call succeeds.
  const [code] = /(?<=address\?code=)\w+/.exec((mails()[1] as { text: string }).text)!;
  await fetch(`${business.url}/accounts/address`, { method: 'POST', body: new URLSearchParams({ code }) });
  assert.equal(await add(), true);
});

test('where no mail can confirm an address, people share as before', async () => {
  // Nobody has confirmed ben's address here either. The call succeeds only because the outbox says
  // that mail to him never leaves; otherwise it would end in 409, as in the test before.
  await using business = await testBusiness({ publicUrl: 'https://studio.example.com' });
  const [anna, ben] = [await business.member(), await business.member()];
  const shared = { name: 'Silver', parent: null, keeps: [anna.uid] };
  const levels = [{ ...newPermission('keeps'), createForms: ['members'] }];
  await business.documents.write([
    put('relators/family', { ...newRelator(), id: 'family', permissions: levels }),
    put('relators/family/implementations/a', shared),
  ]);
  const { body } = await business.call('relators/members/add', { rid: 'family', riid: 'a', level: 'keeps', email: ben.email }, anna);
  assert.equal(body.message, 'Added user');
  // Nothing was sent, not even a mail that couldn't arrive.
  assert.deepEqual(sent(business.business), []);
});

test('who loses a level sees nothing more, on open pages too', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, start, connect, documents } = its;
  await start();
  // Holds the latest answer for each of the three things followed, or "denied" once following
  // fails.
  const seen: Record<string, unknown> = {};
  const client = connect(sees).business;
  const path = 'relators/family/implementations';
  // The record itself, the list it appears in and its tasks, since each of them has to notice the
  // lost level.
  const asked = { one: client.doc(`${path}/a`), all: client.collection(path), tasks: client.collection(`${path}/a/task`) };
  for (const [name, what] of Object.entries(asked)) {
    what.follow(
      (answer: unknown) => (seen[name] = answer),
      () => (seen[name] = 'denied'),
    );
  }
  const until = async (test: () => boolean) => {
    // Looks up to 200 times, 10 ms apart, so about two seconds pass before the test gives up and
    // shows what was seen last.
    for (let i = 0; i < 200 && !test(); i++) await new Promise((resolve) => setTimeout(resolve, 10));
    assert.ok(test(), JSON.stringify(seen));
  };
  // Splitting at "Gold" gives three pieces when it occurs twice: once in the record and once in
  // the list. The tasks have to show "Water" too, or the later check for its absence would prove
  // nothing.
  await until(() => JSON.stringify(seen).split('Gold').length === 3 && JSON.stringify([seen['tasks']]).includes('Water'));
  await connect(keeps)
    .business.doc(`${path}/a`)
    .update({ sees: [keeps.uid] });
  // Either an empty answer or "denied" will do, as long as none of the contents remain.
  await until(() => !/Gold|Garden|Water/.test(JSON.stringify(seen)));
  // The person comes back onto the list without following again, and the record that was already
  // followed has to show up once more.
  await documents.write([{ type: 'update', path: `${path}/a`, changes: [['sees', [sees.uid, keeps.uid]]] }]);
  await until(() => JSON.stringify(seen['one']).includes('Gold'));
});

test('whoever makes a shared record holds it alone, where its settings and the one above allow it', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, stranger, staff, start, connect, documents } = its;
  await start();
  // The form "link" leads from a family to the clubs beneath it. It is added to what each family
  // level may read, because a record can be made under another only by somebody who may read such
  // a form there.
  await documents.write([
    {
      type: 'set',
      path: 'forms/forms/forms/link',
      data: form('link', [], { object_relevant_relator_id: 'club', object_parent_relator_id: 'family' }),
    },
    { type: 'update', path: 'relators/family', changes: [['permissions', levelsWith(documents.read('relators/family')!, 'link')]] },
  ]);
  const make = (by: typeof sees, id: string, data: Data) =>
    connect(by)
      .business.doc(`relators/club/implementations/${id}`)
      .set({ name: '', parent: null, ...data });
  // The lists sent along name another person and leave "all" empty. The server replaces all three
  // with the creator alone.
  await make(stranger, 'b', { sees: [stranger.uid, sees.uid], keeps: [sees.uid], all: [] });
  const made = documents.read('relators/club/implementations/b')!;
  assert.deepEqual([made['all'], made['sees'], made['keeps']], [[stranger.uid], [stranger.uid], [stranger.uid]]);
  // The stranger may make clubs, but has no rights in family "a", which is to be the parent.
  await assert.rejects(make(stranger, 'c', { parent: 'a' }), { code: 'denied' });
  await make(keeps, 'c', { parent: 'a' });
  // "c" lists only its creator, yet another holder of the family finds it when asking for the
  // records beneath "a".
  assert.match(
    JSON.stringify(await connect(sees).business.collection('relators/club/implementations').where('parent', '==', 'a').get()),
    /"c"/,
  );

  // Without a value for whoCanCreate nobody may make such a record, and staff are no exception.
  await documents.write([{ type: 'update', path: 'relators/club', changes: [['whoCanCreate', null]] }]);
  for (const person of [stranger, staff]) await assert.rejects(make(person, 'd', {}), { code: 'denied' });

  // Nobody would hold it
  await documents.write([{ type: 'set', path: 'relators/empty', data: { ...newRelator(), whoCanCreate: 'anyone' } }]);
  await assert.rejects(connect(stranger).business.doc('relators/empty/implementations/e').set({ name: '' }), { code: 'denied' });

  // What somebody left is nobody's who takes the same id
  await documents.write([{ type: 'update', path: 'relators/family', changes: [['whoCanCreate', 'anyone']] }]);
  // Deleting leaves a marker for the id "a". Making a record with that id is then refused, and so
  // is reading tasks beneath it.
  await connect(keeps).business.doc('relators/family/implementations/a').delete();
  const again = connect(stranger).business.doc('relators/family/implementations/a');
  await assert.rejects(again.set({ name: '' }), { code: 'denied' });
  await assert.rejects(again.collection('task').get(), { code: 'denied' });
});

/**
 * Gives copies of the levels with one more form to read, and leaves the ones passed in unchanged.
 */
const levelsWith = ({ permissions }: Data, entry: string) =>
  (permissions as { readForms: string[] }[]).map((level) => ({ ...level, readForms: [...level.readForms, entry] }));

test('a new level beneath others has everybody who holds those', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, start, documents } = its;
  await start();
  // The first place is the lowest level, so holders of both other levels belong on it.
  const permissions = [newPermission('first'), ...documents.read('relators/family')!['permissions']];
  await documents.write([{ type: 'update', path: 'relators/family', changes: [['permissions', permissions]] }]);
  // The lists are filled by a reaction that runs after the write, so the test has to wait for it.
  await documents.settled();
  // Compared as sets, because the order of the people on a list doesn't matter.
  assert.deepEqual(new Set(documents.read('relators/family/implementations/a')!['first']), new Set([sees.uid, keeps.uid]));
});

test('who held only a level that staff delete comes to the one that staff choose, once', async () => {
  const its = await studio();
  await using _ = its.business;
  const { sees, keeps, stranger, staff, start, documents, call } = its;
  await start();
  const family = 'relators/family';
  const shared = () => documents.read(`${family}/implementations/a`)!;
  const holders = (level: string) => new Set(shared()[level]);
  const [first, top] = documents.read(family)!['permissions'] as RelatorPermission[];
  const store = async (permissions: RelatorPermission[]) => {
    await documents.write([{ type: 'update', path: family, changes: [['permissions', permissions]] }]);
    await documents.settled();
  };
  // Asks how many people would be left with no level if these went.
  const alone = async (...levels: string[]) => (await call('relators/levels/only', { rid: 'family', levels }, staff)).body.people;
  // Without "sees" one person loses everything, since the other still has "keeps". Without "keeps"
  // nobody does, as its holder is on "sees" too. Without both it is two.
  assert.deepEqual([await alone('sees'), await alone('keeps'), await alone('sees', 'keeps')], [1, 0, 2]);

  const middle = newPermission('helps');
  await store([first!, middle, top!]);
  // "sees" goes and "helps" takes its place. Its only holder moves there and not up to "keeps",
  // whose list stays as it was.
  await store(withReplaced([middle, top!], ['sees'], 'helps'));
  assert.deepEqual([holders('helps'), holders('keeps')], [new Set([sees.uid, keeps.uid]), new Set([keeps.uid])]);

  // Whoever is taken off there later stays off, whatever becomes of the levels
  await documents.write([{ type: 'update', path: `${family}/implementations/a`, changes: [['helps', [keeps.uid, stranger.uid]]] }]);
  const again = documents.read(family)!['permissions'] as RelatorPermission[];
  // "helps" still says that it replaces "sees", but "sees" was gone before this change, so its old
  // list isn't carried over a second time.
  await store([newPermission('new'), ...again]);
  assert.deepEqual(holders('new'), new Set([keeps.uid, stranger.uid]));
});
