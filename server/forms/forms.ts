import type { Data } from '#domain/documents';
import { type FormRecord, type FormSubmissionSettings, formSettingsPath, formsPath } from '#domain/forms/form';
import { firstStatus } from '#domain/status-steps';
import type { Business, Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { locationOf } from '../locations/location-of.ts';

/** Submissions of forms: the backend sets status, location and time. */
export function addForms({ clock, documents }: Business) {
  const correctSubmission = ({ after, trusted, correct }: Guarded, owner: Data = {}) => {
    if (!after) return;
    const now = clock.now();
    const time: unknown = after['submissionTime'];
    // Staff's queue is sorted by it.
    const submissionTime = time instanceof Date && time <= now ? time : now;
    const settled = { location: locationOf(documents, { ...after, ...owner }), submissionTime, ...owner };
    if (trusted && after['status']) return correct(settled);
    const steps = (documents.read(formSettingsPath) as FormSubmissionSettings | null)?.formStatus;
    correct({ ...settled, status: firstStatus(steps), ...(!trusted && { archived: false }) });
  };

  documents.guard('formSubmissions/{id}', (write) => correctSubmission(write));
  documents.guard('users/{uid}/forms/{id}', (write) => {
    const { before, after, trusted, params } = write;
    correctSubmission(write, { uid: params['uid'], ...(after && !before && !trusted && judgeNumber(documents, write, after['formId'])) });
  });
}

/** Members fill a form in as often as it allows. Gives what that goes by from now on. */
function judgeNumber(documents: Documents, { params, time: now }: Guarded, formId: unknown): Data {
  const form = find(documents, formsPath, formId) as FormRecord | null;
  const { restrictSubmissionNo: most, restrictOnePerDays: days } = form ?? {};
  if (!form || form.object || !(most || days)) return {};
  const where = [{ field: 'formId', op: '==' as const, value: formId }];
  const others = documents.query({ collection: `users/${params['uid']}/forms`, where, order: [] }).filter(({ id }) => id !== params['id']);
  if (most && others.length >= most) refuse(`You have reached the submission limit for this form of ${most} times.`);
  if (most || !days) return {};
  const since = now.getTime() - days * 24 * 60 * 60 * 1000;
  if (others.some(({ submissionTime }) => submissionTime >= since)) refuse(`This form can only be submitted every ${days} days.`);
  return { submissionTime: now };
}
