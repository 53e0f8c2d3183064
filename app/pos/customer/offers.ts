import { computed, effect, inject, untracked } from '@angular/core';
import { withAutomaticCode, withEligibility } from '#domain/pos-offers';
import { RewardProgramsService } from '../../rewards/reward-programs.service';
import { Counter } from '../sale';

/** Makes the lines cheaper by the codes that are a customer's own, and finds out what they could pay for with points. */
export function customerOffers(): void {
  const counter = inject(Counter);
  const { programs } = inject(RewardProgramsService);
  const uid = computed(() => counter.selectedUser()?.uid ?? null);
  const lines = computed(() => [...counter.cart(), ...counter.bookingCart()].map(({ id }) => id).join());

  // Once for each customer, for what is there by then
  let served: string | null = null;
  effect(() => {
    const waiting = counter.memberships.loading() || counter.checkoutSettings.loading();
    if (uid() === served || (uid() && waiting)) return;
    served = uid();
    if (!served) return;
    const buyer = { uid: served, groups: untracked(counter.memberships).map(({ id }) => id) };
    untracked(() => counter.changeLines((line) => withAutomaticCode(line, counter.discountCodes(), buyer)));
  });

  effect(() => {
    const [all, balances] = [programs(), counter.selectedUserRewards()];
    if (uid() && lines()) untracked(() => counter.changeLines((line) => withEligibility(line, all, balances)));
  });
}
