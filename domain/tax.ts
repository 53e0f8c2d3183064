/** Tax (GST, VAT) in what was sold. Each sale keeps the rate of its day, so that a new one changes no invoice of before. */

import { type BookingRecord, bookingTotal } from './bookings.ts';
import { payable, taxIn } from './money.ts';
import type { OrderRecord } from './orders.ts';

/** Of the location that sold it. */
export interface Taxes {
  taxName: string;
  /** Percent. */
  taxRate: number | null;
  /** On whose clocks times are read. */
  openingHoursTz?: string;
  /** Until then, sales kept no rate of their own. */
  formerTax?: FormerRate | null;
  /** Those since, the oldest first. The backend keeps them. */
  formerRates?: readonly FormerRate[] | null;
}

export interface FormerRate {
  rate: number | null;
  until: Date;
}

/** Orders, bookings and payments each have a time of another name. */
interface Sale {
  taxRate?: number | null;
  sentAt?: unknown;
  time?: unknown;
  date?: unknown;
}

/** The rate of a sale's own day. */
export function taxRateOf(sale: Sale, location: Partial<Taxes> | null | undefined): number | null {
  if (sale.taxRate !== undefined) return sale.taxRate;
  const { taxRate = null, formerTax } = location ?? {};
  const soldAt: unknown = sale.sentAt ?? sale.time ?? sale.date;
  return formerTax && soldAt instanceof Date && soldAt < formerTax.until ? formerTax.rate : taxRate;
}

/** The rate of a location on this day. What the card provider has charged is sometimes heard of days later. */
export const taxRateOn = (location: Partial<Taxes> | null | undefined, day: Date): number | null =>
  (location?.formerRates?.find(({ until }) => day < until) ?? { rate: location?.taxRate }).rate ?? null;

/** Fees for paying by card are taxed as what they are paid for: not at all where nothing else is. */
export const taxWithFees = (taxed: number, fees: number | null | undefined, taxRate: number | null): number =>
  payable(taxIn(taxed && taxed + (fees ?? 0), taxRate));

/** `taxRate` is the one of `taxRateOf`. Orders without a rate of their own don't count the tax on their fees. */
export const taxInOrder = (order: OrderRecord, taxRate: number | null): number =>
  order.taxRate !== undefined || !order.taxIncluded
    ? order.taxIncluded || 0
    : payable(order.taxIncluded + taxIn(order.inappFeesApplied ?? 0, taxRate));

export const taxInBooking = (booking: BookingRecord, taxRate: number | null): number =>
  booking.bookable?.['gst'] === 'inclusive' ? payable(taxIn(bookingTotal(booking), taxRate)) : 0;
