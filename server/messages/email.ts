import { createTransport, type Transporter } from 'nodemailer';
import type { Data } from '#domain/documents';
import type { Business, Message } from '../business.ts';
import { timeFor } from './awaited.ts';
import { joinTexts } from './join-texts.ts';
import { apiKey, isGiven } from '../api-key.ts';
import { NoSuchAddress, NotThisOne, Unanswered, Unsendable, isSentWhole } from './failures.ts';

type Parts = Pick<Business, 'settings' | 'http' | 'documents'>;
type Email = Extract<Message, { kind: 'email' }>;

/**
 * Whether mails leave: through the service that staff have connected, or through a mail server. That knows no templates, and sends what
 * the mail says by itself. If that is nothing, it `needsTemplate`.
 */
export function canMail({ smtpUrl }: Pick<Business['settings'], 'smtpUrl'>, sender: Data | null, needsTemplate = false): boolean {
  return isGiven(sender?.['apiKey']) || (!!smtpUrl && !needsTemplate);
}

/** For connecting and greeting. For its other answers a mail server has ten minutes, as the standard says. */
const longestWait = 20_000;

export function createEmail({ settings, http, documents }: Parts) {
  let transport: Transporter | null = null;
  /** Mails that the mail server has got to their last line, and hasn't answered yet. */
  const handedOver = new Set<string>();
  http.addHook('onClose', async () => transport?.close());

  const readSender = () => documents.read('config/email/sender/sender') ?? {};

  /** Connection pool to the mail server. */
  function connect(login: string): Transporter {
    const address = new URL(login);
    const options = {
      pool: true,
      maxRequeues: 1,
      connectionTimeout: longestWait,
      greetingTimeout: longestWait,
      socketTimeout: 10 * 60_000,
    };
    for (const [name, value] of Object.entries(options)) address.searchParams.set(name, String(value));
    return createTransport(address.href).use('stream', ({ message }, done) => {
      message.processFunc((input) => input.on('end', () => handedOver.add(message.messageId())));
      done();
    });
  }

  return {
    /** Gives false when nobody has set up a way out. With the same `name`, mail programs know one that comes twice. */
    async send(email: Email, name?: string): Promise<boolean> {
      if (!String(email.to).includes('@')) throw new Unsendable('This is no email address.');
      const sender = readSender();
      const key = apiKey(sender['apiKey']);
      const staffs = sender['senderEmail'] && { name: sender['senderName'] ?? '', address: sender['senderEmail'].trim() };
      const owner = { name: settings.appName, address: settings.ownerEmail };
      const subject = joinTexts(sender['subjectPrefix'], email.subject);
      if (key) {
        await sendByService(key, staffs || owner, { ...email, subject }, timeFor(name));
        return true;
      }
      const { to, text, html } = email;
      if (!settings.smtpUrl || (email.template && !text.trim())) return false;
      transport ??= connect(settings.smtpUrl);
      const messageId = name && `<${name}@${new URL(settings.publicUrl ?? 'http://localhost').hostname}>`;
      const from = settings.mailFrom || staffs || owner;
      try {
        await transport.sendMail({ from, to, subject, text, html, messageId, headers: headersOf(email) });
      } catch (error) {
        explain(error as Error, !!messageId && handedOver.has(messageId));
      } finally {
        if (messageId) handedOver.delete(messageId);
      }
      return true;
    },

    /** A mail server tells without a mail whether it would take one. */
    canCheck: () => !!settings.smtpUrl && !isGiven(readSender()['apiKey']),

    /** Throws if it can't be reached or doesn't know the business. */
    async check(): Promise<void> {
      transport ??= connect(settings.smtpUrl!);
      await transport.verify();
    },
  };
}

/** With these, mail programs have a button for it, and mail services don't take what goes to many for junk. */
const headersOf = ({ unsubscribe }: Email) =>
  unsubscribe ? { 'List-Unsubscribe': `<${unsubscribe}>`, 'List-Unsubscribe-Post': 'List-Unsubscribe=One-Click' } : undefined;

/** Tells an address that doesn't exist from one that can't be reached now, and both from a mail server that refuses everything. */
function explain(error: Error & { command?: string; responseCode?: number; response?: string }, isHandedOver: boolean): never {
  // The mail server was never asked
  if (error.command === 'API' && /recipient/i.test(error.message)) throw new Unsendable(error.message);
  const { command, responseCode = 0, response = '' } = error;
  if (isHandedOver && !responseCode) throw new Unanswered('The mail server took the mail, but didn’t answer.');
  // 5.2 is a full mailbox, 5.7 is about who sends
  const isAboutUs = / 5\.[2-7]\.\d| relay|authenticat/i.test(response);
  if (command === 'RCPT TO' && responseCode >= 500 && !isAboutUs) throw new NoSuchAddress(response);
  throw ['RCPT TO', 'DATA'].includes(command ?? '') && responseCode ? new NotThisOne(response || error.message) : error;
}

async function sendByService(key: string, from: { name: string; address: string }, email: Email, signal: AbortSignal) {
  const { to, subject, text, html, template } = email;
  const content = [{ type: 'text/plain', value: text }, ...(html ? [{ type: 'text/html', value: html }] : [])];
  const answer = await fetch('https://api.sendgrid.com/v3/mail/send', {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${key}` },
    body: JSON.stringify({
      // A template has a subject of its own, which shows this one where it says {{subject}}
      personalizations: [{ to: [{ email: to }], ...(template && { dynamic_template_data: { subject, text } }) }],
      from: { email: from.address, name: from.name || undefined },
      subject,
      headers: headersOf(email),
      ...(template ? { template_id: template } : { content }),
    }),
    signal,
  }).catch((error: Error) => {
    throw isSentWhole(error) ? new Unanswered('The mail service took the mail, but didn’t answer.') : error;
  });
  if (answer.ok) return;
  const { errors } = (await answer.json().catch(() => ({}))) as { errors?: { message: string; field?: string | null }[] };
  const reason = errors?.map(({ message }) => message).join(' ') || `The mail service answered ${answer.status}.`;
  if (answer.status !== 400) throw new Error(reason);
  throw errors?.some(({ field }) => field?.startsWith('personalizations.0.to')) ? new NoSuchAddress(reason) : new NotThisOne(reason);
}
