/*
 * Holds the help for the notification editor and for the lists of planned and sent items. Two
 * builders supply the common frame of paragraphs, one for writing on a channel and one for looking
 * through a list. Their results are built once, when the module loads, and helpOn picks one by
 * name or falls back to an empty help.
 */
import type { Help } from '../kit/editor-help.modal';

const lessons = 'notifications';

/**
 * The arguments complete sentences: what follows “Here you write” and must be a plural, because
 * “send them” refers to it, while reach is a full sentence of its own.
 */
const managerOf = (name: string, what: string, reach: string): Help => ({
  paragraphs: [
    `Welcome to the ${name} manager`,
    `Here you write ${what}, and send them at once or at a later time.`,
    'Enter the title and the body first. Both are needed.',
    'The :add-circle-outline: button beside Image adds a picture. The one beside Link adds the page that users are taken to, where they find what you promote.',
    `The audience is “All users”, unless you choose another one. ${reach}`,
    'Send sends it at once. With a date and time under Schedule, the button at the bottom becomes Schedule, and it goes out then.',
    `If you have any questions, press below to watch extensive video lessons on the ${name} manager.`,
  ],
  lessons,
});

/**
 * Here done follows “emails and SMS that”, so it has to bring its verb, as in “were sent”.
 */
const listOf = (name: string, done: string, shown: string): Help => ({
  paragraphs: [
    `Welcome to the ${name} manager`,
    `Here you review the push notifications, emails and SMS that ${done}.`,
    shown,
    'Press an item to see more of it, to edit it or to delete it.',
    `If you have any questions, press below to watch extensive video lessons on the ${name} manager.`,
  ],
  lessons,
});

const none: Help = { paragraphs: [], lessons };

/**
 * The keys push, email and sms are the values of mode in the editor's address. Partial makes a
 * lookup possibly undefined, which is what the fallback in helpOn answers.
 */
const texts: Partial<Record<string, Help>> = {
  push: managerOf('Push', 'push notifications', 'Push notifications reach the devices on which users allow them.'),
  email: managerOf(
    'Email',
    'marketing emails',
    'Emails reach users whose email address is known. To send them, link your Sendgrid account first.',
  ),
  sms: managerOf('SMS', 'marketing SMS', 'SMS reach users whose phone number is known. To send them, link your Twilio account first.'),
  scheduled: listOf(
    'Scheduled',
    'are scheduled to be sent',
    'Each one is listed with its title, when it was created, and when it will be sent. One whose time was missed waits until you send or delete it.',
  ),
  sent: listOf('Sent', 'were sent', 'Each one is listed with its title, and with how many people it has reached.'),
};

/** What staff can read about a channel or a list. */
export const helpOn = (name: string | null): Help => texts[name ?? ''] ?? none;
