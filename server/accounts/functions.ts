import type { Data, Write } from '#domain/documents';
import { type Role, isRole, isStaff } from '#domain/roles';
import { newRoleMembership } from '#domain/segments';
import { type PersonRecord, toldName } from '#domain/user-records';
import { type Business, type Call, type Caller, CallError } from '../business.ts';
import { type BusinessAccounts, cleanEmail } from './accounts.ts';
import { mayChangeAccount, notOfManager, whoseAddress } from './guards.ts';
import { addressRange, Limits, tooMany } from '../rate-limit.ts';
import { askerOf, inTurn } from '../turns.ts';

/** Rate limit: the answers reveal whether somebody has an account, so no more tries than at the sign-in. */
const questionsFromAddress = { most: 100, minutes: 15 };
const questionsFromAccount = { most: 20, minutes: 60 };
/** What staff delete of others without their password: single accounts, and no whole lists. */
const deletions = { most: 10, minutes: 60 };

/** How many names a member may ask for in one call, and how many are looked up before others get their turn. */
const mostPeople = 2000;
const peopleInTurn = 200;
const rolesAtOnce = 100;

export function accountFunctions(business: Business, accounts: BusinessAccounts) {
  const tries = new Limits(business.clock);

  const countQuestion = ({ caller, address }: Call) => {
    if (caller && isStaff(caller.roles)) return;
    // What guests ask doesn't keep members on the same address from changing their own
    const from = `${caller ? 'members' : 'guests'} ${addressRange(address)}`;
    const allowed = tries.take(from, questionsFromAddress) && (!caller || tries.take(caller.uid, questionsFromAccount));
    if (!allowed) throw tooMany();
  };

  const subject = (caller: Caller | null, uid: unknown) => {
    if (!isUid(uid)) throw new CallError(400, 'Whose account is it?');
    if (!mayChangeAccount(accounts, caller!, uid)) throw new CallError(403, notOfManager);
    return uid;
  };

  /** What takes an account from its owner needs the password, and so does what takes one of staff, with all that it may do. */
  const confirmFor = async (call: Call, uid: string) => {
    if (uid === call.caller!.uid || isStaff(accounts.rolesOf(uid))) await accounts.confirm(call);
  };

  /** People sign up with any address, name and number: a list leads to whoever did so first. */
  const mayBeStranger = ({ uid, role, email }: Given) => {
    const account = accounts.byId(uid);
    if (!account?.hasPassword || accounts.rolesOf(uid).includes(role)) return false;
    return !account.emailVerified || account.email !== cleanEmail(email ?? '');
  };

  business.commands.add('password', async ({ email }) => ({ link: await accounts.passwordLink(String(email)) }));

  business.functions.add(
    {
      path: 'stripeExpressApp/users/checkPasswordUnknown',
      who: 'anyone',
      run(call) {
        countQuestion(call);
        return accounts.find(String(call.body['email']))?.hasPassword === false;
      },
    },
    {
      path: 'stripeExpressApp/users/changeEmail',
      who: 'member',
      async run(call) {
        const uid = subject(call.caller, call.body['uid']);
        await confirmFor(call, uid);
        countQuestion(call);
        const email = String(call.body['newEmail']);
        const taken = isStaff(call.caller!.roles) && accounts.find(email)?.uid !== uid && whoseAddress(business, email);
        if (taken) throw new CallError(409, taken);
        const isStaffs = isStaff(call.caller!.roles);
        // Whoever changes it again and again has no mails sent to strangers
        await accounts.changeEmail(uid, email, {
          isTold: isStaffs || accounts.mayAskForMail(uid, email),
          isTaken: isStaffs && call.body['isTaken'] === true,
        });
      },
    },
    {
      path: 'stripeExpressApp/user/delete',
      who: 'member',
      async run(call) {
        const uid = subject(call.caller, call.body['uid']);
        const by = call.caller!.uid;
        // Whoever deletes a whole list has typed it before the first one
        if ('password' in call.body || !tries.take(`deletions by ${by}`, deletions)) await accounts.confirm(call);
        else await confirmFor(call, uid);
        await accounts.delete(uid, by);
      },
    },
    {
      path: 'stripeExpressApp/users/giveRoles',
      who: 'manager',
      async run(call) {
        const { given, fromList } = call.body;
        if (!Array.isArray(given) || !given.every(isGiven)) throw new CallError(400, 'Who gets which role?');
        await accounts.confirm(call);
        const here = given.filter(({ uid }) => business.documents.read(`users/${uid}`));
        if (!here.length) throw new CallError(404, 'This account no longer exists.');
        const unsure = new Set(fromList ? here.filter(mayBeStranger).map(({ uid }) => uid) : []);
        const writes = here
          .filter(({ uid }) => !unsure.has(uid))
          .map(({ uid, role }): Write => ({ type: 'set', path: `users/${uid}/groups/${role}`, data: newRoleMembership(role) }));
        while (writes.length) await business.documents.write(writes.splice(0, rolesAtOnce));
        return {
          unsure: [...unsure].map((uid) => ({
            uid,
            name: toldName(business.documents.read(`users/${uid}`)),
            email: accounts.byId(uid)!.email,
          })),
        };
      },
    },
    {
      path: 'stripeExpressApp/users/exchangeuids',
      who: 'member',
      aboutOthers: true,
      async run({ caller, body }) {
        const { roles } = caller!;
        const who = askerOf(caller, '');
        const uids = Array.isArray(body['uids']) ? [...new Set<unknown>(body['uids'])].filter(isUid) : null;
        if (!uids) throw new CallError(400, 'Who is meant?');
        if (uids.length > mostPeople && !isStaff(roles))
          throw new CallError(400, 'These are too many people at once. Please ask in parts.');
        const people: Data[] = [];
        const find = (one: string) => {
          const person = business.documents.read(`users/${one}`);
          if (person) people.push(person);
        };
        while (uids.length > 0) await inTurn(who, () => uids.splice(0, peopleInTurn).forEach(find));
        return isStaff(roles) ? people : people.map(asOthersSeeThem);
      },
    },
  );
}

const isUid = (uid: unknown): uid is string => typeof uid === 'string' && /^[\w-]+$/.test(uid);

interface Given {
  uid: string;
  role: Role;
  /** The address by which a list has led to them. */
  email?: string | null;
}

const isGiven = (given: Data | null): given is Given =>
  isUid(given?.['uid']) && isRole(given!['role']) && ['string', 'undefined'].includes(typeof (given!['email'] ?? undefined));

const asOthersSeeThem = ({ uid, firstName, lastName, typedNames, photo }: Data): PersonRecord => ({
  uid,
  firstName,
  lastName,
  photo,
  ...(typedNames && { typedNames }),
});
