import type { Point } from '#domain/locations';

/** The time zone of a place on land, known without asking anybody; null at sea, where a zone has no clock changes to offer. */
export async function timeZoneAt({ lat, lng }: Point): Promise<string | null> {
  const { default: lookUp } = await import('@photostructure/tz-lookup');
  const zone = lookUp(lat, lng);
  return zone.startsWith('Etc/') ? null : zone;
}
