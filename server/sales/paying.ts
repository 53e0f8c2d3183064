/** Reservations (stock holds): what people are paying for right now counts as sold for everybody else. */

import type { BookingRecord } from '#domain/bookings';
import type { Data } from '#domain/documents';
import type { OrderRecord } from '#domain/orders';
import type { Clock } from '../business.ts';
import { isPaidFor } from '../payments/has-paid.ts';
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
  /** Who has never paid here keeps nothing from others before their money comes. */
  hasPaid: boolean;
  /** What is going to be paid, in cents. */
  amount: number;
  /** In which turn the money came. */
  paid: number | null;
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

/** What is known of somebody who begins to pay. */
export type Payer = Pick<Turn, 'hasPaid' | 'amount'>;

/**
 * Each person can reserve a product, or a bookable with all its dates, for ten minutes a day, however often they press Pay. After that
 * they get whatever is left when their money comes. What newcomers reserve doesn't count against others, or free accounts could close the
 * shop: then it belongs to whose money comes first.
 */
export class Paying {
  private readonly turns = new Map<string, Turn>();
  /** How long somebody has reserved a thing, and since when that is counted. */
  private readonly spent = new Map<string, { from: number; time: number }>();
  /** When newcomers have paid for what others may have reserved meanwhile. */
  private readonly overtook = new Map<string, number>();
  private payments = 0;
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

  begin(uid: string, kind: Sold, records: readonly Data[], { hasPaid, amount }: Payer = { hasPaid: true, amount: 0 }) {
    this.end(uid);
    const kept = thingsIn(kind, records);
    const things = new Set(kept.map(({ thing }) => thing));
    this.turns.set(uid, { kind, hasPaid, amount, paid: null, kept, things, since: this.now() });
  }

  /** The money of this person has come in. From now on what they have reserved counts for everybody. */
  paid(uid: string, amount: number) {
    const turn = this.turns.get(uid);
    if (!turn || turn.paid || amount < turn.amount) return;
    turn.paid = ++this.payments;
    const now = this.now();
    for (const [person, at] of this.overtook) if (at + longest < now) this.overtook.delete(person);
    if (!turn.hasPaid) this.overtook.set(uid, now);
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

  /** What counts as sold for this person. */
  others = (uid: string | null, kind: Sold): Data[] => this.keptBy(uid, kind, ({ hasPaid, paid }) => hasPaid || !!paid);

  /**
   * Whose money came before that of somebody who has reserved something: others who are about to store what they paid for, and whether a
   * stored sale is one of these. What staff sell meanwhile takes nothing from who has paid here before.
   */
  ahead(uid: string, kind: Sold): { since: Date; others: Data[]; isAhead(sale: Data): boolean } {
    const own = this.turns.get(uid);
    const mine = own?.paid ?? Infinity;
    return {
      since: new Date(own?.since ?? this.now()),
      others: this.keptBy(uid, kind, ({ paid }) => !!paid && paid < mine),
      isAhead: (sale) =>
        !!own &&
        sale['uid'] !== uid &&
        sale['paidAt']?.getTime() >= own.since &&
        (!own.hasPaid || this.overtook.has(sale['uid'])) &&
        isPaidFor[kind](sale as OrderRecord & BookingRecord),
    };
  }

  private keptBy(uid: string | null, kind: Sold, counts: (turn: Turn) => boolean): Data[] {
    const kept: Data[] = [];
    for (const [person, turn] of this.turns) {
      if (person === uid) continue;
      const still = turn.kept.filter((one) => this.isKept(person, turn, one));
      if (!still.length) this.end(person);
      else if (turn.kind === kind && counts(turn)) kept.push(...still.map(({ record }) => record));
    }
    return kept;
  }
}
