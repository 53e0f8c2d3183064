/** Incoming webhooks: other systems send data, which is checked like a write by staff. */

import { createHash, timingSafeEqual } from 'node:crypto';
import { newPlaceholder, placeholdersPath } from '#domain/bookables';
import { type Data, type Write, newId } from '#domain/documents';
import { newNotification, newsPath, timed } from '#domain/notifications';
import { checkDocumentPath, splitPath, withoutSlashes } from '#domain/paths';
import { isStaff } from '#domain/roles';
import { newSegment, segmentsPath } from '#domain/segments';
import { isMap } from '#domain/encoding';
import { type EndpointImportRequest, dataEndpointPath, webhooksPath } from '#domain/webhooks';
import { Limits, addressRange, tooMany } from '../rate-limit.ts';
import { type Business, type Call, CallError, type Caller } from '../business.ts';
import { businessRows, secretFields } from '../documents/access.ts';
import { AccessCheck } from '../documents/access-check.ts';
import { joining } from '../segments/joining.ts';

/**
 * Tries per range of addresses. Only wrong passwords use them up, as `admit` gives back the
 * others.
 */
const guesses = { most: 20, minutes: 15 };

/** Imports have the rights of plain staff. */
const sender: Caller = { uid: '', roles: ['staff'] };

/**
 * `timingSafeEqual` throws if its inputs differ in length. Hashes have 32 bytes whatever the
 * length of the password.
 */
const hash = (text: string) => createHash('sha256').update(text).digest();

/**
 * The zone is required: `2030-01-31T09:00` stays text, because it would otherwise mean another
 * moment depending on the server's zone.
 */
const isTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:?\d\d)$/;

/** Turns date strings into dates. */
function withDates(value: unknown): unknown {
  // `2030-13-01T09:00Z` has the right form but is no date, so it stays text instead of becoming an
  // invalid `Date`.
  if (typeof value === 'string' && isTime.test(value) && !Number.isNaN(Date.parse(value))) return new Date(value);
  if (Array.isArray(value)) return value.map(withDates);
  return isMap(value) ? Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withDates(item)])) : value;
}

/** Fields that belong to the account and can't be imported. */
const ofAccount = ['id', 'uid', 'email', 'signedUp', 'stripeCustomerId', 'validatedEmail', 'passwordUnknown'];

/** Default path of each type, and the record that the app would make. */
const types: Record<Exclude<EndpointImportRequest['dataType'], 'raw'>, { path: string; fresh(data: Data, id: string): Data }> = {
  notification: {
    path: newsPath,
    // `withDates` has run by now, so a time that is still text was not understood and counts as
    // none.
    fresh: (data) => newNotification({ ...data, ...timed(data['scheduledTime'] instanceof Date ? data['scheduledTime'] : null) }),
  },
  user_group: { path: segmentsPath, fresh: (data, id) => newSegment({ ...data, id }) },
  user_record: { path: 'users', fresh: (data) => data },
  bookable_placeholder: {
    path: placeholdersPath,
    fresh(data) {
      const { start, end, bookable } = data;
      // A time without a zone is still text here and is refused, as is an end that equals the
      // start.
      if (start instanceof Date && end instanceof Date && start < end && typeof bookable === 'string') {
        // Fields that were sent win over those of a new placeholder.
        return { ...newPlaceholder(bookable, { start, end }), ...data };
      }
      throw new CallError(400, 'It needs the id of a "bookable", and a "start" and "end" as 2030-01-31T09:00:00Z.');
    },
  },
};

