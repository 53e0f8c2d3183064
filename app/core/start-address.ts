import { signal } from '@angular/core';
import { SentSignIn, isFrom, isPreview, sentSignIn, withoutSignIn } from '#domain/start-address';
import { environment } from '../environment';

/**
 * Reads the sign-in that the account site puts into the address, before the router does, and removes the pass phrase from the address and
 * the history. Anybody can send such a link, to have others pay into an account of theirs: it counts only if people come from that site.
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

/** The page that has opened the app, and the one that shows it in a frame. */
const placesBefore = () => [document.referrer, ...Array.from(location.ancestorOrigins ?? []).slice(0, 1)];

function readAddress() {
  const { href } = location;
  if (isPreview(href)) preview.set(true);
  const signIn = sentSignIn(href);
  if (signIn && isFrom(environment.accountSite, placesBefore())) sent.set(signIn);
  const clean = withoutSignIn(href);
  if (clean !== href) history.replaceState(history.state, '', clean);
}

readAddress();
// Later address changes in the frame are handled here, before the router.
addEventListener('popstate', readAddress);
