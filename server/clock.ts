import type { Clock } from './business.ts';

/** A timer doesn't hear of it when the clock is set or the machine has slept, so it looks at the clock now and then. */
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
