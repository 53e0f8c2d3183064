/*
 * Lists the accounts made in a chosen period, and offers them for download. The report reads them
 * by `signedUp`, and one computed list serves the rows, the file and the number in the heading.
 * That number waits for `fetched`, since before a search it would claim 0 users.
 */
import { Component, computed } from '@angular/core';
import { type UserRecord, nameOf } from '#domain/user-records';
import { ListRowComponent } from '../kit/list-row.component';
import { RowsInViewComponent } from '../kit/rows-in-view.component';
import { ReportPageComponent } from './report-page.component';
import { report } from './report';

/** Whose accounts were made in a period. */
@Component({
  selector: 'app-report-users',
  imports: [ListRowComponent, ReportPageComponent, RowsInViewComponent],
  template: `
    <app-report-page
      [heading]="report.fetched() ? 'Users (' + users().length + ')' : 'Users'"
      about="Members by the date on which they signed up."
      [report]="report"
      (export)="report.export(users(), 'users', 'users')"
    >
      @if (users().length) {
        <app-rows-in-view class="list" [items]="users()" [height]="73">
          <ng-template let-user>
            <app-list-row class="pictures" icon="person" [image]="user.photo" [heading]="nameOf(user)" [line]="user.email" />
          </ng-template>
        </app-rows-in-view>
      } @else {
        <p class="card">No new users during this period</p>
      }
    </app-report-page>
  `,
})
export class ReportUsersPage {
  protected readonly nameOf = nameOf;
  /**
   * Followed, so a new member can appear without another search. Of 2,600 users, the first four
   * batches of 500 and the last 100 go on changing, while numbers 2,001 to 2,500 stay as they were
   * read.
   */
  protected readonly report = report({ users: { collection: 'users', date: 'signedUp', follow: true } });
  protected readonly users = computed(() => this.report.found<UserRecord>('users'));
}
