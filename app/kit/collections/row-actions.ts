import { inject } from '@angular/core';
import { assetTypeOf } from '#domain/built-content';
import type { Data } from '#domain/documents';
import { TuvoService } from '../../core/tuvo.service';

export type Stored = Data & { id: string };

export interface RowAction {
  label: string;
  icon: string;
  /** Beside the row while the list is put in order, or under the row when it is pulled to a side. */
  at: 'beside' | 'start' | 'end';
  run: (record: Stored) => unknown;
}

/** Offers a record of this collection to other apps. */
export function uploadAction(path: string): RowAction {
  const connector = inject(TuvoService);
  const run = (record: Stored) => connector.uploadAsset(assetTypeOf(path), path, 'add', null, record, record.id);
  return { label: 'Upload', icon: 'cloud-upload', at: 'start', run };
}
