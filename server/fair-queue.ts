interface Asker<Job> {
  /** Time used so far, in milliseconds. */
  had: number;
  jobs: Job[];
}

/** Fair scheduling: the next job is that of whoever has used the least time. */
export class FairQueue<Job> {
  private readonly askers = new Map<string, Asker<Job>>();
  /** The time used by those who are served now. Newcomers start here, so that nobody saves up time by waiting. */
  private level = 0;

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
        if ((!first || asker.had < first[1].had) && mayGo(who)) first = [who, asker];
      } else if (asker.had <= this.level) this.askers.delete(who);
    }
    if (!first) {
      if (!someWait) this.askers.clear();
      return null;
    }
    const [who, asker] = first;
    this.level = Math.max(this.level, asker.had);
    return { who, job: asker.jobs.shift()! };
  }

  charge(who: string, milliseconds: number) {
    this.asker(who).had += milliseconds;
  }

  private asker(who: string): Asker<Job> {
    let asker = this.askers.get(who);
    if (!asker) this.askers.set(who, (asker = { had: this.level, jobs: [] }));
    else if (asker.jobs.length === 0) asker.had = Math.max(asker.had, this.level);
    return asker;
  }
}
