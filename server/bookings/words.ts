/** What members read about their bookings. */

import { type BookableRecord, type StatusOfNotification, bookablesPath, defaultNotifications } from '#domain/bookables';
import { type BookingRecord, amountPaid, bookingTitle, cameToNothing, changeProblem } from '#domain/bookings';
import { dateText } from '#domain/dates';
import { sum } from '#domain/money';
import { wayToPay } from '#domain/payments';
import { knownZone, shownAt } from '#domain/time-zones';
import type { Business, Documents, Message } from '../business.ts';
import { find } from '../documents/find.ts';
import { locationOfBookable, priceText } from '../locations/location-of.ts';
import { messageTo } from '../messages/member-message.ts';

/** The current bookable, or the snapshot in the booking. */
export const bookableOf = (documents: Documents, booking: BookingRecord) =>
  (find(documents, bookablesPath, booking.bookableId) ?? booking.bookable ?? {}) as BookableRecord;

export const titleOf = (bookable: BookableRecord, booking: BookingRecord): string => bookingTitle({ ...booking, bookable });

/**
 * Gives 0 for a missing booking as well as for an amount that is null or not set, so that callers
 * can calculate with it.
 */
export const refundedOf = (booking: BookingRecord | null): number => booking?.refundedAmount || 0;

/** A booking whose time or place changes. */
export interface Move {
  was: BookingRecord;
  is: BookingRecord;
}

