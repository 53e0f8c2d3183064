/** Validation hooks (guards): feature code that checks, corrects or refuses a write inside its transaction. */

import { DocumentError, type Write } from '#domain/documents';
import { isStaff } from '#domain/roles';
import type { Clock, Guarded, Writer } from '../business.ts';
import { ByPattern } from './patterns.ts';
import { type Changed, type Stored, recordOf } from './stored.ts';

/** A guard's write is guarded as well. More steps than this are an endless loop. */
const mostSteps = 10;

/** Within a turn, guards run in the order in which they were registered. */
const turns = ['first', 'usual', 'last'] as const;
/** More than there are guards. */
const perTurn = 1_000_000;

/** Refuses the write and everything in its batch. The person reads the sentence. */
export function refuse(sentence: string): never {
  throw new DocumentError('denied', sentence);
}

/** Runs the guards that fit each changed document. */
export class Guards {
  private readonly clock: Clock;
  private readonly guards = new ByPattern<{ guard: (write: Guarded) => void; place: number }>();
  private count = 0;

  constructor(clock: Clock) {
    this.clock = clock;
  }

  add(pattern: string, guard: (write: Guarded) => void, turn: (typeof turns)[number] = 'usual') {
    this.guards.add(pattern, { guard, place: turns.indexOf(turn) * perTurn + this.count++ });
  }

  private fitting = (path: string) => this.guards.fitting(path).sort((a, b) => a.value.place - b.value.place);

  /**
   * `changes` are in the transaction already, so guards can read the whole batch. `make` stores more writes. The order is that of the
   * guards (`turns`), not that of the batch, so a later guard can rely on what an earlier one has corrected. Returns the final state
   * of each document.
   */
  judge(changes: Changed[], caller: Writer | null, make: (writes: Write[]) => Changed[]): Changed[] {
    const inLine = (change: Changed, caller: Writer | null, step: number) => ({ change, caller, step, guards: this.fitting(change.path) });
    const waiting = changes.map((change) => inLine(change, caller, 0));
    if (waiting.every(({ guards }) => guards.length === 0)) return changes;
    const placeOf = ({ guards }: (typeof waiting)[number]) => guards[0]?.value.place ?? turns.length * perTurn;
    waiting.sort((a, b) => placeOf(a) - placeOf(b));

    const all = new Map(changes.map((change) => [change.path, change]));
    const add = (writes: Write[]) => {
      const made = make(writes);
      for (const change of made) all.set(change.path, { ...change, before: (all.get(change.path) ?? change).before });
      return made;
    };
    // the same for all that is written together, by which it is known later
    const time = this.clock.now();
    for (const { change, caller, step, guards } of waiting) {
      const { path, before } = change;
      let { after } = change;
      const trusted = !caller || isStaff(caller.roles);
      // Members are judged by every letter of what they send
      const shown = (record: Stored | null) => record && (trusted ? recordOf(record) : { ...record.data, id: record.id });
      if (step > mostSteps) throw new Error(`The guard of "${path}" and others answer each other without an end.`);
      const guarded: Guarded = {
        path,
        params: {},
        // decoded only when a guard reads it: a calendar with all its free times takes a while
        get before() {
          return shown(before);
        },
        get after() {
          return shown(after);
        },
        time,
        caller,
        trusted,
        correct: (fields) => void add([{ type: 'update', path, changes: Object.entries(fields).map(([key, value]) => [[key], value]) }]),
        // Counts as the backend's own write, and is guarded as well.
        write: (...writes) => void waiting.push(...add(writes).map((made) => inLine(made, null, step + 1))),
      };
      for (const { value, params } of guards) {
        after = all.get(path)?.after ?? null;
        if (after?.text === before?.text) break;
        guarded.params = params;
        const answer: unknown = value.guard(guarded);
        if (answer instanceof Promise) throw new Error(`The guard of "${path}" can't wait for anything: the transaction goes on.`);
      }
    }
    return [...all.values()].filter(({ before, after }) => before?.text !== after?.text);
  }
}
