import { copiesOf } from '#domain/copies';
import { type Data, newId } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { hasOtherAnswers } from '#domain/forms/received';
import { type FormRecord, formsPath, mayCorrect } from '#domain/forms/form';
import type { Business, Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';

/** What staff have received under this id, or its member has sent. What was only saved is nobody else's. */
function sentBefore(documents: Documents, path: string, before: Data | null): Data | null {
  const { business, archive } = copiesOf('formSubmissions', { id: path.slice(path.lastIndexOf('/') + 1) });
  const archived = documents.read(archive!);
  // Staff may have archived what is only saved, too
  const received = archived?.['submitted'] === false ? null : archived;
  if (path === business) return before ?? received;
  return before && before['submitted'] !== false ? before : (documents.read(business) ?? received);
}

/**
 * A member changes what was sent only where its form allows that. Gives what goes by the record from then on, or null where it stays as it
 * was: the same was sent once more.
 */
export function judgeChange(documents: Documents, { path, time, write }: Guarded, before: Data | null, after: Data): Data | null {
  const sent = sentBefore(documents, path, before);
  if (!sent) return {};
  const isChanged = hasOtherAnswers(sent, after);
  const { formId, form, submissionTime } = sent;
  if (!mayCorrect(find(documents, formsPath, formId) as FormRecord | null, form)) {
    if (isChanged) refuse('This has been sent already, and can’t be changed. Please contact staff.');
    // What is archived doesn't come to staff once more, asked otherwise
    if (sent === before || path.startsWith('formSubmissions/')) {
      write(before ? { type: 'set', path, data: before } : { type: 'delete', path });
      return null;
    }
  }
  const sentAt = isChanged ? time : after['submissionTime'] > submissionTime ? after['submissionTime'] : submissionTime;
  // The same answer to another question would be another one
  return { submitted: true, submissionTime: sentAt, ...(formId && { formId }), ...(!isChanged && form && { form }) };
}

/** A form that was corrected and archived again doesn't replace what was archived before. */
export function keepArchived({ documents }: Pick<Business, 'documents'>) {
  documents.guard('formSubmissionArchive/{id}', ({ before, after, write }) => {
    if (!before || !after || textOf(before['form']) === textOf(after['form'])) return;
    const id = newId();
    write({ type: 'set', path: `formSubmissionArchive/${id}`, data: { ...before, id } });
  });
}
