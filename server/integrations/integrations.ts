import type { Data, Write } from '#domain/documents';
import { emailPath, sendingPath } from '#domain/integrations';
import { type Business, CallError, type Message } from '../business.ts';
import { canMail } from '../messages/email.ts';
import { phoneOf } from '../messages/phone-of.ts';

/** Staff try out the mail and SMS services that they have connected, and the app knows whether mails leave. */
export async function addIntegrations(business: Business) {
  const { documents, functions, outbox, settings } = business;

  const sending = (sender: Data | null): Write => ({ type: 'set', path: sendingPath, data: { email: canMail(settings, sender) } });
  documents.guard(emailPath, ({ after, write }) => write(sending(after)));
  // The mail server may be another one since the last start.
  await documents.write([sending(documents.read(emailPath))]);

  function testMessage(uid: string, type: unknown, templateId: unknown): Message {
    const text = `This is a test message from ${settings.appName}.`;
    if (type === 'email') {
      const template = typeof templateId === 'string' && templateId ? templateId.trim() : undefined;
      return { kind: 'email', to: documents.read(`users/${uid}`)!['email'], subject: 'Test', text, template };
    }
    if (type !== 'text') throw new CallError(400, 'Only an e-mail or a text message can be tested.');
    const to = phoneOf(business, uid);
    if (!to) throw new CallError(400, 'There is no phone number on your profile.');
    return { kind: 'sms', to, text };
  }

  functions.add({
    path: 'stripeExpressApp/test/notifications',
    who: 'staff',
    async run({ caller, body: { type, templateId } }) {
      const message = testMessage(caller!.uid, type, templateId);
      const sent = await outbox.deliver(message).catch((error: Error) => {
        const unreached = error.name === 'TimeoutError' || error.message === 'fetch failed';
        throw new CallError(502, unreached ? "The service can't be reached right now. Please try again later." : error.message);
      });
      if (!sent) throw new CallError(503, `There is no ${message.kind === 'sms' ? 'SMS' : 'mail'} service yet that could send this.`);
      return { success: true, to: message.to };
    },
  });
}
