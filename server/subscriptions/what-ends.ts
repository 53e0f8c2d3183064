/*
 * Answers the question what ending a subscription would cost, as a list of sentences, and itself
 * writes nothing. It works out which groups would be lost if this subscription were gone, then
 * uses them to judge the bookings made ahead. Money paid beyond today is told first, then access,
 * then bookings.
 */
import type { BookingRecord } from '#domain/bookings';
import { dateText, withYear } from '#domain/dates';
import { fromCents } from '#domain/money';
import { isStaff } from '#domain/roles';
import { type SubscriptionRecord, paidUntil, priceOf } from '#domain/subscriptions';
import { type Business, CallError } from '../business.ts';
import { find } from '../documents/find.ts';
import { priceText, zoneOf } from '../locations/location-of.ts';
import { givenBySubscription, noteOfSubscription, stillOpen } from '../segments/opened.ts';
import { afterMembership, bookedAhead, namesOf } from './booked-ahead.ts';
import { paymentsFor } from './payments-for.ts';

/** What whoever ends a subscription reads before: it ends at once, whatever is paid ahead. */
export function tellWhatEnds({ clock, documents, functions }: Business) {
  function paidAhead(record: SubscriptionRecord): string | null {
    const payments = paymentsFor(documents, record);
    const until = paidUntil(payments);
    if (!until || until <= clock.now()) return null;
    // Finds the payment that reaches furthest, as only its amount is named, not the sum of all.
    // Dates are compared by getTime, since two Date objects are never equal by themselves. The end
    // of the whole list must be the end of one payment in it.
    const last = payments.find((payment) => paidUntil([payment])?.getTime() === until.getTime());
    const { amount_paid, currency } = last!['invoice'].data.object;
    const paid = priceText(documents, fromCents(amount_paid), { currency: currency ?? priceOf(record).currency, uid: record.uid });
    const day = dateText(until, zoneOf(documents, record), 'day', withYear);
    return `${paid} is paid until ${day}.`;
  }

  /** What was free is to be paid from then on. Else bookings keep their price, and only who books again pays the full one. */
  function bookedWith({ uid }: SubscriptionRecord, lost: readonly string[]): string[] {
    const now = clock.now();
    const judge = afterMembership(documents, uid, lost, now);
    const booked = bookedAhead(documents, uid, now);
    const costly = booked.filter((booking) => judge(booking)?.membershipEnded?.code);
    // Bookings that keep their price, though it was reduced by a code meant for one of the lost
    // groups. Free ones and those already listed as costly are left out.
    const cheaper = booked.filter(
      (booking) =>
        !costly.includes(booking) &&
        booking.bookableItem.price &&
        booking.discountApplied &&
        lost.includes(booking.activeDiscountCode?.onlyGroup ?? ''),
    );
    // Without bookings the heading is dropped too.
    const told = (heading: string, bookings: readonly BookingRecord[]) =>
      bookings.length ? [heading, ...namesOf(documents, bookings, now)] : [];
    return [
      ...told('What was free with it is to be paid from then on, or can be cancelled until it begins:', costly),
      ...told(`${costly.length ? 'All else that' : 'What'} is booked ahead keeps its price. Booked again, it costs:`, cheaper),
    ];
  }

  functions.add({
    path: 'stripeExpressApp/unsubscribe/cost',
    who: 'member',
    run({ caller, body }) {
      const record = find(documents, 'subscriptions', body['id']) as SubscriptionRecord | null;
      // Somebody else's subscription gets the same answer as one that doesn't exist; staff may ask
      // about any.
      if (!record || !(record.uid === caller!.uid || isStaff(caller!.roles))) throw new CallError(404, 'There is no such subscription.');
      const given = givenBySubscription(documents, record);
      // The subscription still exists at this point, so its own note is left out by name.
      // Otherwise it would keep its own groups open and nothing would seem lost.
      const stays = stillOpen(documents, record.uid, given, noteOfSubscription(record.id));
      const lost = given.filter((id) => !stays.includes(id));
      const [paid, access] = [paidAhead(record), lost.length ? 'Access ends now' : 'Access stays, since another one gives the same'];
      return { told: [...(paid ? [paid, `${access}, and nothing comes back.`] : [`${access}.`]), ...bookedWith(record, lost)] };
    },
  });
}
