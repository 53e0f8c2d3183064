/** Reservations (stock holds): what people are paying for right now counts as sold for everybody else. */

import type { Data } from '#domain/documents';
import type { Clock } from '../business.ts';
import type { Sold } from './guard-copies.ts';

const longest = 10 * 60 * 1000;
const day = 24 * 60 * 60 * 1000;

/** One reserved thing: a booking, or an order with a single line. */
interface Kept {
  thing: string;
  record: Data;
}

interface Turn {
  kind: Sold;
  kept: Kept[];
  /** All that was reserved, including what has been stored since. */
  things: ReadonlySet<string>;
  since: number;
}

/** What a payment reserves: one time of a calendar, or all places and products. */
function thingsIn(kind: Sold, records: readonly Data[]): Kept[] {
  if (kind === 'orders') {
    return records.flatMap((order) =>
      (order['cart'] as Data[]).map((line) => ({ thing: `orders/${line['product'].id}`, record: { ...order, cart: [line] } })),
    );
  }
  const isAppointment = ({ bookable }: Data) => bookable?.type === 'ongoing';
  const firstOf = ({ bookableId }: Data) => records.find((one) => one['bookableId'] === bookableId);
  return records
    .filter((booking) => !isAppointment(booking) || booking === firstOf(booking))
    .map((booking) => ({ thing: `bookings/${booking['bookableId']}`, record: booking }));
}

/**
 * Each person can reserve a product, or a bookable with all its dates, for ten minutes a day, however often they press Pay. After that
 * they get whatever is left when their money comes.
 */
export class Paying {
  private readonly turns = new Map<string, Turn>();
  /** How long somebody has reserved a thing, and since when that is counted. */
  private readonly spent = new Map<string, { from: number; time: number }>();
  private readonly clock: Clock;

  constructor(clock: Clock) {
    this.clock = clock;
  }

  private now = () => this.clock.now().getTime();

  private left(uid: string, thing: string): number {
    const spent = this.spent.get(`${uid} ${thing}`);
    return spent && spent.from + day > this.now() ? longest - spent.time : longest;
  }

  private readonly isKept = (uid: string, { since }: Turn, { thing }: Kept) => this.now() - since < this.left(uid, thing);

  begin(uid: string, kind: Sold, records: readonly Data[]) {
    this.end(uid);
    const kept = thingsIn(kind, records);
    this.turns.set(uid, { kind, kept, things: new Set(kept.map(({ thing }) => thing)), since: this.now() });
  }

  end(uid: string) {
    const turn = this.turns.get(uid);
    if (!turn) return;
    this.turns.delete(uid);
    const now = this.now();
    for (const [key, { from }] of this.spent) if (from + day <= now) this.spent.delete(key);
    for (const thing of turn.things) {
      const left = this.left(uid, thing);
      const key = `${uid} ${thing}`;
      const time = longest - left + Math.min(left, now - turn.since);
      if (time) this.spent.set(key, { from: this.spent.get(key)?.from ?? turn.since, time });
    }
  }

  /** For a guard: ends the reservation after the batch, as its other records still need theirs. */
  endWithBatch(uid: string) {
    const turn = this.turns.get(uid);
    queueMicrotask(() => {
      if (turn && this.turns.get(uid) === turn) this.end(uid);
    });
  }

  /** Uses one reservation of this person. It is theirs, whatever staff have sold meanwhile. */
  take(uid: string, kind: Sold, fits: (record: Data) => boolean): Data | null {
    const turn = this.turns.get(uid);
    const found = turn?.kind === kind && turn.kept.find((one) => fits(one.record) && this.isKept(uid, turn, one));
    if (!turn || !found) return null;
    turn.kept = turn.kept.filter((one) => one !== found);
    return found.record;
  }

  others(uid: string | null, kind: Sold): Data[] {
    const kept: Data[] = [];
    for (const [person, turn] of this.turns) {
      const still = turn.kept.filter((one) => this.isKept(person, turn, one));
      if (!still.length) this.end(person);
      else if (person !== uid && turn.kind === kind) kept.push(...still.map(({ record }) => record));
    }
    return kept;
  }
}
