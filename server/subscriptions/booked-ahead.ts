/** What members have booked ahead for nothing, once the membership ends by which they could. */

import { type BookingRecord, amountPaid, bookingPrice, bookingTitle, isLeftOver, isToCome } from '#domain/bookings';
import { dateText } from '#domain/dates';
import { type DiscountCode, automaticDiscount, isForBuyer } from '#domain/discounts';
import { type Data, newId } from '#domain/documents';
import { sum } from '#domain/money';
import { segmentsPath } from '#domain/segments';
import { subscribablesPath } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { cancelTogether } from '../bookings/call-off.ts';
import { same } from '../bookings/occupancy.ts';
import type { Business, Documents, Guarded } from '../business.ts';
import { buyer, checkoutSettings } from '../checkout/buyers.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { priceText, zoneOf } from '../locations/location-of.ts';
import { successorOf } from '../merging/successor.ts';
import { messageTo } from '../messages/member-message.ts';
import { changedFields } from '../sales/guard-copies.ts';
import { isOpenTo, offerOf } from '../sales/places.ts';

const kind = 'bookings after a membership';
/**
 * Seven bookings give five lines and "and 2 more"; five give five lines and nothing after them.
 */
const mostNamed = 5;

type Reader = Pick<Documents, 'read' | 'query'>;

/** What somebody still comes to, the next first. */
export function bookedAhead(documents: Reader, uid: string, now: Date): BookingRecord[] {
  const order = [{ field: 'startTime', direction: 'asc' as const }];
  const booked = documents.query({ collection: 'bookings', where: [same('uid', uid)], order }) as BookingRecord[];
  // The query takes all bookings of the member, whatever their date or status, so this filter
  // alone decides what is still ahead. It keeps the order by start time.
  return booked.filter((booking) => isToCome(booking, now));
}

/** What it costs without a discount. */
export const fullPrice = ({ bookableItem, discountApplied }: BookingRecord): number =>
  sum([bookableItem?.price ?? 0, discountApplied ?? 0]);

/** "pilates, Wed 9 Jan, 6:00 PM: $20", and how many more there are. */
export function namesOf(documents: Documents, bookings: readonly BookingRecord[], now: Date): string[] {
  const named = bookings.slice(0, mostNamed).map((booking) => {
    const when = dateText(booking.startTime, booking.locationTimezone ?? zoneOf(documents, booking as Data), undefined, now);
    const price = fullPrice(booking);
    const what = [bookingTitle(booking), when].filter(Boolean).join(', ');
    // A booking whose full price is 0 is named without one, which the message about what is free
    // again relies on.
    return price ? `${what}: ${priceText(documents, price, booking as Data)}` : what;
  });
  const more = bookings.length - named.length;
  return [...named, ...(more ? [`and ${more} more`] : [])];
}

/**
 * What becomes of a booking once its member isn't in the groups `lost` any more: null if it stays as it is. What was free by them has to be
 * paid, unless another code takes all of it off. What only they could book stays free, and is marked. Who is let in again has it as before.
 */
