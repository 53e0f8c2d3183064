/** Quotes for custom work at one location. (Background jobs are in `server/jobs/`.) */

import type { LocationRecord } from './locations.ts';

/** Work that is done for one location, priced without tax. */
export interface JobRecord {
  location: string;
  jobItems: JobItem[];
}

interface JobItem {
  value: number;
  /** The attributable item that it belongs to. */
  jobCustomisedId: string;
}

export interface JobAttribution {
  attributableItems: { id: string; percentage: number }[];
}

export interface JobTotals {
  subtotal: number;
  tax: number;
  /** Percent. */
  taxRate: number;
  taxName: string;
  total: number;
}

/** Half a cent goes up, unless the number is stored as a little less: 1.005 is 1. */
const toCent = (value: number) => Math.round(value * 100) / 100;

const total = (values: readonly number[]) => values.reduce((all, value) => all + value, 0);

/** What these amounts cost at a location, whose tax comes on top. */
export function jobTotals(values: readonly number[], location?: Pick<LocationRecord, 'taxRate' | 'taxName'>): JobTotals {
  const taxRate = location?.taxRate ?? 0;
  const subtotal = total(values);
  const tax = total(values.map((value) => (value / 100) * taxRate));
  return { subtotal: toCent(subtotal), tax: toCent(tax), taxRate, taxName: location?.taxName ?? '', total: toCent(subtotal + tax) };
}

export const attributedValue = ({ attributableItems }: JobAttribution, { jobItems }: JobRecord): number =>
  toCent(
    total(
      attributableItems.flatMap(({ id, percentage }) =>
        jobItems.filter(({ jobCustomisedId }) => jobCustomisedId === id).map(({ value }) => (value * percentage) / 100),
      ),
    ),
  );
