import type { DiscountCode } from './discounts.ts';
import { percentOf, round, sum } from './money.ts';
import { wayToPay } from './payments.ts';
import type { ShippingAddressConfig } from './shipping.ts';
import type { StatusStep } from './status-steps.ts';
import { isInGroup } from './visibility.ts';

export const checkoutSettingsPath = 'checkoutSettings/checkoutSettings';

/**
 * Checkout settings (`checkoutSettings/checkoutSettings`): payment, fees, discounts, shipping. Several pages edit it, each its own
 * fields.
 */
export interface CheckoutSettings {
  /** A new order takes the first one. */
  orderStatus: StatusStep[];

  /** Ids of groups, or "all". */
  allowedPaidOrderingGroups: string[];
  allowedUnpaidOrderingGroups: string[];
  reqCardOnAccountForSend: boolean;
  reqCardOnAccountMessage: string | null;

  /** On top of what people pay by card in the app. */
  applyPaymentSurchage: boolean;
  surchage: number | null;
  applyPaymentPercentage: boolean;
  percentage: number | null;
  applyPaymentMinimum: boolean;
  minimum: number | null;

  requireShippingSelection: boolean;
  shippingName: string;
  shippingNotify: boolean;
  shippingNotificationMessage: string | null;
  /** Without it, the form of an address has no fields. */
  shippingAddressConfig: ShippingAddressConfig | null;

  /** In lower case. `wayToPay` knows what is special about some. */
  instorePaymentMethods: string[];
  /** Percent. */
  tipSuggestions: number[];

  showCheckoutNote: boolean;
  allowDiscountCheckout: boolean;
  allowDiscountBookings: boolean;
  /** Members don't get to see them. */
  discountCodes: DiscountCode[];

  /** Text, since some have letters. Older ones are numbers. */
  abn: string | number | null;
  businessName: string | null;
  tradingName: string | null;
  invoiceTerms: string;
  staffContactEmail: string | null;
  /** Text, since they may begin with a 0. Older ones are numbers. */
  bsb: string | number | null;
  accountNumber: string | number | null;

  /** New orders and bookings take these along. */
  onStatusPurchaseNotification: string[];
  onStatusBookingNotification: string[];
}

export const newCheckoutSettings = (): CheckoutSettings => ({
  orderStatus: [],
  allowedPaidOrderingGroups: [],
  allowedUnpaidOrderingGroups: [],
  reqCardOnAccountForSend: false,
  reqCardOnAccountMessage: null,
  applyPaymentSurchage: false,
  surchage: 0,
  applyPaymentPercentage: false,
  percentage: 0,
  applyPaymentMinimum: false,
  minimum: 0,
  requireShippingSelection: false,
  shippingName: 'shipping',
  shippingNotify: false,
  shippingNotificationMessage: null,
  shippingAddressConfig: null,
  instorePaymentMethods: [],
  tipSuggestions: [],
  showCheckoutNote: false,
  allowDiscountCheckout: false,
  allowDiscountBookings: false,
  discountCodes: [],
  abn: null,
  businessName: null,
  tradingName: null,
  invoiceTerms: '',
  staffContactEmail: null,
  bsb: null,
  accountNumber: null,
  onStatusPurchaseNotification: [],
  onStatusBookingNotification: [],
});

/** Whether invoices that are still to be paid name the business's bank account. */
export const needsAccount = ({ instorePaymentMethods }: Pick<CheckoutSettings, 'instorePaymentMethods'>): boolean =>
  instorePaymentMethods.some((method) => wayToPay(method).needsAccount);

type Fees = Pick<CheckoutSettings, 'applyPaymentSurchage' | 'surchage' | 'applyPaymentPercentage' | 'percentage'>;

/** The surcharge for paying this amount by card in the app. */
export function cardFees(amount: number, settings: Fees): number {
  const share = settings.applyPaymentPercentage ? round(percentOf(amount, settings.percentage), 2) : 0;
  return sum([share, (settings.applyPaymentSurchage && settings.surchage) || 0]);
}

/** Whether a member of these groups may order. Guests may not. */
export const mayOrder = (allowed: readonly string[] | null | undefined, groups: readonly string[]): boolean =>
  !!allowed?.some((id) => isInGroup(id, groups));
