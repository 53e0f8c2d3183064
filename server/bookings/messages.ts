/*
 * Turns changes of bookings into messages. Reactions on the member's own copy tell of new
 * statuses, payments and refunds, and of having waited in vain; a reaction on the booking itself
 * tells both the member and staff of a place that has become free. Moves go out through
 * `storeMoves`, which gathers those of one member, or else through a guard that tells of a single
 * one, and `isTold` keeps the two from telling the same move twice. Another guard keeps the
 * reminder job in step with the start of each confirmed booking.
 */
import type { BookableRecord, StatusOfNotification } from '#domain/bookables';
import { type BookingRecord, claimedProgram, pointsNote } from '#domain/bookings';
import type { Data, Write } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { paymentIn } from '#domain/refunds';
import { type RewardProgramRecord, programsPath } from '#domain/rewards';
import { nameOf } from '#domain/user-records';
import { isRemindedOf } from '../automations/rules.ts';
import type { Business, Change, Message } from '../business.ts';
import { find } from '../documents/find.ts';
import { priceText } from '../locations/location-of.ts';
import { tellStaff } from '../statuses/tell-staff.ts';
import { isOnce, same } from './occupancy.ts';
import { leavingToStaff } from './untold.ts';
import { type Move, bookableOf, refundedOf, titleOf, wordsAbout } from './words.ts';

const hour = 60 * 60 * 1000;
/**
 * Jobs are scheduled, handled and cancelled under this name, also from outside, so all of them
 * have to use the same constant.
 */
export const reminder = 'reminder of a booking';
/** Earlier versions told of moves in jobs of their own. */
const formerMove = 'moved booking';

/**
 * What has come back without the part marked as untold: with 20 refunded and 20 of it in
 * `refundedUntold`, this is 0, and no refund step arises.
 */
const toldRefund = (booking: BookingRecord | null) => sum([refundedOf(booking), -(booking?.refundedUntold ?? 0)]);

