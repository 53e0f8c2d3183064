import { Injectable } from '@angular/core';

/** Stamps that members collect. */
@Injectable({ providedIn: 'root' })
export class RewardProgramsService {
  /** Gives the stamps that a business has tied to something in the app; none as long as it has no programs. */
  async checkEarners(_assetType: string, _assetId: string | null, _subAssetId: string | null): Promise<void> {}
}
