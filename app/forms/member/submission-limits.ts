/*
 * Works out whether somebody has used up what a form allows, by a number of submissions or by days
 * between them. `isLimited` gates both live reads, `earlier` merges their results, and the two
 * checks count or date them.
 */
import { type Signal, computed, inject } from '@angular/core';
import { type FormSubmissionRecord, hasStaffCopy } from '#domain/forms/form';
import { opensAgain } from '#domain/forms/limits';
import { homeZone } from '#domain/home-zone';
import { everyMinute } from '../../core/clock';
import { live } from '../../core/live';
import { returnTimeRelative } from '../../kit/relative-time';
import { DATABASE } from '../../platform/hosts';

/** How often somebody may fill in a form, and whether they have. Nothing holds up an edit, or another try of what has arrived. */
export function submissionLimits(submission: Signal<FormSubmissionRecord>, uid: Signal<string | null>, sentAs: Signal<string | null>) {
  const database = inject(DATABASE);
  const count = computed(() => submission().form?.restrictSubmissionNo || 0);
  // The number goes first: if a form sets both, the days become 0 and have no effect.
  const days = computed(() => (count() ? 0 : submission().form?.restrictOnePerDays || 0));
  const isLimited = computed(() => !!uid() && !submission().id && !submission().form?.object && count() + days() > 0);
  const formId = computed(() => submission().form?.id ?? null);
  const isReceived = computed(() => isLimited() && hasStaffCopy(submission().form!));

  const stored = live(() => {
    if (!isLimited()) return null;
    const mine = database.collection<FormSubmissionRecord>(`users/${uid()}/forms`).where('formId', '==', formId());
    // Reads one more than needed, because `earlier` takes out the one sent as `sentAs`: 4 for a
    // count of 3, and 2 for days.
    return mine.orderBy('submissionTime', 'desc').limit((count() || 1) + 1);
  }, []);
  // Who has deleted theirs has sent it all the same
  const received = live(() => {
    if (!isReceived()) return null;
    return database.collection<FormSubmissionRecord>('formSubmissions').where('uid', '==', uid()).where('formId', '==', formId());
  }, []);
  const earlier = computed(() => {
    // One entry for each id, so a submission found in both places counts once. The stored one
    // comes later and wins.
    const all = new Map([...received(), ...stored()].map((one) => [one.id, one]));
    const others = [...all.values()].filter(({ id }) => id !== sentAs());
    return others.toSorted((one, other) => Number(other.submissionTime) - Number(one.submissionTime));
  });

  const failsNoSubmissionCheck = computed(() => isLimited() && count() > 0 && earlier().length >= count());
  const failsIntervalCheck = computed(() => {
    const [last] = isLimited() && days() ? earlier() : [];
    // The latest one blocks only while its reopening time lies after `everyMinute()`; at that very
    // minute it no longer does.
    return last?.submissionTime && opensAgain(last.submissionTime, days(), homeZone()) > everyMinute() ? last : null;
  });
  return {
    checking: computed(() => stored.loading() || received.loading()),
    failsNoSubmissionCheck,
    failsIntervalCheck,
    lastSubmission: computed(() => returnTimeRelative(failsIntervalCheck()?.submissionTime)),
  };
}
