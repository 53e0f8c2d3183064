/*
 * Shows a single collection under its own name and picture, with the bookables that belong to it.
 * The id from the address feeds both the group's document and the list, whose rows, order and
 * visibility come from bookableList.
 */
import { Component, computed, inject, input } from '@angular/core';
import { type BookableGroupRecord, bookableGroupsPath } from '#domain/bookables';
import { live } from '../../core/live';
import { MemberListComponent } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { bookableList } from './bookable-list';

/** The bookables of one collection. */
@Component({
  selector: 'bookable-group-detail',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="groups" />
      <app-member-list
        none="What you can book appears here."
        from="bookables"
        [of]="list.bookables"
        [in]="group"
        [shows]="list.shows"
        [row]="list.row"
      />
    </app-member-page>
  `,
})
export class BookableGroupDetail {
  private readonly database = inject(DATABASE);
  readonly gid = input.required<string>();

  protected readonly group = live(() => this.database.doc<BookableGroupRecord>(`${bookableGroupsPath}/${this.gid()}`));
  /**
   * Null until the group is there, and also if it has no name, so the page gets either a full
   * heading or none.
   */
  protected readonly name = computed(() => {
    const { name, description, icon, image } = this.group() ?? {};
    return name ? { name, description, icon, image } : null;
  });
  /**
   * Hands over the input itself and not its value, which can't be read this early.
   */
  protected readonly list = bookableList(this.gid);
}
