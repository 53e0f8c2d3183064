import type { Business } from '../business.ts';
import { keepAvailability } from './availability.ts';
import { letBookingsFollow } from './move-bookings.ts';
import { repayWhoWaited } from './refund-waitlist.ts';
import { freePlacesOfWhoLeaves } from './account-deleted.ts';
import { tellOfBookings } from './messages.ts';
import { goOnDaily } from './recurring-classes.ts';

/** What happens to bookables and bookings without anybody doing it. */
export async function addBookings(business: Business) {
  const { refresh, isOwn } = keepAvailability(business);
  letBookingsFollow(business, isOwn);
  tellOfBookings(business);
  repayWhoWaited(business);
  freePlacesOfWhoLeaves(business);
  await goOnDaily(business, refresh);
}
