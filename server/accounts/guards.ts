import type { Data } from '#domain/documents';
import { searchTexts } from '#domain/people-search';
import { compareValues } from '#domain/queries';
import { isManager, isRole, isStaff } from '#domain/roles';
import { toldName } from '#domain/user-records';
import { storedName } from '#domain/users';
import type { Accounts, Business, Documents, Writer } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { numberOf } from '../phone-numbers.ts';
import { admitted, cleanEmail, looksLikeEmail, notAnEmail } from './accounts.ts';
import { mustBeRun } from './last-manager.ts';
import { passwordMissing } from './passwords.ts';

/** Fields that people can't change in their own record. */
const kept = [
  ...['uid', 'email', 'signedUp', 'stripeCustomerId', 'lastPurchase', 'lastActive'],
  ...['staffOwnerId', 'teamOwnerId', 'noAuth', 'import', 'source'],
];

/**
 * Who may change an account's email address. With the address one can take over the account, so plain staff can't change those of
 * managers.
 */
export const mayChangeAccount = (accounts: Pick<Accounts, 'rolesOf'>, caller: Writer, uid: string) =>
  caller.uid === uid || isManager(caller.roles) || !isManager(accounts.rolesOf(uid));

const ownRecord = 'Your own record goes with your account. Deleting that takes your password.';

export const notOfManager = 'Only a manager may change the account of a manager.';

/** What staff read who give somebody the address of another account. Null for one that is free. */
export function whoseAddress({ accounts, documents }: Pick<Business, 'accounts' | 'documents'>, email: string): string | null {
  const known = accounts.find(email);
  if (!known) return null;
  const name = toldName(documents.read(`users/${known.uid}`));
  return `There is already an account with the address ${known.email}${name && `, that of ${name}`}.`;
}

/** What the backend keeps in a member's record for those who look for them. */
export function foundBy(documents: Pick<Documents, 'read' | 'query'>, record: Data, internationalPhone = numberOf(documents, record)) {
  return { internationalPhone, searchTexts: searchTexts({ ...record, internationalPhone }) };
}

export function guardPeople({ accounts, db, documents }: Pick<Business, 'accounts' | 'db' | 'documents'>) {
  documents.guard('users/{uid}', ({ before, after, caller, params }) => {
    if (!caller || !before) return;
    // The app wouldn't work for them any more, though they could still sign in
    if (!after)
      refuse(
        caller.uid === params['uid'] ? ownRecord : 'This record goes with the account, which you can delete on the page of its owner.',
      );
    if (before['email'] === after['email']) return;
    if (!mayChangeAccount(accounts, caller, params['uid']!)) refuse(notOfManager);
  });

  documents.guardLast('users/{uid}', ({ before, after, caller, correct }) => {
    if (!after) return;
    // Who goes to another location, perhaps abroad, still has the number that they typed at home
    const isSame = !!before && (before['phone'] ?? null) === (after['phone'] ?? null);
    const known: string | null = (isSame && (caller ? before : after)['internationalPhone']) || null;
    const { internationalPhone, searchTexts } = foundBy(documents, after, known ?? undefined);
    if (compareValues(after['searchTexts'] ?? [], searchTexts) !== 0 || (after['internationalPhone'] ?? null) !== internationalPhone)
      correct({ internationalPhone, searchTexts });
  });

  documents.guard('users/{uid}', ({ params, before, after, caller, trusted, correct }) => {
    if (!after) return;
    const own = trusted ? undefined : kept.find((field) => compareValues(before?.[field], after[field]) !== 0);
    if (own) refuse(`Only staff may change "${own}" in your record.`);
    // Staff go by it before they entrust somebody with what is meant for the owner of the address
    const isConfirmed = !!accounts.byId(params['uid']!)?.emailVerified;
    if (caller && !!after['validatedEmail'] !== isConfirmed) correct({ validatedEmail: isConfirmed });
    // Lists lead by it to a person, who may be given a role there
    if (before?.['uid'] === params['uid'] && after['uid'] !== params['uid']) correct({ uid: params['uid'] });
    // As accounts have it: who is no member yet is found by it, too
    const email: unknown = after['email'];
    const address = typeof email === 'string' ? cleanEmail(email) : '';
    if (address && address !== email) correct({ email: address });
    // Who came without an address gets at what they have bought once there is one
    if (caller && after['noAuth'] && address && address !== before?.['email'] && !accounts.byId(params['uid']!)) {
      if (!looksLikeEmail(address)) refuse(notAnEmail);
      const taken = whoseAddress({ accounts, documents }, address);
      if (taken) refuse(taken);
      if (isStaff(accounts.rolesOf(params['uid']!))) refuse(passwordMissing);
      documents.flush();
      accounts.admit(params['uid']!, address);
      correct(admitted);
    }
    const typed = Object.entries({ firstName: after['firstName'], lastName: after['lastName'] }).filter(
      (entry): entry is [string, string] => typeof entry[1] === 'string' && entry[1] !== storedName(entry[1]),
    );
    if (!typed.length) return;
    const stored = typed.map(([field, name]) => [field, storedName(name)]);
    const shown = typed.map(([field, name]) => [field, name.trim()]);
    correct({ ...Object.fromEntries(stored), typedNames: { ...after['typedNames'], ...Object.fromEntries(shown) } });
  });

  documents.guard('users/{uid}/groups/{group}', ({ params, before, after, caller }) => {
    if (caller && after && !before && isRole(params['group'])) refuse(passwordMissing);
    if (!after && isManager([params['group'] ?? ''])) mustBeRun({ db, documents });
  });
}