/** Needs a staff token, or the password of an endpoint. */
export function addImports({ accounts, clock, documents, functions }: Business) {
  const tries = new Limits(clock);
  const access = new AccessCheck(businessRows, secretFields, documents);

  function admit({ caller, body, address }: Call) {
    if (caller && isStaff(caller.roles)) return;
    const from = addressRange(address);
    // Taken before the passwords are compared, so that tries at the same moment can't all slip
    // under the limit.
    if (!tries.take(from, guesses)) throw tooMany();
    const given = hash(String(body['password'] ?? ''));
    const endpoints = documents.query({ collection: webhooksPath, where: [{ field: 'type', op: '==', value: 'endpoint' }], order: [] });
    // An endpoint without a password fits nothing, whatever was sent.
    const fits = endpoints.filter(
      ({ point, password }) => point === 'import_data' && password && timingSafeEqual(hash(String(password)), given),
    );
    if (!fits.length) throw new CallError(401, 'This needs the password of an endpoint.');
    tries.giveBack(from);
  }

  /** The path, with "{uid}" replaced by the member's id. */
  function pathFor({ path, userEmail, dataType }: Partial<EndpointImportRequest>): string {
    // A path that was sent wins over the default of the type. Raw data has no default.
    const named = String(path || (dataType && dataType !== 'raw' && types[dataType]?.path) || '').replace(/^\/+/, '');
    const place = withoutSlashes(named);
    if (!place.includes('{uid}')) return place;
    const uid = accounts.find(String(userEmail ?? ''))?.uid;
    if (!uid) throw new CallError(404, 'Nobody has this email address.');
    return place.replaceAll('{uid}', uid);
  }

  function writeFor({ data: sent, dataType = 'raw', importType = 'set', ...where }: Partial<EndpointImportRequest>): Write {
    // Null stands for raw data and undefined for an unknown type. `hasOwn` keeps a name such as
    // `constructor` from being found on the prototype.
    const type = dataType === 'raw' ? null : Object.hasOwn(types, dataType) ? types[dataType] : undefined;
    if (type === undefined) throw new CallError(400, 'There is no such type of data.');
    if (!['add', 'update', 'delete', 'set'].includes(importType)) throw new CallError(400, 'This can be added, updated, deleted or set.');
    const place = pathFor({ ...where, dataType });
    if (!place) throw new CallError(400, 'The data path is missing.');
    // An odd number of parts names a collection: `users/a/staffNotes` has three and gets a new id,
    // `users/a/staffNotes/b` has four and is used as it is. Updating and deleting need an existing
    // record, so they get no id.
    const isNew = place.split('/').length % 2 === 1 && (importType === 'add' || importType === 'set');
    const path = checkDocumentPath(isNew ? `${place}/${newId()}` : place);
    const { collection, id } = splitPath(path);
    // Keys are for staff to enter, where nobody sees them
    if (path.startsWith('config/')) throw new CallError(403, 'The settings of other services are not for import.');

    const before = documents.read(path);
    // Returns before the data is looked at, so a delete needs none.
    if (importType === 'delete') return { type: 'delete', path };
    if (importType === 'add' && before) throw new CallError(409, 'This is there already.');
    if (importType === 'update' && !before) throw new CallError(404, 'This is not there.');
    const data = withDates(sent);
    if (!isMap(data)) throw new CallError(400, 'The data of a record is one JSON object.');

    if (collection === 'users') {
      // An import can't create members, since a record alone would have no account.
      if (!before) throw new CallError(404, 'There is no such member.');
      // Fields of the account are left out without an error. This is a merge even for `set`, so
      // fields that weren't sent stay.
      return { type: 'merge', path, data: Object.fromEntries(Object.entries(data).filter(([key]) => !ofAccount.includes(key))) };
    }
    // Each key becomes a path of one part: `{ content: 'Hip' }` turns into `[['content'], 'Hip']`,
    // and other fields stay.
    if (importType === 'update') return { type: 'update', path, changes: Object.entries(data).map(([key, value]) => [[key], value]) };
    const [users, uid, groups] = path.split('/');
    if (dataType === 'user_group' && users === 'users' && groups === 'groups') {
      const [membership] = joining(documents, uid!, [id]);
      if (!membership && !before) throw new CallError(404, 'There is no such segment.');
      // If `joining` has nothing to write but the membership is there, a merge of no fields lets
      // the import succeed when it is repeated.
      return membership ?? { type: 'merge', path, data: {} };
    }
    // Defaults are added only in the type's own collection; elsewhere the data is stored as sent.
    return { type: 'set', path, data: type?.path === collection ? type.fresh(data, id) : data };
  }

  /** Deletes the account as well: without a record the app wouldn't work for them. */
  async function deleteMember(uid: string) {
    if (isStaff(accounts.rolesOf(uid))) throw new CallError(403, 'Accounts of staff are deleted in the app, with a password.');
    await accounts.delete(uid);
  }

  // Staff read the passwords of hooks
  documents.guard(`${webhooksPath}/{id}`, ({ before, after, correct }) => {
    // Turning an endpoint into another type clears its password unless a new one comes with the
    // change.
    const isOpened = before?.['type'] === 'endpoint' && after && after['type'] !== 'endpoint';
    if (isOpened && after['password'] === before['password']) correct({ password: null });
  });

  functions.add({
    path: dataEndpointPath,
    who: 'anyone',
    mostOfGuest: 1024 * 1024,
    async run(call) {
      // Has to come first: the errors of `writeFor` tell whether an email address or a record
      // exists.
      admit(call);
      const write = writeFor(call.body as Partial<EndpointImportRequest>);
      const { collection, id } = splitPath(write.path);
      // Members go through `accounts`, and `deleteMember` checks for staff itself. Any other write
      // is checked with the rights of `sender`, whoever has called.
      if (write.type === 'delete' && collection === 'users') await deleteMember(id);
      else await documents.write([write], undefined, sender, (change) => access.check(sender, change));
      return { path: write.path };
    },
  });
}
