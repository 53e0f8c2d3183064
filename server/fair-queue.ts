interface Asker<Job> {
  /** Time used so far, in milliseconds. */
  had: number;
  /** The same when their turn began. */
  from: number;
  jobs: Job[];
}

/** Fair scheduling: the next job is that of whoever has used the least time. From then on they have a turn of `turn` milliseconds. */
export class FairQueue<Job> {
  private readonly turn: number;
  private readonly askers = new Map<string, Asker<Job>>();
  /** The time used by those who are served now. Newcomers start here, so that nobody saves up time by waiting. */
  private level = 0;

  constructor(turn = 0) {
    this.turn = turn;
  }

  add(who: string, job: Job) {
    this.asker(who).jobs.push(job);
  }

  /** Null when nobody waits who `mayGo`. */
  next(mayGo: (who: string) => boolean = () => true): { who: string; job: Job } | null {
    let first: [string, Asker<Job>] | null = null;
    let someWait = false;
    for (const [who, asker] of this.askers) {
      if (asker.jobs.length > 0) {
        someWait = true;
        if ((!first || this.isBefore(asker, first[1])) && mayGo(who)) first = [who, asker];
      } else if (asker.had <= this.level) this.askers.delete(who);
    }
    if (!first) {
      if (!someWait) this.askers.clear();
      return null;
    }
    const [who, asker] = first;
    if (!this.isOn(asker)) {
      this.level = Math.max(this.level, asker.had);
      asker.from = asker.had;
    }
    return { who, job: asker.jobs.shift()! };
  }

  charge(who: string, milliseconds: number) {
    this.asker(who).had += milliseconds;
  }

  /** Whoever has begun goes on first, or all would have begun before anybody is done. */
  private isOn = ({ had, from }: Asker<Job>) => had > from && had < from + this.turn;

  private isBefore(one: Asker<Job>, other: Asker<Job>): boolean {
    const [isOn, otherIsOn] = [this.isOn(one), this.isOn(other)];
    return isOn === otherIsOn ? !isOn && one.had < other.had : isOn;
  }

  private asker(who: string): Asker<Job> {
    let asker = this.askers.get(who);
    if (!asker) this.askers.set(who, (asker = { had: this.level, from: this.level, jobs: [] }));
    else if (asker.jobs.length === 0 && asker.had < this.level) asker.had = asker.from = this.level;
    return asker;
  }
}
