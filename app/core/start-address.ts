import { signal } from '@angular/core';
import { SentSignIn, isPreview, sentSignIn, withoutSignIn } from '#domain/start-address';

/**
 * What the account site passes in the address. It is taken before the router reads the address, so that no redirect loses it,
 * and the pass phrase is gone from the address and the history before anything else can see it.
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
// The frame goes on changing its address. This listener is here before the router's, and so is asked first.
addEventListener('popstate', readAddress);
