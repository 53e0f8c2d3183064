/** Classes that don't take place: everybody is told, and gets back what they have paid. */

import { type BookableRecord, bookablesPath, itemsOf, optionsOf } from '#domain/bookables';
import { type BookingRecord, type LeftByHand, copyOfBookable, isToCome } from '#domain/bookings';
import { copiesOf } from '#domain/copies';
import { type Condition, type Operator, type Write, newId } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import { wayToPay } from '#domain/payments';
import { paymentIn } from '#domain/refunds';
import { type Business, CallError, type Caller } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { saleEntry } from '../payments/sale-history.ts';
import { inBatches } from '../in-batches.ts';
import { canBeTold } from '../messages/member-message.ts';
import { same } from './occupancy.ts';
import { givingAllBack } from './refund-waitlist.ts';
import { leavingToStaff } from './untold.ts';
import { refundedOf, wordsAbout } from './words.ts';

const [kind, single] = ['bookings of what was called off', 'booking of what was called off'];

/** Dates of a class, or without them the whole bookable. */
interface CalledOff {
  bookableId: string;
  dates: string[] | null;
  /** When staff did so: who had still to come then is told and paid back, however late that is done. */
  at: Date;
  by?: string;
}

/** What one member has of it. */
interface Off extends Pick<CalledOff, 'at' | 'by'> {
  offWith: string;
  /** The bookings by their ids, with what had gone back before. */
  refunded: Record<string, number>;
}

type Parts = Pick<Business, 'clock' | 'jobs'>;

const cancelLater = ({ clock, jobs }: Parts, off: Omit<Off, 'offWith'>) =>
  void jobs.schedule({ kind: single, key: newId(), at: clock.now(), data: { ...off, offWith: newId() } });

const withRefunds = (bookings: readonly BookingRecord[]) =>
  Object.fromEntries(bookings.map((booking) => [booking.id, refundedOf(booking)]));

/** Cancels some of what one member has booked, who hears of it once for each bookable. */
export function cancelTogether(business: Parts, bookings: readonly BookingRecord[], by: string) {
  const at = business.clock.now();
  for (const its of Map.groupBy(bookings, ({ bookableId }) => bookableId).values())
    cancelLater(business, { refunded: withRefunds(its), at, by });
}

