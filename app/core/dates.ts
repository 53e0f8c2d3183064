import { inject } from '@angular/core';
import { dateText, dayIn, whoseClocks } from '#domain/dates';
import { zoneOffset } from '#domain/time-zones';
import { deviceZone } from '#domain/home-zone';
import { AuthService } from './auth.service';
import { LocationService } from './location.service';

/** Keeps "6:00 PM" on one line, however large the text. */
export const unbroken = (text: string) => text.replace(/ (?=[AP]M\b)/g, '\u00a0');

/**
 * Writes dates on a page: `protected readonly date = dateWriter()`, then `{{ date(order.time) }}`. They are those of the business's
 * clocks: of the member's own location, or of the one that is named. Where this device shows another time, they say whose it is.
 */
export function dateWriter() {
  const [auth, locations] = [inject(AuthService), inject(LocationService)];
  return (date: Date | number | null | undefined, only?: 'day' | 'time', location?: string | null): string => {
    if (date == null) return '';
    const zone = locations.returnLocationObjectFromId(location ?? auth.getCurrentActiveLocationLid())?.openingHoursTz;
    const time = new Date(date);
    const text = unbroken(dateText(time, zone, only));
    return !text || !zone || only === 'day' || dayIn(time) ? text : text + whoseClocks(time, zone, deviceZone());
  };
}

/** What people call a time zone. */
export const townOf = (zone: string) => zone.split('/').at(-1)!.replaceAll('_', ' ');

/**
 * A time on this device's clocks, and on those of the place if they show another one: "Mon 4 Jan, 9:00 AM GMT, 6:00 PM in Tokyo".
 */
export function deviceTime(time: Date | null | undefined, zone?: string | null, now?: Date): string {
  if (!zone) return unbroken(dateText(time, null, undefined, now));
  const own = deviceZone();
  const text = unbroken(dateText(time, own, undefined, now));
  if (!time || zoneOffset(time, zone) === zoneOffset(time, own)) return text;
  const isSameDay = dateText(time, zone, 'day') === dateText(time, own, 'day');
  return `${text}${whoseClocks(time, own, zone)}, ${unbroken(dateText(time, zone, isSameDay ? 'time' : undefined, now))} in ${townOf(zone)}`;
}

/** The same for what takes place at a location. */
export function placeTimeWriter() {
  const locations = inject(LocationService);
  return (time: Date | null | undefined, location: string | null | undefined) =>
    deviceTime(time, locations.returnLocationObjectFromId(locations.standing(location))?.openingHoursTz);
}
