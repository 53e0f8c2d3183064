/** The outside services that staff connect. Their keys stay in the backend: the app reads a marker in their place. */

export const analyticsPath = 'config/analytics/trackingId/trackingId';
export const openAiPath = 'config/openai/apikey/apikey';
export const emailPath = 'config/email/sender/sender';
export const twilioPath = 'config/twilio/config/config';

/** What the business can send. The backend keeps it, which alone knows of its mail server. */
export const sendingPath = 'features/sending';

export interface Sending {
  email: boolean;
  sms: boolean;
  /** How long an SMS may be, beside the business's own words. Unknown until the first start after the update. */
  longestText?: number;
}

/** The ways whose failures staff are told of. */
export type WayOut = 'email' | 'sms';

export const outagesPath = 'outages';

/** `outages/{email or sms}`: nothing leaves that way at present. Deleted once something does. */
export interface Outage {
  id: WayOut;
  since: Date;
  /** What the service said last. */
  reason: string;
  /** The service didn't come to the message itself, so it can be asked without one whether it is back. */
  isAtDoor: boolean;
  /** How often it was tried, and when it is again. */
  tries: number;
  next: Date;
}

export interface AnalyticsSettings {
  trackingId: string | null;
}

/** A template that staff made at the mail service. */
export interface EmailTemplateRef {
  name: string;
  templateId: string;
}

export interface EmailSenderSettings {
  senderEmail: string | null;
  senderName: string | null;
  subjectPrefix: string | null;
  templates: EmailTemplateRef[];
  apiKey?: string | null;
}

export interface TwilioSettings {
  accountSid: string | null;
  authToken?: string | null;
  fromNumber: string | null;
  messagePrefix: string | null;
  messageAppendedLink: string | null;
}

/** The SMS service takes 1600 characters, and what stands before and after each text counts. */
export const longestText = ({ messagePrefix, messageAppendedLink }: Partial<TwilioSettings>): number =>
  [messagePrefix, messageAppendedLink].reduce((left, words) => left - (words?.trim() ? words.trim().length + 1 : 0), 1600);

/** What people read of an SMS that is too long, whose lines these are. */
export function textProblem(longest: number | undefined, ...lines: (string | null)[]): string | null {
  const over = lines.filter(Boolean).join('\n').trim().length - (longest ?? Infinity);
  return over > 0 ? `Too long for a text message, by ${over} ${over === 1 ? 'character' : 'characters'}` : null;
}

export const stripePublishablePath = 'config/stripe/publishable/publishable';
export const stripeSecretPath = 'config/stripe/secret/secret';
export const stripeHooksPath = 'config/stripe/hooks';

/** Whether these are a publishable and a secret key, not mixed up. Spaces around them don't matter. */
export function areStripeKeys(publishable: string | null, secret: string | null): boolean {
  const keys = [publishable ?? '', secret ?? ''].map((key) => key.trim());
  // No spaces inside, nor what no key has. The publishable key is public, so a secret one must never get there.
  const whole = keys.every((key) => /^[\x21-\x7e]+$/.test(key));
  return whole && /pk_(test|live)_/.test(keys[0]!) && !/sk_(test|live)_/.test(keys[0]!) && /sk_(test|live)_/.test(keys[1]!);
}

/** Tells the backend of payments that the card service makes by itself. */
export interface StripeHook {
  id: string;
  title: string;
  /** Where the service calls, below the cloud functions for cards. */
  url: string;
  enabledEvents: string[];
  route: string;
}

/** One that is enabled. */
export interface StripeHookRecord extends StripeHook {
  secret: string;
  /** Its id at the card service, if the backend has enabled it. */
  endpoint?: string;
}

export const stripeHooks: readonly StripeHook[] = [
  {
    id: 'sps',
    title: 'Subscription payment succeeded',
    url: '/webhook/subscription/payment_succeeded',
    enabledEvents: ['invoice.payment_succeeded'],
    route: '/controls/subscriptionPayments',
  },
  {
    id: 'spf',
    title: 'Subscription payment failed',
    url: '/webhook/subscription/payment_failed',
    enabledEvents: ['invoice.payment_failed'],
    route: '/controls/subscriptionPayments',
  },
];
