/** Time zones: offsets, local times and names. */

import { deviceZone } from './home-zone.ts';

export function isZone(name: unknown): name is string {
  try {
    return typeof name === 'string' && !!new Intl.DateTimeFormat('en', { timeZone: name });
  } catch {
    return false;
  }
}

/** The zone, or the device's own where there is none or it has a name that nobody knows. */
export const knownZone = (zone: string | null | undefined): string => (isZone(zone) ? zone : deviceZone());

const offsets = new Map<string, Intl.DateTimeFormat>();

/** By how many milliseconds a zone's clocks are ahead of UTC. A device that doesn't know its name, as an old phone “Europe/Kyiv”, takes its own. */
export function zoneOffset(moment: Date, zone: string): number {
  let format = offsets.get(zone);
  if (!format) {
    format = new Intl.DateTimeFormat('en-US', { timeZone: knownZone(zone), timeZoneName: 'longOffset' });
    offsets.set(zone, format);
  }
  const name = format.formatToParts(moment).find(({ type }) => type === 'timeZoneName')?.value;
  const [, sign, hours, minutes] = /([+-])(\d+):(\d+)/.exec(name ?? '') ?? [];
  return sign ? (sign === '-' ? -1 : 1) * (Number(hours) * 60 + Number(minutes)) * 60_000 : 0;
}

const day = 24 * 60 * 60_000;

/** The local time of a zone as if it were UTC, for calculating with days and months. */
export const shownAt = (moment: Date, zone: string) => new Date(moment.getTime() + zoneOffset(moment, zone));

/** "2026-07-01T08:30:00.000+10:00" */
export function isoText(moment: Date, zone: string): string {
  const offset = zoneOffset(moment, zone) / 60_000;
  const [hours, minutes] = [Math.trunc(Math.abs(offset) / 60), Math.abs(offset) % 60].map((part) => String(part).padStart(2, '0'));
  return `${shownAt(moment, zone).toISOString().slice(0, -1)}${offset < 0 ? '-' : '+'}${hours}:${minutes}`;
}

/** The midnight before, as a zone's clocks show it. */
export const midnightAt = (moment: Date, zone: string) => Math.floor(shownAt(moment, zone).getTime() / day) * day;

/** The moment for a local time. An hour that occurs twice means the first one; a skipped hour means the next one. */
export function momentOf(shown: number, zone: string): Date {
  const [before, after] = [-day, day].map((away) => new Date(shown - zoneOffset(new Date(shown + away), zone))) as [Date, Date];
  const isRight = (moment: Date) => shownAt(moment, zone).getTime() === shown;
  return !isRight(before) && isRight(after) ? after : before;
}

/** The moment at which the clocks of another zone show what those of this one do. */
export const sameTimeIn = (moment: Date, from: string, to: string) => momentOf(shownAt(moment, from).getTime(), to);

// Places' names of today, which browsers understand but don't list: they keep to the old spellings.
const renamedZones = [
  'Africa/Asmara',
  'America/Argentina/Buenos_Aires',
  'America/Argentina/Catamarca',
  'America/Argentina/Cordoba',
  'America/Argentina/Jujuy',
  'America/Argentina/Mendoza',
  'America/Atikokan',
  'America/Indiana/Indianapolis',
  'America/Kentucky/Louisville',
  'America/Nuuk',
  'Asia/Ho_Chi_Minh',
  'Asia/Kathmandu',
  'Asia/Kolkata',
  'Asia/Yangon',
  'Atlantic/Faroe',
  'Europe/Kyiv',
  'Pacific/Chuuk',
  'Pacific/Kanton',
  'Pacific/Pohnpei',
  'UTC',
];

/** Every zone that a person can choose, in alphabetical order. */
export const timeZones = () => [...new Set([...Intl.supportedValuesOf('timeZone'), ...renamedZones])].sort();

// Each locale only has short zone names for its own region.
const speakers = ['en-US', 'en-AU', 'en-GB', 'en-NZ', 'en-IN', 'en-ZA'];
const shortNames = new Map<string, Intl.DateTimeFormat[]>();

/** "AEST", "CET", "EDT"; an offset such as "GMT+7" where the zone has no short name. */
export function zoneAbbreviation(time: Date, zone: string): string {
  let formats = shortNames.get(zone);
  if (!formats) {
    const timeZone = knownZone(zone);
    formats = speakers.map((locale) => new Intl.DateTimeFormat(locale, { timeZone, timeZoneName: 'short' }));
    shortNames.set(zone, formats);
  }
  const names = formats.map((format) => format.formatToParts(time).find((part) => part.type === 'timeZoneName')?.value ?? '');
  return names.find((name) => !/^GMT[+-]/.test(name)) ?? names[0]!;
}

/** Whether the clocks of two zones show the same, all year round. */
export const haveSameClocks = (one: string, other: string, now: Date): boolean =>
  one === other ||
  Array.from({ length: 12 }, (_, month) => new Date(now.getTime() + month * 30 * day)).every(
    (moment) => zoneOffset(moment, one) === zoneOffset(moment, other),
  );
