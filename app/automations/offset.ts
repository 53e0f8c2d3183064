import type { TriggerType } from '#domain/automations';

/** How far a step is from its trigger, beside its line. */
export const shortOffset = (minutes: number) => (minutes > 25 ? `${Number((minutes / 60).toFixed(2))}hrs` : `${minutes}mins`);

function size(minutes: number): string {
  if (minutes <= 60) return `${minutes} mins`;
  return minutes <= 1440 ? `${(minutes / 60).toFixed(2)} hours` : `${(minutes / 1440).toFixed(2)} days`;
}

const phrases: Partial<Record<TriggerType, string>> = {
  booking: 'start time',
  new_user: 'is created',
  order: 'is received',
  form: 'submission is sent',
  subscribe: 'trigger (ie. a subscription is created)',
};

/** "2.00 hours before the booking start time." */
export function offsetSentence(minutes: number, triggers: readonly TriggerType[]): string {
  const when = minutes ? `${size(Math.abs(minutes))} ${minutes > 0 ? 'after' : 'before'} the` : 'asap after the';
  const phrase = (triggers[0] && phrases[triggers[0]]) ?? 'trigger';
  return `${[when, triggers.join(','), phrase].filter(Boolean).join(' ')}.`;
}

/** What the sliders count in, and how far they go. Only before the start of a booking do they go below 0. */
export const counters = [
  { name: 'mins', minutes: 1, min: -45, max: 45, step: 5 },
  { name: 'hours', minutes: 60, min: -24, max: 24, step: 1 },
  { name: 'days', minutes: 1440, min: -31, max: 6, step: 1 },
  { name: 'weeks', minutes: 10080, min: -52, max: 52, step: 1 },
] as const;
export type CounterName = (typeof counters)[number]['name'];
