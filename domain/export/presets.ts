/** CSV export: the columns that each kind of record begins with. */

import type { BookingRecord } from '../bookings.ts';
import type { Data } from '../documents.ts';
import { isMap } from '../encoding.ts';
import type { OrderRecord } from '../orders.ts';
import { type Revenue, revenueOfBooking, revenueOfOrder } from '../revenue.ts';
import { taxRateOf } from '../tax.ts';
import { valueOf } from './values.ts';

/**
 * What presetFor returns. Without `rows`, the rows that were passed in can be used as they are.
 */
interface Preset {
  /**
   * The heading goes into the file. The key is a path for valueOf, such as 'cart[0].price'.
   */
  columns: readonly (readonly [heading: string, key: string])[];
  /** The date that the period is about. */
  rangeProperty?: string;
  /** The rows, where they have to be put in order first. */
  rows?: Data[];
}

/**
 * Shared by the three lists of subscriptions; `as const` keeps each entry a pair instead of a list
 * of strings.
 */
const subscriber = [
  ['uid', 'uid'],
  ['first_name', 'firstName'],
  ['last_name', 'lastName'],
  ['email', 'email'],
  ['subscribable', 'subscribableTitle'],
  ['created', 'created'],
] as const;

/**
 * Headings count from one and places from zero: product_1 reads cart[0]. An order with fewer lines
 * leaves the other cells empty, and lines after the tenth have no column.
 */
const orderLines = Array.from({ length: 10 }, (_, place) => [
  [`product_${place + 1}`, `cart[${place}].product.title`] as const,
  [`product_${place + 1}_quantity`, `cart[${place}].quantity`] as const,
  [`product_${place + 1}_price`, `cart[${place}].price`] as const,
]).flat();

/**
 * Keyed by data type. The paths under 'revenue.' lead somewhere only once presetFor has put the
 * revenue on each row.
 */
const presets: Record<string, Preset> = {
  orders: {
    rangeProperty: 'time',
    columns: [
      ['first_name', 'firstName'],
      ['last_name', 'lastName'],
      ['phone', 'phone'],
      ['order_status', 'status'],
      ['price', 'price'],
      ['refunded', 'revenue.refunded'],
      ['tax', 'revenue.tax'],
      ['paid', 'paid'],
      ['payment_type', 'paymentType'],
      ['stripe_charge_id', 'chargeId'],
      ['shipping_required', 'shippingRequired'],
      ['shipped', 'shipped'],
      ['sent_at', 'time'],
      ...orderLines,
      ['currency', 'currency'],
    ],
  },
  bookings: {
    columns: [
      ['first_name', 'firstName'],
      ['last_name', 'lastName'],
      ['email', 'email'],
      ['bookable', 'bookableName'],
      ['item', 'bookableItem.name'],
      ['price', 'bookableItem.price'],
      ['price_paid', 'revenue.gross'],
      ['refunded', 'revenue.refunded'],
      ['tax', 'revenue.tax'],
      ['payment_method', 'paymentMethod'],
      ['number', 'number'],
      ['start_time', 'startTime'],
      ['end_time', 'endTime'],
      ['currency', 'currency'],
    ],
  },
  users: {
    // headings that the importer of people knows
    columns: [
      ['firstName', 'firstName'],
      ['lastName', 'lastName'],
      ['email', 'email'],
      ['phone', 'phone'],
      ['signed_up', 'signedUp'],
      ['last_purchase', 'lastPurchase'],
    ],
  },
  subscriptions: { columns: [...subscriber, ['status', 'status'], ['cancelled', 'cancelledDate']] },
  subscription_payments: {
    columns: [
      ['id', 'id'],
      ['date', 'date'],
      ['amount', 'amount'],
      ['paid', 'paid'],
      ['refunded', 'refunded'],
      ['currency', 'currency'],
      ['status', 'status'],
      ['first_name', 'booked.firstName'],
      ['last_name', 'booked.lastName'],
      ['subscribable', 'booked.title'],
      ['tax', 'tax'],
      ['tax_rate', 'booked.taxRate'],
    ],
  },
  subscriptions_active: { rangeProperty: 'created', columns: subscriber },
  subscriptions_cancelled: { rangeProperty: 'cancelledDate', columns: [...subscriber, ['cancelled', 'cancelledDate']] },
};

