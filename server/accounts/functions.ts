import type { Data } from '#domain/documents';
import { isStaff } from '#domain/roles';
import type { PersonRecord } from '#domain/user-records';
import { type Business, type Call, type Caller, CallError } from '../business.ts';
import type { BusinessAccounts } from './accounts.ts';
import { mayChangeAccount, notOfManager } from './guards.ts';
import { addressRange, Limits } from '../rate-limit.ts';
import { inTurn } from '../turns.ts';
import { tooMany } from './routes.ts';

/** Rate limit: the answers reveal whether somebody has an account, so no more tries than at the sign-in. */
const questionsFromAddress = { most: 100, minutes: 15 };
const questionsFromAccount = { most: 20, minutes: 60 };

/** How many names a member may ask for in one call, and how many are looked up before others get their turn. */
const mostPeople = 2000;
const peopleInTurn = 200;

export function accountFunctions(business: Business, accounts: BusinessAccounts) {
  const tries = new Limits(business.clock);

  const countQuestion = ({ caller, address }: Call) => {
    if (caller && isStaff(caller.roles)) return;
    const allowed = tries.take(addressRange(address), questionsFromAddress) && (!caller || tries.take(caller.uid, questionsFromAccount));
    if (!allowed) throw tooMany();
  };

  const subject = (caller: Caller | null, uid: unknown) => {
    if (!isUid(uid)) throw new CallError(400, 'Whose account is it?');
    if (!mayChangeAccount(accounts, caller!, uid)) throw new CallError(403, notOfManager);
    return uid;
  };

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
        countQuestion(call);
        await accounts.changeEmail(uid, String(call.body['newEmail']));
      },
    },
    {
      path: 'stripeExpressApp/user/delete',
      who: 'member',
      async run({ caller, body }) {
        await accounts.delete(subject(caller, body['uid']));
      },
    },
    {
      path: 'stripeExpressApp/users/exchangeuids',
      who: 'member',
      aboutOthers: true,
      async run({ caller, body }) {
        const { uid, roles } = caller!;
        const uids = Array.isArray(body['uids']) ? [...new Set<unknown>(body['uids'])].filter(isUid) : null;
        if (!uids) throw new CallError(400, 'Who is meant?');
        if (uids.length > mostPeople && !isStaff(roles))
          throw new CallError(400, 'These are too many people at once. Please ask in parts.');
        const people: Data[] = [];
        const find = (one: string) => {
          const person = business.documents.read(`users/${one}`);
          if (person) people.push(person);
        };
        while (uids.length > 0) await inTurn(uid, () => uids.splice(0, peopleInTurn).forEach(find));
        return isStaff(roles) ? people : people.map(asOthersSeeThem);
      },
    },
  );
}

const isUid = (uid: unknown): uid is string => typeof uid === 'string' && /^[\w-]+$/.test(uid);

const asOthersSeeThem = ({ uid, firstName, lastName, typedNames, photo }: Data): PersonRecord => ({
  ...{ uid, firstName, lastName, photo },
  ...(typedNames && { typedNames }),
});
