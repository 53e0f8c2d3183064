import type { ServerResponse } from 'node:http';
import { CallError, type Clock } from './business.ts';
import { type Limit, Limits } from './rate-limit.ts';

/** In seconds. Nobody waits for longer than the app does. */
const patience = 15;

const crowded = () =>
  new CallError(429, 'Many people are trying this on your network right now. Please try again in a minute, or switch off the Wi-Fi.');

/**
 * Strangers who share an address. Above a limit they wait, and now and then one of them goes on, whoever it is: a script can slow the
 * others down, and not shut them out.
 */
export class Newcomers {
  private readonly clock: Clock;
  private readonly pace: number;
  private readonly tries: Limits;
  private readonly lines = new Map<string, Set<() => void>>();

  /** `pace`: after how many seconds one of those goes on who wait. */
  constructor(clock: Clock, pace: number) {
    this.clock = clock;
    this.pace = pace;
    this.tries = new Limits(clock);
  }

  /** `answer` is what they wait for: whoever has gone waits no longer. */
  async enter(key: string, limit: Limit, answer: ServerResponse): Promise<void> {
    if (!this.lines.has(key) && this.tries.take(key, limit)) return;
    const isNext = await new Promise<boolean>((resolve) => {
      const line = this.lineOf(key);
      const go = () => resolve(true);
      const giveUp = () => {
        line.delete(go);
        resolve(false);
      };
      line.add(go);
      answer.once('close', giveUp);
      this.after(patience, giveUp);
    });
    if (!isNext) throw crowded();
  }

  private lineOf(key: string): Set<() => void> {
    let line = this.lines.get(key);
    if (!line) {
      this.lines.set(key, (line = new Set()));
      this.after(this.pace, () => this.callNext(key));
    }
    return line;
  }

  private callNext(key: string) {
    const line = this.lines.get(key)!;
    const next = [...line][Math.floor(Math.random() * line.size)];
    if (!next) return void this.lines.delete(key);
    line.delete(next);
    next();
    this.after(this.pace, () => this.callNext(key));
  }

  private after = (seconds: number, run: () => void) => this.clock.at(new Date(this.clock.now().getTime() + seconds * 1000), run);
}
