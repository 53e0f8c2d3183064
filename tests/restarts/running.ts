import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as pause } from 'node:timers/promises';
import { startProcess } from '../process.ts';

/** The business in this folder, in a process that can be killed, with a clock that can be moved. */
export async function run(folder: string, more: NodeJS.ProcessEnv) {
  const [DATA_DIR, APP_DIR, CLOCK_AHEAD] = ['data', 'app', 'clock'].map((name) => join(folder, name)) as [string, string, string];
  let ahead = 0;
  const moveClock = (by: number) => writeFileSync(CLOCK_AHEAD, String((ahead += by)));
  moveClock(0);
  const settings = { DATA_DIR, APP_DIR, CLOCK_AHEAD, OWNER_PASSWORD: 'owner-password', ...more };
  const open = (PORT: string) => startProcess({ ...settings, PORT }, '--import', join(import.meta.dirname, 'clock-ahead.js'));
  let running = open('0');
  const url = await running.open;
  const clock = { now: () => new Date(Date.now() + ahead) };

  function end(signal: NodeJS.Signals) {
    running.kill(signal);
    return running.ended;
  }

  return {
    url,
    clock,
    end,
    /** It is back after so many milliseconds by its own clock. */
    async restart(signal: NodeJS.Signals, jump = 0) {
      await end(signal);
      moveClock(jump);
      running = open(new URL(url).port);
      await running.open;
    },
    /** Until nothing is due any more. */
    async rest() {
      const db = new DatabaseSync(join(DATA_DIR, 'business.db'), { readOnly: true });
      const due = db.prepare('SELECT 1 FROM jobs WHERE at <= ? UNION SELECT 1 FROM documents_reactions');
      for (let calm = 0; calm < 5; await pause(50)) calm = due.get(clock.now().getTime()) ? 0 : calm + 1;
      db.close();
    },
  };
}
