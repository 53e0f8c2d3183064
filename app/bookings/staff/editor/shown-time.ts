import { dateText } from '#domain/dates';
import { zoneAbbreviation, zoneOffset } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';

/** "AEST", if this device's clocks show something else than those of the zone. */
export const zoneElsewhere = (time: Date, zone: string) =>
  zoneOffset(time, zone) === zoneOffset(time, deviceZone()) ? null : zoneAbbreviation(time, zone);

/** "Tue 3 Mar, 9:30 AM - 10:30 AM" on a zone's clocks. */
export const shownTime = (time: Date, zone: string, until?: Date): string =>
  [dateText(time, zone), dateText(until, zone, 'time')].filter(Boolean).join(' - ');
