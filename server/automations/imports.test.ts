/*
 * Sends imports to the data endpoint of a test business and checks the status of the reply
 * together with what is stored afterwards. Each test builds its own business with `openEndpoint`,
 * so the count of wrong passwords, the clock and the records of one test don't reach the next.
 * `await using` disposes of the business when its test ends, also after a failed assertion.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { placeholdersPath } from '#domain/bookables';
import { secretIsSet } from '#domain/secrets';
import { segmentsPath } from '#domain/segments';
import { type EndpointImportRequest, dataEndpointPath, newWebhook, webhooksPath } from '#domain/webhooks';
import { type Person, testBusiness } from '../../tests/business.ts';

/**
 * The three webhooks differ in what matters to `admit`: `open` is an endpoint that is given no
 * password here, `closed` is one with a password, and `hook` has a password but is no endpoint.
 * The segment is there to be joined by an import.
 */
async function openEndpoint() {
  const business = await testBusiness();
  const endpoint = { ...newWebhook(), type: 'endpoint', point: 'import_data' };
  await business.documents.write([
    { type: 'set', path: `${webhooksPath}/open`, data: endpoint },
    { type: 'set', path: `${webhooksPath}/closed`, data: { ...endpoint, password: 'till' } },
    { type: 'set', path: `${webhooksPath}/hook`, data: { ...newWebhook(), password: 'hook' } },
    { type: 'set', path: `${segmentsPath}/regulars`, data: { name: 'Regulars' } },
  ]);
  // Without a `person` the call carries no account, so the password alone decides. The type allows
  // null as a password, to try what a careless sender may pass.
  const send = (request: Partial<EndpointImportRequest> & { password?: string | null }, person?: Person) =>
    business.call(dataEndpointPath, request, person);
  return Object.assign(business, { send });
}

test('only staff and who knows the password of an endpoint bring data in, and guessing is slow', async () => {
  await using business = await openEndpoint();
  const { clock, send } = business;
  const data = { path: 'theme/a', data: { n: 1 } };
  assert.equal((await send(data, await business.member())).status, 401);
  assert.equal((await send(data, await business.member('staff'))).status, 200);
  // None of these may open an endpoint: a missing password must not match `open`, which has none,
  // and `hook` is the password of a record of another type.
  for (const password of [undefined, null, '', 'hook', 'null']) assert.equal((await send({ ...data, password })).status, 401);
  // Thirty is more than the twenty tries allowed, so this passes only because a right password
  // gives its try back.
  for (let good = 0; good < 30; good++) assert.equal((await send({ ...data, password: 'till' })).status, 200);
  for (let guess = 0; guess < 20; guess++) await send({ ...data, password: `${guess}` });
  // The right password is refused too, since the try is taken before passwords are compared.
  assert.equal((await send({ ...data, password: 'till' })).status, 429);
  // One minute more than the fifteen for which tries count.
  clock.move({ minutes: 16 });
  assert.equal((await send({ ...data, password: 'till' })).status, 200);
});

test('records come in as the app would write them', async () => {
  await using business = await openEndpoint();
  const { documents, send } = business;
  const anna = await business.member();
  // Gives back the record stored at the path from the reply, so that defaults and new ids are
  // tested as well; null after a delete.
  const bring = async (request: Partial<EndpointImportRequest>) => {
    const { status, body } = await send({ password: 'till', userEmail: anna.email, ...request });
    assert.equal(status, 200, JSON.stringify(body));
    return documents.read(body.path);
  };
  const start = new Date('2030-02-01T09:00Z');
  const end = new Date('2030-02-01T10:00Z');
  // The end is written with an offset: 11:00 at +01:00 is 10:00 UTC, the same moment as `end`
  // above.
  const blocked = { bookable: 'advice', start: '2030-02-01T09:00:00Z', end: '2030-02-01T11:00:00+01:00' };
  // No path is sent, so the type of data supplies the collection and the import makes up an id.
  const placeholder = await bring({ dataType: 'bookable_placeholder', importType: 'add', data: blocked });
  assert.partialDeepStrictEqual(placeholder, { bookable: 'advice', start, end });
  // The empty data has neither times nor a bookable, which `fresh` refuses. In the next line there
  // is no type either, so no default path steps in.
  assert.equal((await send({ password: 'till', path: placeholdersPath, dataType: 'bookable_placeholder', data: {} })).status, 400);
  assert.match((await send({ password: 'till', path: '', data: {} })).body.message, /path is missing/);
  const path = 'users/{uid}/staffNotes/a';
  // The time was sent as text and is stored as a date. The update after it leaves this time alone
  // and changes the content.
  assert.partialDeepStrictEqual(await bring({ path, data: { content: 'Knee', time: '2030-02-01T09:00:00.000Z' } }), { id: 'a', content: 'Knee', time: start }); // prettier-ignore
  assert.partialDeepStrictEqual(await bring({ path, importType: 'update', data: { content: 'Hip' } }), { content: 'Hip', time: start });
  assert.equal(await bring({ path, importType: 'delete' }), null);
  const record = { firstName: ' Anna ', email: 'other@example.com' };
  // The email sent is dropped because it belongs to the account. `writeFor` passes the name on as
  // it came; it is trimmed and put in lower case when written.
  assert.partialDeepStrictEqual(await bring({ path: 'users/{uid}', dataType: 'user_record', data: record }), { firstName: 'anna', email: anna.email }); // prettier-ignore
  const membership = await bring({ path: 'users/{uid}/groups/regulars', dataType: 'user_group', data: {} });
  // The data sent was empty: name and type come from the segment, by way of `joining`.
  assert.partialDeepStrictEqual(membership, { name: 'Regulars', type: 'group' });
  assert.partialDeepStrictEqual(await bring({ dataType: 'user_group', importType: 'add', data: { name: 'New' } }), { name: 'New', requiredGroups: [] }); // prettier-ignore
  const later = await bring({ dataType: 'notification', importType: 'add', data: { title: 'Hi', scheduledTime: '2030-02-01T09:00:00Z' } });
  // The parts of `hhmmutc` have no leading zeros, so 09:00 is `9:0`.
  assert.partialDeepStrictEqual(later, { status: 'scheduled', scheduledTime: start, hhmmutc: '9:0', push: true });
});

