/*
 * Starts this work one step after another, and the order matters: `isOwn`, `refresh` and
 * `storeMoves` come from the first two calls and are handed to later ones. Awaited steps finish
 * before the next begins, and one that throws keeps those after it from starting.
 */
import type { Business } from '../business.ts';
import { callOff } from './call-off.ts';
import { keepAvailability } from './availability.ts';
import { moveBookings } from './move-bookings.ts';
import { keepTimesOfDay } from './other-clocks.ts';
import { refundWaitlist } from './refund-waitlist.ts';
import { keepFormerBookables } from './former.ts';
import { freePlacesOfDeletedAccounts } from './account-deleted.ts';
import { tellOfBookings } from './messages.ts';
import { tellStaffOfBookings } from './staff-news.ts';
import { extendRecurringClasses } from './recurring-classes.ts';

/** Background work for bookables and bookings. */
export async function addBookings(business: Business) {
  const { refresh, isOwn } = keepAvailability(business);
  const { storeMoves } = tellOfBookings(business);
  // `moveBookings` is awaited as an argument, so it has finished before `keepTimesOfDay` is
  // called.
  keepTimesOfDay(business, isOwn, await moveBookings(business, isOwn, storeMoves));
  tellStaffOfBookings(business);
  await refundWaitlist(business);
  callOff(business);
  freePlacesOfDeletedAccounts(business);
  await keepFormerBookables(business);
  await extendRecurringClasses(business, refresh);
}
