import type { DiscountCode } from '#domain/discounts';
import type { StripePaymentMethod } from '#domain/payments';

/** "visa 4242" */
export const cardName = ({ card }: StripePaymentMethod): string => `${card.brand} ${card.last4}`;

/** "15% spring", with as many letters of its name as there is room for. */
export function codeText(
  { type, percentage, fixedDiscount, name }: DiscountCode,
  letters: number,
  more: string,
  money: (amount: number | null) => string,
): string {
  const amount = type === 'percentage' ? `${percentage ?? 0}%` : money(fixedDiscount);
  const short = name && name.length > letters ? name.slice(0, letters) + more : (name ?? '');
  return `${amount} ${short}`.trim();
}
