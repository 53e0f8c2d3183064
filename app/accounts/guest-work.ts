import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';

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
  profileImage: string | null;
  location: string | null;
  /** Who has had an account before has told their phone number there. */
  keepsPhone?: true;
}

/** Says whose it is what a guest did here. `finishForms` and `FinishedRuns` then store it. */
export class GuestWork {
  private readonly holds: GuestHolds;

  constructor(holds: GuestHolds) {
    this.holds = holds;
  }

  /** Drops what still belongs to nobody: all of it, or one thing. */
  forget(id?: string): void {
    const stays = (one: Data) => !!one['uid'] || (id !== undefined && one['id'] !== id);
    for (const held of [this.holds.unauthFormSubmissions, this.holds.unauthSequenceCompletions]) held.update((all) => all.filter(stays));
  }

  addSequenceCompletionToSignin(uid: string): void {
    this.holds.unauthSequenceCompletions.update((runs) => runs.map((run) => (run['uid'] ? run : { ...run, uid })));
  }

  /** From here on they are this person's, also if the connection breaks and somebody else is the next to sign in. */
  addFormSubmissionToSignin(author: Author): void {
    this.holds.unauthFormSubmissions.update((forms) => forms.map((form) => (form['uid'] ? form : { ...form, ...author })));
  }
}
