interface Asker<Job> {
  /** What the work for them took, in milliseconds. */
  had: number;
  jobs: Job[];
}

/** Decides whose work comes next: that of whoever has had the least of it. So nobody waits long for somebody who asks for a lot. */
export class FairQueue<Job> {
  private readonly askers = new Map<string, Asker<Job>>();
  /** What those have had whose turn it is now. Nobody saves up more by being quiet. */
  private level = 0;

  add(who: string, job: Job) {
    this.asker(who).jobs.push(job);
  }

  next(): { who: string; job: Job } | null {
    let first: [string, Asker<Job>] | null = null;
    for (const [who, asker] of this.askers) {
      if (asker.jobs.length > 0) {
        if (!first || asker.had < first[1].had) first = [who, asker];
      } else if (asker.had <= this.level) this.askers.delete(who);
    }
    if (!first) {
      this.askers.clear();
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
