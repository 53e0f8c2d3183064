import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import type { Database } from '../platform/documents/database';

/** Takes the runs that were finished on this device to whoever they belong to: each once, with what it earns. */
export class FinishedRuns {
  private readonly database: Database;
  private readonly held: WritableSignal<Data[]>;
  /** False when it has to be tried again. */
  private readonly earn: (id: string, uid: string) => Promise<boolean>;
  private readonly underWay = new Set<string>();

  constructor(database: Database, held: WritableSignal<Data[]>, earn: FinishedRuns['earn']) {
    this.database = database;
    this.held = held;
    this.earn = earn;
  }

  /** What fails goes on waiting. */
  async store(uid: string): Promise<void> {
    const theirs = this.held().filter((run) => run['uid'] === uid && !this.underWay.has(run['id']));
    await Promise.all(
      theirs.map(async (run) => {
        this.underWay.add(run['id']);
        await this.storeOne(run).catch((error: unknown) => console.warn(error));
        this.underWay.delete(run['id']);
      }),
    );
  }

  private async storeOne({ uid, earns, isStored, ...completion }: Data): Promise<void> {
    const id = completion['id'] as string;
    if (!isStored) {
      await this.database.doc(`users/${uid}/sequenceCompletions/${id}`).set(completion);
      // From here on the person may change it
      this.held.update((runs) => runs.map((run) => (run['id'] === id ? { ...run, isStored: true } : run)));
    }
    if (earns && !(await this.earn(id, uid))) return;
    this.held.update((runs) => runs.filter((run) => run['id'] !== id));
  }
}
