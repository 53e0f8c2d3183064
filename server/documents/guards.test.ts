/*
 * Runs guards on real writes and checks what is stored, what is refused and what a refusal leaves
 * behind. The first five tests build a class through `studio`, whose two guards count its seats,
 * set prices and mark overbooking. Writes come in from members, from staff or without a caller,
 * and that decides whether a full class refuses them. The last two tests register guards of their
 * own on a bare business, to check the order of guards and what they read in the middle of a
 * write.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { increment, type Write } from '#domain/documents';
import { testBusiness } from '../../tests/business.ts';
import { refuse } from './guards.ts';

/** Seats are taken by submissions, in a record that has a guard of its own. What they cost is the class's price. */
async function studio(seats: number) {
  const business = await testBusiness();
  const { documents } = business;
  // Stored before the guards below are registered, so neither of them judges it.
  await documents.write([{ type: 'set', path: 'bookables/yoga', data: { seats, price: 20 } }]);
  documents.guard('formSubmissions/{id}', ({ before, after, trusted, correct, write }) => {
    const taken = (after?.['people'] ?? 0) - (before?.['people'] ?? 0);
    // Takes effect at once inside the transaction, so the next line reads the seats that are left.
    // Going from 2 people to 3 makes `taken` 1; a deletion has no `after` and gives its people
    // back.
    if (taken !== 0) write({ type: 'update', path: 'bookables/yoga', changes: [['seats', increment(-taken)]] });
    if (!trusted && documents.read('bookables/yoga')?.['seats'] < 0) refuse('This class is full.');
    if (after) correct({ price: after['people'] * documents.read('bookables/yoga')?.['price'] });
  });
  documents.guard('bookables/{id}', ({ after, caller, correct }) => {
    // Seats taken through the `write` of the other guard arrive here without a caller, even when a
    // person sent the submission.
    if (after && after['seats'] < 0) correct({ overbookedBy: caller ? 'somebody' : 'a submission' });
  });
  const submission = (id: string, uid: string, people = 1): Write => ({
    type: 'set',
    path: `formSubmissions/${id}`,
    data: { uid, people, price: 1 },
  });
  const stored = (id: string) => documents.read(`formSubmissions/${id}`);
  return { business, documents, submission, stored, yoga: () => documents.read('bookables/yoga') };
}

test('the last seat is sold once, whoever asks at the same moment', async () => {
  const { business, yoga } = await studio(3);
  await using _ = business;
  const people = await Promise.all(Array.from({ length: 8 }, () => business.member()));
  // `allSettled` keeps the refusals beside the successes; `all` would reject at the first of them.
  const outcomes = await Promise.allSettled(
    people.map(({ uid }, i) => business.connect(people[i]).business.doc(`formSubmissions/b${i}`).set({ uid, people: 1, price: 1 })),
  );
  const refused = outcomes.filter((outcome) => outcome.status === 'rejected').map(({ reason }) => reason.message);
  // 8 members ask for 3 seats, so 5 are refused. Which of them is left open.
  assert.deepEqual(refused, Array(5).fill('This class is full.'));
  assert.deepEqual([yoga()?.['seats'], business.documents.query({ collection: 'formSubmissions', where: [], order: [] }).length], [0, 3]);
});

