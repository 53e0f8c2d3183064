export const deviceZone = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

/** The zone, or the device's own where there is none or it has a name that nobody knows. */
export function knownZone(zone: string | null | undefined): string {
  if (!zone) return deviceZone();
  try {
    new Intl.DateTimeFormat('en', { timeZone: zone });
    return zone;
  } catch {
    return deviceZone();
  }
}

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

// Each knows the short names of its own part of the world, and writes the others as an offset.
const speakers = ['en-US', 'en-AU', 'en-GB', 'en-NZ', 'en-IN', 'en-ZA'];
const shortNames = new Map<string, Intl.DateTimeFormat[]>();

/** "AEST", "CET", "EDT"; an offset such as "GMT+7" where the zone has no short name. */
export function zoneAbbreviation(time: Date, zone: string): string {
  let formats = shortNames.get(zone);
  if (!formats) {
    formats = speakers.map((locale) => new Intl.DateTimeFormat(locale, { timeZone: zone, timeZoneName: 'short' }));
    shortNames.set(zone, formats);
  }
  const names = formats.map((format) => format.formatToParts(time).find((part) => part.type === 'timeZoneName')?.value ?? '');
  return names.find((name) => !/^GMT[+-]/.test(name)) ?? names[0]!;
}
