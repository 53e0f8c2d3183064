import { inject } from '@angular/core';
import { Overlays } from '../platform/overlays/overlays.service';
import type { ApiError } from './cloud-api';
import { UiFeedbackService } from './ui-feedback.service';

/**
 * Does what takes the password of whoever is signed in, and asks until it fits. False when they think better of it. Without `asks` they
 * are asked only if the backend wants to know it. Work that shows how far it is `covers` the screen by itself.
 */
export async function withPassword(
  overlays: Overlays,
  work: (password?: string) => Promise<unknown>,
  { asks = true, covers = false } = {},
): Promise<boolean> {
  let password: string | undefined;
  for (let header = asks ? 'Your password' : null; ;) {
    if (header) {
      const typed = await overlays.typed(header, 'Continue', {
        type: 'password',
        placeholder: 'Password',
        attributes: { autocomplete: 'current-password' },
      });
      if (typed === null) return false;
      password = typed;
    }
    try {
      await (covers ? work(password) : overlays.busy(() => work(password)));
      return true;
    } catch (error) {
      const { error: answer } = error as ApiError;
      if (!answer?.['passwordNeeded']) throw error;
      header = password === undefined ? 'Your password' : "That password isn't right";
    }
  }
}

/** The same for those who read why it failed. True once it is done. */
export function passwordTaker() {
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  return async (work: (password?: string) => Promise<unknown>, options?: { asks?: boolean }): Promise<boolean> => {
    let isDone = false;
    const doing = async () => (isDone = await withPassword(overlays, work, options));
    return (await feedback.saved(doing())) && isDone;
  };
}
