/*
 * Lets staff create accounts for others and keeps people findable by name, address and phone
 * number. At the start, changes to older data run once each, one after the other, before the
 * guards and calls for new data are added. Later a changed address of a location schedules a job
 * that reads the numbers typed there anew. Lists of numbers are read in portions, so that a long
 * one doesn't hold up other callers.
 */
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { compareValues } from '#domain/queries';
import { isStaff } from '#domain/roles';
import { splitName } from '#domain/users';
import { isMap } from '#domain/encoding';
import { type Business, CallError } from '../business.ts';
import { cleanEmail, looksLikeEmail } from '../accounts/accounts.ts';
import { foundBy } from '../accounts/guards.ts';
import { changeDataOnce } from '../data-change.ts';
import { addressAt, internationalPhone, knownPhone } from '../phone-numbers.ts';
import { cleanUpDeletedAccounts } from './account-cleanup.ts';
import { giveBackTasks } from './left-tasks.ts';
import { keepFewLogs } from './session-logs.ts';
import { locationOf } from '../locations/location-of.ts';
import { countUnseen } from '../locations/unseen-counts.ts';
import { askerOf, inTurn } from '../turns.ts';

/**
 * How many phone numbers are read before others get their turn.
 */
const phonesInTurn = 100;

/**
 * Text without the space around it; null for empty text and for anything that isn't text.
 */
const textIn = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/**
 * Writes anew by what staff find people: all of them, or those whose numbers were dialled as at this address until now. With `keepNumbers`,
 * who has gone abroad keeps the number from home.
 */
async function makeFindable({ documents }: Business, { formerly, keepNumbers = false }: { formerly?: Data; keepNumbers?: boolean } = {}) {
  // Only the paths are taken at once. Records are read and written 500 at a time, with nothing
  // awaited between the two, so that no change in between is overwritten.
  const paths = documents.paths({ collection: 'users', where: [], order: [] });
  for (let at = 0; at < paths.length; at += 500) {
    const people = paths.slice(at, at + 500).map((path) => ({ path, record: documents.read(path)! }));
    // With `formerly`, only those at this location whose number is missing or just what the old
    // address gives. If 07400 123456 was read as +447400123456 in Britain, it is read anew; a
    // number from elsewhere differs and stays.
    const isMeant = ({ record }: { record: Data }) =>
      !formerly ||
      (record['phone'] &&
        locationOf(documents, { location: record['activeLocation'] }) === formerly['id'] &&
        [null, internationalPhone(record['phone'], formerly['address'])].includes(record['internationalPhone'] ?? null));
    // A number handed over is kept; with undefined it is worked out from the phone, also for those
    // who have none yet.
    const found = (record: Data) => foundBy(documents, record, (keepNumbers && record['internationalPhone']) || undefined);
    await documents.write(
      people.filter(isMeant).map(({ path, record }) => ({ type: 'update', path, changes: Object.entries(found(record)) })),
    );
  }
}

/** Once for what older versions have stored, and whenever numbers are dialled otherwise at a location. */
async function keepFindable(business: Business) {
  const { clock, documents, jobs } = business;
  await changeDataOnce(business, 'people:internationalPhone2', () => makeFindable(business));
  // Has to keep the numbers: by now somebody may be at a location in another country than where
  // the number was typed.
  await changeDataOnce(business, 'people:searchTexts with halves of names', () => makeFindable(business, { keepNumbers: true }));
  await changeDataOnce(business, 'people:emails of prospects', async () => {
    const prospects = documents.query({ collection: 'users', where: [{ field: 'noAuth', op: '==', value: true }], order: [] });
    const written = prospects.filter(({ email }) => email && email !== cleanEmail(email));
    await documents.write(written.map(({ id, email }) => ({ type: 'merge', path: `users/${id}`, data: { email: cleanEmail(email) } })));
  });
  // The location has its new address by the time this runs, so the job brings the old one along to
  // tell whose numbers came from it.
  jobs.handle('numbers of people', ({ id, address }) => makeFindable(business, { formerly: { id, address } }));
  documents.guard(`${locationsPath}/{id}`, ({ params, before, after }) => {
    // Only these two decide how a number is dialled. A new street or town doesn't start a job.
    const dialled = (place: Data) => [place['address']?.country ?? null, place['address']?.internationalCallingPrefix ?? null];
    // A new location has no numbers yet, and those of a deleted one stay as they were read.
    if (!before || !after || compareValues(dialled(before), dialled(after)) === 0) return;
    const [country, internationalCallingPrefix] = dialled(before);
    // As the old address is part of the key, a change from none to Ireland and one from Ireland to
    // Britain are two different jobs.
    const data = { id: params['id'], address: { country, internationalCallingPrefix } };
    void jobs.schedule({ kind: 'numbers of people', key: JSON.stringify(data), at: clock.now(), data });
  });
}

