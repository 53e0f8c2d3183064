/*
 * Shows one sent form or one record of an entity form for reading, with a menu to edit or delete
 * it. The address decides which: `id` names the item, `fid` a form and `uid` whose submission it
 * is. Two chains of live reads start there, one ending in `submission`, the other in `object`, and
 * `shown` folds what arrives into a single submission shape that the template, the title and the
 * permissions build on. Editing and deleting branch on whether `submission` has a value.
 */
import { Component, computed, effect, inject, linkedSignal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import type { ActionSheetButton } from '@ionic/angular';
import { withHeldAnswers, withRecord } from '#domain/forms/answers';
import { shownFields } from '#domain/forms/fields';
import { type FormObjectRecord, type FormRecord, type FormSubmissionRecord, formsPath, mayStill, newSubmission } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import { isStaffs, objectsPath } from '#domain/forms/scopes';
import { pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { liveRecord } from '../../core/live-copy';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { FormDataComponent } from '../answering/form-data.component';
import { FormService } from '../form.service';

/** What somebody has sent, or a record of an entity form, to be read. */
@Component({
  selector: 'app-form-submission-detail',
  imports: [FormDataComponent, GoneComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page width="form" [named]="name()">
      <app-navbar
        defaultBack="myforms"
        [utilityEmit]="showEdit()"
        [utilityIcon]="showEdit() ? 'settings' : 'ellipsis-vertical'"
        utilityLabel="Manage"
        (utilityPress)="edit()"
      />
      @if (form(); as form) {
        @if (submission(); as submission) {
          <div class="card">
            <h1>{{ form.name }}</h1>
            <p>{{ date(submission.submissionTime) }}</p>
          </div>
        }
        @for (field of fields(); track field.id) {
          <app-form-data [form]="form" [itemId]="field.id" [uid]="uid()" [rid]="form.object_relevant_relator_id" />
        }
      } @else {
        <app-gone [of]="waiting" icon="document-outline" from="/myforms" own />
      }
    </app-member-page>
  `,
  styles: `
    h1,
    p {
      margin: 0;
    }
    p {
      margin-top: var(--space-4);
      color: var(--muted);
    }
  `,
})
export class FormSubmissionDetailPage {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly forms = inject(FormService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  private readonly query = pageQuery();
  /**
   * Names a submission or a record, depending on the form behind `fid`. Without it both paths stay
   * null and neither item is read.
   */
  private readonly id = () => this.query.get('id');
  private readonly fid = () => this.query.get('fid');

  /**
   * This read has to come before that of the item when there is a `fid`: its `object` tells
   * whether `id` belongs to a submission or to a record.
   */
  private readonly storedForm = liveRecord(() => (this.fid() ? this.database.doc<FormRecord>(`${formsPath}/${this.fid()}`) : null));
  /** An address may name the form of a submission, too, not only that of a record. */
  private readonly isSubmission = computed(() => !this.fid() || (!!this.storedForm() && !this.storedForm()!.object));
  /** Whose it is: staff look at what members have sent. */
  protected readonly uid = computed(() => this.query.get('uid') ?? this.auth.uid());

  /**
   * Null while a form named by `fid` has not arrived, because `isSubmission` is false until then;
   * so a record's id is not looked up among submissions. `?id=a1&uid=u7` without `fid` gives
   * `users/u7/forms/a1`.
   */
  private readonly submissionPath = computed(() =>
    this.isSubmission() && this.id() && this.uid() ? `users/${this.uid()}/forms/${this.id()}` : null,
  );
  protected readonly submission = liveRecord(() =>
    this.submissionPath() ? this.database.doc<FormSubmissionRecord>(this.submissionPath()!) : null,
  );

  private readonly objectForm = computed(() => (this.storedForm()?.object ? this.storedForm()! : null));
  private readonly objectPath = computed(() => {
    // Takes the viewer's own id, not the `uid` of the address, which counts for submissions only.
    const records = this.objectForm() && objectsPath(this.objectForm()!, { uid: this.auth.uid() });
    return records && this.id() ? `${records}/${this.id()}` : null;
  });
  private readonly object = liveRecord(() => (this.objectPath() ? this.database.doc<FormObjectRecord>(this.objectPath()!) : null));

  /**
   * Writable, because the constructor hands it to `checkForDynamicSelectors`. A change of
   * submission, form or record computes it anew and drops what was written; the effect reads form
   * and record too, and so runs again.
   */
  private readonly shown = linkedSignal<FormSubmissionRecord>(() => {
    const [submission, form, object] = [this.submission(), this.objectForm(), this.object()];
    // A submission brings its own form, and that one is shown, not `storedForm`. It is spread into
    // new objects, so that the value of the live read stays as it is.
    if (submission?.form) return { ...submission, form: { ...submission.form, items: withHeldAnswers(submission.form.items) } };
    // A record takes the shape of an unsent submission, so the rest of the page needs no second
    // branch. Until form and record are both there, `form` is null and the template shows
    // `app-gone`.
    return { ...newSubmission(), form: form && object ? withRecord(form, object) : null };
  });
  protected readonly form = computed(() => this.shown().form);
  protected readonly fields = computed(() => (this.form() ? shownFields(this.form()!, this.auth.mygroups()) : []));
  protected readonly waiting = {
    // Before the login status is known there may be no `uid` and so no path to read. Without this
    // check the page would seem to have finished with nothing found.
    loading: () => !this.auth.checkedLoginStatus() || [this.submission, this.storedForm, this.object].some(({ loading }) => loading()),
    error: () => this.submission.error() ?? this.storedForm.error() ?? this.object.error(),
  };

  protected readonly name = computed(() => {
    const [form, objectForm, object] = [this.form(), this.objectForm(), this.object()];
    if (!form) return null;
    // An empty text for a submission, which is why `||` follows below: `??` would let it through
    // as the title.
    const heading = objectForm && object ? recordText(objectForm, object, objectForm.object_heading_property) : '';
    return { name: heading || 'Submission', icon: form.icon || 'document' };
  });

  constructor() {
    // What was sent keeps the options that it had; a record of an entity form has none
    effect(() => {
      // Read outside `untracked`, so these two decide when the effect runs again.
      const [form, object] = [this.objectForm(), this.object()];
      if (!form || !object) return;
      // Untracked because the call gets `shown`: if it read that signal tracked, each write to it
      // could start the effect once more.
      untracked(() => void this.forms.checkForDynamicSelectors(this.shown, this.auth.uid(), form.object_relevant_relator_id));
    });
  }

  /**
   * The form as it is now, next to the copy inside the submission; `mayStill` gets both. It is
   * null for a record, as `submission` is empty then.
   */
  private readonly formToday = live(() => {
    const formId = this.submission()?.formId;
    return formId ? this.database.doc<FormRecord>(`${formsPath}/${formId}`) : null;
  });
  private readonly canEditObject = computed(() => !isStaffs(this.objectForm()?.object_type) || this.auth.entersControls());
  private readonly allowed = computed(() => {
    const form = this.form();
    // Any text in `display`, as in `?display=1`, takes away both actions, whatever the form
    // allows.
    const may = !!form && !this.query.get('display') && (!this.objectForm() || this.canEditObject());
    const today = this.formToday();
    return { edit: may && mayStill('showSubmissionEdit', today, form), delete: may && mayStill('showSubmissionDelete', today, form) };
  });
  protected readonly showEdit = computed(() => this.allowed().edit || this.allowed().delete);

  protected async edit(): Promise<void> {
    // An action that is not allowed leaves `false` in its place, and the filter below takes it
    // out.
    const options: (ActionSheetButton | false)[] = [
      this.allowed().edit && { text: 'Edit', icon: 'brush', handler: () => void this.router.navigateByUrl(this.editRoute()) },
      this.allowed().delete && { text: 'Delete', icon: 'trash', role: 'destructive', handler: () => void this.delete() },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ];
    await this.overlays.choose(
      'Manage',
      options.filter((option) => option !== false),
    );
  }

  private editRoute(): string {
    const submission = this.submission();
    // Record `a1` of form `f3` gives `/objects/f3/a1`. A submission goes by its own `formId`,
    // since `fid` may be absent from its address.
    if (!submission) return `/objects/${this.fid()}/${this.id()}`;
    return `/forms/${submission.formId}?submissionId=${submission.id}&uid=${this.uid()}`;
  }

  /** Staff keep their copy of what was sent. */
  private async delete(): Promise<void> {
    // Path, list and question are fixed before anybody is asked, so a live change while the
    // question is open does not alter what gets deleted.
    const path = this.submission() ? this.submissionPath() : this.objectPath();
    const list = this.submission() ? '/myforms' : `/objects/${this.fid()}`;
    // For a submission `name()` would only say “Submission”, so the form's name is used. An empty
    // one falls back to “this”.
    const question = `Delete “${(this.submission() ? this.form()?.name : this.name()?.name) || 'this'}”?`;
    if (path)
      await this.leaveAfter(
        this.feedback.deleted(question, () => this.database.doc(path).delete()),
        list,
      );
  }
}
