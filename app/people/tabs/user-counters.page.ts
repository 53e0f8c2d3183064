/*
 * Lists what a member has in each reward program and lets staff add to it or take from it. The
 * rows join two live sources, the programs and the member's record of balances, which is keyed by
 * program id. Pressing a row opens a prompt, and its answer goes to `addStamps` together with an
 * id for that try. When saving fails, the id is kept in memory, so that the same adjustment
 * entered again goes out under the same id.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { type RewardProgramRecord, type RewardTalliesRecord, balancesPath, levelAt } from '#domain/rewards';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { memberOfPage } from '../member-of-page';
import { type UserRow, UserTabComponent } from '../user-tab.component';

/** What a member has of each counter, which staff can put right. */
@Component({
  selector: 'user-counters',
  imports: [UserTabComponent],
  template: `<app-user-tab
    heading="Counters"
    none="What this member has collected appears here, once there is a counter."
    [member]="member"
    [of]="programs"
    [row]="row"
  />`,
})
export class UserCountersPage {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly rewards = inject(RewardProgramsService);
  private readonly router = inject(Router);
  protected readonly member = memberOfPage();

  /** Adjustments of which nobody knows whether they were made, with the id under which they are tried again. */
  private readonly unsaved = new Map<string, string>();

  private readonly balances = live(() => this.database.doc<RewardTalliesRecord>(balancesPath(this.member.uid)));
  /**
   * The list stays empty until the balances have arrived, so a balance still on its way isn't
   * shown as 0. `loading` and `error` sit on the same object, where they speak for both sources.
   */
  protected readonly programs = Object.assign(
    computed(() => (this.balances() === undefined ? [] : this.rewards.programs())),
    {
      loading: () => this.rewards.loading() || this.balances.loading(),
      error: () => this.rewards.error() ?? this.balances.error(),
    },
  );

  protected readonly row = (program: RewardProgramRecord): UserRow => {
    // A program that the record doesn't mention counts as 0.
    const balance = this.balances()?.[program.id] || 0;
    const level = levelAt(program.levels, balance);
    return {
      heading: program.name,
      line: level && `"${level}"`,
      note: `${balance} ${(balance === 1 ? program.rewardUnit : program.rewardUnitPlural) ?? ''}`,
      press: () => this.addPointsToProgram(program.id),
    };
  };

  private async addPointsToProgram(id: string) {
    const { data, role } = await this.overlays.ask({
      header: 'Adjust',
      message: 'Enter a positive or negative value to adjust by',
      inputs: [{ name: 'amount', type: 'number', attributes: { 'aria-label': 'Amount' } }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Logs', role: 'logs' },
        { text: 'Adjust', role: 'adjust' },
      ],
    });
    if (role === 'logs') await this.router.navigateByUrl(`${this.member.path}/reward-logs/${id}`);
    if (role !== 'adjust') return;
    const amount = parseInt(data?.values['amount'] ?? '') || 0;
    // Program and amount together identify an adjustment: 5 entered again after a failure finds
    // the old id, while 6 gets a new one.
    const what = `${id} ${amount}`;
    const tryId = this.unsaved.get(what) ?? this.database.newId();
    const adding = this.rewards.addStamps([id], this.member.uid, amount, 'Adjustment', tryId);
    // The id must be kept here, or a second try would look like a new adjustment.
    if (!(await this.feedback.saved(adding))) return void this.unsaved.set(what, tryId);
    this.unsaved.delete(what);
    // `adding` has settled by now, so this await just reads its result.
    if (await adding) await this.feedback.presentToast('The first try was saved after all. It counts once.', 4000);
  }
}