test('an import gives nobody a role, and reaches neither keys nor what the backend keeps for itself', async () => {
  await using business = await openEndpoint();
  const { send } = business;
  const [anna, boss] = [await business.member('staff'), await business.owner()];
  // A role is tried as a raw record, as a membership and with slashes around the path, which
  // `withoutSlashes` strips before the path is checked. The rest aims at keys, at the password of
  // an endpoint, at records of the backend and at the owner's account.
  const refused: Partial<EndpointImportRequest>[] = [
    { path: 'users/{uid}/groups/manager', data: { type: 'group' } },
    { path: 'users/{uid}/groups/manager', data: {}, dataType: 'user_group' },
    { path: '/users/{uid}/groups/staff/', data: { type: 'group' }, importType: 'add' },
    { path: 'config/stripe/secret/secret', data: { secretKey: 'sk' } },
    { path: `${webhooksPath}/closed`, data: { password: 'known' }, importType: 'update' },
    { path: 'trackedChanges/a', data: {}, importType: 'delete' },
    { path: 'newsSent/a', data: {} },
    { path: 'cardPayments/a', data: {} },
    { path: `users/${boss.uid}`, importType: 'delete' },
  ];
  // Sent with the password alone, as staff and as the owner. Even the owner is refused, because
  // imports are written with the rights of `sender`.
  for (const who of [undefined, anna, boss]) {
    for (const request of refused) {
      const { status } = await send({ userEmail: anna.email, password: 'till', ...request }, who);
      // A 401 or 400 would fail here: the requests have to be let in and well formed, and then be
      // refused for what they touch.
      assert.ok([403, 404, 409].includes(status), `${request.path} ${status}`);
    }
  }
  assert.deepEqual(business.accounts.rolesOf(anna.uid), ['staff']);
});

test('who holds a staff phone for a minute reads no password of an endpoint, and brings nothing in later', async () => {
  await using business = await openEndpoint();
  const { documents, send } = business;
  const { business: database } = business.connect(await business.member('staff'));
  const endpoint = database.doc(`${webhooksPath}/closed`);
  // First what staff can read through the app's database, then what is really stored.
  const passwords = async () => [(await endpoint.get())?.['password'], documents.read(`${webhooksPath}/closed`)?.['password']];
  const isOpen = async (password: string) => (await send({ path: 'theme/a', data: {}, password })).status === 200;

  await endpoint.update({ name: 'Till', password: secretIsSet });
  // Saving the form sends the placeholder back as the password. The stored one has to survive
  // this, or callers would be locked out by a change of name.
  assert.deepEqual([await passwords(), await isOpen('till')], [[secretIsSet, 'till'], true], 'callers go on');
  assert.deepEqual((await database.collection(webhooksPath).where('type', '==', 'hook').get())[0]?.['password'], 'hook', 'tests send it');

  const stored = documents.read(`${webhooksPath}/closed`)!;
  const asHook = { ...stored, type: 'hook', password: secretIsSet };
  // Staff may read the password of a hook, so each way tries to turn the endpoint into one while
  // its password stays.
  const ways: Record<string, () => Promise<unknown>> = {
    'as a hook': () => endpoint.update({ type: 'hook' }),
    'written anew': () => endpoint.set(asHook),
    'deleted and written anew': () => database.batch().delete(endpoint.path).set(endpoint.path, asHook).commit(),
  };
  for (const [way, read] of Object.entries(ways)) {
    // Puts the endpoint back with its password, since the way before has changed it.
    await documents.write([{ type: 'set', path: endpoint.path, data: stored }]);
    await read();
    assert.notEqual((await passwords())[0], 'till', way);
  }
});

test('a member whose record is deleted by an import has no account any more', async () => {
  await using business = await openEndpoint();
  const { uid, email } = await business.member();
  const { status } = await business.send({ path: 'users/{uid}', userEmail: email, importType: 'delete', password: 'till' });
  // The record and the account both have to go; an account without a record couldn't use the app.
  assert.deepEqual([status, business.documents.read(`users/${uid}`), business.accounts.find(email)?.uid], [200, null, undefined]);

  const [staff, colleague] = [await business.member('staff'), await business.member('staff')];
  const ways: [string, Parameters<typeof business.send>[0], Person?][] = [
    ['one’s own', { path: `users/${staff.uid}` }, staff],
    ['a colleague’s', { path: `users/${colleague.uid}` }, staff],
    ['through an endpoint, which staff can open', { path: `users/${colleague.uid}`, password: 'till' }],
  ];
  // Deleting an account of staff is refused whoever asks, including with the right password of an
  // endpoint.
  for (const [whose, body, by] of ways) {
    assert.equal((await business.send({ ...body, importType: 'delete' }, by)).status, 403, `${whose} takes the password`);
  }
  assert.ok([staff, colleague].every(({ email }) => business.accounts.find(email)));
});
