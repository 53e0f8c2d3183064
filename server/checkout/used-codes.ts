/*
 * Tells whether a person has already spent a discount code, from the sales stored under their
 * `uid`. A table says for each kind of sale where its records lie, where they hold codes and when
 * a sale no longer counts. The search ends at the first standing sale with the code.
 */
import { cameToNothing } from '#domain/bookings';
import { type DiscountCode, isSameCode } from '#domain/discounts';
import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import { amountIn } from '#domain/money';
import { cameBack } from '#domain/refunds';
import type { Documents } from '../business.ts';

interface Sale {
  /** Where the business keeps them. Members can delete their own copies. */
  collections: string[];
  codes(record: Data): unknown[];
  isGone(record: Data): boolean;
}

const sales: Sale[] = [
  {
    collections: ['orders', 'ordersArchive'],
    // Absent codes come out as undefined, so the search tests each with `isMap` before it reads
    // `code`.
    codes: ({ discountCode, cart }) => [discountCode, ...(Array.isArray(cart) ? cart : []).map((line) => line?.discountActive)],
    isGone: cameBack,
  },
  {
    collections: ['bookings', 'bookingsArchive'],
    codes: ({ activeDiscountCode }) => [activeDiscountCode],
    isGone: (booking) => {
      const { refundedAmount, bookableItem } = booking;
      // Where `amountIn` gives 2000, a refund of 2000 frees the code and one of 500 doesn't.
      // Without `> 0`, a free booking with a refund of 0 would count as gone.
      return cameToNothing(booking) || (refundedAmount > 0 && refundedAmount >= amountIn(bookableItem?.price));
    },
  },
];

/** Whether somebody has bought with a code. `except` is the sale that is just being judged. */
export function hasUsed(documents: Pick<Documents, 'query'>, uid: string, { code }: DiscountCode, except?: string): boolean {
  const where = [{ field: 'uid', op: '==' as const, value: uid }];
  return sales.some(({ collections, codes, isGone }) =>
    collections
      .flatMap((collection) => documents.query({ collection, where, order: [] }))
      .some(
        (record) =>
          record['id'] !== except && !isGone(record) && codes(record).some((used) => isMap(used) && isSameCode(used['code'], code)),
      ),
  );
}
