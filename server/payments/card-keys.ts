/*
 * Checks, tries and stores the pair of keys for card payments, and guards the two documents that
 * hold them. There are two ways in: the returned call and direct writes to the database. A first
 * pair is written in the caller's name, so the guard sees it and tells the managers. A replacement
 * is checked for role and password in the call and then written without a caller, so the guard
 * lets it by and the call tells them itself.
 */
import { areStripeKeys, stripePublishablePath, stripeSecretPath } from '#domain/integrations';
import { isManager } from '#domain/roles';
import { isTestPayment } from '#domain/payments';
import { isTestKey } from '#domain/test-cards';
import { nameOf } from '#domain/user-records';
import { passwordMissing } from '../accounts/passwords.ts';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { messageTo } from '../messages/member-message.ts';
import { accountOf, tryKeys } from './try-keys.ts';

/**
 * Maps each guarded document to its one field. The guards, the reading of stored keys and the
 * check for a replacement all go by this table.
 */
const fields: Record<string, string> = { [stripePublishablePath]: 'publishableKey', [stripeSecretPath]: 'secretKey' };

/**
 * What members pay goes to the account whose keys these are. Anybody on the staff may connect the first one, and only those who run the
 * business another one. They hear of both.
 */
export function cardKeys(business: Business): CloudFunction {
  const { accounts, documents, outbox } = business;
  const stored = (path: string): unknown => documents.read(path)?.[fields[path]!];
  const isReal = (key: unknown) => typeof key === 'string' && !!key && !isTestKey(key);

  /** In the transaction in which they are stored. */
  function tellManagers(by: string | null, done: 'entered' | 'replaced') {
    const text = `${nameOf(documents.read(`users/${by}`))} has ${done} the keys for card payments. From now on, what members pay by card goes to the account of these keys.`;
    for (const uid of accounts.managers()) {
      const message = messageTo(business, uid, text, '/setupStripe');
      if (message) void outbox.send(message);
    }
  }

  for (const [path, field] of Object.entries(fields)) {
    // A write without a caller comes from the server and passes. For a caller, any change to a
    // real key is refused, deleting included, so nobody can clear the old one and then enter a
    // "first" one.
    documents.guard(path, ({ before, after, caller }) => {
      if (!caller || before?.[field] === after?.[field]) return;
      if (isReal(before?.[field])) refuse(passwordMissing);
      // Only the secret key sets off the message, so a batch that writes both documents tells each
      // manager once.
      if (path === stripeSecretPath && after?.[field]) tellManagers(caller.uid, 'entered');
    });
  }

  /** What staff should know before they change to this account; null if it is the one that they have. */
  async function staysBehind(account: string): Promise<string | null> {
    // Keys stored through the call have their account beside them. For those stored without it,
    // the card service is asked whose the old key is, and an old key that no longer works leaves
    // this empty.
    const known: string | null =
      documents.read(stripeSecretPath)?.['account'] ?? (await accountOf(String(stored(stripeSecretPath) ?? '').trim()));
    if (known === account) return null;
    const customers = await documents.seek({
      collection: 'users',
      where: [{ field: 'stripeCustomerId', op: '>', value: '' }],
      order: [],
    });
    const isPaidThere = (id: unknown) => !!id && !isTestPayment(id);
    // Without a customer from a real payment there is nothing to lose at the old account, so the
    // change needs no question.
    if (!customers.some((path) => isPaidThere(documents.read(path)?.['stripeCustomerId']))) return null;
    const active = await documents.seek({
      collection: 'subscriptions',
      where: [{ field: 'status', op: '==', value: 'active' }],
      order: [],
    });
    // Counts active subscriptions with a real id at the card service; free ones have none and are
    // left out.
    const paid = active.filter((path) => isPaidThere(documents.read(path)?.['subscriptionId'])).length;
    return [
      known
        ? 'These keys belong to another account. This stays at the old one:'
        : 'The old keys don’t work any more, so nobody can tell whether the new ones are of the same account. If they aren’t, this stays at the old one:',
      ...(paid
        ? [`• ${paid === 1 ? 'One membership' : `${paid} memberships`}, paid there until you end ${paid === 1 ? 'it' : 'them'} there.`]
        : []),
      '• Saved cards. Members enter theirs again here.',
      '• Refunds. What was paid there you can only give back there.',
    ].join('\n');
  }

  return {
    path: 'stripeExpressApp/keys',
    who: 'staff',
    async run(call) {
      const [publishableKey, secretKey] = ['publishableKey', 'secretKey'].map((key) => String(call.body[key] ?? '').trim()) as [
        string,
        string,
      ];
      if (!areStripeKeys(publishableKey, secretKey))
        throw new CallError(400, 'These are not the two keys of an account for card payments.');
      // The answer to an earlier try may have been lost
      if (stored(stripePublishablePath) === publishableKey && stored(stripeSecretPath) === secretKey) return {};
      const { uid, roles } = call.caller!;
      // One real key of the two is enough to make this a replacement. It is read before the awaits
      // below: if two people enter first keys together, it is false for both, and the guard then
      // refuses the later write.
      const replaces = Object.keys(fields).some((path) => isReal(stored(path)));
      if (replaces && !isManager(roles)) throw new CallError(403, 'Only managers may replace the keys for card payments.');
      if (replaces) await accounts.confirm(call);
      // Has to come before the write, as keys that fail here must leave the stored ones as they
      // are.
      const account = await tryKeys(publishableKey, secretKey);
      // Apps of before don't ask
      const stays = replaces && call.body['moves'] === false ? await staysBehind(account) : null;
      if (stays) return { stays };
      // The account is kept with the secret key, so that a later change can be compared without
      // asking for the old one.
      await documents.write(
        [
          { type: 'set', path: stripePublishablePath, data: { publishableKey } },
          { type: 'set', path: stripeSecretPath, data: { secretKey, account } },
        ],
        () => replaces && tellManagers(uid, 'replaced'),
        // Somebody else may enter the first ones at the same moment, and the guard judges that
        replaces ? null : call.caller,
      );
      return {};
    },
  };
}