/** Staff create accounts for others. */
export async function addPeople(business: Business) {
  const { accounts, documents, functions } = business;
  cleanUpDeletedAccounts(business);
  await giveBackTasks(business);
  await keepFewLogs(business);
  await keepFindable(business);
  await changeDataOnce(business, 'people:accounts of prospects', async () => {
    const prospects = documents.query({ collection: 'users', where: [{ field: 'noAuth', op: '==', value: true }], order: [] });
    // Comes after `keepFindable`, which has cleaned these addresses, so that equal ones are also
    // written alike here.
    const free = prospects.filter(({ id, email }) => looksLikeEmail(email ?? '') && !accounts.find(email) && !accounts.byId(id));
    // Two may have the same address
    const byAddress = new Map(free.map(({ id, email }) => [email as string, id as string]));
    // Where there is no account yet, this makes one with the id of the record.
    await Promise.all([...byAddress].map(([email, id]) => accounts.changeEmail(id, email)));
  });
  await changeDataOnce(business, 'people:confirmed addresses', async () => {
    // The account knows that the address is confirmed, but the record doesn't say so.
    const isUnsaid = (path: string) =>
      accounts.byId(path.slice('users/'.length))?.emailVerified && !documents.read(path)?.['validatedEmail'];
    const unsaid = documents.paths({ collection: 'users', where: [], order: [] }).filter(isUnsaid);
    await documents.write(unsaid.map((path) => ({ type: 'merge', path, data: { validatedEmail: true } })));
  });

  // What the record of a new person starts with. The full name is split only if neither a first
  // nor a last name is given.
  const recordOf = (user: Data, source: unknown): Data => {
    const [firstName, lastName, photo] = [user['firstName'], user['lastName'], user['photoUrl']].map(textIn);
    return {
      ...(firstName || lastName ? { firstName, lastName } : splitName(textIn(user['displayName']))),
      phone: textIn(user['phoneNumber']),
      ...(photo && { photo }),
      activeLocation: locationOf(documents, { location: user['activeLocation'] }),
      validatedEmail: false,
      passwordUnknown: !user['password'],
      source: textIn(source) ?? 'manual',
      ...(source === 'csv' && { import: true }),
    };
  };

  // the sign-up says a moment later where somebody belongs
  documents.guard('users/{uid}', ({ params, before, after, write }) => {
    // Counts somebody once, when a location is first set, be it with the new record or later.
    // Moving to another location doesn't count, nor do staff or a deletion.
    const location: unknown = after?.['activeLocation'];
    if (typeof location !== 'string' || before?.['activeLocation'] || isStaff(accounts.rolesOf(params['uid']!))) return;
    write(...countUnseen(documents, location, 'newCustomers'));
  });

  functions.add({
    path: 'stripeExpressApp/users/internationalPhones',
    who: 'staff',
    async run({ caller, body: { phones, location } }) {
      if (!Array.isArray(phones)) throw new CallError(400, 'Which numbers are meant?');
      const address = addressAt(documents, location);
      const read: (string | null)[] = [];
      // Starts where the answers end, so `read` is both the result and the position. Each phone
      // gives one entry, null if unreadable, which keeps the order and ends the loop; an empty
      // list is answered at once.
      const readNext = () => phones.slice(read.length, read.length + phonesInTurn).map((phone) => knownPhone(phone, address));
      while (read.length < phones.length) read.push(...(await inTurn(askerOf(caller, ''), readNext)));
      return read;
    },
  });

  functions.add({
    path: 'stripeExpressApp/webhooks/endpoints/create_user',
    who: 'staff',
    async run({ body: { user, source } }) {
      if (!isMap(user)) throw new CallError(400, 'Who is meant?');
      // An empty password counts as none, here as in `recordOf`, so that `passwordUnknown` agrees
      // with the account.
      const [email, password] = [String(user['email'] ?? ''), user['password'] ? String(user['password']) : undefined];
      let uid: string;
      // Creates first and looks for an existing person only on failure. Looking first would let
      // two requests at once both find nobody, and one of them would fail.
      try {
        uid = await accounts.create({ email, password, record: recordOf(user, source) });
      } catch (error) {
        const known = accounts.find(email);
        // It failed for another reason, such as an address that isn't one, so the caller gets that
        // error.
        if (!known) throw error;
        // An existing person is returned as plain text instead of JSON, which is how callers tell.
        return new Response(known.uid, { headers: { 'content-type': 'text/plain' } });
      }
      // Whom staff add one by one is told at once. Those on a list of customers, and at the till, aren't.
      if (source === 'import') await accounts.sendInvitation(uid);
      return { uid };
    },
  });
}