/** What came in with each, as reports hand it over; otherwise as far as the records tell. */
const revenueOf: Record<string, (record: Data) => Revenue> = {
  // A kind that is listed here gets new rows from presetFor, each with its revenue.
  orders: (order) => revenueOfOrder(order as OrderRecord, taxRateOf(order, null), false),
  bookings: (booking) => revenueOfBooking(booking as BookingRecord, taxRateOf(booking, null), false),
};

/** The columns that a kind of record begins with. */
export function presetFor(dataType: string | null, rows: readonly Data[]): Preset | undefined {
  // Forms come first, since their columns depend on the rows and they have no entry in `presets`.
  if (dataType === 'forms') return formsPreset(rows);
  // hasOwn keeps out inherited names: 'constructor' would otherwise find a function instead of a
  // preset.
  if (!dataType || !Object.hasOwn(presets, dataType)) return undefined;
  // This is the shared preset itself and not a copy, so callers must not change it.
  if (!Object.hasOwn(revenueOf, dataType)) return presets[dataType];
  // newer payments are known by their intent
  const sale = (row: Data) => ({ revenue: revenueOf[dataType]!(row), ...row, chargeId: row['chargeId'] || row['paymentIntentId'] });
  // In `sale` the order of the spread matters: the row comes after the computed revenue, so its
  // own revenue wins, and before chargeId, so the fallback to the intent stays. The preset is
  // copied, as rows put on the shared one would remain there for later calls.
  return { ...presets[dataType]!, rows: rows.map(sale) };
}

type Question = Data & { id?: unknown; name?: unknown };

const questionsOf = (row: Data): Question[] => {
  // A row without a list of items has no questions, and items that are no maps are skipped.
  const items = valueOf(row, 'form.items');
  return Array.isArray(items) ? items.filter(isMap) : [];
};

/** The same question of a form has one place in all rows, whatever else was asked there. */
function formsPreset(rows: readonly Data[]): Preset {
  // A Map keeps the order in which keys were added, which becomes the order of the columns. The
  // first question found under a key gives the heading.
  const columns = new Map<string, Question>();
  // Form and question together, as text, because a Map compares lists by identity. Question
  // 'start' of form 'a' becomes '["a","start"]', apart from '["b","start"]'. A question without an
  // id goes by its name.
  const named = (row: Data, { id, name }: Question) => JSON.stringify([row['formId'] ?? valueOf(row, 'form.id'), id ?? name]);
  for (const row of rows)
    for (const question of questionsOf(row)) if (!columns.has(named(row, question))) columns.set(named(row, question), question);
  // One empty answer for each column; it stays in rows where the question was not asked.
  const blank = [...columns.values()].map(({ name }) => ({ name, value: null }));
  // From key to place, in the same order as `blank`, so that place 2 is what the column with
  // 'form.items[2].value' reads.
  const places = new Map([...columns.keys()].map((key, place) => [key, place]));
  return {
    rangeProperty: 'submissionTime',
    columns: [
      ['email', 'email'],
      ['name', 'name'],
      ['submission_time', 'submissionTime'],
      ...blank.map(({ name }, place) => [String(name ?? '').toLowerCase(), `form.items[${place}].value`] as const),
    ],
    rows: rows.map((row) => {
      // A new list for each row, or the answers of one row would show up in the next.
      const items: Data[] = [...blank];
      // Each key has a place, since the columns were gathered from these same rows. If a row holds
      // a question twice, the later answer stays.
      for (const question of questionsOf(row)) items[places.get(named(row, question))!] = question;
      // The row and its form are copied, so the records that were passed in keep their own items.
      return { ...row, form: { ...(row['form'] as Data), items } };
    }),
  };
}
