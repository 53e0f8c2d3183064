import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import type { Database } from '../platform/documents/database';
import type { Files } from '../platform/files/files';

/** What a guest does on this device waits here until there is an account. */
interface GuestHolds {
  unauthSequenceCompletions: WritableSignal<Data[]>;
  unauthFormSubmissions: WritableSignal<Data[]>;
}

/** Whose the forms turn out to be. */
interface Author {
  uid: string;
  email: string;
  name: string;
  profileImage: string;
  location: string | null;
}

/** Takes what a guest did into the account that they make. */
export class GuestWork {
  private readonly database: Database;
  private readonly files: Pick<Files, 'upload'>;
  private readonly holds: GuestHolds;

  constructor(database: Database, files: Pick<Files, 'upload'>, holds: GuestHolds) {
    this.database = database;
    this.files = files;
    this.holds = holds;
  }

  /** Drops what still belongs to nobody: all of it, or one thing. Whoever signs in may be somebody else. */
  forget(id?: string): void {
    const stays = (one: Data) => !!one['uid'] || (id !== undefined && one['id'] !== id);
    for (const held of [this.holds.unauthFormSubmissions, this.holds.unauthSequenceCompletions]) held.update((all) => all.filter(stays));
  }

  /** Says whose the runs are, which `FinishedRuns` then stores. */
  addSequenceCompletionToSignin(uid: string): void {
    this.holds.unauthSequenceCompletions.update((runs) => runs.map((run) => (run['uid'] ? run : { ...run, uid })));
  }

  async addFormSubmissionToSignin(author: Author): Promise<void> {
    // From here on they are this person's, also if the connection breaks and somebody else is the next to sign in
    this.holds.unauthFormSubmissions.update((forms) => forms.map((form) => (form['uid'] ? form : { ...form, ...author })));
    await this.finishForms(author.uid);
  }

  /** Writes what this person has taken over. What fails goes on waiting for them. */
  async finishForms(uid: string): Promise<void> {
    const held = this.holds.unauthFormSubmissions;
    const own = held().filter((form) => form['uid'] === uid);
    if (!own.length) return;
    const { storeForm } = await import('./guests-form.ts');
    const writes = own.map(async (form) => {
      await storeForm(this.database, this.files, form);
      held.update((forms) => forms.filter((other) => other !== form));
    });
    const failed = (await Promise.allSettled(writes)).find(({ status }) => status === 'rejected');
    if (failed) throw (failed as PromiseRejectedResult).reason;
  }
}
