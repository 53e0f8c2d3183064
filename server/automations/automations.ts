import { autoprocessorsPath } from '#domain/automations';
import { webhooksPath } from '#domain/webhooks';
import { type Business, CallError } from '../business.ts';
import { find } from '../documents/find.ts';
import { type Event, followEvents } from './events.ts';
import { createHooks } from './hooks.ts';
import { addImports } from './imports.ts';
import { addRule, isPutAway, removeRule, writesFor } from './rules.ts';

/** Automations: staff's rules, webhooks and imports. */
export function addAutomations(business: Business) {
  const { clock, documents, functions } = business;

  const callHooks = createHooks(business);
  addImports(business);

  const happen = async (event: Event) => {
    const writes = writesFor(documents, event);
    if (writes.length) await documents.write(writes);
    await callHooks(event);
  };
  const isHeard = () =>
    [autoprocessorsPath, webhooksPath].some((collection) => documents.query({ collection, where: [], order: [] }).length > 0) ||
    documents.paths({ collection: 'reminders', group: true, where: [isPutAway], order: [], limit: 1 }).length > 0;
  followEvents(business, happen, isHeard);

  const memberOf = (uid: unknown): string => {
    if (!find(documents, 'users', uid)) throw new CallError(404, 'This account no longer exists.');
    return uid as string;
  };
  functions.add(
    {
      path: 'stripeExpressApp/autoprocess',
      who: 'staff',
      async run({ body: { uid, process } }) {
        // The stored rule, not what the app sent.
        const rule = find(documents, autoprocessorsPath, process?.id);
        if (!rule) throw new CallError(404, 'This automation no longer exists.');
        await documents.write(addRule(documents, memberOf(uid), rule, clock.now()));
      },
    },
    {
      path: 'stripeExpressApp/autoprocess/remove',
      who: 'staff',
      run: ({ body: { uid, processId } }) => documents.write(removeRule(documents, memberOf(uid), String(processId))),
    },
  );
}
