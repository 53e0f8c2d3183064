import { type Signal, computed, signal } from '@angular/core';
import { dayjs } from '#domain/dates';

const now = signal(new Date());
const minute = signal(now());

// One timer for the whole app. A signal that nobody reads on screen draws nothing.
setInterval(() => {
  now.set(new Date());
  if (Math.floor(now().getTime() / 60_000) !== Math.floor(minute().getTime() / 60_000)) minute.set(now());
}, 1000);

/** For clocks that show seconds. */
export const everySecond = now.asReadonly();

/** For everything else that changes with time. */
export const everyMinute = minute.asReadonly();

/** Between which times something can be planned at this moment, where pickers go by so many minutes. */
export function plannable(step: number): Record<'from' | 'to', Signal<Date>> {
  const first = computed(() => {
    const now = dayjs(everyMinute()).startOf('minute');
    return now.add((step - (now.minute() % step)) % step, 'minute');
  });
  const equal = (one: Date, other: Date) => +one === +other;
  return { from: computed(() => first().toDate(), { equal }), to: computed(() => first().add(3, 'month').toDate(), { equal }) };
}
