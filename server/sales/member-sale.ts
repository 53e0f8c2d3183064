/** What judging an order and judging a booking of a member have in common. */

import type { BookingRecord } from '#domain/bookings';
import { type CheckoutSettings, cardFees } from '#domain/checkout';
import type { Buyer } from '#domain/discounts';
import type { LocationRecord } from '#domain/locations';
import type { OrderRecord } from '#domain/orders';
import { isByCard } from '#domain/payments';
import type { Business, Guarded } from '../business.ts';
import { buyer, buyerDetails, checkoutSettings } from '../checkout/buyers.ts';
import { paymentOf } from '../payments/payment-ledger.ts';
import { claimsOf } from './claims.ts';
import type { CodeJudge } from './codes.ts';
import type { Sold } from './guard-copies.ts';
import type { Paying } from './paying.ts';

/** What the rules look things up in. */
export interface Shop extends Pick<Business, 'clock' | 'documents'> {
  judgeCode: CodeJudge;
  paying: Paying;
}

/** A member's new order or booking, with what most rules ask about it. */
export interface MemberSale extends Shop {
  kind: Sold;
  change: Guarded;
  uid: string;
  person: Buyer;
  settings: CheckoutSettings;
  location: string | null;
  taxRate: number | null;
  /** What the member's app says. `payment.ts` checks it. */
  paid: boolean;
  paymentId: string | null;
  /** Paid by card in the app. */
  byCard: boolean;
  /** The fee for paying this much by card. */
  cardFee: (price: number) => number;
  /** A discount code that expired during the payment still counts, so codes are judged as of its beginning. */
  codesAt: Date;
  /** Checks a reward against what the member has collected. */
  claim: ReturnType<typeof claimsOf>;
}

export function memberSale(
  shop: Shop,
  change: Guarded,
  kind: Sold,
  sale: OrderRecord | BookingRecord,
  { id: location, taxRate }: { id: string | null } & Pick<LocationRecord, 'taxRate'>,
): MemberSale {
  const { documents } = shop;
  const { paid, paymentIntentId: paymentId } = sale;
  const uid = sale.uid!;
  const method = kind === 'orders' ? (sale as OrderRecord).paymentType : (sale as BookingRecord).paymentMethod;
  const byCard = paid && isByCard(method, sale);
  const settings = checkoutSettings(documents);
  return {
    ...shop,
    kind,
    change,
    uid,
    person: buyer(documents, uid, sale.id),
    settings,
    location,
    taxRate,
    paid,
    paymentId,
    byCard,
    cardFee: (price) => cardFees(price, settings),
    codesAt: (byCard && paymentOf(documents, paymentId)?.begunAt) || change.time,
    claim: claimsOf(documents, uid),
  };
}

/** What no member may choose, whatever their app has sent: both copies of a new sale get these fields. */
export const fixedFields = (
  { documents, change, uid, location, taxRate, paid }: MemberSale,
  { fees, discount }: { fees: number; discount: number },
) => ({
  location,
  taxRate,
  paidAt: paid ? change.time : null,
  inappFeesApplied: fees,
  discountApplied: discount,
  refundedAmount: 0,
  archived: false,
  ...buyerDetails(documents, uid),
  // these fields are for staff only
  invoiceNote: null,
  invoiceImage: null,
});
