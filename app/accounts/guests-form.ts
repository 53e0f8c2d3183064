import type { WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import { phoneIn } from '#domain/forms/fields';
import { setCopies } from '../core/update-copies.ts';
import { withUploads } from '../forms/answer-uploads.ts';
import type { Database } from '../platform/documents/database';
import type { Files } from '../platform/files/files';

const underWay = new Set<unknown>();

/** Writes the forms that this person has taken over. What fails goes on waiting for them. */
export async function finishForms(
  database: Database,
  files: Pick<Files, 'upload'>,
  held: WritableSignal<Data[]>,
  uid: string,
): Promise<{ sent: number; failed: { form: Data; error: unknown }[] }> {
  const own = held().filter((form) => form['uid'] === uid && !underWay.has(form['id']));
  const failed: { form: Data; error: unknown }[] = [];
  const finish = async (form: Data) => {
    underWay.add(form['id']);
    try {
      await storeForm(database, files, form);
      held.update((forms) => forms.filter(({ id }) => id !== form['id']));
    } catch (error) {
      failed.push({ form, error });
    } finally {
      underWay.delete(form['id']);
    }
  };
  await Promise.all(own.map(finish));
  return { sent: own.length - failed.length, failed };
}

/** Staff review a submission in a list of theirs; the member finds it under the same id. */
async function storeForm(database: Database, files: Pick<Files, 'upload'>, { keepsPhone, ...submission }: Data): Promise<void> {
  const { id, uid, form, submissionTime: time } = submission;
  // It may have arrived before, and only the answer got lost: files that are uploaded again would be others
  if (!(await database.doc(`users/${uid}/forms/${id}`).get())) {
    const batch = database.batch();
    const items = await withUploads(files, form.items, { id, uid, name: form.name, time }, batch);
    setCopies(batch, 'formSubmissions', { ...submission, id, form: { ...form, items } });
    await batch.commit();
  }
  const phone = phoneIn(form.items);
  const user = database.doc(`users/${uid}`);
  if (phone && !(keepsPhone && (await user.get())?.['phone'])) await user.update({ phone }).catch((error: unknown) => console.error(error));
}
