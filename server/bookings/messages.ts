import { type BookableRecord, type StatusOfNotification, bookablesPath, defaultNotifications } from '#domain/bookables';
import { type BookingRecord, amountPaid, bookingTitle, claimedProgram, pointsNote } from '#domain/bookings';
import { dateText } from '#domain/dates';
import type { Data } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { fromCents, sum } from '#domain/money';
import { wayToPay } from '#domain/payments';
import { paymentIn } from '#domain/refunds';
import { type RewardProgramRecord, programsPath } from '#domain/rewards';
import { nameOf } from '#domain/user-records';
import { isRemindedOf } from '../automations/rules.ts';
import type { Business, Change, Documents, Message } from '../business.ts';
import { find } from '../documents/find.ts';
import { locationOfBookable, priceText } from '../locations/location-of.ts';
import { messageTo } from '../messages/member-message.ts';
import { tellStaff } from '../statuses/tell-staff.ts';
import { isOnce, same } from './occupancy.ts';

const hour = 60 * 60 * 1000;
export const reminder = 'reminder of a booking';
const move = 'moved booking';

const refundedOf = (booking: BookingRecord | null): number => booking?.refundedAmount || 0;

/** The status messages for a change, in order. */
function stepsIn(before: BookingRecord | null, after: BookingRecord): StatusOfNotification[] {
  const steps: [StatusOfNotification, boolean][] = [
    [after.status, after.status !== before?.status],
    ['paid', after.paid && !before?.paid],
    // who has waited in vain reads both in one
    ['refunded', refundedOf(after) > refundedOf(before) && !after.inVain === !before?.inVain],
    ['redeemed', after.redeemed && !before?.redeemed],
  ];
  return steps.flatMap(([step, isNew]) => (isNew ? [step] : []));
}

/** What staff decide about a booking that was made: its member can't know, and hears of it in any case. */
const isByStaff = (step: StatusOfNotification, before: BookingRecord | null, after: BookingRecord): boolean =>
  step === 'confirmed' ? before?.status === 'request' : step === 'cancelled' && !!before && after.cancelledBy === 'staff';

