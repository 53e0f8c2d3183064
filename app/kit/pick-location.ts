import { type Point, isPlaced } from '#domain/locations';
import { streetZoom } from '../platform/maps/map.component';
import type { Overlays } from '../platform/overlays/overlays.service';

/** Lets somebody choose a point on a map that begins with the streets around `start`, and gives it as it is stored: "-33.86,151.2". Null when they think better of it. */
export async function pickLocation(
  overlays: Overlays,
  start: Point,
  zoom = isPlaced(start) ? streetZoom : undefined,
): Promise<string | null> {
  const { ModalLocationPickerModal } = await import('./location-picker.modal');
  const { data, role } = await overlays.openModal<object, Point>(ModalLocationPickerModal, { ...start, zoom });
  return role === 'set' && data ? `${data.lat},${data.lng}` : null;
}
