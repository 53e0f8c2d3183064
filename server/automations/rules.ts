/** Runs staff's rules: turns the steps of a rule into reminders of the member. */

import { createHash } from 'node:crypto';
import {
  type AutoprocessorRecord,
  type ProcessTemplate,
  type TriggerType,
  autoprocessorsPath,
  newProcessTemplate,
  triggers,
} from '#domain/automations';
import { textOf } from '#domain/encoding';
import { type Condition, type Data, type Write, newId } from '#domain/documents';
import { type WithElementId, hasElementId, withElementIds } from '#domain/element-ids';
import { locationsPath } from '#domain/locations';
import { type EndedWith, type ReminderRecord, channels, isStaffOnly, newReminder, remindersPath, toMember } from '#domain/reminders';
import { utcTime } from '#domain/schedule';
import type { Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { locationOf } from '../locations/location-of.ts';
import { successorOf } from '../merging/successor.ts';
import type { Event } from './events.ts';

type Reader = Pick<Documents, 'read' | 'query'>;
type Rule = AutoprocessorRecord & { id: string };

const minute = 60_000;
/** Steps run on the full five minutes. */
const check = 5 * minute;

/** What starts a rule for a member. */
interface Start {
  uid: string;
  trigger: TriggerType;
  /** Path or id of the record that started it, if any. */
  source: string | null;
  /** When it happened, and the time from which the steps are counted. */
  time: Date;
  from?: Date;
  /** Part of the steps' ids, so that a repeated start makes the same steps (idempotency). */
  key: string;
}

const templatesOf = (rule: Rule): (ProcessTemplate & WithElementId)[] => withElementIds(rule.processTemplates ?? []);

/** The steps of a rule as reminders. Steps in the past are left out. */
function stepsOf(documents: Reader, rule: Rule, { uid, trigger, source, time, from = time, key }: Start): Write[] {
  const location = locationOf(documents, { uid });
  const locationTimezone = location && (documents.read(`${locationsPath}/${location}`)?.['openingHoursTz'] ?? null);
  const steps = templatesOf(rule).flatMap((step, place) => {
    const at = new Date(Math.ceil((from.getTime() + step.minsFromTrigger * minute) / check) * check);
    return step.type && at >= time ? { step, place, at } : [];
  });
  const last = steps.reduce<(typeof steps)[number] | null>((latest, one) => (latest && latest.at > one.at ? latest : one), null);
  return steps.map((one): Write => {
    const { step, place, at } = one;
    const id = createHash('sha256')
      .update(JSON.stringify([rule.id, key, step.listMark ?? place]))
      .digest('hex')
      .slice(0, 20);
    const data = newReminder({
      ...actionOf(step),
      uid,
      location,
      locationTimezone,
      addedBy: 'automation',
      type: 'single',
      time: at,
      hhmmutc: utcTime(at),
      automation: rule.id,
      automationTrigger: trigger,
      automationSource: source,
      notAfter: trigger === 'booking' && step.minsFromTrigger < 0 ? from : null,
      autoProcessFollowerId: one === last ? rule.followerAutoprocessId : null,
    });
    return { type: 'set', path: `${remindersPath(uid)}/${id}`, data };
  });
}

function actionOf({ type, emailTemplateId, taskDueTime, minsFromTrigger: _, ...step }: ProcessTemplate): Partial<ReminderRecord> {
  const flags = Object.fromEntries(channels.map((channel) => [channel, channel === type]));
  return { ...step, ...flags, adaptive: type === 'adaptive', templateId: emailTemplateId, taskDueHours: (taskDueTime || 0) / 60 };
}

const nothing = actionOf(newProcessTemplate());

/**
 * A waiting step as its rule has it by now. Its time stays, and what somebody has written for this member. One that is no longer in the
 * rule does nothing, and what follows the rule still comes.
 */
export function asCorrected(documents: Pick<Documents, 'read'>, step: ReminderRecord): ReminderRecord {
  const { automation, listMark, ownWords, title, message } = step;
  const rule = listMark ? (find(documents, autoprocessorsPath, automation) as Rule | null) : null;
  if (!rule) return step;
  const template = templatesOf(rule).find((one) => one.listMark === listMark);
  // Without stored marks, as a script writes them, nobody can tell a changed step from a new one
  if (!template && !rule.processTemplates?.every(hasElementId)) return step;
  // Kept also while the step is gone, as staff may bring it back
  const words = ownWords === undefined ? {} : { title, message };
  return { ...step, ...(template ? actionOf(template) : nothing), ...words };
}

/** What a step of a rule says by now. Null where its member gets words of their own, or the rule no longer has it. */
export function saidByNow(
  documents: Pick<Documents, 'read'>,
  { automation, listMark, ownWords }: Partial<Pick<ReminderRecord, 'automation' | 'listMark' | 'ownWords'>>,
) {
  const rule = listMark && ownWords === undefined ? (find(documents, autoprocessorsPath, automation) as Rule | null) : null;
  return (rule && templatesOf(rule).find((one) => one.listMark === listMark)) ?? null;
}

/** For a step that is due before it was put away with its deleted rule, as many are at once, or the backend was closed meanwhile. */
export function endOf(documents: Pick<Documents, 'read'>, { automation, listMark }: ReminderRecord): EndedWith | null {
  const isGone = listMark && !find(documents, autoprocessorsPath, successorOf(documents, autoprocessorsPath, automation));
  return isGone ? { path: `${autoprocessorsPath}/${automation}`, clearerAssetIds: [] } : null;
}

/** Steps that were planned by earlier versions don't always say which one they are. */
export function marked(documents: Pick<Documents, 'read'>, step: ReminderRecord, path: string): Write[] {
  const rule = step.listMark ? null : (find(documents, autoprocessorsPath, step.automation) as Rule | null);
  const isIt = (template: ProcessTemplate & WithElementId) => {
    const { listMark: _, ...action } = actionOf(template) as Data;
    return Object.entries(action).every(([field, value]) => textOf(value) === textOf((step as unknown as Data)[field]));
  };
  const template = rule && (rule.processTemplates ?? []).findIndex(isIt);
  const listMark = template === null || template < 0 ? null : templatesOf(rule!)[template]!.listMark;
  return listMark ? [{ type: 'merge', path, data: { listMark } }] : [];
}

/** Of reminders. */
export const isPutAway: Condition = { field: 'endedWith.path', op: '>', value: '' };

const rulesIn = (documents: Reader) => documents.query({ collection: autoprocessorsPath, where: [], order: [] }) as unknown as Rule[];

/** The member's steps that haven't run yet, also those that are put away until their rule is back. */
export const waitingSteps = (documents: Pick<Documents, 'query'>, uid: string): Data[] =>
  [{ field: 'archived', op: '==' as const, value: false }, isPutAway]
    .flatMap((where) => documents.query({ collection: remindersPath(uid), where: [where], order: [] }))
    .filter(({ automation }) => automation);

const removing = (uid: string, steps: readonly Data[]) =>
  steps.map(({ id }): Write => ({ type: 'delete', path: `${remindersPath(uid)}/${id}` }));

/** With the same `key` it is added once, and so it is where two of the staff do it at the same time. */
export function addRule(documents: Reader, uid: string, rule: Data, now: Date, key = newId()): Write[] {
  const steps = stepsOf(documents, rule as Rule, { uid, trigger: 'manual', source: null, time: now, key });
  const before = documents
    .query({ collection: remindersPath(uid), where: [{ field: 'automation', op: '==', value: rule['id'] }], order: [] })
    .filter(({ automationTrigger }) => automationTrigger === 'manual');
  const isThere = (step: Write) =>
    'data' in step &&
    before.some(({ listMark, time }) => listMark === step.data['listMark'] && Math.abs(time - step.data['time']) <= check);
  return steps.some(({ path }) => documents.read(path)) || steps.every(isThere) ? [] : steps;
}

export const removeRule = (documents: Reader, uid: string, id: string): Write[] =>
  removing(
    uid,
    waitingSteps(documents, uid).filter(({ automation }) => automation === id),
  );

/** The next rule after the last step of one, as staff have it by now. */
export function follow(documents: Reader, step: ReminderRecord, path: string, now: Date): Write[] {
  const { automation, autoProcessFollowerId: planned } = step;
  const own = automation && planned ? (find(documents, autoprocessorsPath, automation) as Rule | null) : null;
  const rule = own && (find(documents, autoprocessorsPath, own.followerAutoprocessId) as Rule | null);
  if (!rule) return [];
  const time = new Date((Math.floor(now.getTime() / check) + 1) * check);
  const [trigger, source] = [step.automationTrigger as TriggerType, step.automationSource];
  return stepsOf(documents, rule, { uid: step.uid, trigger, source, time, key: path });
}

/** The rules that an event starts and stops. */
interface Meaning {
  starts: TriggerType[];
  assets?: unknown[];
  operator?: AutoprocessorRecord['segmentOperator'];
}

function meaningOf({ kind, before, after, params }: Event): Meaning {
  const record = after ?? before ?? {};
  switch (kind) {
    case 'user':
      return { starts: ['new_user'] };
    case 'order':
      return { starts: ['order'], assets: Array.isArray(record['cart']) ? record['cart'].map((line) => line?.product?.id) : [] };
    case 'booking':
      return { starts: before || record['status'] === 'cancelled' ? [] : ['booking_send'], assets: [record['bookableId']] };
    case 'subscription':
      return { starts: record['status'] === 'active' ? ['subscribe'] : before ? ['unsubscribe'] : [], assets: [record['subscribableId']] };
    case 'form':
      return { starts: ['form'], assets: [record['formId']] };
    case 'support':
      return { starts: record['opensRequest'] ? ['support'] : [] };
    case 'segment':
      return { starts: ['segment'], assets: [params['group']], operator: after ? 'add' : 'delete' };
  }
}

/** The writes for an event: cancels steps, and plans those of new rules. */
export function writesFor(documents: Reader, event: Event): Write[] {
  const { kind, uid, path: source, time, before, after } = event;
  if (!uid) return [];
  const { starts, assets, operator } = meaningOf(event);
  const isAbout = (ids?: readonly string[] | null) => !!ids?.some((id) => assets?.includes(id));
  const rules = rulesIn(documents);
  const start = (trigger: TriggerType, from = time) =>
    rules
      .filter(({ triggerTypes, segmentOperator }) => triggerTypes?.includes(trigger) && (!operator || segmentOperator === operator))
      // Ignore ids that belong to another kind of trigger.
      .filter(({ triggerFilterIds }) => !assets || !triggerFilterIds?.length || isAbout(triggerFilterIds))
      .flatMap((rule) => stepsOf(documents, rule, { uid, trigger, source, time, from, key: [source, trigger, +time, +from].join() }));

  // Staff bring in the customers of years: what is meant for newcomers would reach all of them at once.
  const isFromList = (kind === 'user' || kind === 'segment') && after?.['import'] === true;

  // Steps relative to a booking's time are planned again when that changes.
  const begins = kind === 'booking' ? beginning(after) : null;
  const isMoved = kind === 'booking' && begins?.getTime() !== beginning(before)?.getTime();
  const planned = isFromList
    ? []
    : [...starts.flatMap((trigger) => start(trigger)), ...(isMoved && begins ? start('booking', begins) : [])];

  const clears = triggers.some((trigger) => trigger.clears && starts.includes(trigger.value));
  const cleared = clears ? rules.filter(({ clearerAssetIds }) => isAbout(clearerAssetIds)).map(({ id }) => id) : [];
  const over = waitingSteps(documents, uid).filter(
    ({ automation, automationSource, automationTrigger, endedWith }) =>
      cleared.includes(automation) ||
      (clears && isAbout(endedWith?.clearerAssetIds)) ||
      (isMoved && automationTrigger === 'booking' && automationSource === source),
  );

  // After a crash some of them exist already, or have run.
  const kept = new Set(planned.map(({ path }) => path));
  return [...removing(uid, over).filter(({ path }) => !kept.has(path)), ...planned.filter(({ path }) => !documents.read(path))];
}

const beginning = (booking: Data | null): Date | null =>
  booking?.['status'] === 'confirmed' && booking['startTime'] instanceof Date ? booking['startTime'] : null;

/** Whether a step tells its member something. One that takes the first way that works may have ended in a task for staff. */
const tellsMember = (step: ReminderRecord): boolean =>
  step.adaptive && step.adaptiveModeRun ? toMember.includes(step.adaptiveModeRun) : !isStaffOnly(step);

/** Whether a rule reminds of this booking before it begins, and has a way to do so. */
export const isRemindedOf = (documents: Reader, { id, uid, startTime }: Data): boolean =>
  !!uid &&
  !!startTime &&
  (
    documents.query({
      collection: remindersPath(uid),
      where: [{ field: 'automationSource', op: '==', value: `bookings/${id}` }],
      order: [],
    }) as unknown as ReminderRecord[]
  ).some((step) => tellsMember(step) && !step.reachedNobody && !step.endedWith && step.notAfter?.getTime() === startTime.getTime());
