import { type Signal, computed, inject } from '@angular/core';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { type Data, arrayRemove, arrayUnion } from '#domain/documents';
import { type Asset, restrictableKinds, isSegmentDiscount } from '#domain/segments';
import { live } from '../../core/live';
import { DATABASE } from '../../platform/hosts';

export const pathOf = ({ type, id }: Asset) => `${type.path}/${id}`;

const restrictions = { required: 'requiredGroups', restricted: 'restrictedGroups' } as const;

/** Everything that can be restricted or reduced for a segment, as it is stored by now, and the ways to change that. */
export function segmentAssets(segment: Signal<string>) {
  const database = inject(DATABASE);
  const settings = live(() => database.doc<CheckoutSettings>(checkoutSettingsPath));
  const kinds = restrictableKinds.map((type) => ({ type, records: live(() => database.collection(type.path), []) }));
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

    /** Others restrict the same thing for their segments, so this one only joins and leaves the list that is stored by then. */
    restrict: (asset: Asset, list: keyof typeof restrictions, restricted: boolean) =>
      database.doc(pathOf(asset)).update({ [restrictions[list]]: (restricted ? arrayUnion : arrayRemove)(segment()) }),
  });
}
