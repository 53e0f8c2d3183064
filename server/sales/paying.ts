import type { Data } from '#domain/documents';
import type { Clock } from '../business.ts';
import type { Sold } from './copies.ts';

const longest = 10 * 60 * 1000;

/** What people are paying for right now. For everybody else it counts as sold. */
export class Paying {
  private readonly sales = new Map<string, { kind: Sold; records: Data[]; until: number }>();
  private readonly clock: Clock;

  constructor(clock: Clock) {
    this.clock = clock;
  }

  begin(uid: string, kind: Sold, records: Data[]) {
    this.sales.set(uid, { kind, records, until: this.clock.now().getTime() + longest });
  }

  end(uid: string) {
    this.sales.delete(uid);
  }

  others(uid: string | null, kind: Sold): Data[] {
    const now = this.clock.now().getTime();
    for (const [person, { until }] of this.sales) if (until <= now) this.sales.delete(person);
    return [...this.sales].flatMap(([person, sale]) => (person !== uid && sale.kind === kind ? sale.records : []));
  }
}
