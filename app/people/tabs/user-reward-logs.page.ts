/*
 * Shows the changes of one counter for one member and opens a sheet for the note on the pressed
 * one. The counter comes in as `rpid`, which narrows the live query, and each record found becomes
 * a row with its amount as a badge. The template adds who made the change.
 */
import { Component, inject, input } from '@angular/core';
import { dateText } from '#domain/dates';
import { type RewardLogRecord, rewardLogsPath } from '#domain/rewards';
import { capitalise } from '#domain/users';
import { live } from '../../core/live';
import type { Badge } from '../../kit/badges.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { type UserRow, UserTabComponent } from '../user-tab.component';
import { RewardLogNoteModal } from './reward-log-note.modal';

/** What staff have given a member of one counter or taken, the newest first, and what they note about it. */
@Component({
  selector: 'user-reward-adjustments-index',
  imports: [UserTabComponent],
  template: `
    <app-user-tab heading="Logs" none="Each change of this counter appears here." [member]="member" [of]="logs" [row]="row">
      <ng-template let-log>
        <p>By: {{ editorOf(log) }}</p>
      </ng-template>
    </app-user-tab>
  `,
})
export class UserRewardAdjustmentsIndex {
  private readonly database = inject(DATABASE);
  private readonly overlays = inject(Overlays);
  readonly rpid = input<string>();
  protected readonly member = memberOfPage();

  /**
   * Filters by `program` and sorts by `time`, so a record needs both fields to appear in the
   * result.
   */
  protected readonly logs = live(() =>
    this.database.collection<RewardLogRecord>(rewardLogsPath(this.member.uid)).where('program', '==', this.rpid()).orderBy('time', 'desc'),
  );

  /**
   * Only a null or undefined message becomes "Adjustment"; `??` lets an empty one through.
   */
  protected readonly row = (log: RewardLogRecord): UserRow => {
    const [heading, badge] = [log.message ?? 'Adjustment', amountOf(log)];
    return {
      heading,
      line: `Time: ${dateText(log.time)}`,
      badges: [badge],
      mark: log.note ? { icon: 'document', label: 'Has a note' } : { icon: 'pencil', label: 'Add a note' },
      arrow: false,
      // The sheet gets the very heading and amount text of the row, such as "+5". The cast holds
      // because `amountOf` puts a string first in both of its cases.
      press: () => this.overlays.openSheet(RewardLogNoteModal, { heading, badge: badge[0] as string, log, uid: this.member.uid }),
    };
  };

  /** The name, without the address behind it, has its capitals. */
  protected readonly editorOf = ({ editorName }: RewardLogRecord) => editorName?.replace(/^[^(]+/, capitalise) ?? 'Unknown';
}

/**
 * A positive amount needs its sign added, so 5 gives "+5" in the success colour. A negative one
 * brings its own, so -5 gives "-5" in the danger colour, and 0 takes that second branch as "0".
 */
const amountOf = ({ amount }: RewardLogRecord): Badge => (amount > 0 ? [`+${amount}`, 'success'] : [`${amount}`, 'danger']);
