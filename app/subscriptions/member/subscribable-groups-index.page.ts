/*
 * Lists the groups of subscribables, in the order of their index, from a live query, and turns
 * each into a row that leads to the group's own page.
 */
import { Component, inject } from '@angular/core';
import { type SubscribableGroupRecord, subscribableGroupsPath } from '#domain/subscriptions';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of what there is to subscribe to. */
@Component({
  selector: 'subscribable-groups-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Groups', icon: 'repeat' }">
      <app-member-list capitalize none="What you can subscribe to appears here." [of]="subscribableGroups" [row]="row" />
    </app-member-page>
  `,
})
export class SubscribableGroupsIndex {
  private readonly database = inject(DATABASE);
  protected readonly subscribableGroups = live(() =>
    this.database.collection<SubscribableGroupRecord>(subscribableGroupsPath).orderBy('index'),
  );

  /**
   * The list calls this for each group. A group without a name gets an empty heading, and the link
   * is built from the id, so it holds when the name changes.
   */
  protected readonly row = ({ id, name, photo, icon }: SubscribableGroupRecord): MemberRow => ({
    heading: name ?? '',
    image: photo,
    icon,
    link: `/subscribablegroups/${id}`,
  });
}
