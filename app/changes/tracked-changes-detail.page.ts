import { Component, computed, inject } from '@angular/core';
import { ActivatedRoute, Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { compared, sortObjectProperties } from '#domain/comparison';
import { dayjs } from '#domain/dates';
import { type UserRecord, fullName } from '#domain/user-records';
import { capitalise } from '#domain/users';
import { AnalyticsService, type TrackedChangeRecord } from '../core/analytics.service';
import { live } from '../core/live';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { EmptyComponent } from '../kit/empty.component';
import { FactsComponent } from '../kit/facts.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

/** Settings share a document, in which something was added that doesn't stand for all of it. */
const shared = ['checkoutSettings', 'theme'];

/** What somebody on the staff has changed in a record, and the way back. */
@Component({
  selector: 'app-tracked-changes-detail',
  imports: [EmptyComponent, FactsComponent, IonButton, IonIcon, StaffPageComponent],
  template: `
    <app-staff-page heading="History" badge="Manager" backTo="/trackedChanges">
      <ng-container ngProjectAs="[actions]">
        @if (subjectTrackChange()?.old) {
          <ion-button fill="clear" aria-label="Revert" (click)="revert(subjectTrackChange()!)">
            <ion-icon slot="icon-only" name="arrow-undo" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      @if (subjectTrackChange(); as change) {
        <app-facts
          [of]="[
            [capitalise(change.type), capitalise(change.operation)],
            ['By', userDescription()],
            ['Date', format(change.date)],
            ['Record', change.path],
          ]"
        />
        <h2 class="section">Compare changes</h2>
        <div class="card" tabindex="0" role="region" aria-label="Changes">
          <table>
            <thead>
              <tr>
                <th>Before</th>
                <th>After</th>
              </tr>
            </thead>
            <tbody>
              @for (row of rows(); track $index) {
                @if (asNumber(row); as count) {
                  <tr>
                    <td colspan="2" class="same">{{ count === 1 ? 'One line is' : count + ' lines are' }} the same</td>
                  </tr>
                } @else {
                  @let its = asLines(row);
                  <tr>
                    <td [class.old]="!its.same && its.old !== null">{{ its.old }}</td>
                    <td [class.new]="!its.same && its.new !== null">{{ its.new }}</td>
                  </tr>
                }
              }
            </tbody>
          </table>
        </div>
      } @else {
        <app-empty [of]="subjectTrackChange" icon="time-outline" />
      }
    </app-staff-page>
  `,
  styles: `
    .card {
      padding: 0;
      overflow: auto;
    }
    table {
      width: 100%;
      border-collapse: collapse;
      table-layout: fixed;
    }
    th {
      padding: var(--space-8);
      font-size: var(--text-12);
      text-align: start;
    }
    td {
      padding: 2px var(--space-8);
      font-family: monospace;
      font-size: var(--text-12);
      vertical-align: top;
      white-space: pre-wrap;
      overflow-wrap: anywhere;
      user-select: text;
    }
    .old {
      background: color-mix(in srgb, var(--ion-color-danger) 14%, transparent);
    }
    .new {
      background: color-mix(in srgb, var(--good) 14%, transparent);
    }
    .same {
      padding-block: var(--space-4);
      color: var(--muted);
      text-align: center;
    }
  `,
})
export class TrackedChangesDetailPage {
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly id = inject(ActivatedRoute).snapshot.paramMap.get('id');

  protected readonly subjectTrackChange = live(() => this.database.doc<TrackedChangeRecord>(`trackedChanges/${this.id}`));
  private readonly person = live(() => {
    const uid = this.subjectTrackChange()?.staffUid;
    return uid ? this.database.doc<UserRecord>(`users/${uid}`) : null;
  });
  protected readonly userDescription = computed(() => {
    const person = this.person();
    return person?.firstName ? capitalise(fullName(person)) : person?.email || 'Unknown';
  });
  protected readonly rows = computed(() => {
    const change = this.subjectTrackChange();
    return change ? compared(sortObjectProperties(change.old), sortObjectProperties(change.new)) : [];
  });

  protected readonly capitalise = capitalise;
  protected readonly format = (date: Date) => dayjs(date).format('DD/MM/YYYY HH:mm:ss');
  protected asNumber = (row: ReturnType<typeof compared>[number]) => (typeof row === 'number' ? row : null);
  protected asLines = (row: ReturnType<typeof compared>[number]) => row as Exclude<typeof row, number>;

  /** Only what this change has changed goes back. Later changes of the record stay. */
  protected async revert({ type, operation, path, old, new: now }: TrackedChangeRecord) {
    const isNew = operation === 'add' && !shared.includes(type);
    const message = isNew
      ? "This entire document will be deleted if you click on 'revert'"
      : 'What this change has changed goes back to how it was before.';
    if (!old || !(await this.overlays.confirm('Revert', message, 'Revert'))) return;
    const record = this.database.doc(path);
    const write = async () => {
      if (isNew) return record.delete();
      const stored = await record.get();
      return stored ? record.edit(now ?? {}, old) : record.set(old);
    };
    if (!(await this.overlays.busy(() => this.feedback.saved(write())))) return;
    if (isNew) return void this.router.navigateByUrl('/trackedChanges');
    await this.analytics.trackChange(type, path, 'revert', now, old);
    await this.feedback.presentToast('Reverted', 1000);
  }
}