/** The status messages for a change, in order. */
function stepsIn(before: BookingRecord | null, after: BookingRecord): StatusOfNotification[] {
  // The order here is the order in which messages are sent. Without a `before`, everything that is
  // set counts as new: a booking that is stored as confirmed and paid gives 'confirmed', then
  // 'paid'.
  const steps: [StatusOfNotification, boolean][] = [
    [after.status, after.status !== before?.status],
    ['paid', after.paid && !before?.paid],
    // who has waited in vain reads both in one
    ['refunded', toldRefund(after) > toldRefund(before) && !after.inVain === !before?.inVain],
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
  const { isNews, messageAbout, messageAboutAll, messageAboutMoves, timesOf, wordsFor } = wordsAbout(business);

  /** All that was booked together, for the first of it, and nothing for the others: people hear of it once. */
  function bookedWith(booking: BookingRecord): BookingRecord[] {
    // With ids a, b and c of the same `sentAt`, the change of a returns all three by start, while
    // b and c find a smaller id and return nothing. A booking without `sentAt` stands alone.
    const { id, uid, bookableId, sentAt } = booking;
    const where = [same('bookableId', bookableId), { field: 'sentAt', op: '==' as const, value: sentAt }];
    const found = sentAt ? (documents.query({ collection: `users/${uid}/bookings`, where, order: [] }) as BookingRecord[]) : [];
    const others = found.filter((one) => one.id !== id);
    if (others.some((one) => one.id < id)) return [];
    const start = ({ startTime }: BookingRecord) => startTime?.getTime() ?? 0;
    return [booking, ...others].sort((a, b) => start(a) - start(b));
  }

  // Follows the member's copy, which doesn't move when staff archive a booking: nothing is sent twice.
  // Who had booked several dates that are called off hears of them together.
  const stepsOf = ({ before, after }: Change) =>
    after && after['offWith'] === before?.['offWith'] ? stepsIn(before as BookingRecord | null, after as BookingRecord) : [];
  const tellSteps = async (change: Change) => {
    const [before, after] = [change.before, change.after] as [BookingRecord | null, BookingRecord];
    // Only what this change gives back: from 20 to 60 refunded, it is 40.
    const refunded = sum([refundedOf(after), -refundedOf(before)]);
    const bookings = before ? [after] : bookedWith(after);
    // The set leaves one message for each step, however many dates take it, and keeps the order of
    // `stepsIn`.
    for (const step of new Set(bookings.flatMap((one) => stepsIn(before, one)))) {
      const isNews = after.calledOff ? !before?.calledOff : isByStaff(step, before, after);
      // Dates booked together can differ, say one confirmed and one on request, so each message
      // names only those that took its step.
      const its = bookings.filter((one) => stepsIn(before, one).includes(step));
      const text = wordsFor(its, step, refunded, isNews);
      const message = text && messageAboutAll(its, text);
      if (message) await outbox.send(message);
    }
  };
  // The condition runs the same comparison as the handler, so changes without a step never start
  // it. Deleted copies and writes that alter `offWith` have no steps.
  documents.react('steps of a booking', 'users/{uid}/bookings/{id}', tellSteps, (change) => stepsOf(change).length > 0);

  const tellOfFreePlace = async ({ after }: Change) => {
    const booking = after as BookingRecord;
    const bookable = bookableOf(documents, booking);
    const what = `${titleOf(bookable, booking)} : ${timesOf(bookable, booking).date}`;
    const message = messageAbout(booking, `A place has become free, and staff will confirm whether it is yours. ${what}`);
    if (message) await outbox.send(message);
    const text = `${nameOf(booking)} waits for it. ${what}`;
    const data = { route: `/staffDetailBooking?id=${booking.id}` };
    await tellStaff(business, booking.location, { title: 'A place to confirm', text, data }, { by: booking.uid });
  };
  // Only the change from unset to set counts, so a later write to a booking whose place is already
  // free tells nobody again.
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
    // As with the steps, the difference to before, so that an earlier refund isn't announced a
    // second time.
    const back = sum([refundedOf(booking), -refundedOf(was)]);
    const program = find(documents, programsPath, claimedProgram(booking)) as RewardProgramRecord | null;
    const comes = [
      back > 0 && ` You get ${priceText(documents, back, booking)} back.`,
      !comesBack && left > 0 && ` Please ask staff for the ${priceText(documents, fromCents(left), booking)} that you paid.`,
      pointsNote(was, program),
    ].filter(Boolean);
    const hasOne = hadPlace(booking, bookable);
    // Somebody who came with another booking misses nothing, and is written to only if there is
    // money or points to mention.
    if (hasOne && !comes.length) return;
    // `waits` has to be exactly false to rule this out: a booking without the field counts as
    // waiting. Once a place was free, it was up to staff, hence the other reason.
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

  const untold = leavingToStaff(business, 'not told of a move', 'has moved');
  // Shared by `storeMoves` and the guard below it: while it is true, the guard leaves the telling
  // to `storeMoves`.
  let isTold = false;

  /** Stores what moves for one member of one bookable, who hears of it in one message. */
  function storeMoves(moves: readonly Move[], writes: readonly Write[]): Promise<void> {
    const news = moves.filter(isNews);
    const message = news.length ? messageAboutMoves(news) : null;
    isTold = true;
    // The message is handed over in the callback of the write, so it belongs to the stored moves.
    // The flag goes back before the promise is awaited: the guards have to run during this call,
    // and if it stayed on for longer, moves written by others in the meantime would go untold.
    const stored = documents.write([...writes, ...news.flatMap(({ is }) => untold(is))], () => message && void outbox.send(message));
    isTold = false;
    return stored;
  }

  // For moves that are written without `storeMoves`, one booking at a time. Creating or deleting a
  // booking is no move.
  documents.guardLast('bookings/{id}', ({ before, after, trusted }) => {
    if (isTold || !trusted || !before || !after) return;
    const move = { was: before, is: after } as Move;
    const message = isNews(move) ? messageAboutMoves([move]) : null;
    if (message) void outbox.send(message);
  });

  documents.guardLast('bookings/{id}', ({ params, before, after, time: now }) => {
    const [was, is] = [beginning(before), beginning(after)];
    // Both sides need a start, so a request that is confirmed gets its reminder without counting
    // as moved.
    const isMoved = !!was && !!is;
    const isElsewhere = isMoved && before!['location'] !== after!['location'];
    // Two missing starts are equal as well, so changes among unconfirmed bookings end here and
    // leave the jobs alone.
    if (was?.getTime() === is?.getTime() && !isElsewhere) return;
    const id = params['id']!;
    // For a class at 6 PM this is 5 PM. Without a start it is an hour before 1970, which is never
    // after `now`, so the next line cancels the reminder. The same happens to what is confirmed
    // less than an hour ahead.
    const at = new Date((is?.getTime() ?? 0) - hour);
    void (at > now ? jobs.schedule({ kind: reminder, key: id, at, data: { id, isMoved } }) : jobs.cancel(reminder, id));
  });

  /** A message that is sent once before a booking. */
  const sayOnce = (kind: string, words: (booking: BookingRecord, data: Data) => Message | null) =>
    jobs.handle(kind, async (data) => {
      // Read when the job runs, not when it was scheduled: what has been cancelled, deleted or has
      // begun since then gets no message.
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

  sayOnce(formerMove, (booking) => messageAbout(booking, wordsFor([booking], 'confirmed', 0, true)!));

  sayOnce(reminder, (booking, { isMoved }) => {
    // No reminder if the booking is in the phone's calendar at the right time.
    if ((booking.addedToCalendar && !isMoved) || isRemindedOf(documents, booking)) return null;
    const bookable = bookableOf(documents, booking);
    const { time, day } = timesOf(bookable, booking);
    // It may arrive the next morning
    return messageAbout(booking, `${titleOf(bookable, booking)} begins at ${time} on ${day}.`);
  });

  return { storeMoves };
}

/**
 * Null unless confirmed and with a time, so that cancelling looks to the reminder guard like
 * losing the start.
 */
const beginning = (booking: Partial<BookingRecord> | null): Date | null => (booking?.status === 'confirmed' && booking.startTime) || null;
