/*
 * Guards writes to form submissions, in staff's collection as well as under each member, and
 * replaces the values that a sender may not decide. A write first passes judgeChange or, for
 * trusted writers, receivedByStaff; what these return is laid over the record together with
 * location, time and status. New forms of members are also counted against the limits of their
 * form. Custom forms have a guard of their own, which only refuses. The protection of signed forms
 * and of sent files is set up at the end.
 */
import type { Data } from '#domain/documents';
import { type FormRecord, type FormSubmissionSettings, formSettingsPath, formsPath, hasStaffCopy } from '#domain/forms/form';
import { opensAgain } from '#domain/forms/limits';
import { firstStatus } from '#domain/status-steps';
import { isOpenToGroups } from '#domain/visibility';
import type { Business, Documents, Guarded } from '../business.ts';
import { find } from '../documents/find.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { refuse } from '../documents/guards.ts';
import { locationOf, zoneOf } from '../locations/location-of.ts';
import { keepSentFiles } from './sent-files.ts';
import { judgeChange, judgeDeletion, keepSigned, receivedByStaff } from './signed.ts';

/** Submissions of forms: the backend sets status, location and the time at which it has got them. */
export async function addForms(business: Business) {
  const { clock, documents } = business;
  const correctSubmission = (write: Guarded, owner: Data = {}) => {
    const { before, after, caller, trusted, correct } = write;
    if (!after) return;
    const kept = trusted ? { receivedAt: receivedByStaff(write, before, after) } : judgeChange(documents, write, before, after);
    // Null means that judgeChange has already put the old record back or removed the new one, so
    // correcting it here would undo that.
    if (!kept) return;
    const now = clock.now();
    // What was kept wins over what was sent. A time that is missing, no Date or still to come
    // becomes now.
    const time: unknown = { ...after, ...kept }['submissionTime'];
    // Staff's queue is sorted by it.
    const submissionTime = time instanceof Date && time <= now ? time : now;
    // The owner's fields come last, so the uid from the path and the time from judgeNumber
    // override what the record says.
    const settled = { ...kept, location: locationOf(documents, { ...after, ...owner }), submissionTime, ...owner };
    // Trusted writes keep a status they bring, and updates without a caller stay as they are.
    // Anything else starts at the first step again, also when a member changes a form.
    if (trusted && (after['status'] || (before && !caller))) return correct(settled);
    const steps = (documents.read(formSettingsPath) as FormSubmissionSettings | null)?.formStatus;
    // the till is staff's
    const own = { archived: false, ...(after['mode'] && { mode: before?.['mode'] ?? null }) };
    correct({ ...settled, status: firstStatus(steps), ...(!trusted && own) });
  };

  // Whatever comes to staff is sent
  documents.guard('formSubmissions/{id}', (write) => correctSubmission(write, write.trusted ? {} : { submitted: true }));
  documents.guard('users/{uid}/forms/{id}', (write) => {
    const { before, after, trusted, params } = write;
    if (!after) return judgeDeletion(documents, write);
    // Limits hold for new forms only; a member at the limit can still change an earlier one.
    correctSubmission(write, { uid: params['uid'], ...(!before && !trusted && judgeNumber(documents, write)) });
  });

  // What somebody wrote in a form that is for others by now stays theirs, and goes on
  documents.guard('users/{uid}/custom/{kind}/{form}/{id}', ({ params: { uid, kind, form: id }, before, trusted }) => {
    const form = !before && !trusted && (find(documents, formsPath, id) as FormRecord | null);
    if (!form) return;
    if (!isOpenToGroups(form, groupsOf(documents, uid!))) refuse('This form is closed to you. What you wrote in it stays.');
    if (form.object_limit !== 1) return;
    // Two are enough to know that there is more than one.
    const kept = documents.query({ collection: `users/${uid}/custom/${kind}/${id}`, where: [], order: [], limit: 2 });
    // It would hide the first
    if (kept.length > 1) refuse('You have filled this in already. Please change that one.');
  });

  await keepSigned(business);
  await keepSentFiles(business);
}

/** Members fill a form in as often as it allows. Gives what that goes by from now on. */
function judgeNumber(documents: Documents, { params, after, time: now }: Guarded): Data {
  const formId: unknown = after!['formId'];
  const form = find(documents, formsPath, formId) as FormRecord | null;
  const { restrictSubmissionNo: most, restrictOnePerDays: days } = form ?? {};
  if (!form || form.object || !(most || days)) return {};
  const { uid, id } = params;
  const where = Object.entries({ formId, uid }).map(([field, value]) => ({ field, op: '==' as const, value }));
  // Who has deleted theirs has sent it all the same
  const received = hasStaffCopy(form) ? ['formSubmissions', 'formSubmissionArchive'] : [];
  // The path already names the member here, so only the form is asked for; staff's collections
  // need the uid too.
  const own = documents.query({ collection: `users/${uid}/forms`, where: where.slice(0, 1), order: [] });
  const all = [...own, ...received.flatMap((collection) => documents.query({ collection, where, order: [] }))];
  // One form can turn up as the member's copy, staff's copy and an archived earlier version. With
  // ids a, a and x (earlierOf a) it counts once, and not at all when a itself is being written.
  const others = [...new Map(all.map((one) => [(one['earlierOf'] ?? one['id']) as string, one])).values()].filter(
    (one) => ![one['id'], one['earlierOf']].includes(id),
  );
  if (most && others.length >= most) refuse(`You have reached the submission limit for this form of ${most} times.`);
  // A limit on the number goes before one on days: with both set, the days aren't looked at.
  if (most || !days) return {};
  const zone = zoneOf(documents, { ...after, uid });
  if (others.some(({ submissionTime: last }) => last instanceof Date && opensAgain(last, days, zone) > now))
    refuse(`This form can only be submitted every ${days} days.`);
  // The next wait is counted from this time, so an earlier one from the app would shorten it.
  return { submissionTime: now };
}
