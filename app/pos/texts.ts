/*
 * Puts cards, sold lines, discount codes and sums into the short texts the till shows. These are
 * pure functions: where an amount is to be written, the caller passes in the writer for the money.
 */
import { optionsText } from '#domain/cart';
import type { DiscountCode } from '#domain/discounts';
import type { StripePaymentMethod } from '#domain/payments';
import type { BookingLine, FormLine, ProductLine, SubscriptionLine } from '#domain/pos';

/** "visa 4242" */
export const cardName = ({ card }: StripePaymentMethod): string => `${card.brand} ${card.last4}`;

/** A line of a sale, or what was stored of it. */
type Sold =
  | Pick<ProductLine, 'product' | 'quantity'>
  | Pick<BookingLine, 'bookable' | 'bookableItem'>
  | (Pick<SubscriptionLine, 'subscribable'> & Partial<SubscriptionLine>)
  | { form: FormLine['form'] | null };

/** "mug (2) (large)" */
export function soldName(line: Sold): string {
  // The kind is told by which property is there, so this works for lines and stored records alike.
  // A form is what remains.
  if ('product' in line) {
    const options = optionsText(line.product);
    return `${line.product.title} (${line.quantity})${options && ` (${options})`}`;
  }
  if ('bookable' in line) return `${line.bookable.name} (${line.bookableItem.name})`;
  if ('subscribable' in line) return `${line.subscribable.title}${line.plan ? ` (${line.plan.name})` : ''}`;
  return line.form?.name ?? 'Form';
}

/** "15% spring", with as many letters of its name as there is room for. */
export function codeText(
  { type, percentage, fixedDiscount, name }: DiscountCode,
  letters: number,
  more: string,
  money: (amount: number | null) => string,
): string {
  const amount = type === 'percentage' ? `${percentage ?? 0}%` : money(fixedDiscount);
  // A name of exactly `letters` letters stays whole, and `more` comes on top of them: "spring"
  // with 3 and "…" becomes "spr…". Without a name, the trim below removes the space left over.
  const short = name && name.length > letters ? name.slice(0, letters) + more : (name ?? '');
  return `${amount} ${short}`.trim();
}

/** "$90.07 + €20" */
export const sumsText = <S extends { amount: number }>(sums: readonly S[], money: (amount: number, sum: S) => string): string =>
  sums.map((sum) => money(sum.amount, sum)).join(' + ');
