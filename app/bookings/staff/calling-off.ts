/*
 * Looks for people who have booked what is about to go, asks staff what becomes of them, and calls
 * it off only if they choose that. What then remains to be done by hand is shown at the end. Both
 * outer functions inject what they need, so they have to be called in an injection context, while
 * the functions they return can run at any later time.
 */
import { inject } from '@angular/core';
import { type BookableRecord, itemsOf } from '#domain/bookables';
import { type BookingRecord, type LeftByHand, isToCome } from '#domain/bookings';
import { peopleAmong } from '#domain/capacity';
import { dateText } from '#domain/dates';
import { nameOf } from '#domain/user-records';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * Gives "A", "A and B" or "A, B, and C".
 */
const inWords = new Intl.ListFormat('en');

/** With more values a query is refused. */
const mostCompared = 1000;

/** Finds who still comes to these dates of a class, or to all of a bookable (null), or waits for a place there. */
export function whoComes() {
  const database = inject(DATABASE);

  return async ({ id, type, eventOptions }: BookableRecord, dates: readonly string[] | null): Promise<BookingRecord[]> => {
    const all = database.collection<BookingRecord>('bookings').where('bookableId', '==', id);
    // Above the limit all bookings of the bookable are fetched, and the filter at the end picks
    // the dates.
    const its = dates && dates.length <= mostCompared ? all.where('bookableItemId', 'in', dates) : all;
    // An event without a start has no moment to compare with, so its bookings are sought by an
    // empty startTime.
    const isTimeless = type === 'event' && !eventOptions.startTime;
    const found = await (isTimeless ? its.where('startTime', '==', null) : its.where('startTime', '>', new Date())).get();
    // The time is taken anew, as the query may have lasted a while.
    return found.filter((booking) => isToCome(booking, new Date()) && (!dates || dates.includes(booking.bookableItemId)));
  };
}

export function peopleHaveBooked(bookings: readonly BookingRecord[]): string {
  const people = peopleAmong(bookings);
  return people > 1 ? `${people} people have booked` : people ? '1 person has booked' : 'Nobody has booked';
}

/**
 * Asks what becomes of the people who have booked what staff are about to disable or delete: these dates of a class, or all of a bookable
 * (null), or of several. Gives false when staff think better of it, and "cancelled" when it is disabled by now and everybody is told.
 */
export function callingOff() {
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);
  const money = moneyWriter();
  const payments = inject(PaymentService);
  const bookingsOf = whoComes();

  // One line for each person, such as "name: give back 20 (cash); has no account, please tell
  // them". Parts that don't apply are empty and drop out.
  function toDo({ owed, paymentMethod, isTold, ...person }: LeftByHand, bookable: BookableRecord): string {
    const refund = owed ? `give back ${money(owed, bookable)}${paymentMethod ? ` (${paymentMethod})` : ''}` : '';
    return `${nameOf(person)}: ${[refund, isTold ? '' : 'has no account, please tell them'].filter(Boolean).join('; ')}`;
  }

  return async (
    bookables: BookableRecord | readonly BookableRecord[],
    dates: readonly string[] | null,
    zone: string,
  ): Promise<'cancelled' | 'kept' | false> => {
    // An empty list is no date at all, unlike null, which stands for all of them. Nobody needs to
    // be asked.
    if (dates && !dates.length) return 'kept';
    const booked: BookingRecord[] = [];
    // Only those with bookings, in the order given. The question names just these, and only these
    // are called off.
    const off: BookableRecord[] = [];
    const search = async () => {
      for (const bookable of [bookables].flat()) {
        const found = await bookingsOf(bookable, dates);
        if (!found.length) continue;
        off.push(bookable);
        booked.push(...found);
      }
    };
    // A search that didn't succeed ends with false and not with "kept", so that an unfinished list
    // isn't taken for nobody.
    if (!(await feedback.saved(overlays.busy(search)))) return false;
    const [first] = off;
    if (!first) return 'kept';

    // Set only for a single date that is still among the items. In other cases, or without a start
    // time, the names of the bookables are shown.
    const [date] = dates?.length === 1 ? itemsOf(first).filter(({ id }) => id === dates[0]) : [];
    // Three dates of a class that has three count as all, so "on these dates" is left out. Two of
    // three get it.
    const isAll = !dates || dates.length === itemsOf(first).length;
    const names = inWords.format(off.map(({ name }) => name));
    const several = isAll ? names : `${names} on these dates`;
    const what = date?.startTime ? `${date.name}, ${dateText(date.startTime, zone)}` : several;
    const { role } = await overlays.ask({
      header: peopleHaveBooked(booked),
      subHeader: what,
      message:
        'If you cancel for all, everybody with an account is told. What was paid by card in the app or with points goes back. You read next whom to tell or pay back yourself.',
      buttons: [
        { text: 'Cancel for all', role: 'destructive' },
        { text: 'Leave their bookings as they are', role: 'keep' },
        { text: 'Go back', role: 'cancel' },
      ],
    });
    if (role === 'keep') return 'kept';
    // Whatever else closes the question counts as going back. Only the button for it cancels.
    if (role !== 'destructive') return false;

    // Kept outside of cancel, so that what was gathered before a failure isn't lost.
    const left: string[] = [];
    const cancel = async () => {
      for (const bookable of off) {
        const { byHand } = await payments.callOff(bookable.id, dates);
        left.push(...byHand.map((one) => toDo(one, bookable)));
      }
    };
    const done = await feedback.saved(overlays.busy(cancel));
    // Shown whether or not everything succeeded: for bookables that were called off before a
    // failure, people still have to be told or paid back.
    if (left.length) {
      await overlays.ask({
        header: 'Left for you to do',
        message: left.join('\n'),
        cssClass: 'keeps-line-breaks',
        buttons: [{ text: 'OK', role: 'done' }],
      });
    }
    return done && 'cancelled';
  };
}
