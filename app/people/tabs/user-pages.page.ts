/*
 * Turns the staff pages that are about a member into rows and opens the pressed one for the member
 * whose tab this is. The rows are computed from the staff display, so they follow its changes.
 */
import { Component, computed, inject } from '@angular/core';
import { memberPages } from '#domain/dashboard-tiles';
import type { MenuEntry } from '#domain/menu';
import { asTitle } from '#domain/users';
import { linkOpener } from '../../core/open-link';
import { StaffDisplayService } from '../../core/staff-display.service';
import { memberOfPage } from '../member-of-page';
import { type UserRow, UserTabComponent } from '../user-tab.component';

/** The location's own pages that are about one member, opened for this one. */
@Component({
  selector: 'user-pages',
  imports: [UserTabComponent],
  template: `<app-user-tab
    heading="Pages"
    none="Pages about a member that you have added under “Staff pages” appear here."
    [member]="member"
    [of]="pages"
    [row]="row"
  />`,
})
export class UserPagesPage {
  private readonly display = inject(StaffDisplayService).staffDisplay;
  private readonly open = linkOpener();
  protected readonly member = memberOfPage();

  /**
   * The tab takes value, `loading` and `error` from one object, so the computed list borrows the
   * last two from the display that it is derived from.
   */
  protected readonly pages = Object.assign(
    computed((): (MenuEntry & { id?: string })[] => memberPages(this.display()?.['staffPages'] ?? [])),
    { loading: this.display.loading, error: this.display.error },
  );
  protected readonly row = (entry: MenuEntry): UserRow => ({
    heading: asTitle(entry.title),
    press: () => this.launchStaffPage(entry),
  });

  private launchStaffPage({ route }: MenuEntry) {
    // The stored route holds the placeholder `uid=uid`. For a member with uid `abc`, `?uid=uid`
    // becomes `?uid=abc`; a string pattern replaces only the first occurrence.
    return this.open(route!.replace('uid=uid', `uid=${this.member.uid}`));
  }
}
