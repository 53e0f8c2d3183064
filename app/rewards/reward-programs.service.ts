import { Injectable } from '@angular/core';
import type { FormField } from '#domain/forms/form';

/** Stamps that members collect. */
@Injectable({ providedIn: 'root' })
export class RewardProgramsService {
  /** Gives the stamps that a business has tied to something in the app; none as long as it has no programs. */
  async checkEarners(
    _assetType: string,
    _assetId: string | null,
    _subAssetId: string | null,
    _multiplier = 1,
    _uid?: string | null,
    _fields: readonly FormField[] = [],
  ): Promise<void> {}

  /** Adds so many stamps to each of these programs. */
  async addStamps(_programs: readonly string[], _uid: string | null, _amount: number): Promise<void> {}
}
