import { computed, effect, inject, untracked } from '@angular/core';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { PosTransaction, choiceOf } from '../sale';

/** Makes the lines cheaper by the codes that are a customer's own, and finds out what they could pay for with points. */
export function customerOffers(): void {
  const pos = inject(PosTransaction);
  const { programs } = inject(RewardProgramsService);
  const uid = computed(() => pos.selectedUser()?.uid ?? null);
  const choices = computed(() => pos.paidLines().map(choiceOf).join());

  effect(() => {
    const codes = pos.discountCodes();
    const groups = pos.memberships().map(({ id }) => id);
    if (!uid() || !choices() || pos.isPricing()) return;
    const buyer = { uid: uid()!, groups };
    untracked(() => pos.applyCodes(codes, buyer));
  });

  effect(() => {
    const [all, balances] = [programs(), pos.selectedUserRewards()];
    // once it doesn't any more, points that were spent meanwhile pay for nothing
    pos.keepsPrices();
    if (!uid() || !choices() || pos.isPricing()) return;
    untracked(() => pos.offerRewards(all, balances));
  });
}
