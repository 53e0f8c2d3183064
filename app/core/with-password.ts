import type { Overlays } from '../platform/overlays/overlays.service';
import type { ApiError } from './cloud-api';

/**
 * Does what takes the password of whoever is signed in, and asks until it fits. False when they think better of it. Without `asks` they
 * are asked only if the backend wants to know it.
 */
export async function withPassword(
  overlays: Overlays,
  work: (password?: string) => Promise<unknown>,
  { asks = true } = {},
): Promise<boolean> {
  let password: string | undefined;
  for (let header = asks ? 'Your Password' : null; ;) {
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
      await overlays.busy(() => work(password));
      return true;
    } catch (error) {
      const { error: answer } = error as ApiError;
      if (!answer?.['passwordNeeded']) throw error;
      header = password === undefined ? 'Your Password' : "That password isn't right";
    }
  }
}
