import { formatDate } from '@angular/common';
import { deviceZone, haveSameClocks, zoneAbbreviation } from '#domain/time-zones';

/** A time on this device's clocks. Their zone is named where the clocks of the other one show something else. */
export function deviceTime(time: Date | null | undefined, format: string, zone: string | null | undefined): string {
  if (!time) return '';
  const own = deviceZone();
  const differs = !!zone && !haveSameClocks(zone, own, time);
  return formatDate(time, format, 'en-US') + (differs ? ` ${zoneAbbreviation(time, own)}` : '');
}
