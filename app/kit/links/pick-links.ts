import type { RouteLink } from '#domain/menu';
import type { Overlays } from '../../platform/overlays/overlays.service';

/** Has staff tick pages of the app. None when they think better of it. */
export async function pickLinks(overlays: Overlays): Promise<RouteLink[]> {
  const { LinkSelectorModal } = await import('./link-selector.modal');
  const { data, role } = await overlays.openModal<object, RouteLink[]>(LinkSelectorModal);
  return role === 'add' && data ? data : [];
}
