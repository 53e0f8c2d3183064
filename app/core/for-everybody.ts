import { inject } from '@angular/core';
import { nameOf } from '#domain/user-records';
import { Overlays } from '../platform/overlays/overlays.service';
import type { ApiError } from './cloud-api';
import { UiFeedbackService } from './ui-feedback.service';

type Named = NonNullable<Parameters<typeof nameOf>[0]>;

/** Batch operation on many people: goes on after a failure, then tells why and for whom it failed, and returns those. */
export function forEverybody() {
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  return async <P extends Named>(people: readonly P[], failed: string, work: (person: P) => Promise<unknown>): Promise<P[]> => {
    const left: P[] = [];
    let reason: Error | undefined;
    await overlays.busy(async (say) => {
      for (const [done, person] of people.entries()) {
        say(`${done}/${people.length}`);
        try {
          await work(person);
        } catch (error) {
          // It would be missing for everybody
          if ((error as Partial<ApiError>).error?.['passwordNeeded']) throw error;
          console.error(error);
          reason ??= error as Error;
          left.push(person);
        }
      }
    });
    if (left.length) {
      const names = left.length < people.length ? left.map(nameOf).join(', ') : '';
      await feedback.presentAlert(failed, `${left.length} of ${people.length}`, `${reason!.message}\n${names}`.trim());
    }
    return left;
  };
}
