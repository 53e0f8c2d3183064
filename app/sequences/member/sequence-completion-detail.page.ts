/*
 * Shows one stored run of the signed-in member: its start, its intervals in order and its end. The
 * run's id comes in as `scid`, and one live read supplies the record as well as the loading and
 * error state, so the template shows either the rows or the placeholder. An interval without a
 * completion time of its own shows the end of the run instead. Edit hands the record on screen to
 * a modal, and a deletion there leads back to the list of runs.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import type { SequenceCompletionRecord, SequenceInterval } from '#domain/sequences';
import { AuthService } from '../../core/auth.service';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { ListRowComponent } from '../../kit/list-row.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SequenceCompletionCrudModal } from './sequence-completion-crud.modal';

/** When each part of a run was done. */
@Component({
  selector: 'sequence-completion-detail',
  imports: [GoneComponent, IonIcon, ListRowComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page noTabs width="form" [named]="{ name: 'Completion', icon: 'timer' }">
      <app-navbar defaultBack="/mysequencecompletions" utilityEmit utilityIcon="create" utilityLabel="Edit" (utilityPress)="edit()" />
      @if (subjectSequenceCompletion(); as run) {
        <div class="list">
          <app-list-row [heading]="run.sequence.name ?? ''" [line]="dateText(run.start)" />
          @if (run.noteId) {
            <app-list-row icon="list" [heading]="'Note : ' + (run.associatedNote?.title ?? '')" />
          }
          <app-list-row heading="Sequence start" [line]="'At: ' + dateText(run.start, null, 'time')">
            <ion-icon slot="start" name="caret-forward" color="medium" aria-hidden="true" />
          </app-list-row>
          @for (interval of run.sequence.intervals; track $index) {
            <app-list-row [heading]="nameOf(interval)" [line]="'Complete at: ' + dateText(interval.completeTime ?? run.end, null, 'time')">
              <ion-icon
                slot="start"
                [name]="interval.complete ? 'checkmark' : 'close'"
                [color]="interval.complete ? 'success' : 'danger'"
                [attr.aria-label]="interval.complete ? 'Complete' : 'Not complete'"
              />
            </app-list-row>
          }
          <app-list-row heading="Sequence end" [line]="'At: ' + dateText(run.end, null, 'time')">
            <ion-icon slot="start" name="caret-forward" color="medium" aria-hidden="true" />
          </app-list-row>
        </div>
      } @else {
        <app-gone [of]="waiting" icon="timer-outline" from="/mysequencecompletions" own />
      }
    </app-member-page>
  `,
})
export class SequenceCompletionDetail {
  protected readonly dateText = dateText;
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  readonly scid = input.required<string>();

  /**
   * Both ids are read inside the function and not once in a field, because a required input has no
   * value while the fields are being initialised and reading it then throws. Without a uid the
   * answer is null, so no path with an empty user segment is ever built.
   */
  protected readonly subjectSequenceCompletion = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.doc<SequenceCompletionRecord>(`users/${uid}/sequenceCompletions/${this.scid()}`) : null;
  });
  /**
   * Until the login status is checked, a missing uid makes the read above give null, which alone
   * would look like a run that doesn't exist. Counting that check as loading keeps the two apart.
   * `error` is the signal itself, not its value at this moment.
   */
  protected readonly waiting = {
    loading: computed(() => !this.auth.checkedLoginStatus() || this.subjectSequenceCompletion.loading()),
    error: this.subjectSequenceCompletion.error,
  };

  /**
   * A name of Plank gives 'Plank' interval, quotes included; a missing name leaves the quotes
   * empty.
   */
  protected readonly nameOf = ({ name }: SequenceInterval) => `'${name ?? ''}' interval`;

  protected async edit(): Promise<void> {
    // The button is there before the record is, so a press during loading, or on a run that
    // doesn't exist, ends here.
    const completion = this.subjectSequenceCompletion();
    if (!completion) return;
    // Not awaited here: the promise of the modal's result goes on to `leaveAfter`, turned into
    // true only for the role "deleted". After a cancel or a save it is false.
    const edited = this.overlays.openModal(SequenceCompletionCrudModal, { mode: 'edit', completion }, { cssClass: 'form-sheet' });
    await this.leaveAfter(
      edited.then(({ role }) => role === 'deleted'),
      '/mysequencecompletions',
    );
  }
}
