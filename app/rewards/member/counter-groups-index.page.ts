/*
 * Lists the groups of counters on a member page, in the order of their `index`, by which the
 * database sorts them. The live query goes to the list component as it is, together with a
 * function that makes a row of a group, with a link that carries the group's id.
 */
import { Component, inject } from '@angular/core';
import { type RewardProgramGroupRecord } from '#domain/rewards';
import { features } from '#domain/collections';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of counters. */
@Component({
  selector: 'counter-groups-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Groups', icon: 'star' }">
      <app-member-list none="What you can collect appears here." capitalize [of]="rewardProgramGroups" [row]="row" />
    </app-member-page>
  `,
})
export class CounterGroupsIndex {
  private readonly database = inject(DATABASE);
  protected readonly rewardProgramGroups = live(
    () => this.database.collection<RewardProgramGroupRecord>(features.counters.collections.path).orderBy('index'),
    [],
  );
  /**
   * A group without a name still gets a row, with an empty heading.
   */
  protected readonly row = ({ id, name, photo, icon }: RewardProgramGroupRecord): MemberRow => ({
    heading: name ?? '',
    image: photo,
    icon,
    both: true,
    link: `/reward-groups/${id}`,
  });
}
