/** The outside services that staff connect. Their keys stay in the backend: the app reads a marker in their place. */

export const analyticsPath = 'config/analytics/trackingId/trackingId';
export const openAiPath = 'config/openai/apikey/apikey';
export const emailPath = 'config/email/sender/sender';
export const twilioPath = 'config/twilio/config/config';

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
