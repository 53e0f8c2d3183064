/*
 * Lists the member's completed runs, newest first, and lets them be picked for analysis. The
 * page's address decides at construction whether one field narrows the runs; that same filter goes
 * into the stored query, the list of runs still waiting on the device, and the choice of what the
 * option button does. Runs are selected one by one or as a range, and the selection is kept in a
 * signal that the rows, the counter and the options dialog share. From that dialog it is cleared
 * or handed to the analytics modal.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { dateText } from '#domain/dates';
import { wholeMinutes } from '#domain/sequence-completions';
import type { SequenceCompletionRecord, SequenceRecord } from '#domain/sequences';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SequenceAnalyticsModal } from './sequence-analytics.modal';

/** The parts of an address that say of what the runs are. */
const filters = { scsid: 'sequenceId', scsgid: 'sequenceGroupId', ncid: 'noteCollectionId', nid: 'noteId' } as const;

/**
 * Shown by `pressedHeading` in place of the analysis options while nothing is selected.
 */
const howToSelect =
  'Swipe left and press the check to select 1 completion at a time for analysis. To start multi-selection swipe right and press the ' +
  'tick on the first desired item, then do the same on the last desired item. Then press here for analytics options.';

const asTime = (date: Date) => dateText(date);

/** The runs that the member has completed: all, or those of one sequence, collection, notebook or note. */
@Component({
  selector: 'sequence-completions-index',
  imports: [IonButton, IonIcon, ListRowComponent, MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Completions', icon: 'timer' }">
      <app-navbar
        [utilityRoute]="sequenceId ? '/sequences/' + sequenceId : null"
        [utilityIcon]="sequenceId ? 'add-circle' : 'ellipsis-vertical'"
        utilityLabel="Do it again"
        [optionEmit]="analysisUrls().length > 0 || !filter"
        [optionIcon]="filter ? 'flag' : 'search'"
        [optionLabel]="filter ? 'Analytics' : 'Filter'"
        (optionPress)="handleOption()"
      />
      @if (waiting().length) {
        <h2 class="section">Kept on this device until there is a connection</h2>
        <div class="list">
          @for (run of waiting(); track run.id) {
            @let row = textOf(run);
            <app-list-row icon="cloud-offline-outline" [heading]="row.heading" [line]="row.line" />
          }
        </div>
      }
      @if (sequenceCompletions()?.length) {
        <div class="options">
          @if (selectedCompletions().length; as count) {
            <span class="muted" role="status">{{ count }} selected</span>
          }
          <ion-button fill="clear" (click)="pressedHeading()">
            <ion-icon slot="start" name="stats-chart" aria-hidden="true" />
            Options
          </ion-button>
        </div>
      }
      <app-member-list
        none="What you complete appears here."
        from="sequences"
        [of]="sequenceCompletions"
        [row]="row"
        [shows]="all"
        [(limit)]="limit"
      >
        <ng-template let-run>
          <p>{{ minutesOf(run) }} minutes.</p>
        </ng-template>
      </app-member-list>
    </app-member-page>
  `,
  styles: `
    .options {
      display: flex;
      align-items: center;
      justify-content: flex-end;
      gap: var(--space-8);
    }
    .options + app-member-list {
      display: block;
      margin-top: calc(-1 * var(--space-8));
    }
  `,
})
export class SequenceCompletionsIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly parameters = pagePath();

  /**
   * The first part with a value wins, in the order of `filters`, so at most one field ever narrows
   * the list. An address with only `nid` set to n1 gives { field: 'noteId', id: 'n1' }; one with
   * none of the four gives undefined, which the rest of the class reads as "all runs".
   */
  protected readonly filter = Object.entries(filters)
    .map(([part, field]) => ({ field, id: this.parameters.get(part) }))
    .find(({ id }) => id);
  /**
   * Its part stands first in `filters`, so whenever this is set, `filter` is the one on
   * `sequenceId`.
   */
  protected readonly sequenceId = this.parameters.get('scsid');

  /**
   * Read only when the runs are those of one sequence. For a group, notebook or note it stays
   * null, `analysisUrls` is then empty, and the navbar offers no option button.
   */
  private readonly sequence = live(() => (this.sequenceId ? this.database.doc<SequenceRecord>(`sequences/${this.sequenceId}`) : null));
  /**
   * Only the unfiltered page has a menu to fill with sequences. The empty array is there so that
   * `handleOption` can map over it before an answer has come.
   */
  private readonly sequences = live(() => (this.filter ? null : this.database.collection<SequenceRecord>('sequences')), []);
  protected readonly analysisUrls = computed(() => this.sequence()?.analysisUrls ?? []);

  /**
   * Bound both ways to the list, and read by the query below: when the list raises it, the query
   * asks for more.
   */
  protected readonly limit = signal(50);
  protected readonly sequenceCompletions = live(() => {
    const uid = this.auth.uid();
    if (!uid) return null;
    const mine = this.database.collection<SequenceCompletionRecord>(`users/${uid}/sequenceCompletions`);
    // The order comes before the limit, so a limit of 50 keeps the 50 runs that started last and
    // not just some 50. The filter is applied in the query too; filtering afterwards would leave
    // fewer rows than the limit allows.
    return (this.filter ? mine.where(this.filter.field, '==', this.filter.id) : mine).orderBy('start', 'desc').limit(this.limit());
  });
  /** What this person has completed, and the business doesn't know yet. */
  protected readonly waiting = computed(() => {
    // The device can hold runs under another uid, or ones already marked as stored; both are left
    // out here, the latter so that they don't stand on the page twice.
    const mine = this.auth.unauthSequenceCompletions().filter((run) => run['uid'] === this.auth.uid() && !run['isStored']);
    // The same filter as in the query, repeated by hand because these runs don't come from the
    // database. The cast changes only the type: nothing is checked or converted.
    return mine.filter((run) => !this.filter || run[this.filter.field] === this.filter.id) as unknown as SequenceCompletionRecord[];
  });

  /**
   * Holds whole records and not just ids, since the analytics modal is given them as they are.
   * Each change puts a new array in place; altering the old one would not notify the signal's
   * readers.
   */
  protected readonly selectedCompletions = signal<readonly SequenceCompletionRecord[]>([]);
  /**
   * The place in the shown list where a range begins, or null when none has been begun.
   */
  private startSelectIndex: number | null = null;

  protected readonly all = () => true;
  protected readonly minutesOf = wholeMinutes;
  /**
   * Gives the text for stored and waiting runs alike. A sequence called Morning with a note titled
   * Knee becomes "Morning (Knee)"; without a note it is just "Morning".
   */
  protected readonly textOf = ({ sequence, associatedNote, start, end }: SequenceCompletionRecord) => ({
    heading: `${sequence.name ?? ''}${associatedNote ? ` (${associatedNote.title ?? ''})` : ''}`,
    line: `${asTime(start)} - ${asTime(end)}`,
  });
  /**
   * Reads the selection through `isInSelectedCompletions`, so the check mark follows both ways of
   * selecting.
   */
  protected readonly row = (run: SequenceCompletionRecord): MemberRow => ({
    ...this.textOf(run),
    icon: this.isInSelectedCompletions(run) ? 'checkmark' : null,
    link: `/mysequencecompletions/${run.id}`,
    actions: [
      { icon: 'checkmark', label: 'Select', press: () => this.toggleSelectedCompletions(run) },
      { icon: 'checkmark-circle', label: 'Select from here to …', side: 'start', press: () => this.addSelectedCompletionIndex(run) },
    ],
  });

  private isInSelectedCompletions(run: SequenceCompletionRecord): boolean {
    // Compares ids, not objects, because a later answer to the live query may bring the same run
    // as a new object.
    return this.selectedCompletions().some(({ id }) => id === run.id);
  }

  private toggleSelectedCompletions(run: SequenceCompletionRecord): void {
    const isIn = this.isInSelectedCompletions(run);
    this.selectedCompletions.update((selected) => (isIn ? selected.filter(({ id }) => id !== run.id) : [...selected, run]));
  }

  /** The first press marks one end of a range, and the second the other. */
  private addSelectedCompletionIndex(run: SequenceCompletionRecord): void {
    // Pressing the row at place 2 clears the selection and remembers 2; pressing the one at place
    // 5 then selects slice(2, 6), which is four runs with both ends included, and forgets the
    // start. A third press begins a new range. Places count within the list as shown, so both
    // presses rely on its order.
    const shown = this.sequenceCompletions() ?? [];
    const place = shown.findIndex(({ id }) => id === run.id);
    const start = this.startSelectIndex;
    this.selectedCompletions.set(start === null ? [] : shown.slice(start, place + 1));
    this.startSelectIndex = start === null ? place : null;
  }

  protected async pressedHeading(): Promise<void> {
    // Taken once before the dialog opens, so the buttons offered and the runs given to the modal
    // belong to the same selection.
    const selected = this.selectedCompletions();
    const { role } = await this.overlays.ask({
      header: 'Options',
      message: selected.length ? 'Here are your analysis options.' : howToSelect,
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        ...(selected.length
          ? [
              { text: 'Clear selected', role: 'clear' },
              { text: 'Analytics', role: 'analytics' },
            ]
          : []),
      ],
    });
    // Cancel matches neither role, so it leaves the selection as it was.
    if (role === 'clear') this.selectedCompletions.set([]);
    if (role === 'analytics') await this.overlays.openModal(SequenceAnalyticsModal, { selected });
  }

  protected handleOption(): Promise<unknown> {
    // One button does two jobs: on a filtered page it opens the analysis of the sequence, and on
    // the full list it offers the sequences to filter by.
    if (this.filter) return this.feedback.analysisLaunch(this.analysisUrls());
    return this.overlays.choose('Filter', [
      ...this.sequences().map(({ id, name }) => ({
        text: name ?? '',
        icon: 'play',
        // `void` drops the navigation's promise, so the handler returns undefined and not a result
        // that the menu could take for an answer.
        handler: () => void this.router.navigateByUrl(`/mysequencecompletions/sequence/${id}`),
      })),
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }
}