test('a guard sees the whole batch, puts right what is wrong, and leaves nothing of what it refuses', async () => {
  const { business, documents, stored, yoga } = await studio(3);
  await using _ = business;
  const anna = await business.member();
  const { uid } = anna;
  const asAnna = business.connect(anna).business;
  const seen: string[] = [];
  documents.react('log', 'formSubmissions/{id}', ({ path }) => void seen.push(path));

  // Either half would fit alone. Together they want 4 of 3 seats: the first guard leaves 1, the
  // second would leave -1, and its refusal undoes both.
  const tooMany = asAnna.batch().set('formSubmissions/a', { uid, people: 2 }).set('formSubmissions/b', { uid, people: 2 }).commit();
  await assert.rejects(tooMany, { code: 'denied', message: 'This class is full.' });
  assert.deepEqual([stored('a'), stored('b'), yoga()?.['seats']], [null, null, 3]);

  await asAnna.doc('formSubmissions/c').set({ uid, people: 2, price: 1 });
  assert.partialDeepStrictEqual(stored('c'), { uid, people: 2, price: 40, id: 'c' });
  // Sent again, as after an answer that never came.
  await asAnna.doc('formSubmissions/c').set({ uid, people: 2, price: 1 });
  // The repeated set took no seat, as its number of people was the same. The seats went from 3 to
  // 1, stayed at 1, and now reach 0, which is still allowed: only less than 0 is refused.
  await asAnna.doc('formSubmissions/c').update({ people: 3 });
  assert.equal(yoga()?.['seats'], 0);
  await business
    .connect(await business.member('staff'))
    .business.doc('formSubmissions/c')
    .delete();
  // The reactions have to be through before `seen` is read. The record was written several times,
  // so its path is counted once through a set; the refused batch must not appear at all.
  await documents.settled();
  assert.deepEqual([yoga()?.['seats'], [...new Set(seen)]], [3, ['formSubmissions/c']]);
});

test('every way in is guarded, and a guard knows whose write it is', async () => {
  const { business, documents, submission, yoga } = await studio(0);
  await using _ = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const full = { message: 'This class is full.' };
  business.functions.add({
    path: 'stripe/book',
    who: 'member',
    // The third argument says in whose name this is written. With the member it is judged like her
    // own write; with null it is trusted and may overbook.
    run: ({ caller, body }) => documents.write([submission('f', caller!.uid)], undefined, body['asMember'] ? caller : null),
  });

  const asAnna = business.connect(anna).business;
  await assert.rejects(
    asAnna.transaction(async (t) => void t.set('formSubmissions/t', { uid: anna.uid, people: 1 })),
    full,
  );
  const call = async (asMember: boolean) => business.call('stripe/book', { asMember }, anna);
  const refused = await call(true);
  assert.deepEqual([refused.status, refused.body], [403, full]);
  assert.equal((await call(false)).status, 200);
  assert.equal(yoga()?.['overbookedBy'], 'a submission');
  await business.connect(sam).business.doc('formSubmissions/s').set({ uid: anna.uid, people: 1 });
  // Refused attempts left the seats at 0. The call without a caller made them -1, and staff, who
  // are trusted as well, make them -2.
  assert.equal(yoga()?.['seats'], -2);
});

test('what a guard has sent goes out with the write, or not at all', async () => {
  const { business, documents, submission } = await studio(3);
  await using _ = business;
  documents.guard('formSubmissions/{id}', ({ params }) => {
    // Sent before the refusal, so a message about "bad" in the outbox would show that it outlived
    // the write that was rolled back.
    void business.outbox.send({ kind: 'sms', to: '123', text: `Booked ${params['id']}` });
    if (params['id'] === 'bad') refuse('No.');
  });
  await assert.rejects(documents.write([submission('bad', 'x')]), { message: 'No.' });
  await documents.write([submission('good', 'x')]);
  const sent = business.db.prepare('SELECT message FROM outbox').all();
  assert.deepEqual(
    sent.map(({ message }) => /Booked \w+/.exec(String(message))?.[0]),
    ['Booked good'],
  );
});

