/*
 * Hands what bookableList returns to the shared member list, which draws the rows; the page keeps
 * no state and decides nothing itself, apart from its title, its icon and the line for an empty
 * list.
 */
import { Component } from '@angular/core';
import { MemberListComponent } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { bookableList } from './bookable-list';

/** All that this person can book. */
@Component({
  selector: 'bookables-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Bookables', icon: 'calendar' }">
      <app-member-list
        none="What you can book appears here."
        from="bookables"
        [of]="list.bookables"
        [shows]="list.shows"
        [row]="list.row"
      />
    </app-member-page>
  `,
})
export class BookablesIndex {
  protected readonly list = bookableList(() => null);
}
