import { Service, inject } from '@angular/core';
import { type Data, newId } from '#domain/documents';
import { withStoredAnswers } from '#domain/forms/answers';
import { phoneIn, sentFields } from '#domain/forms/fields';
import { type FormRecord, type FormSubmissionRecord, isSaved } from '#domain/forms/form';
import { type UserRecord, toldName } from '#domain/user-records';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { setCopies } from '../core/update-copies';
import { DATABASE } from '../platform/hosts';
import { RewardProgramsService } from '../rewards/reward-programs.service';

/** Stores what somebody has filled in, and does what follows from it. */
@Service()
export class FormSubmissionService {
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly rewards = inject(RewardProgramsService);

  /** Gives the record's id once it is stored. Without a `uid` it waits on this device for an account. */
  async store(filled: FormSubmissionRecord, uid: string | null): Promise<string> {
    const form = { ...filled.form!, items: sentFields(filled.form!.items) };
    const saved = isSaved(form);
    const record = {
      ...filled,
      ...(uid && (await this.addUserDetails(uid))),
      id: filled.id ?? newId(),
      // The form may have been merged into another since
      formId: filled.formId ?? form.id,
      formGroupId: form.collection,
      form: saved || !uid ? form : { ...form, items: withStoredAnswers(form.items) },
      submissionTime: new Date(),
      submitted: !saved || filled.submitted,
      // The backend knows the first one
      status: null,
    };
    if (!uid) {
      // Of a form that is taken only once, the first one would keep out the corrected one
      const isOne = form.restrictSubmissionNo ? form.restrictSubmissionNo === 1 : !!form.restrictOnePerDays;
      const isReplaced = (one: Data) => one['id'] === record.id || (isOne && !one['uid'] && one['formId'] === form.id);
      this.auth.unauthFormSubmissions.update((waiting) => [...waiting.filter((one) => !isReplaced(one)), record]);
    } else if (saved) {
      await this.database.doc(`users/${uid}/forms/${record.id}`).set(record);
    } else {
      const batch = this.database.batch();
      setCopies(batch, 'formSubmissions', record);
      await batch.commit();
    }
    if (!saved) this.analytics.sendEvent('form_submission', form.id ?? '', null, null, { form_id: form.id });
    return record.id;
  }

  private async addUserDetails(uid: string) {
    const user = await this.database.doc<UserRecord>(`users/${uid}`).get();
    const { email = null, photo, activeLocation = null } = user ?? {};
    const name = toldName(user) || null;
    // Staff look for it where they work on this device
    return { uid, email, name, profileImage: photo || null, location: this.auth.knownLocation() ?? activeLocation };
  }

  /**
   * Nobody has to wait for any of it, and what fails leaves the rest alone: the form is stored. What was filled in `before` and is corrected
   * may hold a phone number that is no longer right.
   */
  followUp(form: FormRecord, before: FormRecord | null, uid: string, id: string): void {
    const phone = phoneIn(sentFields(form.items));
    const isNew = phone && phone !== phoneIn(before?.items ?? []);
    const follows = [isNew && this.database.doc(`users/${uid}`).update({ phone }), this.rewards.earnFor('forms', id, uid)];
    for (const one of follows) Promise.resolve(one).catch((error: unknown) => console.error(error));
  }
}