test('a guard that is written wrongly stops the write instead of half making it', async (t) => {
  const { business, documents, submission, stored } = await studio(3);
  await using _ = business;
  t.mock.method(console, 'error', () => {});
  const wrong: [string, () => void][] = [
    ['waits', async () => {}],
    ['writes past the transaction', () => void documents.write([submission('other', 'x')])],
  ];
  for (const [name, guard] of wrong) {
    // Without a placeholder the pattern fits only this one document, so the guard of the first
    // round can't stop the second.
    documents.guard(`wrong/${name}`, guard);
    await assert.rejects(documents.write([{ type: 'set', path: `wrong/${name}`, data: {} }]), /transaction/, name);
    assert.deepEqual([documents.read(`wrong/${name}`), stored('other')], [null, null]);
  }
  // `n` has to grow: a guard is skipped when its document ends up as it was before, and with a
  // fixed value the two would fall silent. The first write is step 0, and step 11 goes over the
  // limit of 10.
  documents.guard('ping/{id}', ({ after, write }) => write({ type: 'set', path: 'pong/a', data: { n: after?.['n'] + 1 } }));
  documents.guard('pong/{id}', ({ after, write }) => write({ type: 'set', path: 'ping/a', data: { n: after?.['n'] + 1 } }));
  await assert.rejects(documents.write([{ type: 'set', path: 'ping/a', data: { n: 0 } }]), /without an end/);
  assert.equal(documents.read('ping/a'), null);
});

test('an order is judged by its priced cart and followed as it is stored, whichever feature was registered first', async () => {
  const business = await testBusiness();
  await using _ = business;
  const { documents } = business;
  const followed: unknown[] = [];
  documents.guardLast('formSubmissions/{id}', ({ after }) => void followed.push(after?.['price']));
  // as any feature may have a say in orders before their cart has a guard
  documents.guard('formSubmissions/{id}', () => undefined);
  documents.guard('formSubmissions/{id}', ({ correct }) => correct({ price: documents.read('bookables/line')?.['price'] }));
  // This turn puts the line ahead of the order, although the batch lists it second. The line goes
  // from 1 to 20, the order's guard reads 20, and the guard that was registered first notes 20 at
  // the end.
  documents.guardFirst('bookables/{id}', ({ correct }) => correct({ price: 20 }));
  await documents.write([
    { type: 'set', path: 'formSubmissions/order', data: { price: 1 } },
    { type: 'set', path: 'bookables/line', data: { price: 1 } },
  ]);
  assert.deepEqual([documents.read('formSubmissions/order')?.['price'], followed], [20, [20]]);
});

test('what a guard has read in the middle of a write is never remembered as stored', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const all = () => documents.query({ collection: 'levels', where: [], order: [] }).map(({ name }) => name);
  const found = () => documents.query({ collection: 'levels', where: [{ field: 'name', op: '==', value: 'silver' }], order: [] }).length;
  let seen: unknown[] = [];
  documents.guard('levels/{id}', ({ path, after, correct }) => {
    // `after` was taken when the guard was called and keeps the old spelling, so the corrected
    // name shows only in the reads below.
    if (after?.['name'] !== after?.['name'].toLowerCase()) correct({ name: after?.['name'].toLowerCase() });
    seen = [documents.read(path)?.['name'], all(), found()];
    if (after?.['isWrong']) refuse('No.');
  });
  await documents.write([{ type: 'set', path: 'levels/a', data: { name: 'Gold' } }]);
  assert.deepEqual([seen, all()], [['gold', ['gold'], 0], ['gold']]);

  const silver = { type: 'merge', path: 'levels/a', data: { name: 'Silver', isWrong: true } } as const;
  await assert.rejects(documents.write([silver, { type: 'set', path: 'levels/b', data: { name: 'tin' } }]), /No/);
  // These are the reads of the guard for "levels/a". They include "tin" because the whole batch is
  // stored before guards are asked; the refusal then comes before the guard for "levels/b" has its
  // turn.
  assert.deepEqual(seen, ['silver', ['silver', 'tin'], 1]);
  // The same questions were answered with "silver" and "tin" during the refused write. An answer
  // kept from then would come back here.
  assert.deepEqual([documents.read('levels/a')?.['name'], documents.read('levels/b'), all(), found()], ['gold', null, ['gold'], 0]);
});
