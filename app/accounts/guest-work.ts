import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import { phoneIn } from '#domain/forms/fields';
import { isMap } from '#domain/values';
import { setCopies } from '../core/copies.ts';
import type { Batch, Database } from '../platform/documents/database';
import type { Files } from '../platform/files/files';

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
  private readonly files: Pick<Files, 'upload'>;
  private readonly holds: GuestHolds;

  constructor(database: Database, files: Pick<Files, 'upload'>, holds: GuestHolds) {
    this.database = database;
    this.files = files;
    this.holds = holds;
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
    const writes = held()
      .filter((form) => form['uid'] === uid)
      .map(async (form) => {
        await this.addForm(form);
        held.update((forms) => forms.filter((other) => other !== form));
      });
    const failed = (await Promise.allSettled(writes)).find(({ status }) => status === 'rejected');
    if (failed) throw (failed as PromiseRejectedResult).reason;
  }

  /** Staff review a submission in a list of theirs; the member finds it under the same id. A second attempt writes the same again. */
  private async addForm(submission: Data): Promise<void> {
    const { id, uid, form } = submission;
    const batch = this.database.batch();
    const items: Data[] = [];
    for (const item of form.items) items.push(await this.withUploads(item, batch, submission));
    setCopies(batch, 'formSubmissions', { ...submission, id, form: { ...form, items } });
    await batch.commit();
    const phone = phoneIn(form.items);
    if (phone)
      await this.database
        .doc(`users/${uid}`)
        .update({ phone })
        .catch((error: unknown) => console.error(error));
  }

  /** Guests' pictures and files travel in their answers. From now on they lie with the member's others. */
  private async withUploads(item: Data, batch: Batch, { id, uid, form, submissionTime }: Data): Promise<Data> {
    let count = 0;
    const stored = async (value: unknown): Promise<unknown> => {
      if (Array.isArray(value)) return Promise.all(value.map(stored));
      if (isMap(value))
        return Object.fromEntries(await Promise.all(Object.entries(value).map(async ([key, one]) => [key, await stored(one)])));
      if (typeof value !== 'string' || !value.startsWith('data:')) return value;
      const path = `users/${uid}/media/${id}-${item['id']}-${count++}`;
      const url = await this.files.upload(path, value);
      const type = value.startsWith('data:image/') ? 'image' : 'file';
      batch.set(path, { name: form.name ?? '', url, type, time: submissionTime });
      return url;
    };
    return item['type'] === 'signature' ? item : { ...item, value: await stored(item['value']) };
  }
}
