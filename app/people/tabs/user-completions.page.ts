/*
 * Reads the completed sequences of one member live and hands them, with a function that makes a
 * row of each, to the shared tab component.
 */
import { Component, inject } from '@angular/core';
import { dateText } from '#domain/dates';
import type { SequenceCompletionRecord } from '#domain/sequences';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';
import { memberOfPage } from '../member-of-page';
import { type UserRow, UserTabComponent } from '../user-tab.component';

const shown = (time: Date) => dateText(time);

/** The sequences that a member has gone through to the end. */
@Component({
  selector: 'user-completions',
  imports: [UserTabComponent],
  template: `<app-user-tab
    heading="Completions"
    none="Sequences that this member has done appear here."
    [member]="member"
    [of]="sequenceCompletions"
    [row]="row"
  />`,
})
export class UserCompletionsPage {
  private readonly database = inject(DATABASE);
  protected readonly member = memberOfPage();

  /**
   * Sorted by start and not by end: a sequence done from the 1st to the 9th stands below one done
   * from the 5th to the 6th.
   */
  protected readonly sequenceCompletions = live(() =>
    this.database.collection<SequenceCompletionRecord>(`users/${this.member.uid}/sequenceCompletions`).orderBy('start', 'desc'),
  );
  /**
   * A sequence without a name gets an empty heading, and its line still shows both dates.
   */
  protected readonly row = ({ sequence, start, end }: SequenceCompletionRecord): UserRow => ({
    heading: sequence.name ?? '',
    line: `${shown(start)} - ${shown(end)}`,
  });
}
