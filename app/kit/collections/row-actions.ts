import { inject } from '@angular/core';
import type { Data } from '#domain/documents';
import type { AssetType } from '#domain/library/asset-types';
import { AssetLibrary } from '../../core/asset-library.service';

export type Stored = Data & { id: string };

export interface RowAction {
  label: string;
  icon: string;
  /** Beside the row while the list is put in order, or under the row when it is pulled to a side. */
  at: 'beside' | 'start' | 'end';
  when?: (record: Stored) => boolean;
  run: (record: Stored) => unknown;
}

/** Offers a record of this type to other apps. */
export function uploadAction(type: AssetType): RowAction {
  const library = inject(AssetLibrary);
  return { label: 'Upload', icon: 'cloud-upload', at: 'start', run: (record) => library.uploadAsset(type, record) };
}
