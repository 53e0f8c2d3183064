import type { Clock } from './business.ts';

/** Timers don't notice when the clock is changed or the machine has slept, so the time is checked at least this often. */
const longestWait = 60_000;

export const systemClock: Clock = {
  now: () => new Date(),
  at(time, run) {
    let timer: NodeJS.Timeout;
    const wait = () => {
      const from = Date.now();
      const isEarly = () => Date.now() >= from && Date.now() < time.getTime();
      timer = setTimeout(() => (isEarly() ? wait() : run()), Math.min(Math.max(time.getTime() - from, 0), longestWait));
      timer.unref();
    };
    wait();
    return () => clearTimeout(timer);
  },
};
