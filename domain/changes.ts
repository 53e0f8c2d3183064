/** The history of what staff have changed: what a change is about, and what it has made different, in words. */

import { autoprocessorsPath } from './automations.ts';
import { checkoutSettingsPath } from './checkout.ts';
import { features } from './collections.ts';
import { dateText } from './dates.ts';
import type { Data } from './documents.ts';
import { isMap, textOf } from './encoding.ts';
import { locationsPath } from './locations.ts';
import { newsPath } from './notifications.ts';
import { productOptionsPath } from './products.ts';
import { shippingMethodsPath } from './shipping.ts';
import { subscriptionSettingsPath } from './subscriptions.ts';
import { webhooksPath } from './webhooks.ts';

/** `trackedChanges/{id}`: what staff changed, with the record before and after. */
export interface TrackedChangeRecord {
  id: string;
  type: string;
  operation: string;
  path: string;
  old: Data | null;
  new: Data | null;
  date: Date;
  staffUid: string | null;
}

/** What the records of a collection, or a page of settings, are called. */
const called: Record<string, string> = {
  ...Object.fromEntries(
    Object.values(features).flatMap(({ singular, collections, items }) => [
      [collections.path, `${singular} collection`],
      [items.path, singular],
    ]),
  ),
  [autoprocessorsPath]: 'Automation',
  [locationsPath]: 'Location',
  [newsPath]: 'Notification',
  [productOptionsPath]: 'Option',
  [shippingMethodsPath]: 'Shipping method',
  [webhooksPath]: 'Webhook',
  orders: 'Order',
  bookings: 'Booking',
  subscriptions: 'Subscription',
  users: 'Account',
  pages: 'Code page',
  relators: 'Relator',
  buildConfigs: 'Build',
  [checkoutSettingsPath]: 'Checkout',
  [subscriptionSettingsPath]: 'Subscription settings',
  'forms/formSettings': 'Form settings',
  'theme/theme': 'Theme and menus',
  'theme/images': 'Logos and pictures',
  'profileSettings/profileSettings': 'Profile',
  'config/analytics': 'Analytics',
  'config/email': 'Email',
  'config/twilio': 'Phone and SMS',
  'config/stripe': 'Card payments',
};

/** What one record of a collection is called, as "notebook". */
export const kindIn = (collection: string) => (called[collection] ?? inWords(collection)).toLowerCase();

const words: Record<string, string> = {
  add: 'added',
  edit: 'changed',
  set: 'changed',
  delete: 'deleted',
  import: 'installed',
  duplicate: 'duplicated',
  merge: 'merged with another',
  merged: 'merged into another',
  revert: 'taken back',
  cancel: 'cancelled',
  payment: 'taken',
  refund: 'refunded',
  unpaid: 'noted as not paid',
};

/** What became of it: "deleted", or with money "$18 refunded". */
export function doneTo({ operation, new: now }: Pick<TrackedChangeRecord, 'operation' | 'new'>): string {
  const amount: unknown = ['payment', 'refund', 'unpaid'].includes(operation) && now?.['amount'];
  return [amount, words[operation] ?? operation].filter(Boolean).join(' ');
}

/** What people buy. The history of it has who took money, gave it back or cancelled, beside what staff change in the app. */
export const salesInHistory = ['orders', 'bookings', 'subscriptions'];

export const nameIn = (record: unknown): string | null => {
  const { name, title, heading, cta, text, label } = (record ?? {}) as Data;
  return [name, title, heading, cta, label, text].find((one) => typeof one === 'string' && one.trim()) ?? null;
};