export function afterMembership(documents: Reader, uid: string, lost: readonly string[], now: Date) {
  const known = buyer(documents, uid);
  // From here on the person is judged as if they had left the groups already, so the result is the
  // same whether or not the stored groups have caught up.
  const person = { ...known, groups: known.groups.filter((id) => !lost.includes(id)) };
  const { discountCodes } = checkoutSettings(documents);
  // A group may have been merged into another since the code was applied. Its id is followed first
  // among the segments, then among the subscribables; null stays null.
  const asNow = (group: string | null) => group && successorOf(documents, subscribablesPath, successorOf(documents, segmentsPath, group));
  // The id that the code names and the one it leads to by now both count. A code without a group
  // can't be lost.
  const isLost = ({ onlyGroup }: DiscountCode) => !!onlyGroup && [onlyGroup, asNow(onlyGroup)].some((id) => lost.includes(id!));

  /** The code by which they have it for nothing, `own` if that still counts. */
  function freeBy(booking: BookingRecord, own: DiscountCode): DiscountCode | null {
    // The group is replaced by its successor for this check only. What is returned, and stored
    // later, is the code as it was.
    if (isForBuyer({ ...own, onlyGroup: asNow(own.onlyGroup) }, person)) return own;
    const other = automaticDiscount(discountCodes, { kind: 'bookable', id: booking.bookableId }, person, now);
    const { number } = booking;
    // The full price covers the whole booking, so 40 for 2 is handed over as 20 apiece. A code
    // that takes off just a part leaves more than 0 and is no replacement.
    const left = other && bookingPrice({ price: fullPrice(booking) / number }, { number, discountCode: other }).price;
    return left === 0 ? other : null;
  }

  /** Whether they couldn't book it any more, and could before. */
  function isClosed({ bookableId, bookableItemId, membershipEnded }: BookingRecord): boolean {
    const offer = offerOf(documents, bookableId, bookableItemId);
    const { groups } = person;
    // A later look may come without lost groups, and then the last check would equal the one
    // before it. The mark from the earlier look stands in for it, so that a booking stays marked
    // as long as it is closed.
    return !!offer && !isOpenTo(documents, offer, groups) && (!!membershipEnded || isOpenTo(documents, offer, [...groups, ...lost]));
  }

  return (booking: BookingRecord): Partial<BookingRecord> | null => {
    const { activeDiscountCode, bookableItem, discountApplied, membershipEnded = null, paid, rewardProgramActive } = booking;
    // Whatever has been paid for, or runs on a reward program, stays as it is.
    if (amountPaid(booking) || rewardProgramActive) return null;
    const wasFree = !bookableItem.price && !!discountApplied && !!activeDiscountCode && isLost(activeDiscountCode);
    // Either the code is lost just now, or an earlier look put it aside in `membershipEnded`. The
    // second case is the way back: once that code counts again, the booking becomes free again.
    const own = wasFree ? activeDiscountCode : (membershipEnded?.code ?? null);
    const code = own && freeBy(booking, own);
    const isCostly = !!own && !code;
    // Price and discount only trade places: 0 and 20 become 20 and 0, and later 0 and 20 again.
    // Their sum stays 20, so the step can be undone without storing the old price.
    const full = fullPrice(booking);
    const changes: Partial<BookingRecord> = {
      ...(own && {
        bookableItem: { ...bookableItem, price: isCostly ? full : 0 },
        discountApplied: isCostly ? 0 : full,
        activeDiscountCode: code,
      }),
      // staff note what is free as paid
      ...(isCostly && paid && { paid: false, paidAt: null, paymentMethod: null, paymentAmount: 0 }),
      membershipEnded: isCostly || isClosed(booking) ? { code: isCostly ? own : null } : null,
    };
    // Bookings without the field `membershipEnded` count as having null there. Otherwise a result
    // of null would look like a change and cause a write.
    return changedFields({ membershipEnded, ...booking }, { membershipEnded, ...booking, ...changes }).length ? changes : null;
  };
}

