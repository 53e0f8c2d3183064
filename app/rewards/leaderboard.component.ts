/*
 * Shows a live list of a program's entries, highest number first. The parent passes in the
 * program, an optional cap and a function that words the unit. The program's id and the cap shape
 * the query, and the template turns its result into rows. While there are no entries it shows
 * Loading, the error's message or None, in that order.
 */
import { Component, computed, inject, input } from '@angular/core';
import { type LeaderboardEntryRecord, type RewardProgramRecord, leaderboardPath } from '#domain/rewards';
import { keptName } from '#domain/user-records';
import { dateWriter } from '../core/dates';
import { live } from '../core/live';
import { ListRowComponent } from '../kit/list-row.component';
import { DATABASE } from '../platform/hosts';

/** Who has earned the most of a counter's units. */
@Component({
  selector: 'app-leaderboard',
  imports: [ListRowComponent],
  template: `
    <div class="list">
      @for (entry of entries(); track entry.uid) {
        <app-list-row
          class="pictures"
          icon="person-circle"
          [image]="entry.image"
          [heading]="keptName(entry.name)"
          [line]="date(entry.time)"
          [note]="program().displayStampNumber ? entry.number + ' ' + unit()(entry.number) : null"
        />
      } @empty {
        <p class="muted">{{ entries.loading() ? 'Loading' : (entries.error()?.message ?? 'None') }}</p>
      }
    </div>
  `,
  styles: `
    p {
      margin: 0;
      padding: var(--space-16);
    }
  `,
})
export class LeaderboardComponent {
  protected readonly keptName = keptName;
  protected readonly date = dateWriter();
  private readonly database = inject(DATABASE);
  readonly program = input.required<RewardProgramRecord>();
  /** How many are shown; without it, all. */
  readonly length = input<number | null>();
  readonly unit = input.required<(number: number) => string | null>();

  private readonly path = computed(() => leaderboardPath(this.program().id));
  protected readonly entries = live(() => {
    const all = this.database.collection<LeaderboardEntryRecord>(this.path()).orderBy('number', 'desc');
    // The cut comes after the sorting, so of 9, 7, 4 and 2 a length of 3 keeps 9, 7 and 4. A
    // length of 0 counts as none given.
    return this.length() ? all.limit(this.length()!) : all;
  }, []);
}
