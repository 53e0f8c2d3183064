/** Names, email addresses and the checks of the sign-up form. */

/** Names are kept trimmed and in lower case, so that they can be searched; screens capitalise them. */
export const storedName = (name: string): string => name.trim().toLowerCase();
/** The first word is the first name, the rest the last name. */
export function splitName(name: string | null | undefined): { firstName: string | null; lastName: string | null } {
  const [firstName, ...others] = name?.trim().split(/\s+/) ?? [];
  return { firstName: firstName || null, lastName: others.join(' ') || null };
}

/** A name that somebody typed. What has no capitals gets them. */
export const typedName = (text: string): string => (text.trim() === storedName(text) ? capitalise(text.trim()) : text.trim());

export const capitalise = (text: string) => text.replace(/(?<!\p{L})\p{L}/gu, (letter) => letter.toUpperCase());

const word = '[^<>()[\\]\\\\.,;:\\s@"]+';
const emailForm = new RegExp(`^(${word}(\\.${word})*|".+")@(\\[\\d{1,3}(\\.\\d{1,3}){3}\\]|([A-Za-z0-9-]+\\.)+[A-Za-z]{2,})$`);

/** Any address that mail can have, for those who come with one. */
export const isEmail = (text: string): boolean => emailForm.test(text);

/** The everyday kind only, for an address that an account moves to. */
export const isPlainEmail = (text: string): boolean => /^[A-Za-z0-9._%+'-]+@[A-Za-z0-9.-]+\.[A-Za-z]{2,}$/.test(text);

/** What the app says itself begins with one capital. */
export const capital = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** What people typed keeps its capitals, "35 cm" and "iPhone" too. What has none at all, as some names are stored, begins with one. */
export const asTitle = (text: string | null | undefined): string =>
  text && text === text.toLowerCase() ? text.replace(/^\p{L}/u, (letter) => letter.toUpperCase()) : (text ?? '');

interface SignupForm {
  email: string;
  firstName: string;
  lastName: string;
  password: string;
  confirmPassword: string;
}

export type SignupCheck = 'email' | 'firstName' | 'surname' | 'password' | 'passwordConfirm';

/** The blanks separate messages that share a line. */
export const signupMessages: Record<SignupCheck, string> = {
  email: 'Please give your whole email address.',
  firstName: 'Please add a first name.',
  surname: ' Please add a last name.',
  password: ' Password must be at least 6 characters.',
  passwordConfirm: " Passwords don't match.",
};

const signupChecks = Object.keys(signupMessages) as SignupCheck[];

/** Whether a field of the form is wrong. */
export function failsCheck(check: SignupCheck, form: SignupForm): boolean {
  switch (check) {
    case 'email':
      return !isEmail(form.email);
    case 'firstName':
      return !form.firstName;
    case 'surname':
      return !form.lastName;
    case 'password':
      return form.password.length < 6;
    case 'passwordConfirm':
      return form.password !== form.confirmPassword;
  }
}

/**
 * The messages below the form, out of the checks that have failed or not been made. A person is led from field to field:
 * each message waits for the one before it, and none shows before an address has been started.
 */
export function signupErrorLine(failed: ReadonlySet<SignupCheck>, form: SignupForm): string[] {
  const started = (check: SignupCheck) =>
    check === 'password' ? form.password !== '' : check === 'passwordConfirm' ? form.confirmPassword !== '' : true;
  if (form.email.length < 5 || !signupChecks.some((check) => failed.has(check) && started(check))) return [];
  return signupChecks.filter((check, i) => failed.has(check) && !failed.has(signupChecks[i - 1])).map((check) => signupMessages[check]);
}

export const canLogIn = ({ email, password }: Pick<SignupForm, 'email' | 'password'>): boolean => email.length > 5 && password.length > 5;
