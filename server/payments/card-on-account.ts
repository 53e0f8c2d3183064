import type { Documents } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/** `users/{uid}/cards/saved`: whether somebody had a saved card when the provider was last asked. Guards can't wait for its answer. */
const pathOf = (uid: string) => `users/${uid}/cards/saved`;

/** The app asks right before it sends something unpaid. */
const validFor = 24 * 60 * 60 * 1000;

export async function noteCards(documents: Pick<Documents, 'write'>, uid: string, some: boolean, askedAt: Date) {
  await documents.write([{ type: 'set', path: pathOf(uid), data: { some, askedAt } }]);
}

interface Terms {
  reqCardOnAccountForSend?: boolean;
  reqCardOnAccountMessage?: string | null;
}

/** For the guard of something unpaid, where staff may ask for a saved card. */
export function checkCardOnAccount(documents: Pick<Documents, 'read'>, uid: string, terms: Terms, now: Date) {
  if (!terms.reqCardOnAccountForSend) return;
  const { some, askedAt } = documents.read(pathOf(uid)) ?? {};
  if (!some || askedAt.getTime() + validFor < now.getTime()) {
    refuse(terms.reqCardOnAccountMessage || 'Please add a card to your account first.');
  }
}
