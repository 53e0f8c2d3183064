import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Data, newId } from '#domain/documents';
import { copiesOf } from '#domain/copies';
import { withElementIds } from '#domain/element-ids';
import { formsPath, newForm } from '#domain/forms/form';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { newStatusStep, type Stepped, stepLists } from '#domain/status-steps';
import { archiveCopies, setCopies, updateCopies } from '../../app/core/update-copies.ts';
import { type Person, put, testBusiness } from '../../tests/business.ts';
import { runDueJobs, sent } from '../../tests/wait-for-jobs.ts';
import type { Message } from '../business.ts';

async function studio() {
  const business = await testBusiness();
  const steps = [
    { ...newStatusStep(), name: 'new' },
    { ...newStatusStep(), name: 'checked', notify: true, notificationMessage: 'All good, see you soon!' },
    { ...newStatusStep(), name: 'done', notify: true },
  ];
  await business.documents.write([
    ...Object.values(stepLists).map(({ settings, field }) => ({ type: 'merge' as const, path: settings, data: { [field]: steps } })),
    ...['city', 'beach'].map((id) => ({
      type: 'set' as const,
      path: `${locationsPath}/${id}`,
      data: { ...newLocation('Australia/Perth'), id },
    })),
  ]);
  /** What has been sent since the last time. */
  let read = 0;
  const sent = async () => {
    await business.documents.settled();
    const all = (await (await fetch(`${business.url}/outbox/messages`)).json()) as { id: number; message: Message }[];
    const fresh = all.filter(({ id }) => id > read).toReversed();
    read = Math.max(read, ...fresh.map(({ id }) => id));
    return fresh.map(({ message }) => [message.to, message.text.split('\n')[0]]);
  };
  return { business, sent };
}

test('members hear once of each step that has a message, whatever goes through the steps', async () => {
  const { business, sent } = await studio();
  await using _ = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const asSam = business.connect(sam).business;
  const records: [kind: keyof typeof stepLists, record: Data & { id: string }][] = [
    ['formSubmissions', { id: 'a', uid: anna.uid, status: 'new', form: { name: 'Waiver' } }],
    ['orders', { id: 'b', uid: anna.uid, status: 'new' }],
    ['subscriptionPayments', { id: 'c', status: 'new', subscription: { uid: anna.uid } }],
    ['orders', { id: 'd', uid: null, status: 'new' }],
  ];
  for (const [kind, record] of records) {
    const batch = asSam.batch();
    setCopies(batch, kind, record);
    await batch.commit();
    assert.deepEqual(await sent(), []);

    await updateCopies(asSam, kind, record, { status: 'checked' });
    await updateCopies(asSam, kind, record, { archived: false });
    assert.deepEqual(await sent(), kind === 'orders' && !record['uid'] ? [] : [[anna.email, 'All good, see you soon!']], kind);

    await updateCopies(asSam, kind, record, { status: 'done' });
    await archiveCopies(asSam, kind, record);
    assert.deepEqual(await sent(), [], 'a step without a message says nothing');
  }
});

test('records go along with a step that is called something else, and nobody hears of it', async () => {
  const { business, sent } = await studio();
  await using _ = business;
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const { business: asSam } = business.connect(sam);
  const { documents } = business;
  type Named = (steps: Data[]) => (string | null)[];
  /** As the editors do, with the marks that they give to steps which have none. */
  const rename = async (kind: Stepped, names: Named) => {
    const { settings, field } = stepLists[kind];
    const read = withElementIds((await asSam.doc(settings).get())![field] as Data[]);
    const now = names(read).map((name, place) => ({ ...read[place], name }));
    await asSam.doc(settings).edit({ [field]: read }, { [field]: now });
  };
  const kinds = Object.keys(stepLists) as Stepped[];
  for (const kind of kinds) {
    for (const [id, status] of Object.entries({ a: 'new', b: 'checked', c: 'done', d: 'failed' })) {
      const record = { id, uid: anna.uid, status, form: {} };
      const batch = asSam.batch();
      setCopies(batch, kind, record);
      await batch.commit();
      if (id === 'c') await archiveCopies(asSam, kind, record);
    }
  }
  await sent();
  const stand = (kind: Stepped) =>
    ['a', 'b', 'c', 'd'].map((id) => {
      const copies = Object.values(copiesOf(kind, { id, uid: anna.uid })).flatMap((path) => (path && documents.read(path)) || []);
      return [...new Set(copies.map(({ status }) => status))].join();
    });

  for (const kind of kinds) {
    await rename(kind, () => ['new', 'packed', 'over']);
    await runDueJobs(business);
    assert.deepEqual(stand(kind), ['new', 'packed', 'over', 'failed'], kind);
    await rename(kind, () => ['packed', 'over', 'new']);
    await rename(kind, () => ['packed', 'new', 'over']);
    await runDueJobs(business);
    assert.deepEqual(stand(kind), ['packed', 'new', 'over', 'failed'], `${kind}: swapped, and swapped again`);
  }
  assert.deepEqual(await sent(), []);

  await rename('subscriptionPayments', () => ['packed', 'new', 'failed']);
  await runDueJobs(business);
  assert.deepEqual(stand('subscriptionPayments')[2], 'over', 'what was paid never counts as refused');
});

