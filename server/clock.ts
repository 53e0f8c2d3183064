import type { Clock } from './business.ts';

/** Timers don't notice when the clock is changed or the machine has slept, so the time is checked at least this often. */
const longestWait = 60_000;

export const systemClock: Clock = {
  now: () => new Date(),
  at(time, run) {
    let timer: NodeJS.Timeout;
    const wait = () => {
      const left = time.getTime() - Date.now();
      timer = setTimeout(() => (Date.now() < time.getTime() ? wait() : run()), Math.min(Math.max(left, 0), longestWait));
      timer.unref();
    };
    wait();
    return () => clearTimeout(timer);
  },
};
