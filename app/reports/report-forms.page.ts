/*
 * Shows the archived form submissions of a chosen period as rows that open the submission itself.
 * The frame takes the period and starts the search on the report. The batches that arrive flow
 * through `found` into one computed list, which feeds the number in the title, the rows and the
 * download alike. The source names no `open` collection, so the frame's notice of unarchived
 * records stays away.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { type FormSubmissionRecord, cameLater } from '#domain/forms/form';
import { dateWriter } from '../core/dates';
import { copyAddress } from '../core/live-copy';
import { ListRowComponent } from '../kit/list-row.component';
import { RowsInViewComponent } from '../kit/rows-in-view.component';
import { ReportPageComponent } from './report-page.component';
import { report } from './report';

/** The archived form submissions of a period. */
@Component({
  selector: 'app-report-forms',
  imports: [ListRowComponent, ReportPageComponent, RowsInViewComponent],
  template: `
    <app-report-page
      heading="Forms"
      about="What members have sent in, once you have archived it, by the date on which it was sent."
      [report]="report"
      (export)="report.export(formSubmissions(), 'forms', 'forms')"
    >
      <h2 class="section">Submissions: {{ formSubmissions().length }}</h2>
      @if (formSubmissions().length) {
        <app-rows-in-view class="list" [items]="formSubmissions()" [height]="104">
          <ng-template let-one>
            <app-list-row
              opens
              class="pictures"
              icon="person"
              [image]="one.profileImage"
              [heading]="joined(one.name, one.email) || 'Guest'"
              [line]="joined(one.form?.name, one.status)"
              (press)="open(one)"
            >
              <p>{{ cameLater(one) ? 'Received ' + date(one.receivedAt) : date(one.submissionTime) }}</p>
            </app-list-row>
          </ng-template>
        </app-rows-in-view>
      } @else {
        <p class="card">No form submissions during this period</p>
      }
    </app-report-page>
  `,
})
export class ReportFormsPage {
  protected readonly cameLater = cameLater;
  protected readonly date = dateWriter();
  private readonly router = inject(Router);
  /**
   * `report` injects its services, so it has to be called while the page is being built, as here.
   * The period is matched against `submissionTime`, even where a row shows `receivedAt` instead,
   * so a row can bear a date outside the period.
   */
  protected readonly report = report({ forms: { collection: 'formSubmissionArchive', date: 'submissionTime', follow: true } });
  protected readonly formSubmissions = computed(() => this.report.found<FormSubmissionRecord>('forms'));
  /**
   * Empty parts fall out before joining: a missing name with a status of 'new' gives 'new' without
   * a dash, and two missing parts give '', which lets the heading fall back to 'Guest'.
   */
  protected readonly joined = (...parts: unknown[]) => parts.filter(Boolean).join(' - ');

  /** What a guest has sent, or somebody who has left, is reached from here alone. */
  protected open(submission: FormSubmissionRecord) {
    // The flag below is appended with `&`, so this address has to carry a query already.
    const address = copyAddress('/form-review/form-submission-detail-staff', { ...submission, id: submission.id! });
    return this.router.navigateByUrl(`${address}&archived=true`);
  }
}
