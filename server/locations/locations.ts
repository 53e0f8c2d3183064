import type { Business } from '../business.ts';

/** The app asks for a calendar's free times after its location's hours changed. Until there are bookings, every time is free. */
export function addLocations({ functions }: Business) {
  functions.add({ path: 'stripeExpressApp/booking/computeCalendarAvailabilities', who: 'member', run: () => ({}) });
}