export function wordsAbout(business: Business) {
  const { documents, clock } = business;

  // A booking without a uid gives null, as there is no member to write to, and callers have to
  // pass that on or drop it.
  const messageAbout = ({ uid, id }: BookingRecord, text: string, route = `/booking-details?id=${id}`): Message | null =>
    uid ? messageTo(business, uid, text, route) : null;

  /** About several of the same member, where they see all of them. */
  const messageAboutAll = (bookings: readonly BookingRecord[], text: string) =>
    messageAbout(bookings[0]!, text, bookings.length > 1 ? '/bookings' : undefined);

  /** Times in the location's time zone. */
  function timesOf(bookable: BookableRecord, { startTime, endTime }: BookingRecord) {
    const zone = locationOfBookable(documents, bookable).openingHoursTz;
    const text = (time: Date | null, only?: 'day' | 'time') => dateText(time, zone, only, clock.now());
    const day = text(startTime, 'day');
    // An end on the day of the start is given as a time alone, and one on another day with its
    // date. The days are compared as shown in the location's zone, so a class across midnight
    // there gets both dates.
    return {
      date: text(startTime),
      day,
      time: text(startTime, 'time'),
      until: text(endTime, day === text(endTime, 'day') ? 'time' : undefined),
    };
  }

  /** About one booking, or several of the same bookable. */
  function wordsFor(bookings: readonly BookingRecord[], step: StatusOfNotification, refunded = 0, isAlwaysSent = false): string | null {
    // Expects at least one booking. The first supplies the bookable, the names and the way to pay
    // for the whole text, while the others add to the amounts and perhaps a line with their date.
    const [booking, ...others] = bookings as [BookingRecord, ...BookingRecord[]];
    const bookable = bookableOf(documents, booking);
    const isIt = ({ status, message }: { status: unknown; message: string | null }) => status === step && !!message?.trim();
    // A blank message counts as none. The result is then null and nothing is sent, unless
    // `isAlwaysSent` brings in the default text for that step.
    const entry = bookable.statusNotifications?.find(isIt) ?? (isAlwaysSent ? defaultNotifications().find(isIt) : null);
    if (!entry) return null;
    const { date, until } = timesOf(bookable, booking);
    const gaps: Record<string, string> = {
      date,
      until,
      bookable: booking.bookableName ?? bookable.name,
      item: booking.bookableItem?.name ?? '',
      paymentMethod: wayToPay(booking.paymentMethod, booking).name,
    };
    const amounts: Record<string, number> = {
      paymentAmount: sum(bookings.map(amountPaid)),
      refundedAmount: refunded,
    };
    // Further dates are listed only if the text itself gives a date. Otherwise it already holds
    // for all the bookings as it stands.
    const namesDates = entry.message!.includes('#date#');
    const more = (namesDates ? others : []).map((one) => {
      const { date, until } = timesOf(bookable, one);
      return `${one.bookableItem?.name ?? ''} : ${date} (${until})`;
    });
    // Words are filled in first, and names that aren't among them stay as they are for the second
    // pass. That one puts in amounts and takes a "$" before the gap with it, so
    // "$#refundedAmount#" becomes "$15" and not "$$15". Unknown names remain in the text
    // unchanged.
    return [
      entry
        .message!.replace(/#(\w+)#/g, (gap, name: string) => gaps[name] ?? gap)
        // messages have a "$" of their own before an amount, which has its currency by now
        .replace(/\$?#(\w+)#/g, (gap, name: string) => (name in amounts ? priceText(documents, amounts[name]!, booking) : gap)),
      ...more,
    ].join('\n');
  }

  /** When it was to take place, on the clocks that counted then, and when it does by now. */
  function datesOf({ was, is }: Move) {
    const bookable = bookableOf(documents, is);
    const here = knownZone(locationOfBookable(documents, bookable).openingHoursTz);
    const there = knownZone(was.locationTimezone ?? here);
    // Compares what the clocks show, not the moments. If 17:00 UTC in a zone at +1 becomes 16:00
    // UTC in the same place at +2, both read 18:00, so `from` is null and nobody has to come at
    // another time. Both starts must be set, which `isNews` checks before it calls this.
    const isSame = shownAt(was.startTime!, there).getTime() === shownAt(is.startTime!, here).getTime();
    const { date, until } = timesOf(bookable, is);
    return { from: isSame ? null : dateText(was.startTime, there, undefined, clock.now()), to: `${date} (${until})` };
  }

  type Dated = Move & ReturnType<typeof datesOf>;

  /** Whether they have to come at another time or to another place. When the clocks of a location are corrected, they don't. */
  function isNews(move: Move): boolean {
    const { was, is } = move;
    if (cameToNothing(is) || is.status !== was.status || !was.startTime || !is.startTime || is.startTime <= clock.now()) return false;
    // Another location is news even at the same hour. For the time, the cheap comparison of the
    // moments comes first, and then the one of what the clocks show.
    return was.location !== is.location || (was.startTime.getTime() !== is.startTime.getTime() && !!datesOf(move).from);
  }

  /** What has moved for one member of one bookable. */
  function messageAboutMoves(moves: readonly Move[]): Message | null {
    // The earliest comes first, since it supplies the title, the opening sentence and the
    // recipient. The list must not be empty.
    const sorted = moves.toSorted((a, b) => a.is.startTime!.getTime() - b.is.startTime!.getTime());
    const bookings = sorted.map(({ is }) => is);
    const [first, ...others] = sorted.map((move) => ({ ...move, ...datesOf(move) })) as [Dated, ...Dated[]];
    const bookable = bookableOf(documents, first.is);
    const place = first.was.location === first.is.location ? '' : locationOfBookable(documents, bookable).name;
    // Appointments have no waiting list, so a request for one is waiting for staff. For classes,
    // only an explicit false in `waits` says the same, and a missing value is read as the
    // waitlist.
    const waiting = ({ status, waits }: BookingRecord) =>
      status !== 'request' ? '' : bookable.type === 'ongoing' || waits === false ? ' (not confirmed yet)' : ' (waitlist)';
    // Without an old time, the place must be what has changed, or the sentence would name none.
    // That holds for moves that have passed `isNews`. If both have changed, the time is told here
    // and the place in a line of its own further down.
    const change = first.from ? `has moved from ${first.from} to` : `takes place at ${place} now:`;
    const text = [
      `${titleOf(bookable, first.is)}${waiting(first.is)} ${change} ${first.to}`,
      ...others.map(({ is, from, to }) => `${is.bookableItem?.name ?? ''}${waiting(is)} : ${from ? `from ${from} to ` : ''}${to}`),
      place && first.from ? `It takes place at ${place} now.` : '',
      `If you can’t come, ${wayOut(bookings)}.`,
    ];
    return messageAboutAll(bookings, text.filter(Boolean).join('\n'));
  }

  function wayOut(bookings: readonly BookingRecord[]): string {
    const them = bookings.length > 1 ? 'them' : 'it';
    // Bookings that can't be cancelled now, each judged by its own terms. If one of three is
    // locked, the text mentions both ways, and it names a single way if they are all alike.
    const locked = bookings.filter((booking) => changeProblem(booking, 'cancel', clock.now()));
    if (!locked.length) return `you can cancel ${them} under Bookings`;
    if (locked.length === bookings.length) return `please ask staff to cancel ${them}`;
    return 'you can cancel under Bookings, or ask staff where that’s no longer possible';
  }

  /** What staff have called off for one member of one bookable, and what has gone back for it since each had `refunded`. */
  function messagesAboutOff(bookings: readonly BookingRecord[], refunded: Readonly<Record<string, number>>): Message[] {
    // Only what has gone back since is told: with 15 refunded by now and 5 before, it is 10. A
    // booking missing from `refunded` counts from 0.
    const back = (booking: BookingRecord) => sum([refundedOf(booking), -(refunded[booking.id] ?? 0)]);
    const sorted = bookings.toSorted((a, b) => (a.startTime?.getTime() ?? 0) - (b.startTime?.getTime() ?? 0));
    const paidBack = sorted.filter((booking) => back(booking) > 0);
    // Up to two messages: one about everything called off, and one about those for which money has
    // gone back. Each adds up the amounts of its own bookings, and a step without bookings or
    // without a member to tell is left out.
    const steps = [['cancelled', sorted] as const, ['refunded', paidBack] as const];
    return steps.flatMap(([step, its]) => {
      const text = its.length ? wordsFor(its, step, sum(its.map(back)), true) : null;
      return (text && messageAboutAll(its, text)) || [];
    });
  }

  return { isNews, messageAbout, messageAboutAll, messageAboutMoves, messagesAboutOff, timesOf, wordsFor };
}
