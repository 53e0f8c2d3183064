import { signal } from '@angular/core';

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
