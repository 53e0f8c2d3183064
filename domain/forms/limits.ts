import { knownZone, midnightAt, momentOf } from '../time-zones.ts';

const day = 24 * 60 * 60 * 1000;

/** When a form may be sent again that is for each so many days: as one of them begins, at whatever time it was sent. */
export const opensAgain = (sentAt: Date, days: number, zone: string | null | undefined): Date =>
  momentOf(midnightAt(sentAt, knownZone(zone)) + Math.ceil(days) * day, knownZone(zone));
