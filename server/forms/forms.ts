import type { Data } from '#domain/documents';
import { type FormSubmissionSettings, formSettingsPath } from '#domain/forms/form';
import { firstStatus } from '#domain/status-steps';
import type { Business, Guarded } from '../business.ts';
import { locationOf } from '../locations/location-of.ts';

/** Members fill forms in. How far a submission has come is for staff to say, and each stands in the queue of a location. */
export function addForms({ clock, documents }: Business) {
  const correctSubmission = ({ after, trusted, correct }: Guarded, owner: Data = {}) => {
    if (!after) return;
    const now = clock.now();
    const time: unknown = after['submissionTime'];
    // Staff read the queue by it, the newest first
    const submissionTime = time instanceof Date && time <= now ? time : now;
    const settled = { ...owner, location: locationOf(documents, { ...after, ...owner }), submissionTime };
    if (trusted && after['status']) return correct(settled);
    const steps = (documents.read(formSettingsPath) as FormSubmissionSettings | null)?.formStatus;
    correct({ ...settled, status: firstStatus(steps), ...(!trusted && { archived: false }) });
  };

  documents.guard('formSubmissions/{id}', (write) => correctSubmission(write));
  documents.guard('users/{uid}/forms/{id}', (write) => correctSubmission(write, { uid: write.params['uid'] }));
}
