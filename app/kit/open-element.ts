import { Injector, type WritableSignal } from '@angular/core';
import type { Data } from '#domain/documents';
import { Overlays } from '../platform/overlays/overlays.service';
import { elementDraft } from './element-draft';
import type { ElementKind } from './field-rows';

/** Has somebody edit one element of a list, or with null add one. Gives the role with which they ended it. */
export async function openElement(kind: ElementKind, list: WritableSignal<readonly Data[] | null>, element: Data | null, parent: Injector) {
  const injector = Injector.create({ providers: [], parent });
  // At once: by the time the modal is there, the list may have changed
  const edited = elementDraft(kind, list, element, injector);
  const modal = await (kind.modal?.() ?? import('./element-modal.component').then((m) => m.ElementModalComponent));
  const cssClass = kind.large ? 'full' : 'tall';
  const { role } = await parent.get(Overlays).openModal(modal, { element: edited } as object, { cssClass });
  edited.tidy();
  injector.destroy();
  return role;
}
