/*
 * Lists counters with the member's own balance in the heading, for one group or for all. Programs
 * and balances both come from the rewards service, so this page makes no query for them itself. It
 * narrows the programs down to the group and hands them to the list with a function that makes the
 * rows.
 */
import { Component, inject, input } from '@angular/core';
import type { RewardProgramRecord } from '#domain/rewards';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { RewardProgramsService } from '../reward-programs.service';

/** The counters of a collection, or all of them, with what the person has in each. */
@Component({
  selector: 'counter-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="reward-groups" />
      <app-member-list none="What you can collect appears here." [said]="name.collection()" from="counters" [of]="programs" [row]="row" />
    </app-member-page>
  `,
})
export class CounterIndex {
  private readonly rewards = inject(RewardProgramsService);
  readonly gid = input<string>();

  /**
   * Takes the input itself and not its value, which isn't set yet at this point. `gid` has to be
   * declared above, since fields are initialised in order.
   */
  protected readonly name = collectionName('counters', this.gid, { name: 'Rewards', icon: 'star' });

  /**
   * The list wants loading and error next to the records, so both are attached to the filtering
   * function. Loading covers the balances, too, or rows would show 0 at first.
   */
  protected readonly programs = Object.assign(
    () => this.rewards.programs().filter(({ groupId }) => !this.gid() || groupId === this.gid()),
    { loading: () => this.rewards.loading() || this.rewards.myRewardsLoading(), error: this.rewards.error },
  );

  protected readonly row = (program: RewardProgramRecord): MemberRow => {
    const { id, name, photo, icon, requiredStamps, displayRequiredStamps, displayStampNumber, displayLevelIndex, routeFromIndex } = program;
    const balance = this.rewards.returnAccumulatedStamps(id);
    // The required number takes precedence: a balance of 3 out of 10 gives ` (3/10)`, and ` (3)`
    // if only the stamp number is displayed.
    const shown = displayRequiredStamps ? ` (${balance}/${requiredStamps ?? ''})` : displayStampNumber ? ` (${balance})` : '';
    return {
      heading: name + shown,
      line: displayLevelIndex ? this.rewards.returnLevel(id) : null,
      image: photo,
      icon,
      link: `/rewards/${id}${routeFromIndex ? `/${routeFromIndex}` : ''}`,
    };
  };
}
