/*
 * Puts together the mails about passwords and addresses of accounts and returns them as messages;
 * sending is up to the caller. Those with a button go through `linkMail`, which adds the link and
 * a closing line, and all end in `textMail`, where the plain text and the HTML come from the same
 * list of parts.
 */
import { escape } from '#domain/markup';
import { locationsPath } from '#domain/locations';
import type { Business, Message } from '../business.ts';
import { emailLayout, linkButton } from '../messages/email-layout.ts';

type Mail = Extract<Message, { kind: 'email' }>;

/**
 * `hasPassword` only chooses the wording of `passwordMail`: a new password for those who have one,
 * a first one for the others.
 */
interface Reader {
  email: string;
  hasPassword: boolean;
}

/**
 * Shared by the mails and `passwordLink`, so both lead to the same page. The code is inserted as
 * it is and must need no encoding in a query.
 */
const passwordPath = (code: string) => `/accounts/password?code=${code}`;
export const passwordLink = ({ url }: Business, code: string) => url + passwordPath(code);

export const passwordMail = (business: Business, reader: Reader, code: string) =>
  linkMail(business, reader, {
    subject: reader.hasPassword ? 'Set a new password' : 'Choose your password',
    lines: reader.hasPassword
      ? ['You asked for a new password. Choose one here within the next hour:']
      : ['We have made an account for you. Choose your password, and you are in:'],
    button: reader.hasPassword ? 'Set a new password' : 'Choose your password',
    path: passwordPath(code),
    end: `If you ${reader.hasPassword ? "didn't ask for this" : "don't know what this is about"}, leave this mail as it is: nothing changes.`,
  });

/** After somebody else got in. */
export const closedMail = (business: Business, reader: Reader, code: string) =>
  linkMail(business, reader, {
    subject: 'Choose a new password',
    lines: [
      'Somebody else may have been in your account. We have signed it out everywhere, and your old password no longer works. Choose a new one, and you are in again:',
    ],
    button: 'Choose a new password',
    path: passwordPath(code),
    end: "If you don't know what this is about, leave this mail as it is: nothing changes.",
  });

export const confirmAddressMail = (business: Business, reader: Reader, code: string) =>
  linkMail(business, reader, {
    subject: 'Confirm your email address',
    lines: ['Please confirm that this address is yours. Then we can send you reminders about what you have booked and bought:'],
    button: 'Confirm my address',
    path: `/accounts/address?code=${code}`,
    end: "If you haven't made an account here yourself, don't press it: somebody else may have used your address.",
  });

/** For the address that an account had until now. */
export function addressChangedMail(business: Business, { uid, email }: { uid: string; email: string }): Mail {
  const { documents } = business;
  const own: unknown = documents.read(`users/${uid}`)?.['activeLocation'];
  // The member's own location comes first, then the first one there is. Without any, `{}` leaves
  // both ways of contact undefined.
  const locations = documents.query({ collection: locationsPath, where: [], order: [] });
  const { email: office, phone } = locations.find(({ id }) => id === own) ?? locations[0] ?? {};
  // With phone and address this gives "phone or address", with one of them just that. With neither
  // it is empty, and the sentence below ends after "at once".
  const ways = [phone, office].filter((way) => typeof way === 'string' && way).join(' or ');
  return textMail(business, email, {
    subject: 'Your account has a new email address',
    lines: [
      'The email address of your account was changed. From now on, it opens with the new address only, and our mails go there.',
      `If you didn't ask for this, somebody else may have your account. Tell us at once${ways && `: ${ways}`}.`,
    ],
  });
}

interface TextMail {
  subject: string;
  lines: string[];
}

/**
 * `path` is appended to `business.url` and so starts with a slash.
 */
interface LinkMail extends TextMail {
  button: string;
  path: string;
  end: string;
}

function linkMail(business: Business, reader: Reader, mail: LinkMail): Mail {
  // The plain text shows the bare link where the HTML has the button.
  const link = business.url + mail.path;
  return textMail(business, reader.email, mail, [
    [link, linkButton(business, mail.button, link)],
    [mail.end, `<span style="color:#666;font-size:14px">${escape(mail.end)}</span>`],
  ]);
}

/** `more` comes below the lines, each as text and as markup. */
function textMail(business: Business, to: string, { subject, lines }: TextMail, more: [text: string, markup: string][] = []): Mail {
  const name = business.settings.appName;
  const plain = (text: string): [string, string] => [text, escape(text)];
  // `plain` escapes its markup, but `more` goes into the HTML as it is, so whoever passes it has
  // to escape it first. The app's name closes the mail like a signature.
  const parts = [...['Hello,', ...lines].map(plain), ...more, plain(name)];
  return {
    kind: 'email',
    to,
    subject: `${subject} – ${name}`,
    text: parts.map(([text]) => text).join('\n\n'),
    html: emailLayout(...parts.map(([, markup]) => markup)),
  };
}