export function callOff(business: Business) {
  const { clock, documents, functions, jobs, outbox } = business;
  const { messagesAboutOff } = wordsAbout(business);
  const untold = leavingToStaff(business, 'not told that it is off', 'is off');

  async function bookingsOf({ bookableId, dates, at }: CalledOff): Promise<BookingRecord[]> {
    const its: Condition[] = [
      same('bookableId', bookableId),
      ...(dates ? [{ field: 'bookableItemId', op: 'in' as const, value: dates }] : []),
    ];
    const seek = (op: Operator, value: Date | null) =>
      documents.seek({ collection: 'bookings', where: [...its, { field: 'startTime', op, value }], order: [] });
    const paths = await Promise.all([seek('>', at), seek('==', null)]);
    const found: BookingRecord[] = [];
    await inBatches(paths.flat(), (path) => {
      const booking = documents.read(path) as BookingRecord | null;
      if (booking && isToCome(booking, at)) found.push(booking);
    });
    return found;
  }

  /** Nobody may book it any more, or the places that become free would go to others. */
  function closing(bookable: BookableRecord, dates: string[] | null, { uid }: Caller): Write[] {
    const path = `${bookablesPath}/${bookable.id}`;
    const items = itemsOf(bookable).map((item) => (dates?.includes(item.id) ? { ...item, full: true } : item));
    const options = optionsOf[bookable.type!];
    const closed = dates ? { ...bookable, [options]: { ...bookable[options], bookableItems: items } } : { ...bookable, disabled: true };
    const change = { type: 'bookables', operation: 'edit', path, date: clock.now(), staffUid: uid };
    const logged = { old: copyOfBookable(bookable), new: copyOfBookable(closed) };
    return [
      { type: 'update', path, changes: [dates ? [[options, 'bookableItems'], items] : [['disabled'], true]] },
      { type: 'set', path: `trackedChanges/${newId()}`, data: { ...change, ...logged } },
    ];
  }

  functions.add({
    path: 'stripeExpressApp/bookings/callOff',
    who: 'staff',
    /** Gives those whom staff have to pay back or tell themselves. */
    async run({ body, caller }): Promise<{ byHand: LeftByHand[] }> {
      const dates = Array.isArray(body['dates']) ? body['dates'].map(String) : null;
      const off: CalledOff = { bookableId: String(body['bookableId']), dates, at: clock.now(), by: caller!.uid };
      const left = body['keepsBookings'] ? [] : await bookingsOf(off);
      // Only now: others may have changed it while this was searching
      const bookable = find(documents, bookablesPath, off.bookableId) as BookableRecord | null;
      if (!bookable?.type) throw new CallError(404, 'This has been deleted meanwhile.');
      // Afterwards money is on its way back already
      const answer = { byHand: left.flatMap(byHand) };
      await documents.write(closing(bookable, dates, caller!), () => {
        // also if nobody was found: somebody may have booked since
        if (!body['keepsBookings']) void jobs.schedule({ kind, key: newId(), at: clock.now(), data: { ...off } });
      });
      return answer;
    },
  });

  /** What goes back by itself, and what only staff can give. */
  function settling(booking: BookingRecord) {
    const { fields, later, writes } = givingAllBack(business, booking);
    const owed = fromCents(paymentIn('bookings', { ...booking, ...fields }).left - later);
    const due = owed ? { refundDue: sum([fields.refundedAmount ?? 0, owed]) } : null;
    return { owed, writes, fields: { ...fields, ...due } };
  }

  function byHand(booking: BookingRecord): LeftByHand[] {
    const { id, uid, firstName, lastName, paymentMethod } = booking;
    const { owed } = settling(booking);
    const how = wayToPay(paymentMethod, booking).name;
    const isTold = canBeTold(business, uid);
    return owed || !isTold ? [{ id, firstName, lastName, owed, paymentMethod: how, isTold }] : [];
  }

  /** What staff sell from then on stays. Each member is told once, so theirs are cancelled by one job. */
  jobs.handle(kind, async (data) => {
    // Earlier versions didn't say when
    const off = { at: clock.now(), ...data } as CalledOff;
    const found = await bookingsOf(off);
    const theirs = Map.groupBy(found, ({ id, uid }) => uid ?? id);
    return () => {
      for (const bookings of theirs.values()) {
        cancelLater(business, { refunded: withRefunds(bookings), at: off.at, by: off.by });
      }
    };
  });

  async function cancel(id: string, { at, by, offWith }: Off) {
    // As it is by now
    const booking = documents.read(`bookings/${id}`) as BookingRecord | null;
    if (!booking || !isToCome(booking, at)) return;
    const { writes, fields } = settling(booking);
    const cancelled = { status: 'cancelled', cancelledBy: 'staff', calledOff: true, offWith, ...fields };
    // Also on the dashboard: the answer to whoever called it off may have been lost
    const noted = by ? [saleEntry(documents, 'bookings', booking, { by, at, operation: 'cancel' })] : [];
    await documents.write([...writes, ...changeCopies(documents, 'bookings', booking, cancelled), ...untold(booking), ...noted]);
  }

  jobs.handle(single, async (data) => {
    // Earlier versions had a job for each booking
    const off = { offWith: data['id'], refunded: { [data['id']]: 0 }, ...data } as unknown as Off;
    const ids = Object.keys(off.refunded);
    // In one go: where staff have called it off twice, the other job finds nothing left
    const answers = await Promise.allSettled(ids.map((id) => cancel(id, off)));
    const failures = answers.flatMap((answer, i) =>
      answer.status === 'rejected' ? [{ id: ids[i]!, reason: answer.reason as unknown }] : [],
    );
    if (failures.length === ids.length) throw failures[0]!.reason;
    // Those of an earlier try, too, which a crash has ended before anybody was told
    const done = ids.flatMap((id) => {
      const { business: path, archive } = copiesOf('bookings', { id });
      const booking = (documents.read(path) ?? documents.read(archive!)) as BookingRecord | null;
      return booking?.offWith === off.offWith ? [booking] : [];
    });
    const messages = messagesAboutOff(done, off.refunded);
    return () => {
      for (const message of messages) void outbox.send(message);
      // One that can't be cancelled holds up no other
      const refunded = Object.fromEntries(failures.map(({ id }) => [id, off.refunded[id]!]));
      if (failures.length) cancelLater(business, { ...off, refunded });
    };
  });
}
