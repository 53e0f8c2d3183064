/** Classes that don't take place: everybody is told, and gets back what they have paid. */

import { type BookableRecord, bookablesPath, itemsOf, optionsOf } from '#domain/bookables';
import { type BookingRecord, type LeftByHand, copyOfBookable, isToCome } from '#domain/bookings';
import { type Write, newId } from '#domain/documents';
import { fromCents } from '#domain/money';
import { wayToPay } from '#domain/payments';
import { paymentIn } from '#domain/refunds';
import { type Business, CallError, type Caller } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { same } from './occupancy.ts';
import { givingAllBack } from './refund-waitlist.ts';

const kind = 'bookings of what was called off';

/** Dates of a class, or without them the whole bookable. */
interface CalledOff {
  bookableId: string;
  dates: string[] | null;
}

export function callOff(business: Business) {
  const { clock, documents, functions, jobs } = business;

  async function bookingsOf({ bookableId, dates }: CalledOff): Promise<BookingRecord[]> {
    const paths = await documents.seek({ collection: 'bookings', where: [same('bookableId', bookableId)], order: [] });
    const bookings = paths.map((path) => documents.read(path) as BookingRecord | null);
    return bookings.filter((booking) => {
      return !!booking && isToCome(booking, clock.now()) && (!dates || dates.includes(booking.bookableItemId));
    }) as BookingRecord[];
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
      const bookable = find(documents, bookablesPath, body['bookableId']) as BookableRecord | null;
      if (!bookable?.type) throw new CallError(404, 'This has been deleted meanwhile.');
      const dates = Array.isArray(body['dates']) ? body['dates'].map(String) : null;
      const off: CalledOff = { bookableId: bookable.id, dates };
      const left = body['keepsBookings'] ? [] : await bookingsOf(off);
      await documents.write(closing(bookable, dates, caller!), () => {
        if (left.length) void jobs.schedule({ kind, key: newId(), at: clock.now(), data: { ...off } });
      });
      return { byHand: left.flatMap(byHand) };
    },
  });

  function byHand(booking: BookingRecord): LeftByHand[] {
    const { id, uid, firstName, lastName, paymentMethod } = booking;
    const { fields, later } = givingAllBack(business, booking);
    const owed = fromCents(paymentIn('bookings', { ...booking, ...fields }).left - later);
    const how = wayToPay(paymentMethod, booking).name;
    return owed || !uid ? [{ id, firstName, lastName, owed, paymentMethod: how, isTold: !!uid }] : [];
  }

  jobs.handle(kind, async (data) => {
    for (const { id } of await bookingsOf(data as CalledOff)) {
      // As it is by now
      const booking = documents.read(`bookings/${id}`) as BookingRecord | null;
      if (!booking || !isToCome(booking, clock.now())) continue;
      const { writes, fields } = givingAllBack(business, booking);
      const cancelled = { status: 'cancelled', cancelledBy: 'staff', calledOff: true, ...fields };
      await documents.write([...writes, ...changeCopies(documents, 'bookings', booking, cancelled)]);
    }
  });
}
