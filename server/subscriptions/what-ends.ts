import { type BookingRecord, bookingTitle } from '#domain/bookings';
import { dateText, withYear } from '#domain/dates';
import type { Data } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { isStaff } from '#domain/roles';
import { type SubscriptionRecord, paidUntil, priceOf } from '#domain/subscriptions';
import { type Business, CallError } from '../business.ts';
import { find } from '../documents/find.ts';
import { priceText, zoneOf } from '../locations/location-of.ts';
import { givenBySubscription, noteOfSubscription, stillOpen } from '../segments/opened.ts';
import { paymentsFor } from './payments-for.ts';

const mostNamed = 5;

/** What whoever ends a subscription reads before: it ends at once, whatever is paid ahead. */
export function tellWhatEnds({ clock, documents, functions }: Business) {
  function paidAhead(record: SubscriptionRecord): string | null {
    const payments = paymentsFor(documents, record);
    const until = paidUntil(payments);
    if (!until || until <= clock.now()) return null;
    const last = payments.find((payment) => paidUntil([payment])?.getTime() === until.getTime());
    const { amount_paid, currency } = last!['invoice'].data.object;
    const paid = priceText(documents, fromCents(amount_paid), { currency: currency ?? priceOf(record).currency, uid: record.uid });
    const day = dateText(until, zoneOf(documents, record), 'day', withYear);
    return `${paid} is paid until ${day}.`;
  }

  /** Bookings keep their price. Only who books again pays the full one. */
  function bookedWith(record: SubscriptionRecord, lost: readonly string[]): string[] {
    const where = [{ field: 'uid', op: '==' as const, value: record.uid }];
    const booked = documents.query({ collection: 'bookings', where, order: [{ field: 'startTime', direction: 'asc' }] }) as BookingRecord[];
    const cheaper = booked.filter(
      ({ status, startTime, activeDiscountCode: code, discountApplied }) =>
        status !== 'cancelled' && startTime && startTime > clock.now() && discountApplied && lost.includes(code?.onlyGroup ?? ''),
    );
    if (!cheaper.length) return [];
    const named = cheaper.slice(0, mostNamed).map((booking) => {
      const full = priceText(documents, sum([booking.bookableItem.price ?? 0, booking.discountApplied ?? 0]), booking as Data);
      return `${bookingTitle(booking)}, ${dateText(booking.startTime, booking.locationTimezone ?? zoneOf(documents, booking as Data), undefined, clock.now())}: ${full}`;
    });
    const more = cheaper.length - named.length;
    return ['What is booked ahead keeps its price. Booked again, it costs:', ...named, ...(more ? [`and ${more} more`] : [])];
  }

  functions.add({
    path: 'stripeExpressApp/unsubscribe/cost',
    who: 'member',
    run({ caller, body }) {
      const record = find(documents, 'subscriptions', body['id']) as SubscriptionRecord | null;
      if (!record || !(record.uid === caller!.uid || isStaff(caller!.roles))) throw new CallError(404, 'There is no such subscription.');
      const given = givenBySubscription(documents, record);
      const stays = stillOpen(documents, record.uid, given, noteOfSubscription(record.id));
      const lost = given.filter((id) => !stays.includes(id));
      const [paid, access] = [paidAhead(record), lost.length ? 'Access ends now' : 'Access stays, since another one gives the same'];
      return { told: [...(paid ? [paid, `${access}, and nothing comes back.`] : [`${access}.`]), ...bookedWith(record, lost)] };
    },
  });
}
