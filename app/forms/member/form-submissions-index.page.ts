/*
 * Lists what the signed-in person has sent, narrowed by a group (`fsgid`), a form (`fsfid`) or
 * both. The live query in `myForms` depends on the user, these inputs and `limit`, and `row` turns
 * each result into a list entry. One toolbar button has two uses: analytics if the chosen form has
 * addresses for it, otherwise a menu of `forms` that leads to the list of one form.
 */
import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type FormRecord, type FormSubmissionRecord, formsPath } from '#domain/forms/form';
import { submissionTitle } from '#domain/forms/records';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** What somebody has sent, the latest first: everything, or what belongs to one collection or form. */
@Component({
  selector: 'form-submissions-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Submissions', icon: 'list-circle' }">
      <app-navbar
        [utilityRoute]="fsfid() ? '/forms/' + fsfid() : null"
        [utilityIcon]="fsfid() ? 'add-circle' : 'ellipsis-vertical'"
        utilityLabel="Fill in again"
        [optionEmit]="analysisUrls().length > 0 || forms().length > 0"
        [optionIcon]="analysisUrls().length ? 'trending-up' : 'search'"
        [optionLabel]="analysisUrls().length ? 'Analytics' : 'Filter'"
        (optionPress)="handleOption()"
      />
      <app-member-list
        none="What you fill in and send appears here."
        from="forms"
        [capitalize]="!!fsfid()"
        [of]="myForms"
        [row]="row"
        [shows]="all"
        [(limit)]="limit"
      />
    </app-member-page>
  `,
})
export class FormSubmissionsIndex {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  readonly fsgid = input<string>();
  readonly fsfid = input<string>();

  private readonly form = live(() => (this.fsfid() ? this.database.doc<FormRecord>(`${formsPath}/${this.fsfid()}`) : null));
  protected readonly analysisUrls = computed(() => this.form()?.analysisUrls ?? []);

  /**
   * The reverse of `form` above: all forms are read only while none is chosen, as they serve the
   * filter menu alone. The empty list as a start lets `forms` filter before anything has arrived.
   */
  private readonly every = live(() => (this.fsfid() ? null : this.database.collection<FormRecord>(formsPath).orderBy('index')), []);
  /** Those by which the list can be narrowed down. */
  protected readonly forms = computed(() =>
    this.every().filter(({ object, collection }) => !object && (!this.fsgid() || collection === this.fsgid())),
  );

  /**
   * Bound both ways to the list. A higher value changes the query in `myForms`, which then asks
   * for more.
   */
  protected readonly limit = signal(10);
  protected readonly myForms = live(() => {
    const uid = this.auth.uid();
    // Without a user the path would contain “null”, so there is no query.
    if (!uid) return null;
    // Each `where` gives back the narrowed query, so its result must be kept.
    let mine = this.database.collection<FormSubmissionRecord>(`users/${uid}/forms`).orderBy('submissionTime', 'desc').limit(this.limit());
    if (this.fsgid()) mine = mine.where('formGroupId', '==', this.fsgid());
    return this.fsfid() ? mine.where('formId', '==', this.fsfid()) : mine;
  });

  /**
   * The query has chosen already, so the list component need not leave anything out.
   */
  protected readonly all = () => true;
  protected readonly row = (submission: FormSubmissionRecord): MemberRow => {
    const sent = this.date(submission.submissionTime);
    // Within one form its name would be the same in each row, so the title leads and the time
    // stands below. Otherwise the time leads and the form's name follows.
    return {
      heading: this.fsfid() ? submissionTitle(this.form(), submission.form) : (sent ?? ''),
      line: this.fsfid() ? sent : submission.form?.name,
      link: `/myforms/form-submission-detail?id=${submission.id}`,
    };
  };

  protected handleOption(): Promise<unknown> {
    // Has to follow the same condition as the icon and label in the template, or the button would
    // do something other than it says.
    return this.analysisUrls().length ? this.feedback.analysisLaunch(this.analysisUrls()) : this.filter();
  }

  private filter() {
    return this.overlays.choose('Filter', [
      ...this.forms().map(({ id, name }) => ({
        text: name ?? '',
        icon: 'play',
        // The choice becomes part of the address; this class keeps no filter state.
        handler: () => void this.router.navigateByUrl(`/myforms/form/${id}`),
      })),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }
}
