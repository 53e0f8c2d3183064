import { DocumentError, type Write } from '#domain/documents';
import { isStaff } from '#domain/roles';
import type { Clock, Guarded, Writer } from '../business.ts';
import { ByPattern } from './patterns.ts';
import type { Changed, Stored } from './stored.ts';

/** Guards that go on answering each other are a mistake, and would never come to an end. */
const mostSteps = 10;

/** Ends the write in which it is called. The person who wanted it reads the sentence. */
export function refuse(sentence: string): never {
  throw new DocumentError('denied', sentence);
}

/** Runs what features have to say about a write, inside its transaction. */
export class Guards {
  private readonly clock: Clock;
  private readonly guards = new ByPattern<{ guard: (write: Guarded) => void; place: number }>();
  private count = 0;

  constructor(clock: Clock) {
    this.clock = clock;
  }

  add(pattern: string, guard: (write: Guarded) => void) {
    this.guards.add(pattern, { guard, place: this.count++ });
  }

  /**
   * `changes` are stored already, so that guards find the whole batch when they look around. `make` stores more.
   * In whatever order somebody sends them, they are judged in that of the guards: a later guard can rely on what an earlier one
   * has put right.
   * Gives what has become of each document in the end.
   */
  judge(changes: Changed[], caller: Writer | null, make: (writes: Write[]) => Changed[]): Changed[] {
    if (changes.every(({ path }) => this.guards.fitting(path).length === 0)) return changes;
    const all = new Map(changes.map((change) => [change.path, change]));
    const add = (writes: Write[]) => {
      const made = make(writes);
      for (const change of made) all.set(change.path, { ...change, before: (all.get(change.path) ?? change).before });
      return made;
    };

    const orderOf = ({ path }: Changed) => Math.min(...this.guards.fitting(path).map(({ value }) => value.place), this.count);
    const waiting = changes.map((change) => ({ change, caller, step: 0, place: orderOf(change) })).sort((a, b) => a.place - b.place);
    for (const { change, caller, step } of waiting) {
      const { path, before } = change;
      if (step > mostSteps) throw new Error(`The guard of "${path}" and others answer each other without an end.`);
      for (const { value, params } of this.guards.fitting(path)) {
        const after = all.get(path)?.after ?? null;
        if (after?.text === before?.text) break;
        const answer: unknown = value.guard({
          path,
          params,
          // read only if somebody looks: a calendar's times alone take a while
          get before() {
            return recordOf(before);
          },
          get after() {
            return recordOf(after);
          },
          time: this.clock.now(),
          caller,
          trusted: !caller || isStaff(caller.roles),
          correct: (fields) => void add([{ type: 'update', path, changes: Object.entries(fields).map(([key, value]) => [[key], value]) }]),
          // Made by the backend itself, and guarded in its turn.
          write: (...writes) => void waiting.push(...add(writes).map((made) => ({ change: made, caller: null, step: step + 1, place: 0 }))),
        });
        if (answer instanceof Promise) throw new Error(`The guard of "${path}" can't wait for anything: the transaction goes on.`);
      }
    }
    return [...all.values()].filter(({ before, after }) => before?.text !== after?.text);
  }
}

const recordOf = (record: Stored | null) => record && { ...record.data, id: record.id };