/** Tells members what becomes of their bookings. */
export function tellOfBookings(business: Business) {
  const { documents, jobs, clock, outbox } = business;
  const messageAbout = ({ uid, id }: BookingRecord, text: string, route = `/booking-details?id=${id}`) =>
    uid ? messageTo(business, uid, text, route) : null;

  /** Times in the location's time zone. */
  function timesOf(bookable: BookableRecord, { startTime, endTime }: BookingRecord) {
    const zone = locationOfBookable(documents, bookable).openingHoursTz;
    const text = (time: Date | null, only?: 'day' | 'time') => dateText(time, zone, only, clock.now());
    const isSameDay = text(startTime, 'day') === text(endTime, 'day');
    return { date: text(startTime), time: text(startTime, 'time'), until: text(endTime, isSameDay ? 'time' : undefined) };
  }

  /** Named only where there is more than one. */
  function placeOf(bookable: BookableRecord): string {
    const several = documents.query({ collection: locationsPath, where: [], order: [], limit: 2 }).length > 1;
    return several ? `\nIt takes place at ${locationOfBookable(documents, bookable).name}.` : '';
  }

  /** About one booking, or several of the same bookable. */
  function wordsFor(bookings: readonly BookingRecord[], step: StatusOfNotification, refunded = 0, isAlwaysSent = false): string | null {
    const [booking, ...others] = bookings as [BookingRecord, ...BookingRecord[]];
    const bookable = bookableOf(documents, booking);
    const isIt = ({ status, message }: { status: unknown; message: string | null }) => status === step && !!message?.trim();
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
    const namesDates = entry.message!.includes('#date#');
    const more = (namesDates ? others : []).map((one) => {
      const { date, until } = timesOf(bookable, one);
      return `${one.bookableItem?.name ?? ''} : ${date} (${until})`;
    });
    return [
      entry
        .message!.replace(/#(\w+)#/g, (gap, name: string) => gaps[name] ?? gap)
        // messages have a "$" of their own before an amount, which has its currency by now
        .replace(/\$?#(\w+)#/g, (gap, name: string) => (name in amounts ? priceText(documents, amounts[name]!, booking) : gap)),
      ...more,
    ].join('\n');
  }

  /** All that was booked together, for the first of it, and nothing for the others: people hear of it once. */
  function bookedWith(booking: BookingRecord): BookingRecord[] {
    const { id, uid, bookableId, sentAt } = booking;
    const where = [same('bookableId', bookableId), { field: 'sentAt', op: '==' as const, value: sentAt }];
    const found = sentAt ? (documents.query({ collection: `users/${uid}/bookings`, where, order: [] }) as BookingRecord[]) : [];
    const others = found.filter((one) => one.id !== id);
    if (others.some((one) => one.id < id)) return [];
    const start = ({ startTime }: BookingRecord) => startTime?.getTime() ?? 0;
    return [booking, ...others].sort((a, b) => start(a) - start(b));
  }

  // Follows the member's copy, which doesn't move when staff archive a booking: nothing is sent twice.
  const stepsOf = ({ before, after }: Change) => (after ? stepsIn(before as BookingRecord | null, after as BookingRecord) : []);
  const tellSteps = async (change: Change) => {
    const [before, after] = [change.before, change.after] as [BookingRecord | null, BookingRecord];
    const refunded = sum([refundedOf(after), -refundedOf(before)]);
    const bookings = before ? [after] : bookedWith(after);
    for (const step of new Set(bookings.flatMap((one) => stepsIn(before, one)))) {
      const isNews = after.calledOff ? !before?.calledOff : isByStaff(step, before, after);
      const its = bookings.filter((one) => stepsIn(before, one).includes(step));
      const text = wordsFor(its, step, refunded, isNews);
      const message = text && messageAbout(its[0]!, text, its.length > 1 ? '/bookings' : undefined);
      if (message) await outbox.send(message);
    }
  };
  documents.react('steps of a booking', 'users/{uid}/bookings/{id}', tellSteps, (change) => stepsOf(change).length > 0);

  const tellOfFreePlace = async ({ after }: Change) => {
    const booking = after as BookingRecord;
    const bookable = bookableOf(documents, booking);
    const what = `${titleOf(bookable, booking)} : ${timesOf(bookable, booking).date}`;
    const message = messageAbout(booking, `A place has become free, and staff will confirm whether it is yours. ${what}`);
    if (message) await outbox.send(message);
    const text = `${nameOf(booking)} waits for it. ${what}`;
    const data = { route: `/staffDetailBooking?id=${booking.id}` };
    await tellStaff(business, booking.location, { title: 'A place to confirm', text, data });
  };
  const becomesFree = ({ before, after }: Change) => !!before && !before['placeFreeAt'] && !!after?.['placeFreeAt'];
  documents.react('free places for those who wait', 'bookings/{id}', tellOfFreePlace, becomesFree);

  /** Whether they have come to the same date with another booking, where nobody needs two. */
  const hadPlace = ({ uid, bookableId, bookableItemId }: BookingRecord, bookable: BookableRecord) => {
    const where = [same('bookableId', bookableId), same('bookableItemId', bookableItemId), same('status', 'confirmed')];
    return isOnce(bookable) && documents.query({ collection: `users/${uid}/bookings`, where, order: [], limit: 1 }).length > 0;
  };

  const tellInVain = async ({ before, after }: Change) => {
    const [was, booking] = [before, after] as [BookingRecord, BookingRecord];
    const bookable = bookableOf(documents, booking);
    const { comesBack, left } = paymentIn('bookings', booking);
    const back = sum([refundedOf(booking), -refundedOf(was)]);
    const program = find(documents, programsPath, claimedProgram(booking)) as RewardProgramRecord | null;
    const comes = [
      back > 0 && ` You get ${priceText(documents, back, booking)} back.`,
      !comesBack && left > 0 && ` Please ask staff for the ${priceText(documents, fromCents(left), booking)} that you paid.`,
      pointsNote(was, program),
    ].filter(Boolean);
    const hasOne = hadPlace(booking, bookable);
    if (hasOne && !comes.length) return;
    const waitedForPlace = booking.waits !== false && !booking.placeFreeAt && bookable.type !== 'ongoing';
    const whyNot = waitedForPlace ? 'No place has become free for you.' : 'Staff have not confirmed your booking.';
    const isToCome = booking.startTime && booking.startTime > clock.now();
    const why = isToCome ? 'The time that you asked for has been given to somebody else.' : whyNot;
    const what = `${titleOf(bookable, booking)} : ${timesOf(bookable, booking).date}.`;
    const message = messageAbout(booking, `${hasOne ? 'You had a place already.' : why} ${what}${comes.join('')}`);
    if (message) await outbox.send(message);
  };
  const isInVain = ({ before, after }: Change) => !!before && !before['inVain'] && !!after?.['inVain'];
  documents.react('who has waited in vain', 'users/{uid}/bookings/{id}', tellInVain, isInVain);

  documents.guardLast('bookings/{id}', ({ params, before, after, trusted, time: now }) => {
    const [was, is] = [beginning(before), beginning(after)];
    const isMoved = !!was && !!is;
    const isElsewhere = isMoved && before!['location'] !== after!['location'];
    if (was?.getTime() === is?.getTime() && !isElsewhere) return;
    const id = params['id']!;
    if (isMoved && trusted && is > now) void jobs.schedule({ kind: move, key: id, at: now, data: { id } });
    const at = new Date((is?.getTime() ?? 0) - hour);
    void (at > now ? jobs.schedule({ kind: reminder, key: id, at, data: { id, isMoved } }) : jobs.cancel(reminder, id));
  });

  /** A message that is sent once before a booking. */
  const sayOnce = (kind: string, words: (booking: BookingRecord, data: Data) => Message | null) =>
    jobs.handle(kind, async (data) => {
      const booking = documents.read(`bookings/${data['id']}`) as BookingRecord | null;
      const start = beginning(booking);
      const message = booking && start && start > clock.now() ? words(booking, data) : null;
      if (!message) return;
      await documents.write([], () => {
        void outbox.send(message);
        // Cancelled in the same transaction, so that it can't run twice.
        void jobs.cancel(kind, data['id']);
      });
    });

  sayOnce(move, (booking) => messageAbout(booking, wordsFor([booking], 'confirmed', 0, true)! + placeOf(bookableOf(documents, booking))));

  sayOnce(reminder, (booking, { isMoved }) => {
    // No reminder if the booking is in the phone's calendar at the right time.
    if ((booking.addedToCalendar && !isMoved) || isRemindedOf(documents, booking)) return null;
    const bookable = bookableOf(documents, booking);
    return messageAbout(booking, `${titleOf(bookable, booking)} begins at ${timesOf(bookable, booking).time}.`);
  });
}

/** The current bookable, or the snapshot in the booking. */
const bookableOf = (documents: Documents, booking: BookingRecord) =>
  (find(documents, bookablesPath, booking.bookableId) ?? booking.bookable ?? {}) as BookableRecord;

const titleOf = (bookable: BookableRecord, booking: BookingRecord): string => bookingTitle({ ...booking, bookable });

const beginning = (booking: Partial<BookingRecord> | null): Date | null => (booking?.status === 'confirmed' && booking.startTime) || null;
