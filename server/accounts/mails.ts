import { escape } from '#domain/markup';
import type { Business, Message } from '../business.ts';
import { emailLayout, linkButton } from '../messages/email-layout.ts';

interface Reader {
  email: string;
  hasPassword: boolean;
}

export const passwordMail = (business: Business, reader: Reader, code: string) =>
  linkMail(business, reader, {
    subject: reader.hasPassword ? 'Set a new password' : 'Choose your password',
    lines: reader.hasPassword
      ? ['You asked for a new password. Choose one here within the next hour:']
      : ['We have made an account for you. Choose your password, and you are in:'],
    button: reader.hasPassword ? 'Set a new password' : 'Choose your password',
    path: `/accounts/password?code=${code}`,
    end: "If you didn't ask for this, leave this mail as it is: nothing changes.",
  });

export const confirmAddressMail = (business: Business, reader: Reader, code: string) =>
  linkMail(business, reader, {
    subject: 'Confirm your e-mail address',
    lines: ['Please confirm that this address is yours. Then we can send you reminders about what you have booked and bought:'],
    button: 'Confirm my address',
    path: `/accounts/address?code=${code}`,
    end: "If you don't know what this is about, leave this mail as it is.",
  });

interface LinkMail {
  subject: string;
  lines: string[];
  button: string;
  path: string;
  end: string;
}

function linkMail(business: Business, reader: Reader, mail: LinkMail): Message {
  const link = business.url + mail.path;
  const name = business.settings.appName;
  return {
    kind: 'email',
    to: reader.email,
    subject: `${mail.subject} – ${name}`,
    text: ['Hello,', ...mail.lines, link, mail.end, name].join('\n\n'),
    html: emailLayout(
      ...['Hello,', ...mail.lines].map(escape),
      linkButton(business, mail.button, link),
      `<span style="color:#666;font-size:14px">${escape(mail.end)}</span>`,
      escape(name),
    ),
  };
}
