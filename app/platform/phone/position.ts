import type { Point } from '#domain/locations';

/** How long a person has to answer the device's question whether the app may know the position. */
const patience = 60_000;

/** Where this device is, asked once; null when that is refused, unknown or never answered. */
export async function devicePosition(): Promise<Point | null> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tooLong = new Promise<null>((resolve) => (timer = setTimeout(() => resolve(null), patience)));
  try {
    return await Promise.race([locate(), tooLong]);
  } catch (error) {
    console.warn('The position of this device is unknown.', error);
    return null;
  } finally {
    clearTimeout(timer);
  }
}

async function locate(): Promise<Point> {
  const { Geolocation } = await import('@capacitor/geolocation');
  const { coords } = await Geolocation.getCurrentPosition();
  return { lat: coords.latitude, lng: coords.longitude };
}