/** Looks at them again when a membership ends or begins, and tells its member and staff. */
export function followBookedAhead(business: Business) {
  const { clock, documents, jobs, matters, outbox } = business;

  const left = matters.kind('booked with a membership', async (answer, uid, caller) => {
    // For any answer but "cancel" the list is empty, and the matter is merely settled.
    const over = answer === 'cancel' ? bookedAhead(documents, uid, clock.now()).filter(isLeftOver) : [];
    // Which of them are closed is asked when the callback runs, with the groups that the member
    // has by then. What has opened to them again isn't cancelled.
    await documents.write([left.settled(uid)], () => cancelTogether(business, over.filter(isClosedTo(uid)), caller.uid));
  });

  const isClosedTo = (uid: string) => {
    // The groups are read once for a whole list, and the function returned is used as its filter.
    const groups = groupsOf(documents, uid);
    return ({ bookableId, bookableItemId }: BookingRecord) => {
      const offer = offerOf(documents, bookableId, bookableItemId);
      return !!offer && !isOpenTo(documents, offer, groups);
    };
  };

  // Plain looks at one member share a key. One that carries lost groups gets a key of its own, as
  // its groups and title belong to one ending.
  const lookAgain = (uid: string, more: Data = {}) =>
    void jobs.schedule({ kind, key: more['lost'] ? newId() : uid, at: clock.now(), data: { uid, ...more } });

  jobs.handle(kind, async ({ uid, lost = [], title }) => {
    const person = find(documents, 'users', uid);
    if (!person) return;
    const now = clock.now();
    const groups = groupsOf(documents, uid);
    // staff may have let them in again
    const judge = afterMembership(
      documents,
      uid,
      lost.filter((id: string) => !groups.includes(id)),
      now,
    );
    // Where nothing changes, `changes` is null and `is` equals `was`, so the comparisons below can
    // treat all bookings alike.
    const booked = bookedAhead(documents, uid, now).map((was) => {
      const changes = judge(was);
      return { was, changes, is: { ...was, ...changes } };
    });
    const writes = booked.flatMap(({ was, changes }) => (changes ? changeCopies(documents, 'bookings', was, changes) : []));
    const costs = ({ membershipEnded }: BookingRecord) => !!membershipEnded?.code;
    // Only bookings that cross from free to costly are told about, so a second look at the same
    // state sends nothing. The next line does the same for the way back.
    const costly = booked.filter(({ was, is }) => !costs(was) && costs(is)).map(({ is }) => is);
    // The discount is set to 0 in this copy alone, for the text: 0 and 0 show no price, where 0
    // and 20 would show $20 beside something free.
    const free = booked.filter(({ was, is }) => costs(was) && !costs(is)).map(({ is }) => ({ ...is, discountApplied: 0 }));
    const text = [
      costly.length && `"${title}" has ended. What was free with it is to be paid now:`,
      ...namesOf(documents, costly, now),
      costly.length && 'You can cancel it under Bookings until it begins. That costs nothing.',
      free.length && 'This is free for you again:',
      ...namesOf(documents, free, now),
    ];
    // Lists without entries have left 0 in the text, which is filtered out here. Bookings that are
    // merely marked as closed cause no message to the member.
    const message = costly.length || free.length ? messageTo(business, uid, text.filter(Boolean).join('\n'), '/bookings') : null;

    const over = booked.map(({ is }) => is).filter(isLeftOver);
    // Staff are asked when a booking is newly marked, or when the matter still stands and its list
    // may have changed. What they have settled doesn't come back without news.
    const isNews = booked.some(({ was, is }) => !was.membershipEnded && is.membershipEnded);
    if (over.length && (isNews || left.stands(uid))) writes.push(matterAbout(person, over, now));
    else if (left.stands(uid)) writes.push(left.settled(uid));
    // The message is handed over as the callback of the write, so it belongs to changes that are
    // stored.
    if (writes.length) await documents.write(writes, () => message && void outbox.send(message));
  });

  function matterAbout(person: Data, over: readonly BookingRecord[], now: Date) {
    const uid: string = person['id'];
    const closed = over.filter(isClosedTo(uid));
    const named = (what: string, bookings: readonly BookingRecord[]) =>
      bookings.length ? `${what}: ${namesOf(documents, bookings, now).join('; ')}.` : '';
    // A booking that is both closed and to be paid is named once, among the closed ones, since
    // staff can cancel those from here.
    const unpaid = over.filter((booking) => !closed.includes(booking));
    return left.raised({
      about: uid,
      heading: `${nameOf(person)} has booked ahead with a membership that has ended`,
      line: [named('To be paid now', unpaid), named('They couldn’t book this any more', closed)].filter(Boolean).join(' '),
      route: `/controls/users/${uid}/bookings`,
      answers: closed.length
        ? [
            { id: 'cancel', label: 'Cancel what they couldn’t book', sure: `${nameOf(person)} is told. All else stays booked.` },
            { id: 'keep', label: 'Leave everything booked' },
          ]
        : [{ id: 'keep', label: 'All right' }],
    });
  }

  documents.guardLast('bookings/{id}', ({ before, after }) => {
    if (!before?.['membershipEnded'] || !before['uid'] || !left.stands(before['uid'])) return;
    // A booking that is deleted, changes its status or is otherwise no longer left over may have
    // been the last one of a standing matter. The new look then raises the matter with the rest,
    // or settles it.
    const isStill = !!after && after['status'] === before['status'] && isLeftOver(after as BookingRecord);
    if (!isStill) lookAgain(before['uid']);
  });

  /** To be called in the guard of a subscription. `lost` are the groups that went with it. */
  return ({ before, after }: Guarded, lost: readonly string[]) => {
    // what ends with the test mode does so quietly
    if (before?.['uid'] && lost.length && !after?.['onlyTried']) lookAgain(before['uid'], { lost, title: before['subscribableTitle'] });
    // Only the step to active counts, so later changes to an active subscription schedule nothing.
    // No groups are lost here; the look may turn costly bookings free again.
    if (after?.['uid'] && after['status'] === 'active' && before?.['status'] !== 'active') lookAgain(after['uid']);
  };
}
