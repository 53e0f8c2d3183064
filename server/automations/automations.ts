/*
 * Wires rules, webhooks and imports into the business as it starts. An event goes through
 * `happen`, which stores what the rules make of it and then calls the webhooks. Waiting reminders
 * hold the id of their rule in `automation`; when the steps of a rule are edited, a reaction uses
 * this to find and correct them. Two functions let staff start a rule for a member by hand and
 * take it back.
 */
import { type ProcessTemplate, autoprocessorsPath } from '#domain/automations';
import type { Condition } from '#domain/documents';
import { textOf } from '#domain/encoding';
import type { ReminderRecord } from '#domain/reminders';
import { webhooksPath } from '#domain/webhooks';
import { type Business, CallError } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { find } from '../documents/find.ts';
import { hanging } from '../merging/hanging.ts';
import { type Event, followEvents } from './events.ts';
import { createHooks } from './hooks.ts';
import { addImports } from './imports.ts';
import { askAboutLeftHooks } from './left-hooks.ts';
import { addRule, asCorrected, isPutAway, marked, removeRule, writesFor } from './rules.ts';

/** Automations: staff's rules, webhooks and imports. */
export async function addAutomations(business: Business) {
  const { clock, documents, functions } = business;

  const callHooks = createHooks(business);
  addImports(business);
  await askAboutLeftHooks(business);

  const happen = async (event: Event) => {
    const writes = writesFor(documents, event);
    // If this write fails, the handler ends here, so the webhooks are called only after the rules'
    // own writes are stored.
    if (writes.length) await documents.write(writes);
    await callHooks(event);
  };
  // One rule, one webhook or one reminder matching `isPutAway` is enough, hence the limit of 1.
  // Without any of them, `followEvents` skips new records, except those of users.
  const isHeard = () =>
    [autoprocessorsPath, webhooksPath].some((collection) => documents.query({ collection, where: [], order: [] }).length > 0) ||
    documents.paths({ collection: 'reminders', group: true, where: [isPutAway], order: [], limit: 1 }).length > 0;
  followEvents(business, happen, isHeard);

  const { all, changeAll } = hanging(documents);
  const isWaiting: Condition = { field: 'archived', op: '==', value: false };
  documents.react(
    'corrected automations',
    `${autoprocessorsPath}/{id}`,
    async ({ params }) => {
      const steps = await all('reminders', true, [{ field: 'automation', op: '==', value: params['id'] }, isWaiting]);
      await changeAll(steps, (record, path) => {
        // Compared as text, so a step that the correction leaves as it is yields no write. Nor
        // does one that is archived when `changeAll` hands it over.
        const corrected = asCorrected(documents, record as ReminderRecord);
        return record['archived'] || textOf(corrected) === textOf(record) ? [] : [{ type: 'merge', path, data: { ...corrected } }];
      });
    },
    ({ before, after }) => !!before && !!after && textOf(before['processTemplates']) !== textOf(after['processTemplates']),
  );
  await changeDataOnce(business, 'automations:marks of waiting steps', async () => {
    const steps = await all('reminders', true, [{ field: 'automation', op: '>', value: '' }, isWaiting]);
    await changeAll(steps, (record, path) => marked(documents, record as ReminderRecord, path));
  });

  // Both functions below call this before they build their writes, so a missing account ends them
  // with nothing written.
  const memberOf = (uid: unknown): string => {
    if (!find(documents, 'users', uid)) throw new CallError(404, 'This account no longer exists.');
    return uid as string;
  };
  functions.add(
    {
      path: 'stripeExpressApp/autoprocess',
      who: 'staff',
      async run({ body: { uid, process, key } }) {
        // The stored rule, not what the app sent.
        const rule = find(documents, autoprocessorsPath, process?.id);
        if (!rule) throw new CallError(404, 'This automation no longer exists.');
        const steps: ProcessTemplate[] = rule['processTemplates'] ?? [];
        // One step at or after the trigger suffices: minutes of -60 and 0 pass, -60 alone is
        // refused, and so is an empty list.
        if (!steps.some(({ type, minsFromTrigger }) => type && minsFromTrigger >= 0)) {
          throw new CallError(409, 'Nobody would get anything: this automation has no steps, or only some that come before a booking.');
        }
        await documents.write(addRule(documents, memberOf(uid), rule, clock.now(), key ? String(key) : undefined));
      },
    },
    {
      path: 'stripeExpressApp/autoprocess/remove',
      who: 'staff',
      run: ({ body: { uid, processId } }) => documents.write(removeRule(documents, memberOf(uid), String(processId))),
    },
  );
}
