import { createTransport, type Transporter } from 'nodemailer';
import type { Business, Message } from '../business.ts';
import { joined } from './joined.ts';

type Parts = Pick<Business, 'settings' | 'http' | 'documents'>;

/** Gives false when nobody has set up a way out. */
export function createEmail({ settings, http, documents }: Parts) {
  let open: { login: string; transport: Transporter } | null = null;
  http.addHook('onClose', async () => open?.transport.close());

  /** One connection serves many mails, until staff change the key. */
  function connect(login: string): Transporter {
    if (open?.login !== login) {
      open?.transport.close();
      const address = new URL(login);
      address.searchParams.set('pool', 'true');
      open = { login, transport: createTransport(address.href) };
    }
    return open.transport;
  }

  return async function sendEmail({ to, subject, text, html }: Extract<Message, { kind: 'email' }>): Promise<boolean> {
    const sender = documents.read('config/email/sender/sender') ?? {};
    const login = sender['apiKey'] ? `smtps://apikey:${encodeURIComponent(sender['apiKey'])}@smtp.sendgrid.net:465` : settings.smtpUrl;
    if (!login) return false;
    const staffs = sender['senderEmail'] && { name: sender['senderName'] ?? '', address: sender['senderEmail'] };
    const from = (sender['apiKey'] ? null : settings.mailFrom) || staffs || { name: settings.appName, address: settings.ownerEmail };
    await connect(login).sendMail({ from, to, subject: joined(sender['subjectPrefix'], subject), text, html });
    return true;
  };
}
