import type { Data } from '#domain/documents';
import type { Database } from '../platform/documents/database';

/** Whose the forms of a guest are, once there is an account. */
export interface Author {
  uid: string;
  email: string;
  name: string;
  profileImage: string;
  location: string | null;
}

/** What waits on this device for an account. */
interface Held {
  (): Data[];
  update(change: (records: Data[]) => Data[]): void;
}

/**
 * Writes what waits. Each record is let go once it is written, so that the next person on this device doesn't get it;
 * one that fails goes on waiting.
 */
export async function handOver(held: Held, write: (record: Data) => Promise<unknown>): Promise<void> {
  await Promise.all(
    held().map((record) =>
      write(record).then(
        () => held.update((records) => records.filter((other) => other !== record)),
        (error: unknown) => console.error(error),
      ),
    ),
  );
}

/** Staff review a submission in a list of theirs; the member finds it under the same id. */
export async function writeSubmission(database: Database, submission: Data, author: Author): Promise<void> {
  const record = { ...submission, ...author, id: database.newId() };
  const batch = database.batch().set(`users/${author.uid}/forms/${record.id}`, record);
  if (!submission['form']?.noReview) batch.set(`formSubmissions/${record.id}`, record);
  await batch.commit();
  const phone = phoneIn(submission);
  if (phone) await database.doc(`users/${author.uid}`).update({ phone });
}

/** What was filled into the first item of a form that asks for a phone number. */
function phoneIn({ form }: Data): unknown {
  const asksForPhone = ({ configurations }: Data) => configurations?.some(({ key, value }: Data) => key === 'phone' && value);
  return form?.items?.find((item: Data) => item['value'] && asksForPhone(item))?.value;
}
