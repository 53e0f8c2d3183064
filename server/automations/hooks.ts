/** Outgoing webhooks: tells other systems about events. */

import { type BookableRecord, bookablesPath } from '#domain/bookables';
import { dayjs } from '#domain/dates';
import type { Data } from '#domain/documents';
import { knownZone } from '#domain/time-zones';
import { fullName } from '#domain/user-records';
import { isMap } from '#domain/encoding';
import { type HookAsset, hookKeys, hookTimeFormat, webhooksPath } from '#domain/webhooks';
import type { Business, Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { locationOfBookable } from '../locations/location-of.ts';
import type { Event } from './events.ts';

/**
 * Handling, scheduling and cancelling have to use the same kind, or the job is never found again.
 */
const newMember = 'webhook of a new member';
/** The names are stored shortly after the account, so wait for them. */
const waitForNames = 60_000;
/**
 * Fits twelve times into the minute of `waitForNames`.
 */
const lookAgain = 5_000;

/**
 * Anything but an array counts as empty and items that aren't maps are dropped, so an odd cart or
 * form shortens the message instead of failing the event.
 */
const mapsIn = (list: unknown): Data[] => (Array.isArray(list) ? list.filter(isMap) : []);

/** The webhooks for an event, with their data. */
function callsFor(documents: Documents, event: Event): [HookAsset, Data][] {
  const { kind, uid, before, after } = event;
  // A deleted record calls no webhook, although deleting a booking can be an event.
  if (!after) return [];
  // The account is spread last, so its name and email win over those in the record; a guest keeps
  // the record's own. Fields of the account could also cover `id` or `status`, which is why these
  // are taken from `after` below.
  const record: Data = { ...after, ...(uid && documents.read(`users/${uid}`)) };
  const person = { uid, name: fullName(record), email: record['email'] };
  const { id, location: location_id, status } = after;
  // A new record has no old status; `messagesOf` sends null for it.
  const steps = { status_new: status, status_old: before?.['status'] };
  switch (kind) {
    case 'order': {
      const products = mapsIn(after['cart']).map(({ product, quantity, price }) => ({
        id: product?.id,
        title: product?.title,
        quantity,
        price,
      }));
      const { price, paymentType: payment_method } = after;
      const order = { ...person, location_id, order_id: id, ...steps, products, price, payment_method };
      // Both assets get the same values. `messagesOf` then picks the keys that belong to each.
      return [
        ['order_received', order],
        ['order', order],
      ];
    }
    case 'booking': {
      const booking = { ...person, location_id, ...steps, ...bookingFields(after) };
      const written = { ...booking, ...timesOf(after), ...timesOf(before, 'old_') };
      // A booking created as confirmed makes two calls, `booking_written` and `booking_confirmed`.
      // If it is moved later and stays confirmed, the status is the same before and after, and
      // only `booking_written` goes out.
      if (status === before?.['status'] || !['confirmed', 'cancelled'].includes(status)) return [['booking_written', written]];
      // If the bookable has been deleted, the copy within the booking still leads to a location.
      const bookable = find(documents, bookablesPath, after['bookableId']) ?? after['bookable'] ?? {};
      const zone = knownZone(locationOfBookable(documents, bookable as BookableRecord).openingHoursTz);
      // These times are in the zone of the location, whereas `booking_written` carries them in UTC
      // as ISO text.
      const local = timesOf(after, '', (time) => dayjs(time).tz(zone).format(hookTimeFormat));
      return [
        ['booking_written', written],
        [status === 'confirmed' ? 'booking_confirmed' : 'booking_cancelled', { ...booking, ...local }],
      ];
    }
    case 'form': {
      const { formId: form_id, form } = after;
      const form_items = mapsIn(form?.items).map(({ id, name, type, value }) => ({ id, name, type, value }));
      const name = person.name || after['name'] || '';
      const submission = { ...person, name, location_id, submission_id: id, ...steps, form_id, form_name: form?.name, form_items };
      return [
        ['form_received', submission],
        ['form', submission],
      ];
    }
    case 'support': {
      const { messageContent: message } = after;
      return [['support', { ...person, message: typeof message === 'string' ? message : '' }]];
    }
    // New members are announced by the job in `createHooks`; subscriptions and segments have no
    // webhook.
    default:
      return [];
  }
}

const bookingFields = ({ id, bookableId, bookableName, bookable, bookableItemId, bookableItem, paymentMethod }: Data) => ({
  booking_id: id,
  bookable_id: bookableId,
  bookable_name: bookableName ?? bookable?.name,
  item_id: bookableItemId,
  item_name: bookableItem?.name,
  price: bookableItem?.price,
  payment_method: paymentMethod,
});

/**
 * Missing times become null rather than being left out: without a `before`, `old_start_time` and
 * `old_end_time` are both there as null.
 */
const timesOf = (booking: Data | null, prefix = '', text = (time: Date) => time.toISOString()) =>
  Object.fromEntries(
    [
      ['start_time', booking?.['startTime']],
      ['end_time', booking?.['endTime']],
    ].map(([key, time]) => [prefix + key, time instanceof Date ? text(time) : null]),
  );

/** Calls the webhooks with the same data as the test in their editor. */
export function createHooks(business: Business) {
  const { clock, documents, jobs, outbox } = business;

  const messagesOf = ([asset, values]: [HookAsset, Data]) => {
    const hooks = documents.query({ collection: webhooksPath, where: [{ field: 'asset', op: '==', value: asset }], order: [] });
    // Sends exactly the keys listed for the asset, with null for what is missing, so the receiver
    // gets the same shape for each event of that asset.
    const text = JSON.stringify(Object.fromEntries(hookKeys[asset].map((key) => [key, values[key] ?? null])));
    return hooks.filter(({ type, url }) => type === 'hook' && url).map(({ id }) => ({ kind: 'webhook' as const, to: id as string, text }));
  };

  jobs.handle(newMember, async ({ uid, until }) => {
    const person = documents.read(`users/${uid}`);
    // The account was deleted while the job waited, so nobody is announced and the job isn't
    // scheduled again.
    if (!person) return;
    const now = clock.now();
    // Puts itself off under the same key until there is a first name or the time is up. After that
    // the message goes out with whatever name there is.
    if (!person['firstName'] && now < until) {
      return jobs.schedule({ kind: newMember, key: uid, at: new Date(now.getTime() + lookAgain), data: { uid, until } });
    }
    const messages = messagesOf(['user', { uid, name: fullName(person), email: person['email'] }]);
    // No record changes here. The empty write provides the transaction that the messages and the
    // cancellation share.
    await documents.write([], () => {
      for (const message of messages) void outbox.send(message);
      // Cancelled in the same transaction, so that it can't run twice.
      void jobs.cancel(newMember, uid);
    });
  });

  return async function callHooks(event: Event) {
    const { kind, uid, time } = event;
    if (kind === 'user') {
      // Counted from the event, not from the first run: an account made at 09:00:00 is waited for
      // until 09:01:00, even if the handler runs late.
      const until = new Date(time.getTime() + waitForNames);
      return jobs.schedule({ kind: newMember, key: uid!, at: time, data: { uid, until } });
    }
    const messages = callsFor(documents, event).flatMap(messagesOf);
    if (messages.length) await documents.write([], () => messages.forEach((message) => void outbox.send(message)));
  };
}
