import { createTransport, type Transporter } from 'nodemailer';
import type { Data } from '#domain/documents';
import type { Business, Message } from '../business.ts';
import { joinTexts } from './join-texts.ts';
import { apiKey, isGiven } from '../api-key.ts';

type Parts = Pick<Business, 'settings' | 'http' | 'documents'>;
type Email = Extract<Message, { kind: 'email' }>;

/** Whether mails leave: through the service that staff have connected, which alone knows templates, or through a mail server. */
export function canMail({ smtpUrl }: Pick<Business['settings'], 'smtpUrl'>, sender: Data | null, template?: string | null): boolean {
  return isGiven(sender?.['apiKey']) || (!!smtpUrl && !template);
}

/** Gives false when nobody has set up a way out. */
export function createEmail({ settings, http, documents }: Parts) {
  let transport: Transporter | null = null;
  http.addHook('onClose', async () => transport?.close());

  /** Connection pool to the mail server. */
  function connect(login: string): Transporter {
    const address = new URL(login);
    address.searchParams.set('pool', 'true');
    return createTransport(address.href);
  }

  return async function sendEmail(email: Email, name?: string): Promise<boolean> {
    const sender = documents.read('config/email/sender/sender') ?? {};
    const key = apiKey(sender['apiKey']);
    const staffs = sender['senderEmail'] && { name: sender['senderName'] ?? '', address: sender['senderEmail'].trim() };
    const owner = { name: settings.appName, address: settings.ownerEmail };
    const subject = joinTexts(sender['subjectPrefix'], email.subject);
    if (key) {
      await sendByService(key, staffs || owner, { ...email, subject });
      return true;
    }
    if (!settings.smtpUrl || email.template) return false;
    transport ??= connect(settings.smtpUrl);
    const { to, text, html } = email;
    const messageId = name && `<${name}@${settings.publicUrl ? new URL(settings.publicUrl).hostname : 'localhost'}>`;
    await transport.sendMail({ from: settings.mailFrom || staffs || owner, to, subject, text, html, messageId });
    return true;
  };
}

async function sendByService(key: string, from: { name: string; address: string }, { to, subject, text, html, template }: Email) {
  const content = [{ type: 'text/plain', value: text }, ...(html ? [{ type: 'text/html', value: html }] : [])];
  const answer = await fetch('https://api.sendgrid.com/v3/mail/send', {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${key}` },
    body: JSON.stringify({
      // A template has a subject of its own, which shows this one where it says {{subject}}
      personalizations: [{ to: [{ email: to }], ...(template && { dynamic_template_data: { subject, text } }) }],
      from: { email: from.address, name: from.name || undefined },
      subject,
      ...(template ? { template_id: template } : { content }),
    }),
    signal: AbortSignal.timeout(30_000),
  });
  if (answer.ok) return;
  const { errors } = (await answer.json().catch(() => ({}))) as { errors?: { message: string }[] };
  throw new Error(errors?.map(({ message }) => message).join(' ') || `The mail service answered ${answer.status}.`);
}
