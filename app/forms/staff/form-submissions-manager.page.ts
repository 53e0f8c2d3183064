/*
 * Lists submitted forms from a queue that the status flow provides. The status filter writes into
 * that queue through a two-way binding, and the template draws whatever the queue then shows.
 * Pressing a row leads to the detail page. Archiving all goes back to the flow for the full list,
 * asks for consent, and hands that list over.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import type { FormSubmissionRecord } from '#domain/forms/form';
import { keptName } from '#domain/user-records';
import { asTitle } from '#domain/users';
import type { Help } from '../../kit/editor-help.modal';
import { dateWriter } from '../../core/dates';
import { copyAddress } from '../../core/live-copy';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { ShowMoreComponent } from '../../kit/show-more.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { StatusFilterComponent } from '../../statuses/status-filter.component';
import { statusFlow } from '../../statuses/status-flow';

/**
 * Adds the id by which the template tracks its rows.
 */
type Submission = FormSubmissionRecord & { id: string };

const help: Help = {
  paragraphs: [
    'Welcome to the submissions manager',
    'Here you review and manage the forms that members have submitted at your location.',
    'Each row shows the name of the member, the form, when it was sent, and the status that the submission has reached.',
    'Press a status to see only the submissions that stand there. The :close: button shows all of them again.',
    'Press a submission to see its answers, to move it on to the next status, or to archive it.',
    'The :archive-outline: button at the top right archives all the submissions that are listed.',
    'If you have any questions, press below to watch extensive video lessons on forms.',
  ],
  lessons: 'forms',
};

/** What members of this location have handed in, the newest first, until it is archived. */
@Component({
  selector: 'form-submissions-manager',
  imports: [EmptyComponent, IonButton, IonIcon, IonList, ListRowComponent, ShowMoreComponent, StaffPageComponent, StatusFilterComponent],
  template: `
    <app-staff-page heading="Form submissions" badge="Manager" [place]="queue.place()" backTo="/controls" [help]="help">
      <ion-button actions fill="clear" aria-label="Archive all" [disabled]="!queue.shown().length" (click)="archiveAll()">
        <ion-icon slot="icon-only" name="archive-outline" aria-hidden="true" />
      </ion-button>
      <ng-container ngProjectAs="[top]">
        @if (flow.steps()?.length) {
          <app-status-filter [steps]="flow.steps()!" [(status)]="queue.status" />
        }
      </ng-container>
      @if (queue.shown().length) {
        <ion-list>
          @for (submission of queue.shown(); track submission.id) {
            <app-list-row
              opens
              class="pictures"
              icon="person"
              [image]="submission.profileImage"
              [heading]="(submission.status ? asTitle(submission.status) + ' - ' : '') + keptName(submission.name || submission.email)"
              [line]="submission.form?.name"
              (press)="seeFormDetail(submission)"
            >
              <p>{{ date(submission.submissionTime) }}</p>
            </app-list-row>
          }
        </ion-list>
        <app-show-more [of]="queue" />
      } @else {
        <app-empty [of]="queue" icon="checkbox-outline" line="What members fill in appears here until it is archived." />
      }
    </app-staff-page>
  `,
})
export class FormSubmissionsManager {
  /**
   * Used with keptName for the heading of a row. A submission with the status "ready" gets
   * asTitle("ready"), then " - ", then the name; one without a status gets the name alone. Where
   * the name is empty, the email takes its place.
   */
  protected readonly asTitle = asTitle;
  protected readonly date = dateWriter();
  protected readonly keptName = keptName;
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  protected readonly help = help;
  /**
   * Its steps may be missing or empty, and the template then leaves out the status filter.
   */
  protected readonly flow = statusFlow('formSubmissions');

  /**
   * The page keeps no list of its own. The rows, the filter, the empty state, the show-more
   * control and the disabled state of the archive button all read this one queue, so they agree
   * with each other.
   */
  protected readonly queue = this.flow.queue<Submission>('submissionTime');

  /**
   * Passes the whole submission to copyAddress, not just its id. The detail page gets its record
   * through copyOfPage from the same module, so the two belong together.
   */
  protected seeFormDetail(submission: Submission) {
    return this.router.navigateByUrl(copyAddress('/form-review/form-submission-detail-staff', submission));
  }

  /**
   * Works on what the flow finds for queue.all and not on the rows in queue.shown(). With 12
   * found, the question speaks of 12 submissions, and those 12 are passed on.
   */
  protected async archiveAll() {
    const listed = await this.flow.found(this.queue.all);
    // The button is disabled by the shown rows, while this list is obtained separately and can
    // still be empty. Returning here avoids a question about 0 submissions.
    if (!listed.length) return;
    const message = `Do you want to archive all ${listed.length} form submissions that are listed?`;
    // Hands over the very array that was counted, without looking again after the question. If the
    // answer is no, nothing is archived.
    if (await this.overlays.confirm('Archive all', message, 'Archive')) await this.flow.archiveAll(listed);
  }
}