/** "Product: Yoga mat". */
export function changedThing({ path, type, old, new: now }: Pick<TrackedChangeRecord, 'path' | 'type' | 'old' | 'new'>): string {
  const parts = path.replace(/^\//, '').split('/');
  const kind = [parts, parts.slice(0, -1), parts.slice(0, 2)].map((some) => called[some.join('/')]).find((name) => name);
  // Settings share a document, which has no name
  const name = parts.length % 2 === 0 && !called[parts.join('/')] ? (nameIn(now) ?? nameIn(old)) : null;
  return [kind ?? inWords(type), name].filter(Boolean).join(': ');
}

/** A difference between two versions. Null where there was, or is, nothing. */
export interface ChangedPart {
  /** Where in the record it is: "Levels, Gold: Lower number". */
  label: string;
  old: string | null;
  new: string | null;
}

const labels: Record<string, string> = {
  ctas: 'Elements',
  cta: 'Heading',
  toolbars: 'Header bars',
  pages: 'Menu',
  utilities: 'Second menu',
  imageUrls: 'Images',
  recurranceConfigs: 'Weekly times',
  recurrance: 'Recurrence',
  requiredGroups: 'Only show segment',
  restrictedGroups: 'Don’t show segment',
  availableAt: 'Only show location',
  index: 'Place in the list',
  surchage: 'Surcharge',
};

/** "basePrice" is "Base price". */
const inWords = (key: string) => {
  const text = key
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_-]+/g, ' ')
    .toLowerCase();
  return labels[key] ?? text.replace(/^./, (letter) => letter.toUpperCase());
};

/** What people read in place of a value. What is empty is nothing. */
function said(value: unknown): string | null {
  if (value === null || value === undefined || value === '' || value === false) return null;
  if (value === true) return 'Yes';
  if (value instanceof Date) return dateText(value);
  if (Array.isArray(value))
    return (
      value
        .map((one) => (isMap(one) ? (nameIn(one) ?? '…') : said(one)))
        .filter(Boolean)
        .join(', ') || null
    );
  if (isMap(value))
    return (
      Object.entries(value)
        .map(([key, held]) => [inWords(key), said(held)])
        .filter(([, text]) => text)
        .map((pair) => pair.join(': '))
        .join(', ') || null
    );
  return String(value as string | number);
}

/** Ids, and what follows from another field. */
const hidden = new Set(['id', 'basePrice']);

/** What differs between two versions of a record, field by field. Elements of lists are found again by their ids. */
export function changedParts(old: unknown, now: unknown, label = ''): ChangedPart[] {
  if (textOf(old ?? null) === textOf(now ?? null)) return [];
  const below = (key: string) => (label ? `${label}, ${inWords(key).toLowerCase()}` : inWords(key));
  if (isMap(old ?? now) && isMap(now ?? old) && (!label || (old && now))) {
    const [before, after] = [old ?? {}, now ?? {}] as [Data, Data];
    // Of a whole record only what it holds is worth reading
    const keys = Object.keys({ ...before, ...after }).filter((key) => !hidden.has(key) && ((old && now) || before[key] || after[key]));
    return keys.flatMap((key) => changedParts(before[key], after[key], below(key)));
  }
  if (Array.isArray(old) && Array.isArray(now) && [...old, ...now].every(isMap)) return changedElements(old, now, label);
  const isSwitch = typeof (old ?? now) === 'boolean' && typeof (now ?? old) === 'boolean' && old != null && now != null;
  const part = { label, old: said(old) ?? (isSwitch ? 'No' : null), new: said(now) ?? (isSwitch ? 'No' : null) };
  return part.old === part.new ? [] : [part];
}

function changedElements(old: Data[], now: Data[], label: string): ChangedPart[] {
  const twinOf = (one: Data, place: number, others: Data[]) =>
    one['id']
      ? others.find(({ id }) => id === one['id'])
      : old.length === now.length
        ? others[place]
        : others.find((other) => textOf(other) === textOf(one));
  const nameOf = (element: Data) => nameIn(element) ?? said(element);
  const parts = [
    ...old.filter((one, place) => !twinOf(one, place, now)).map((one) => ({ label, old: nameOf(one), new: null })),
    ...now.flatMap((one, place): ChangedPart[] => {
      const before = twinOf(one, place, old);
      if (!before) return [{ label, old: null, new: nameOf(one) }];
      return changedParts(before, one, `${label}: ${nameIn(one) ?? place + 1}`);
    }),
  ];
  return parts.length ? parts : [{ label, old: said(old), new: said(now) }];
}
