import { dateText } from '#domain/dates';
import { deviceZone, zoneAbbreviation, zoneOffset } from '#domain/time-zones';

/**
 * A time on this device's clocks, and on those of the place if they show another one: "Mon 4 Jan, 9:00 AM GMT, 6:00 PM in Tokyo".
 */
export function deviceTime(time: Date | null | undefined, zone?: string | null): string {
  const own = deviceZone();
  const text = dateText(time, own);
  if (!time || !zone || zoneOffset(time, zone) === zoneOffset(time, own)) return text;
  const isSameDay = dateText(time, zone, 'day') === dateText(time, own, 'day');
  const place = zone.split('/').at(-1)!.replaceAll('_', ' ');
  return `${text} ${zoneAbbreviation(time, own)}, ${dateText(time, zone, isSameDay ? 'time' : undefined)} in ${place}`;
}