test('who works at a location and has switched it on hears of what is new there', async () => {
  const { business, sent } = await studio();
  await using _ = business;
  const [anna, sam, tim, left] = [
    await business.member(),
    await business.member('staff'),
    await business.member('manager'),
    await business.member('staff'),
  ];
  const listen = async (person: typeof sam, location: string) => {
    const id = `staff-${location}`;
    await business
      .connect(person)
      .business.doc(`users/${person.uid}/groups/${id}`)
      .set({ id, name: id, index: 100, type: 'notifications' });
  };
  await listen(sam, 'city');
  await listen(tim, 'beach');
  await listen(left, 'city');
  await business.documents.write([{ type: 'delete', path: `users/${left.uid}/groups/staff` }]);

  const asAnna = business.connect(anna).business;
  const submission = { uid: anna.uid, location: 'city', status: 'new', name: 'Anna Bell', formId: 'waiver', form: {} };
  await business.documents.write([{ type: 'set', path: `${formsPath}/waiver`, data: { ...newForm(), name: 'Waiver' } }]);
  await asAnna.doc('formSubmissions/a').set(submission);
  assert.deepEqual(await sent(), [[sam.email, 'Waiver – Anna Bell']]);
  await asAnna.doc('formSubmissions/a').update({ name: 'Anna' });
  assert.deepEqual(await sent(), [], 'it is no longer new');
  for (const value of ['none', 'PEANUTS']) {
    await asAnna.doc('formSubmissions/a').update({ 'form.items': [{ id: 'allergies', value }] });
    assert.deepEqual(await sent(), [[sam.email, 'Waiver – Anna']], value);
  }
  const order = (id: string, data: Data) =>
    business.documents.write([{ type: 'set', path: `orders/${id}`, data: { uid: anna.uid, ...data } }]);
  await order('b', { location: 'beach', status: 'new', firstName: 'Anna', lastName: 'Bell' });
  assert.deepEqual(await sent(), [[tim.email, 'Anna Bell']]);
  const [latest] = (await (await fetch(`${business.url}/outbox/messages`)).json()) as { message: Data }[];
  assert.match(latest!.message['text'], /#\/purchases\/manager\?location=beach/, 'wherever he works by then');
  await order('c', { location: null });
  assert.deepEqual(await sent(), []);

  // As when the card service is asked for the first time what it has charged
  const { clock, documents } = business;
  const charged = (id: string, days: number) => {
    const date = new Date(clock.now().getTime() - days * 24 * 60 * 60 * 1000);
    const data = { location: 'beach', status: 'new', date, invoice: {}, subscribable: { title: id }, subscription: { firstName: 'Anna' } };
    return { type: 'set' as const, path: `subscriptionPayments/${id}`, data };
  };
  await documents.write([charged('Gold', 1), charged('Silver', 20)]);
  assert.deepEqual(await sent(), [[tim.email, 'Gold – Anna']]);
});

test('free accounts can’t fill the mailboxes of staff, who read that no more mails come', async () => {
  const { business } = await studio();
  await using _ = business;
  const [anna, ben, cleo, dora, sam] = await Promise.all([...Array.from({ length: 4 }, () => business.member()), business.member('staff')]);
  await business.documents.write([put(`users/${sam!.uid}/groups/staff-city`, { name: 'staff-city' })]);
  await business.paidBefore(dora!);
  const letters = () => sent(business).filter(({ kind }) => kind === 'email').length;
  const mails = async (person: Person, count: number) => {
    const before = letters();
    const order = { uid: person.uid, location: 'city', status: 'new', firstName: 'A' };
    await business.documents.write(Array.from({ length: count }, () => put(`orders/${newId()}`, order)));
    await business.documents.settled();
    return letters() - before;
  };
  assert.equal(await mails(anna!, 40), 31, 'the last one says so');
  assert.equal(await mails(anna!, 5), 0);
  assert.equal((await mails(ben!, 40)) + (await mails(cleo!, 30)), 61);
  assert.equal(await mails(await business.member(), 20), 11, 'all who have never paid share a hundred');
  assert.equal(await mails(dora!, 5), 5);
  business.clock.move({ minutes: 61 });
  assert.equal(await mails(anna!, 1), 1);
});
