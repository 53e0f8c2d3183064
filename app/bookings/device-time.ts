import { formatDate } from '@angular/common';
import { deviceZone, shownAt, zoneAbbreviation, zoneOffset } from '#domain/time-zones';

/** A time on this device's clocks, and on those of the place if they show another one: "9:00 AM GMT, 6:00 PM in Tokyo". */
export function deviceTime(time: Date | null | undefined, format: string, zone?: string | null): string {
  if (!time) return '';
  const text = formatDate(time, format, 'en-US');
  const own = deviceZone();
  if (!zone || zoneOffset(time, zone) === zoneOffset(time, own)) return text;
  const there = (format: string) => formatDate(shownAt(time, zone), format, 'en-US', 'UTC');
  const isSameDay = there('EEE') === formatDate(time, 'EEE', 'en-US');
  const place = zone.split('/').at(-1)!.replaceAll('_', ' ');
  return `${text} ${zoneAbbreviation(time, own)}, ${there(isSameDay ? 'h:mm a' : 'EEE h:mm a')} in ${place}`;
}
