/** Turns the record that staff are editing into a menu entry or a link on a page. */

import { linkElement, type CtaElement } from './cta-element.ts';
import type { Data } from './documents.ts';
import { newMenuEntry, type MenuEntry } from './menu.ts';
import { capital } from './users.ts';

/** What a staff editor is open on: its kind, as "bookable" or "bookable collections", and the record if there is one. */
interface Edited {
  type: string;
  feature: Data | null;
  route: string;
}

/** Records are called by different names. A list of collections has none, so its kind stands for it. */
export function titleOf({ type, feature }: Edited): string {
  if (type.endsWith('collections')) return capital(type);
  return feature?.['name'] || feature?.['title'] || feature?.['heading'] || 'Feature';
}

function iconOf({ type, feature }: Edited): string {
  if (feature?.['icon']) return feature['icon'] as string;
  if (type.endsWith('collections') || !feature) return 'list';
  return type.endsWith('collection') ? 'albums' : 'cube';
}

export const menuEntryFor = (edited: Edited): MenuEntry => ({
  ...newMenuEntry([]),
  platforms: [],
  authStates: [],
  title: titleOf(edited),
  icon: iconOf(edited),
  route: edited.route,
  description: '',
});

/** The same as an element of a page. */
export const pageElementFor = (edited: Edited): CtaElement =>
  linkElement({ route: edited.route, title: titleOf(edited), icon: iconOf(edited) });
