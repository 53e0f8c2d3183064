/*
 * Shows one submission with its answers and lets staff move it on or archive it. The record signal
 * is the single source: the form, the next status and the footer are derived from it and follow
 * its changes. Both actions hand the current record to the status flow. The template offers them
 * only while there is a record that is not archived, which is what their non-null assertions rely
 * on.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { cameLater } from '#domain/forms/form';
import { receivedForm } from '#domain/forms/received';
import { keptName } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { AnalyticsService } from '../../core/analytics.service';
import { dateWriter } from '../../core/dates';
import { copyOfPage } from '../../core/live-copy';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { statusFlow } from '../../statuses/status-flow';
import { FormDataComponent } from '../answering/form-data.component';
import { FormService } from '../form.service';

const help: Help = { paragraphs: [], lessons: 'forms' };

/** What a member has handed in, with all answers, and where it goes from here. */
@Component({
  selector: 'app-form-submission-detail',
  imports: [EmptyComponent, FormDataComponent, IonButton, IonFooter, IonIcon, IonToolbar, StaffPageComponent],
  template: `
    <app-staff-page heading="Form submission" badge="Manager" backTo="/controls" [help]="help">
      @if (record()?.uid; as uid) {
        <ion-button actions fill="clear" aria-label="Member" (click)="router.navigateByUrl('/controls/users/' + uid)">
          <ion-icon slot="icon-only" name="person" aria-hidden="true" />
        </ion-button>
      }
      @if (record(); as record) {
        <h2>{{ asTitle(form().name) }}</h2>
        <p>
          {{ keptName(record.name || record.email) }}
          <br />{{ date(record.submissionTime) }}
          @if (cameLater(record)) {
            <br />Received {{ date(record.receivedAt) }}
          }
        </p>
        @for (item of form().items; track $index) {
          <app-form-data [form]="form()" [itemId]="item.id" />
        }
      } @else {
        <app-empty icon="document-outline" [of]="record" />
      }
      @if (record() && !record()!.archived) {
        <ion-footer>
          <ion-toolbar>
            <div class="foot">
              @if (next(); as next) {
                <ion-button expand="block" [disabled]="flow.isResting()" (click)="advanceOrderStatus(next)">
                  <ion-icon slot="start" name="caret-forward" aria-hidden="true" />
                  Mark submission "{{ next }}"
                </ion-button>
              }
              <ion-button expand="block" fill="outline" (click)="archiveOrder()">
                <ion-icon slot="start" name="file-tray" aria-hidden="true" />
                Archive
              </ion-button>
            </div>
          </ion-toolbar>
        </ion-footer>
      }
    </app-staff-page>
  `,
  styles: `
    h2 {
      margin: var(--space-12) 0 0;
      font-size: var(--text-24);
    }
    p {
      margin: var(--space-4) 0 var(--space-16);
      color: var(--muted);
    }
    app-form-data {
      margin-bottom: var(--space-12);
    }
  `,
})
export class FormSubmissionDetailPage {
  /**
   * A template reaches only the members of its class, so the imported functions are put on it.
   */
  protected readonly asTitle = asTitle;
  protected readonly keptName = keptName;
  protected readonly cameLater = cameLater;
  protected readonly date = dateWriter();
  private readonly feedback = inject(UiFeedbackService);
  private readonly forms = inject(FormService);
  /**
   * One flow serves the whole footer: it names the next status, carries out both actions, and
   * disables the advance button while isResting() is true.
   */
  protected readonly flow = statusFlow('formSubmissions');
  protected readonly router = inject(Router);
  protected readonly help = help;

  /**
   * Has no value while there is no record; the template then shows the empty state, and the
   * computed values below allow for it.
   */
  protected readonly record = copyOfPage('formSubmissions');
  /**
   * Hands receivedForm two candidates: the form kept within the submission and the one in the
   * service with the same id. Without a record, the empty object makes form and formId undefined
   * instead of letting the destructuring throw. If no form has the id, the second argument is
   * undefined.
   */
  protected readonly form = computed(() => {
    const { form, formId } = this.record() ?? {};
    return receivedForm(
      form,
      this.forms.forms().find(({ id }) => id === formId),
    );
  });
  /**
   * Falsy without a record or when the flow names no next status, and the advance button is then
   * left out. If the flow names "ready", the button reads: Mark submission "ready".
   */
  protected readonly next = computed(() => this.record() && this.flow.next(this.record()!));

  constructor() {
    // Nothing else here needs the service, so it is injected on the spot, which a constructor
    // allows. The address is the router's at the moment the page is built.
    inject(AnalyticsService).logPage('Submission', null, 'document', null, this.router.url);
  }

  /**
   * Takes the status from the button and does not work it out again, so a press moves the
   * submission to the status that its label named.
   */
  protected advanceOrderStatus(next: string) {
    return this.flow.move(this.record()!, next);
  }

  /**
   * The alert appears only when the flow answers that the submission was archived; otherwise this
   * method adds no message.
   */
  protected async archiveOrder() {
    if (await this.flow.archive(this.record()!)) await this.feedback.presentAlert('Archived', null, 'Successfully archived');
  }
}
