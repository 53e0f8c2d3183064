import { inject } from '@angular/core';
import type { Batch } from '../platform/documents/database';
import { DATABASE } from '../platform/hosts';
import { AuthService } from './auth.service';
import { LocationService } from './location.service';
import { UiFeedbackService } from './ui-feedback.service';

/** Moves whoever is signed in to another location. Staff work there on this device, too. `alongside` adds writes to the same batch. */
export function locationChanger() {
  const [auth, database, feedback, locations] = [inject(AuthService), inject(DATABASE), inject(UiFeedbackService), inject(LocationService)];
  return async (to: string, alongside?: (batch: Batch) => void): Promise<boolean> => {
    const batch = database.batch().update(`users/${auth.uid()}`, { activeLocation: to });
    alongside?.(batch);
    if (!(await feedback.saved(batch.commit()))) return false;
    if (auth.entersControls()) locations.workAt(to);
    const name = locations.returnLocationObjectFromId(to)?.name ?? null;
    await feedback.presentAlert('Location set', name, 'Your active location has been changed.');
    return true;
  };
}
