import { inject } from '@angular/core';
import type { DiscountCode } from '#domain/discounts';
import { AuthService } from '../core/auth.service';
import { moneyWriter } from '../core/money';

/** Whether a code pays for all of it, as a membership's does. */
export const isIncluded = ({ price, discount }: { price: number; discount: number }, code: DiscountCode | null): boolean =>
  !price && !!discount && !!code;

/** Writes what somebody pays, as `moneyWriter` does, or that it is included. */
export function costWriter() {
  const money = moneyWriter();
  return (included: boolean, ...its: Parameters<typeof money>): string => (included ? 'Included' : money(...its));
}

/** Finds the name of the membership by which somebody has a code. */
export function membershipFinder() {
  const auth = inject(AuthService);
  return (code: DiscountCode | null) => auth.myMemberships().find(({ id }) => id === code?.onlyGroup)?.name;
}
