import type { Overlays } from '../../platform/overlays/overlays.service';

/** Has staff choose from the media library. Null when they think better of it. */
export async function pickMedia(overlays: Overlays, type: 'image' | 'video' | 'audio'): Promise<string | null> {
  const { MediaSelectorModal } = await import('./media-selector.modal');
  const { data, role } = await overlays.openModal<object, string>(MediaSelectorModal, { type });
  return role === 'add' && data ? data : null;
}
