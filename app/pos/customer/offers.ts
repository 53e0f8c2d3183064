import { computed, effect, inject, untracked } from '@angular/core';
import { balancesLeft, withAutomaticCode, withEligibility } from '#domain/pos-offers';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { PosTransaction } from '../sale';

/** Makes the lines cheaper by the codes that are a customer's own, and finds out what they could pay for with points. */
export function customerOffers(): void {
  const pos = inject(PosTransaction);
  const { programs } = inject(RewardProgramsService);
  const uid = computed(() => pos.selectedUser()?.uid ?? null);
  const lines = computed(() => [...pos.cart(), ...pos.bookingCart()]);
  const claims = computed(() =>
    lines()
      .map(({ id, rewardActive }) => `${id} ${rewardActive}`)
      .join(),
  );

  // Once for each customer, for what is there by then
  effect(() => {
    const waiting = pos.memberships.loading() || pos.checkoutSettings.loading();
    if (uid() === untracked(pos.served) || (uid() && waiting)) return;
    pos.served.set(uid());
    if (!uid()) return;
    const buyer = { uid: uid()!, groups: untracked(pos.memberships).map(({ id }) => id) };
    untracked(() => pos.changeLines((line) => withAutomaticCode(line, pos.discountCodes(), buyer)));
  });

  effect(() => {
    const [all, balances] = [programs(), pos.selectedUserRewards()];
    if (!uid() || !claims()) return;
    untracked(() => {
      const left = balancesLeft(lines(), balances);
      pos.changeLines((line) => withEligibility(line, all, left));
    });
  });
}
