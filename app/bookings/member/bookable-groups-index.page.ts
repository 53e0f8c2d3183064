/*
 * Lists the collections of bookables, each row leading to the page of that collection. The records
 * are shown in the order in which they arrive, since nothing sorts them here.
 */
import { Component, inject } from '@angular/core';
import { type BookableGroupRecord, bookableGroupsPath } from '#domain/bookables';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of bookables that this person may see. */
@Component({
  selector: 'bookable-groups-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Groups', icon: 'list-circle' }">
      <app-member-list capitalize none="What you can book appears here." [of]="groups" [row]="row" />
    </app-member-page>
  `,
})
export class BookableGroupsIndex {
  private readonly database = inject(DATABASE);
  protected readonly groups = live(() => this.database.collection<BookableGroupRecord>(bookableGroupsPath));
  /**
   * The heading has to be a string, so a group without a name gets an empty one. Its row still
   * opens, as the link needs just the id.
   */
  protected readonly row = ({ id, name, image, icon }: BookableGroupRecord): MemberRow => ({
    heading: name ?? '',
    image,
    icon,
    link: `/groups/${id}`,
  });
}
