import { copiesOf } from '#domain/copies';
import { type Data, newId } from '#domain/documents';
import { isMap, textOf } from '#domain/encoding';
import { hasOtherAnswers } from '#domain/forms/received';
import { type FormRecord, formsPath, isSaved, laterRights, mayStill } from '#domain/forms/form';
import type { Business, Documents, Guarded } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';

const closing = 'what was sent before its form was closed';
const day = 24 * 60 * 60 * 1000;

const formOf = (documents: Documents, { formId }: Data) => find(documents, formsPath, formId) as FormRecord | null;

/** What staff have received under this id, or its member has sent. What was only saved is nobody else's. */
function sentBefore(documents: Documents, path: string, before: Data | null): Data | null {
  const { business, archive } = copiesOf('formSubmissions', { id: path.slice(path.lastIndexOf('/') + 1) });
  const archived = documents.read(archive!);
  // Staff may have archived what is only saved, too
  const received = archived?.['submitted'] === false ? null : archived;
  if (path === business) return before ?? received;
  return before && before['submitted'] !== false ? before : (documents.read(business) ?? received);
}

/** Which form somebody has filled in, and what they may do with it later, is for the business to say: an app could name any. */
function asForm(sent: unknown, { id = null, name = null, ...form }: Partial<FormRecord>): Data {
  const rights = laterRights.map((right) => [right, form[right] !== false]);
  return isMap(sent) ? { form: { ...sent, id, name, ...Object.fromEntries(rights) } } : {};
}

/**
 * A member changes what was sent only where its form allows that. Gives what goes by the record from then on, or null where it stays as it
 * was: the same was sent once more.
 */
export function judgeChange(documents: Documents, { path, time, write }: Guarded, before: Data | null, after: Data): Data | null {
  const sent = sentBefore(documents, path, before);
  if (!sent) {
    const own = formOf(documents, after);
    const isSent = !before && own && !isSaved(own);
    return {
      receivedAt: time,
      ...(isSent && { submitted: true }),
      ...asForm(after['form'], own ?? { ...after['form'], showSubmissionEdit: false }),
    };
  }
  const isChanged = hasOtherAnswers(sent, after);
  const { formId, form, submissionTime, receivedAt = null } = sent;
  if (!mayStill('showSubmissionEdit', formOf(documents, sent), form)) {
    if (isChanged) refuse('This has been sent already, and can’t be changed. Please contact staff.');
    // What is archived doesn't come to staff once more, asked otherwise
    if (sent === before || path.startsWith('formSubmissions/')) {
      write(before ? { type: 'set', path, data: before } : { type: 'delete', path });
      return null;
    }
  }
  const its = { submitted: true, ...(formId && { formId }) };
  if (isChanged) return { ...its, submissionTime: time, receivedAt: time, ...asForm(after['form'], form ?? after['form']) };
  const sentAt = after['submissionTime'] > submissionTime ? after['submissionTime'] : submissionTime;
  // The same answer to another question would be another one
  return { ...its, submissionTime: sentAt, receivedAt, ...(form && { form }) };
}

/** The same for what staff write. What they bring back from the archive may be from before that was noted. */
export function receivedByStaff({ caller, time }: Guarded, before: Data | null, after: Data): Date | null {
  const known = after['receivedAt'] ?? before?.['receivedAt'] ?? null;
  if (!caller) return known;
  if (before) return hasOtherAnswers(before, after) ? time : known;
  const filledIn: unknown = after['submissionTime'];
  return known ?? (filledIn instanceof Date && time.getTime() - filledIn.getTime() > day ? null : time);
}

/** What was sent, and can't be changed by its member, as a waiver. */
export const isSigned = (record: Data | null): boolean =>
  !!record && record['submitted'] !== false && isMap(record['form']) && !mayStill('showSubmissionEdit', null, record['form']);

/** Members delete their copy where its form allows that. What they have signed stays with the business, also where nobody reviews it. */
export function judgeDeletion(documents: Documents, { params, before, caller, trusted, write }: Guarded) {
  const sent = before!;
  if (!trusted && !mayStill('showSubmissionDelete', formOf(documents, sent), sent['form']))
    refuse('This can’t be deleted. Please contact staff.');
  // Staff know what they delete
  if (!isSigned(sent) || (trusted && caller)) return;
  const { business, archive } = copiesOf('formSubmissions', { id: params['id']! });
  if (documents.read(business) || documents.read(archive!)) return;
  write({ type: 'set', path: archive!, data: { ...sent, id: params['id'], archived: true, profileImage: null } });
}

/** What was sent stays as it was when its form is opened to changes later, or merged into one that is. */
export async function keepSigned(business: Business) {
  const { clock, documents, jobs } = business;

  const close = (id: string) => jobs.schedule({ kind: closing, key: id, at: clock.now(), data: { id } });
  jobs.handle(closing, async ({ id }) => {
    for (const collection of ['forms', 'formSubmissions', 'formSubmissionArchive']) {
      const where = [{ field: 'formId', op: '==' as const, value: id }];
      for (const path of await documents.seek({ collection, group: collection === 'forms', where, order: [] })) {
        const form: unknown = documents.read(path)?.['form'];
        if (isMap(form) && form['showSubmissionEdit'] !== false)
          await documents.write([{ type: 'update', path, changes: [[['form', 'showSubmissionEdit'], false]] }]);
      }
    }
  });
  const isClosed = (form: Data | null) => form?.['showSubmissionEdit'] === false;
  documents.react(
    'forms closed to changes',
    `${formsPath}/{id}`,
    ({ params }) => close(params['id']!),
    ({ before, after }) => isClosed(after) && !isClosed(before),
  );

  // A form that was corrected and archived again doesn't replace what was archived before
  documents.guard('formSubmissionArchive/{id}', ({ before, after, caller, params, write }) => {
    if (!caller || !before || !after || textOf(before['form']) === textOf(after['form'])) return;
    const id = newId();
    write({ type: 'set', path: `formSubmissionArchive/${id}`, data: { ...before, id, earlierOf: params['id'] } });
  });

  await changeDataOnce(business, 'forms:closed to changes', async () => {
    for (const path of await documents.seek({ collection: formsPath, where: [], order: [] }))
      if (isClosed(documents.read(path))) await close(path.slice(formsPath.length + 1));
  });
}
