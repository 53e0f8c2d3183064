/** Sign-in by link: what the account site puts into the address when it opens the app for somebody. */
export interface SentSignIn {
  email: string;
  password: string;
}

const signInParameters = /([?&])(autoSigninEmail|autoSigninPassword)(?:=([^&#]*))?/g;

/**
 * An address without the email address and pass phrase that it may carry, for everything that keeps or sends addresses.
 * Its other parameters stay as they are.
 */
export const withoutSignIn = (address: string): string =>
  address
    .replace(signInParameters, (_all, mark) => (mark === '?' ? '?' : ''))
    .replace('?&', '?')
    .replace(/\?(?=#|$)/g, '');

/** Null unless both are there. */
export function sentSignIn(address: string): SentSignIn | null {
  const sent: Record<string, string> = {};
  for (const [, , name, value = ''] of address.matchAll(signInParameters)) sent[name] = readable(value);
  const { autoSigninEmail: email, autoSigninPassword: password } = sent;
  return email && password ? { email, password } : null;
}

/** Whether one of these places, of which the browser says that people come from there, is on this site. */
export const isFrom = (site: string | null, places: readonly string[]) =>
  !!site && places.some((place) => URL.canParse(place) && new URL(place).origin === new URL(site).origin);

/** Whether the account site shows the app in its preview frame. */
export const isPreview = (address: string) => /[?&]emulator=[^&#]/.test(address);

function readable(value: string): string {
  const spaced = value.replace(/\+/g, ' ');
  try {
    return decodeURIComponent(spaced);
  } catch {
    return spaced;
  }
}
