import type { Data } from '#domain/documents';
import { settingOf } from '#domain/forms/fields';
import type { Overlays } from '../../platform/overlays/overlays.service';
import type { Question } from './question';

/** Has somebody fill in the sub-form of a field. The role is "save" with what is to be kept, "delete", or another. */
export async function openObjects(overlays: Overlays, question: Question, value: Data | null, showDelete = false) {
  const { ObjectsComponent } = await import('./objects.component');
  const item = question.item();
  const inputs = {
    item,
    value,
    showDelete,
    uid: question.uid(),
    riid: question.riid(),
    rid: question.formSubmission()().form?.object_relevant_relator_id,
  };
  if (settingOf(item, 'display') === 'popover')
    return overlays.openSheet<typeof ObjectsComponent.prototype, Data>(ObjectsComponent, inputs);
  return overlays.openModal<typeof ObjectsComponent.prototype, Data>(ObjectsComponent, inputs);
}
