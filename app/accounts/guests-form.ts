import type { Data } from '#domain/documents';
import { phoneIn } from '#domain/forms/fields';
import { setCopies } from '../core/update-copies.ts';
import { withUploads } from '../forms/answer-uploads.ts';
import type { Database } from '../platform/documents/database';
import type { Files } from '../platform/files/files';

/** Staff review a submission in a list of theirs; the member finds it under the same id. */
export async function storeForm(database: Database, files: Pick<Files, 'upload'>, submission: Data): Promise<void> {
  const { id, uid, form, submissionTime: time } = submission;
  // It may have arrived before, and only the answer got lost: files that are uploaded again would be others
  if (!(await database.doc(`users/${uid}/forms/${id}`).get())) {
    const batch = database.batch();
    const items = await withUploads(files, form.items, { id, uid, name: form.name, time }, batch);
    setCopies(batch, 'formSubmissions', { ...submission, id, form: { ...form, items } });
    await batch.commit();
  }
  const phone = phoneIn(form.items);
  if (phone)
    await database
      .doc(`users/${uid}`)
      .update({ phone })
      .catch((error: unknown) => console.error(error));
}
