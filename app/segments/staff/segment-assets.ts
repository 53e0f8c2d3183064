import { type Signal, computed, inject } from '@angular/core';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import type { Data } from '#domain/documents';
import { type Asset, assetTypes, isSegmentDiscount } from '#domain/segments';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';

export const restrictions = { required: 'requiredGroups', restricted: 'restrictedGroups' } as const;

/** Everything that can be restricted or reduced for a segment, as it is stored by now, and the ways to change that. */
export function segmentAssets(segment: Signal<string>) {
  const database = inject(DATABASE);
  const settings = live(() => database.doc<CheckoutSettings>(checkoutSettingsPath));
  const kinds = assetTypes.map((type) => ({ type, records: live(() => database.collection(type.path), []) }));
  const sources = [settings, ...kinds.map(({ records }) => records)];

  const all = computed(() => {
    const codes = settings()?.discountCodes ?? [];
    return kinds.flatMap(({ type, records }) =>
      records().map(({ id, name, heading, title, requiredGroups, restrictedGroups }: Data): Asset => ({
        id,
        title: name || heading || title || '',
        type,
        required: requiredGroups ?? [],
        restricted: restrictedGroups ?? [],
        codes: codes.filter((code) => isSegmentDiscount(code, segment(), id)),
      })),
    );
  });

  return Object.assign(all, {
    loading: () => sources.some((source) => source.loading()),
    error: () => sources.map((source) => source.error()).find(Boolean) ?? null,

    /** Others restrict the same thing for their segments, so this one joins those that are stored by now. */
    restrict: ({ id, type }: Asset, list: keyof typeof restrictions) =>
      database.transaction(async (transaction) => {
        const path = `${type.path}/${id}`;
        const field = restrictions[list];
        const groups: string[] = (await transaction.get(path))?.[field] ?? [];
        if (!groups.includes(segment())) transaction.update(path, { [field]: [...groups, segment()] });
      }),

    /** For all segments, not only for this one. */
    open: ({ id, type }: Asset, list: keyof typeof restrictions) => database.doc(`${type.path}/${id}`).update({ [restrictions[list]]: [] }),
  });
}
