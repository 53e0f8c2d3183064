import { signal } from '@angular/core';
import type { PlatformAssetRecord } from '#domain/library/assets';
import { ChoiceSheetModal } from '../kit/choice-sheet.modal';
import type { Overlays } from '../platform/overlays/overlays.service';

/** "bookable (add)" */
export const kindOfAsset = ({ type, method }: Pick<PlatformAssetRecord, 'type' | 'method'>) =>
  [type, method && `(${method.slice(0, 3)})`].filter(Boolean).join(' ');

/** Lets staff tick assets that a list doesn't have yet. Gives their ids, those of one type after the other. */
export async function pickAssets(
  overlays: Overlays,
  heading: string,
  library: readonly PlatformAssetRecord[],
  taken: readonly (string | null)[],
): Promise<string[]> {
  const choices = library
    .filter(({ id }) => !taken.includes(id))
    .sort((a, b) => (a.type ?? '').localeCompare(b.type ?? ''))
    .map(({ id, type, name }) => ({ value: id, label: `(${type ?? ''}) ${name ?? ''}` }));
  const chosen = signal<unknown>([]);
  await overlays.openSheet(ChoiceSheetModal, { heading, choices, chosen, several: true, search: true });
  return choices.flatMap(({ value }) => ((chosen() as unknown[]).includes(value) ? [value!] : []));
}
