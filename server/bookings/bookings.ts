import type { Business } from '../business.ts';
import { keepAvailability } from './availability.ts';
import { letBookingsFollow } from './following.ts';
import { repayWhoWaited } from './in-vain.ts';
import { freePlacesOfWhoLeaves } from './leaving.ts';
import { tellOfBookings } from './messages.ts';
import { goOnDaily } from './rules.ts';

/** What happens to bookables and bookings without anybody doing it. */
export async function addBookings(business: Business) {
  const { refresh, isOwn } = keepAvailability(business);
  letBookingsFollow(business, isOwn);
  tellOfBookings(business);
  repayWhoWaited(business);
  freePlacesOfWhoLeaves(business);
  await goOnDaily(business, refresh);
}
