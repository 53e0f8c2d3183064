/*
 * Describes an automation's steps to a list of elements: how a new one starts, how its row reads,
 * when its text has a problem, and which modal edits it. The rule travels along as a signal, and
 * the modal reads its marker and trigger types through the element's kind. That modal takes values
 * from this module, so it is imported only on demand, which keeps the two from needing each other
 * while they load.
 */
import type { Signal } from '@angular/core';
import { type AutoprocessorRecord, type ProcessTemplate, type StepType, newProcessTemplate } from '#domain/automations';
import { textProblem } from '#domain/integrations';
import { type WithElementId, newElementId } from '#domain/element-ids';
import type { ElementKind } from '../kit/field-rows';
import { shortOffset } from './offset';

/** What a step can do. The first three always can. */
export const stepTypes: readonly { name: StepType; icon: string; description: string }[] = [
  { name: 'push', icon: 'notifications', description: 'Send a push notification' },
  { name: 'task', icon: 'checkmark', description: 'Create a task for staff' },
  { name: 'adaptive', icon: 'cog', description: 'Try a variety of processes' },
  { name: 'webhook', icon: 'code', description: 'Trigger a webhook' },
  { name: 'grouper', icon: 'people', description: 'Add/remove user from a segment' },
  { name: 'email', icon: 'mail', description: 'Send an email' },
  { name: 'sms', icon: 'chatbubbles', description: 'Send an SMS' },
];

type Step = ProcessTemplate & WithElementId;

/** The steps of a rule, whose marker and triggers say when they can run. */
export interface ProcessKind extends ElementKind<Step> {
  rule: Signal<AutoprocessorRecord>;
}

export const processKind = (rule: Signal<AutoprocessorRecord>, longestText: () => number | undefined): ProcessKind => ({
  rule,
  name: 'Process',
  // The element id is spread last, so it wins over a field of the same name in the template.
  fresh: () => ({ ...newProcessTemplate(), ...newElementId() }),
  // Its modal makes them of what is chosen
  rows: [],
  title: ({ type }) => type ?? 'Nothing chosen yet',
  note: ({ title, taskText }) => title || taskText,
  icon: ({ type }) => stepTypes.find(({ name }) => name === type)?.icon ?? 'help',
  problem: ({ type, title, message }) => (type === 'sms' ? textProblem(longestText(), title, message) : null),
  badges: ({ minsFromTrigger }) => [{ text: shortOffset(minsFromTrigger), color: 'light' }],
  // Only null and undefined are replaced, so a due time that was set to 0 stays as it is.
  tidied: ({ route, taskDueTime }) => ({ route: route ?? '', taskDueTime: taskDueTime ?? 0 }),
  modal: () => import('./processes-crud.modal').then((m) => m.ProcessesCrudModal),
});
