import { signal } from '@angular/core';
import { SentSignIn, isPreview, sentSignIn, withoutSignIn } from '#domain/start-address';

/**
 * Reads the sign-in that the account site puts into the address, before the router does, and removes the pass phrase from the address and
 * the history.
 */
const sent = signal<SentSignIn | null>(null);
const preview = signal(false);

export const sentSignInRequest = sent.asReadonly();
/** Whether the app runs in the account site's preview frame. */
export const inPreviewFrame = preview.asReadonly();

/** Each request is for one sign-in. */
export function takeSentSignIn(): SentSignIn | null {
  const request = sent();
  sent.set(null);
  return request;
}

function readAddress() {
  const { href } = location;
  if (isPreview(href)) preview.set(true);
  const signIn = sentSignIn(href);
  if (signIn) sent.set(signIn);
  const clean = withoutSignIn(href);
  if (clean !== href) history.replaceState(history.state, '', clean);
}

readAddress();
// Later address changes in the frame are handled here, before the router.
addEventListener('popstate', readAddress);
