/** Automations (workflow rules): what starts a rule, and the steps that follow. */

import type { Channel } from './reminders.ts';

export const autoprocessorsPath = 'autoprocessors';

/** The marker of booking reminders. Only their steps may come before the start. */
export const autoreminder = 'autoreminder';

/** Kinds of things that a rule can be limited to. */
export type TriggerAsset = 'order' | 'booking' | 'subscribe' | 'form' | 'segment';

/**
 * The events that start a rule, as the editor calls them, with what each can be narrowed to. One that `clears` also takes back steps that
 * are still to come, of rules that name what it is about. Moving or cancelling a booking doesn't.
 */
export const triggers = [
  { value: 'manual', label: 'Manual', asset: null, clears: false },
  { value: 'new_user', label: 'New user', asset: null, clears: false },
  { value: 'order', label: 'Order', asset: 'order', clears: true },
  { value: 'booking', label: 'Booking start', asset: 'booking', clears: false },
  { value: 'booking_send', label: 'Booking send', asset: 'booking', clears: true },
  { value: 'subscribe', label: 'Subscribe', asset: 'subscribe', clears: true },
  { value: 'unsubscribe', label: 'Unsubscribe', asset: 'subscribe', clears: true },
  { value: 'form', label: 'Form', asset: 'form', clears: true },
  { value: 'support', label: 'Support', asset: null, clears: false },
  { value: 'segment', label: 'Segment', asset: 'segment', clears: true },
] as const satisfies readonly { value: string; label: string; asset: TriggerAsset | null; clears: boolean }[];
/** What begins with these is the business's own idea. The others answer something that the member has done. */
export const startsNews: readonly (string | null)[] = ['manual', 'new_user', 'segment'];

export type TriggerType = (typeof triggers)[number]['value'];

/** `autoprocessors/{id}`: what starts a series of steps for a member, and what ends it. */
export interface AutoprocessorRecord {
  /** Not used: the document's own id counts. */
  id: string | null;
  name: string | null;
  marker: string | null;
  description: string | null;
  triggerTypes: TriggerType[];
  /** The things that an event has to be about. Without any, each one starts the rule. */
  triggerFilterIds: string[];
  /** Ascending by `minsFromTrigger`. */
  processTemplates: ProcessTemplate[];
  /** An event that clears, and is about one of these, takes back the steps that are still to come. */
  clearerAssetIds: string[];
  /** The rule that the member gets after the last step. */
  followerAutoprocessId: string | null;
  index: number;
  /** Which change of a segment starts the rule. */
  segmentOperator: 'add' | 'delete' | null;
}

export const newAutoprocessor = (own: Partial<AutoprocessorRecord> = {}): AutoprocessorRecord => ({
  id: null,
  name: null,
  marker: null,
  description: null,
  triggerTypes: [],
  triggerFilterIds: [],
  processTemplates: [],
  clearerAssetIds: [],
  followerAutoprocessId: null,
  index: 100,
  segmentOperator: null,
  ...own,
});

type Followed = Pick<AutoprocessorRecord, 'id' | 'followerAutoprocessId'>;

/** Whether a rule is followed by the one with this id, directly or by way of others. */
function leadsTo(rule: Followed, id: string | null, rules: readonly Followed[]): boolean {
  const passed = new Set<string>();
  let next = rule.followerAutoprocessId;
  while (next && next !== id && !passed.has(next)) {
    passed.add(next);
    next = rules.find(({ id }) => id === next)?.followerAutoprocessId ?? null;
  }
  return !!next && next === id;
}

/**
 * What follows a rule that another one is merged into. Where the followers of the other one lead back to it, it keeps its own, or members
 * would get it for ever. `gone`: the id of the other one, if that is deleted.
 */
export function followerInPlaceOf(merged: Followed, target: Followed, gone: string | null, rules: readonly Followed[]): string | null {
  if (!leadsTo(merged, target.id, rules)) return merged.followerAutoprocessId;
  return target.followerAutoprocessId === gone ? null : target.followerAutoprocessId;
}

/** Whether members get a rule again and again, because it follows itself or moves them in the segment whose changes start it. */
export function startsItself(rule: AutoprocessorRecord, rules: readonly Followed[]): boolean {
  if (leadsTo(rule, rule.id, rules)) return true;
  const { triggerTypes, triggerFilterIds, segmentOperator } = rule;
  if (!triggerTypes.includes('segment')) return false;
  const moves = rule.processTemplates.filter(
    ({ type, adaptivePriorities }) => type === 'grouper' || adaptivePriorities?.includes('grouper'),
  );
  const starting = { add: 'add', delete: 'remove' }[segmentOperator ?? 'add'];
  // Who is in a segment already can't join it
  return moves.some(
    ({ grouperOperation, grouperUserGroupId: id }) =>
      !!id &&
      grouperOperation === starting &&
      (!triggerFilterIds.length || triggerFilterIds.includes(id)) &&
      moves.some((other) => other.grouperUserGroupId === id && other.grouperOperation !== starting),
  );
}

/** Why a rule never starts by itself, though it has triggers. `offered` are the ids of things of a kind; null while they aren't known. */
export function whyNeverStarts(
  { triggerTypes, triggerFilterIds, segmentOperator }: AutoprocessorRecord,
  offered: (asset: TriggerAsset) => readonly unknown[] | null,
): string | null {
  const chosen = triggers.filter(({ value }) => triggerTypes.includes(value));
  if (!chosen.length) return null;
  const isOpen = ({ value }: (typeof triggers)[number]) => value !== 'segment' || !!segmentOperator;
  if (!chosen.some(isOpen)) return 'It never starts: choose a “Segment change”.';
  const fits = ({ asset }: (typeof triggers)[number]) => {
    const ids = asset && triggerFilterIds.length ? offered(asset) : null;
    return !ids || triggerFilterIds.some((id) => ids.includes(id));
  };
  return chosen.some((trigger) => isOpen(trigger) && fits(trigger))
    ? null
    : 'It never starts: nothing in “Trigger filters” fits these triggers.';
}

export type StepType = Channel | 'adaptive';

/** One step of a rule. It keeps the fields of all types, whichever is chosen. */
export interface ProcessTemplate {
  type: StepType | null;
  adaptivePriorities: Channel[];
  title: string | null;
  message: string | null;
  /** What a tap on the push message opens. */
  route: string;
  emailTemplateId: string | null;
  webhookId: string | null;
  taskText: string | null;
  /** Minutes. */
  taskDueTime: number;
  /** Negative before the trigger, 0 as soon as possible. */
  minsFromTrigger: number;
  grouperOperation: 'add' | 'remove' | null;
  grouperUserGroupId: string | null;
}

export const newProcessTemplate = (own: Partial<ProcessTemplate> = {}): ProcessTemplate => ({
  type: null,
  adaptivePriorities: [],
  title: null,
  message: null,
  route: '',
  emailTemplateId: null,
  webhookId: null,
  taskText: null,
  taskDueTime: 0,
  minsFromTrigger: 0,
  grouperOperation: null,
  grouperUserGroupId: null,
  ...own,
});
