import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import { setCopies } from '../core/copies.ts';
import type { Database } from '../platform/documents/database';

/** What a guest does on this device waits here until there is an account. */
export interface GuestHolds {
  unauthSequenceCompletions: WritableSignal<Data[]>;
  unauthFormSubmissions: WritableSignal<Data[]>;
}

/** Whose the forms turn out to be. */
export interface Author {
  uid: string;
  email: string;
  name: string;
  profileImage: string;
  location: string | null;
}

/** Takes what a guest did into the account that they make or sign in to. */
export class GuestWork {
  private readonly database: Database;
  private readonly holds: GuestHolds;

  constructor(database: Database, holds: GuestHolds) {
    this.database = database;
    this.holds = holds;
  }

  async addCartToSignin(uid: string, cart: Data[]): Promise<void> {
    await Promise.all(cart.map((line) => this.database.collection(`users/${uid}/cart`).add(line)));
  }

  addSequenceCompletionToSignin(uid: string): Promise<void> {
    const completions = this.database.collection(`users/${uid}/sequenceCompletions`);
    return this.handOver(this.holds.unauthSequenceCompletions, (run) => completions.add(run));
  }

  addFormSubmissionToSignin(author: Author): Promise<void> {
    return this.handOver(this.holds.unauthFormSubmissions, (submission) => this.addForm(submission, author));
  }

  /** Each record is let go once it is written, so that the next person on this device doesn't get it. One that fails goes on waiting. */
  private async handOver(held: WritableSignal<Data[]>, write: (record: Data) => Promise<unknown>): Promise<void> {
    const writes = held().map(async (record) => {
      await write(record);
      held.update((records) => records.filter((other) => other !== record));
    });
    const failed = (await Promise.allSettled(writes)).find(({ status }) => status === 'rejected');
    if (failed) throw (failed as PromiseRejectedResult).reason;
  }

  /** Staff review a submission in a list of theirs; the member finds it under the same id. */
  private async addForm(submission: Data, author: Author): Promise<void> {
    const batch = this.database.batch();
    setCopies(batch, 'formSubmissions', { ...submission, ...author, id: this.database.newId() });
    await batch.commit();
    const phone = phoneIn(submission);
    const user = this.database.doc(`users/${author.uid}`);
    if (phone) await user.update({ phone }).catch((error: unknown) => console.error(error));
  }
}

/** What was filled into the first item of a form that asks for a phone number. */
function phoneIn({ form }: Data): unknown {
  const asksForPhone = ({ configurations }: Data) => configurations?.some(({ key, value }: Data) => key === 'phone' && value);
  return form?.items?.find((item: Data) => item['value'] && asksForPhone(item))?.value;
}
