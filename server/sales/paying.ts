import type { Data } from '#domain/documents';
import type { Clock } from '../business.ts';
import type { Sold } from './guard-copies.ts';

const longest = 10 * 60 * 1000;

interface Turn {
  kind: Sold;
  records: Data[];
  since: number;
  /** For so long they can still be kept. */
  left: number;
  /** From then on, this person can keep things for as long again. */
  next: number;
}

/** What people are paying for right now. For everybody else it counts as sold. */
export class Paying {
  private readonly turns = new Map<string, Turn>();
  private readonly clock: Clock;

  constructor(clock: Clock) {
    this.clock = clock;
  }

  private now = () => this.clock.now().getTime();

  /** Who presses Pay again and again keeps things for ten minutes in all. Then others have as long to buy them. */
  begin(uid: string, kind: Sold, records: Data[]) {
    this.end(uid);
    const now = this.now();
    const last = this.turns.get(uid);
    const { left, next } = last && last.next > now ? last : { left: longest, next: now + 2 * longest };
    this.turns.set(uid, { kind, records, since: now, left, next });
  }

  end(uid: string) {
    const turn = this.turns.get(uid);
    if (!turn?.records.length) return;
    const now = this.now();
    this.turns.set(uid, { ...turn, records: [], since: now, left: Math.max(0, turn.left - (now - turn.since)) });
  }

  /** For a guard: what is left ends with the batch, whose other records still take theirs. */
  endWithBatch(uid: string) {
    const turn = this.turns.get(uid);
    queueMicrotask(() => {
      if (turn && this.turns.get(uid) === turn) this.end(uid);
    });
  }

  /** Takes one of the records that are kept for somebody. Whatever staff have sold meanwhile, this is theirs. */
  take(uid: string, kind: Sold, fits: (record: Data) => boolean): Data | null {
    const turn = this.turns.get(uid);
    const kept = turn?.kind === kind && turn.since + turn.left > this.now() ? turn.records.find(fits) : null;
    if (!turn || !kept) return null;
    turn.records = turn.records.filter((record) => record !== kept);
    return kept;
  }

  others(uid: string | null, kind: Sold): Data[] {
    const now = this.now();
    const kept: Data[] = [];
    for (const [person, turn] of this.turns) {
      const isKept = turn.since + turn.left > now;
      if (!isKept && turn.next <= now) this.turns.delete(person);
      else if (isKept && person !== uid && turn.kind === kind) kept.push(...turn.records);
    }
    return kept;
  }
}
