import { dayjs } from '#domain/dates';
import { deviceZone, zoneAbbreviation, zoneOffset } from '#domain/time-zones';

/** "AEST", if this device's clocks show something else than those of the zone. */
export const zoneElsewhere = (time: Date, zone: string) =>
  zoneOffset(time, zone) === zoneOffset(time, deviceZone()) ? null : zoneAbbreviation(time, zone);

/** "Tue Mar 3, 2026, 9:30 AM - 10:30 AM" on a zone's clocks. */
export function shownTime(time: Date, zone: string, until?: Date): string {
  const at = (moment: Date, pattern: string) => dayjs(moment).tz(zone).format(pattern);
  return at(time, 'ddd MMM D, YYYY, h:mm A') + (until ? ` - ${at(until, 'h:mm A')}` : '');
}
