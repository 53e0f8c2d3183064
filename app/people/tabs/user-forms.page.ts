/*
 * Lists what a member has to do with forms, in one of two ways that the page's query parameters
 * choose between. With `type=form` it shows submissions, narrowed to one form if there is a
 * `formId`. Otherwise it shows the records that an entity form keeps of the member, at a path that
 * depends on the form. Both kinds become rows of the same shape in `listed`, and the source that
 * isn't wanted has a null query. Submissions can also be exported.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type FormObjectRecord, type FormRecord, type FormSubmissionRecord, formsPath } from '#domain/forms/form';
import { recordText, sortedRecords } from '#domain/forms/records';
import { objectsPath } from '#domain/forms/scopes';
import { asTitle } from '#domain/users';
import { copyAddress } from '../../core/live-copy';
import { dataExport } from '../../core/data-export';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { timeBadge } from '../../kit/relative-time';
import { type UserRow, UserTabComponent } from '../user-tab.component';

/**
 * How many submissions are read at first. Records of an entity form are read without a limit.
 */
const page = 50;

/** What a member has sent with a form or, of an entity form, the records that it keeps of them. */
@Component({
  selector: 'app-user-forms',
  imports: [EmptyComponent, IonFab, IonFabButton, IonIcon, UserTabComponent],
  template: `
    <app-user-tab
      [heading]="asTitle(form()?.name) || 'Forms'"
      [member]="member"
      [add]="isSent() || !formId() ? null : '/objects/' + formId() + '/add?uid=' + member.uid"
      [sells]="isSent() && formId() ? 'form' : null"
      [of]="isPrivate() ? undefined : listed"
      [row]="rowOf"
      [none]="isSent() ? 'What this member sends in appears here.' : 'Records about this member appear here.'"
      [capitalize]="!isSent()"
      [(limit)]="limit"
    >
      <div>
        @if (isPrivate()) {
          <app-empty
            icon="lock-closed-outline"
            heading="Theirs alone"
            line="Only the member sees what is kept here. You can still add to it."
          />
        }
      </div>
      <ion-fab slot="fixed" vertical="bottom" horizontal="end" [hidden]="!isSent() || !formId()">
        <ion-fab-button color="light" aria-label="Export" (click)="analyseData()">
          <ion-icon name="cloud-download" aria-hidden="true" />
        </ion-fab-button>
      </ion-fab>
    </app-user-tab>
  `,
})
export class UserFormsPage {
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly exportData = dataExport();
  private readonly feedback = inject(UiFeedbackService);
  protected readonly member = memberOfPage();
  protected readonly formId = computed(() => this.member.query.get('formId'));
  protected readonly isSent = computed(() => this.member.query.get('type') === 'form');

  /**
   * Without a `formId` there is no form to read, which is normal when submissions of different
   * forms are listed together.
   */
  protected readonly form = live(() => (this.formId() ? this.database.doc<FormRecord>(`${formsPath}/${this.formId()}`) : null));
  /**
   * For these the tab gets no list and a notice appears instead. Staff can still add a record.
   */
  protected readonly isPrivate = computed(() => !this.isSent() && this.form()?.object_type === 'user');

  /**
   * A function, so that the list and the export build on the same query: the list puts a limit on
   * it, the export doesn't.
   */
  private readonly sent = () => {
    const sent = this.database.collection<FormSubmissionRecord>(`users/${this.member.uid}/forms`).orderBy('submissionTime', 'desc');
    return this.formId() ? sent.where('formId', '==', this.formId()) : sent;
  };
  protected readonly limit = signal<number | undefined>(page);
  private readonly userForms = live(() => (this.isSent() ? this.sent().limit(this.limit()!) : null), []);

  /**
   * Null until the form has arrived and for types that `isOfMember` turns down. `userObjects` then
   * makes no query, so records that are the member's alone aren't read here.
   */
  private readonly objects = computed(() => {
    const form = this.form();
    return !this.isSent() && form && isOfMember(form) ? objectsPath(form, this.member) : null;
  });
  private readonly userObjects = live(() => (this.objects() ? this.database.collection<FormObjectRecord>(this.objects()!) : null), []);

  /**
   * Picks the source on show, so that loading and errors of the unused one don't count.
   */
  private readonly found = () => (this.isSent() ? this.userForms : this.userObjects);
  /**
   * `submission` and `object` are declared further down. That works because a computed runs when
   * it is first read and not while the fields are being set.
   */
  protected readonly listed = Object.assign(
    computed(() => {
      const form = this.form();
      // Records can't be sorted or named without their form. Until it is there, `userForms` stands
      // in, which is empty in this case as its query is null.
      return this.isSent() || !form ? this.userForms().map(this.submission) : sortedRecords(form, this.userObjects()).map(this.object);
    }),
    {
      loading: () => this.form.loading() || this.found().loading(),
      error: () => this.form.error() ?? this.found().error(),
    },
  );
  /**
   * The rows are finished in `listed`, so there is nothing left to convert.
   */
  protected readonly rowOf = (row: UserRow & { id: string | null }) => row;

  /**
   * Shows the time of receipt where there is one, and otherwise the time of submission by which
   * the query sorts.
   */
  private readonly submission = (submission: FormSubmissionRecord) => ({
    id: submission.id,
    heading: asTitle(submission.form?.name),
    note: submission.status,
    badges: [timeBadge(submission.receivedAt ?? submission.submissionTime)],
    mark: { icon: 'checkmark', label: 'Filled in' },
    link: copyAddress('/form-review/form-submission-detail-staff', { id: submission.id!, uid: this.member.uid }),
    actions: [this.deletion(`users/${this.member.uid}/forms/${submission.id}`, asTitle(submission.form?.name), 'start')],
  });

  private readonly object = (object: FormObjectRecord) => {
    // `listed` calls this just when the form is there, which is what the `!` relies on.
    const form = this.form()!;
    const text = (key: string | null) => recordText(form, object, key);
    // Falls back to the form's name when the heading property yields no text, so the row and the
    // question before deleting still have a name.
    const heading = text(form.object_heading_property) || (form.name ?? '');
    return {
      id: object.id,
      heading,
      line: text(form.object_subheading_property),
      link: `/objects/${this.formId()}/${object.id}?uid=${this.member.uid}`,
      actions: [this.deletion(`${this.objects()}/${object.id}`, heading)],
    };
  };

  /**
   * Shared by both kinds of row. The path is settled when the row is made, while the deletion
   * itself waits for a press and goes through the question.
   */
  private readonly deletion = (path: string, name: string, side?: 'start') => ({
    side,
    icon: 'trash',
    label: 'Delete',
    press: () => this.feedback.deleted(`Delete “${name}”?`, () => this.database.doc(path).delete()),
  });

  /** All of them, also those that the list hasn't come to yet. */
  protected async analyseData() {
    // Read once and not live. The same promise is handed to `saved` and awaited again for its
    // records, so this causes no second read.
    const sent = this.sent().get();
    // A form called “Intake” gives “forms_intake”. If its name isn't known, the id takes its
    // place.
    const name = this.form()?.name?.toLowerCase() ?? this.formId();
    if (await this.feedback.saved(sent)) await this.exportData(await sent, 'forms', `forms_${name}`);
  }
}

/** Others are the business's own, or belong to their member alone. */
const isOfMember = ({ object_type }: FormRecord) => object_type === 'staff_user' || object_type === 'user_display';
