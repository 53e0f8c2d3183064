import type { Point } from '#domain/locations';
import type { Overlays } from '../platform/overlays/overlays.service';

/** Lets somebody choose a point on a map, and gives it as it is stored: "-33.86,151.2". Null when they think better of it. */
export async function pickLocation(overlays: Overlays, { lat, lng }: Point, zoom?: number): Promise<string | null> {
  const { ModalLocationPickerModal } = await import('./location-picker.modal');
  const { data, role } = await overlays.openModal<object, Point>(ModalLocationPickerModal, { lat, lng, zoom });
  return role === 'set' && data ? `${data.lat},${data.lng}` : null;
}
