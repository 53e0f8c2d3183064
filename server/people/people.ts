import type { Data } from '#domain/documents';
import { isStaff } from '#domain/roles';
import { splitName } from '#domain/users';
import { isMap } from '#domain/encoding';
import { type Business, CallError } from '../business.ts';
import { cleanUpDeletedAccounts } from './account-cleanup.ts';
import { locationOf } from '../locations/location-of.ts';
import { countUnseen } from '../locations/unseen-counts.ts';

const textIn = (value: unknown) => (typeof value === 'string' && value.trim()) || null;

/** Staff create accounts for others. */
export function addPeople(business: Business) {
  const { accounts, documents, functions } = business;
  cleanUpDeletedAccounts(business);

  const recordOf = (user: Data, source: unknown): Data => {
    const [firstName, lastName, photo] = [user['firstName'], user['lastName'], user['photoUrl']].map(textIn);
    return {
      ...(firstName || lastName ? { firstName, lastName } : splitName(textIn(user['displayName']))),
      phone: textIn(user['phoneNumber']),
      ...(photo && { photo }),
      activeLocation: locationOf(documents, {}),
      validatedEmail: false,
      passwordUnknown: !user['password'],
      source: textIn(source) ?? 'manual',
    };
  };

  // the sign-up says a moment later where somebody belongs
  documents.guard('users/{uid}', ({ params, before, after, write }) => {
    const location: unknown = after?.['activeLocation'];
    if (typeof location !== 'string' || before?.['activeLocation'] || isStaff(accounts.rolesOf(params['uid']!))) return;
    write(...countUnseen(documents, location, 'newCustomers'));
  });

  functions.add({
    path: 'stripeExpressApp/webhooks/endpoints/create_user',
    who: 'staff',
    async run({ body: { user, source } }) {
      if (!isMap(user)) throw new CallError(400, 'Who is meant?');
      const [email, password] = [String(user['email'] ?? ''), user['password'] ? String(user['password']) : undefined];
      try {
        return { uid: await accounts.create({ email, password, record: recordOf(user, source) }) };
      } catch (error) {
        const known = accounts.find(email);
        if (!known) throw error;
        // An existing person is returned as plain text instead of JSON, which is how callers tell.
        return new Response(known.uid, { headers: { 'content-type': 'text/plain' } });
      }
    },
  });
}
