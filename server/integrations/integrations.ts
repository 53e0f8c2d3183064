/*
 * Keeps a record at sendingPath of whether mail and SMS can go out, derived from the stored
 * service settings, and gives staff two functions that try a webhook and a message. A guard on
 * both settings paths writes the record anew with a change there, and one write at the start
 * covers the app's own settings. A test message is built first, then checked for its template,
 * then handed to the outbox.
 */
import type { Write } from '#domain/documents';
import { type Sending, emailPath, longestText, sendingPath, twilioPath } from '#domain/integrations';
import { type Business, CallError, type Message } from '../business.ts';
import { canMail } from '../messages/email.ts';
import { isUnreached, reasonIn } from '../messages/failures.ts';
import { phoneOf } from '../messages/phone-of.ts';
import { canText } from '../messages/sms.ts';
import { postWebhook } from '../messages/webhook-request.ts';

/** Staff try out the mail and SMS services that they have connected, and the app knows whether mails and SMS leave. */
export async function addIntegrations(business: Business) {
  const { documents, functions, outbox, settings } = business;

  // Reads both settings anew at each call. Without stored SMS settings, longestText gets an empty
  // record.
  function sending(): Write {
    const texts = documents.read(twilioPath);
    const data: Sending = {
      email: canMail(settings, documents.read(emailPath)),
      sms: canText(texts),
      longestText: longestText(texts ?? {}),
    };
    return { type: 'set', path: sendingPath, data: { ...data } };
  }
  for (const path of [emailPath, twilioPath]) documents.guard(path, ({ write }) => write(sending()));
  // The mail server may be another one since the last start.
  await documents.write([sending()]);

  function testMessage(uid: string, type: unknown, templateId: unknown): Message {
    const text = `This is a test message from ${settings.appName}.`;
    if (type === 'email') {
      // An id that is missing, empty or not a string means no template, and then the template
      // check before delivery doesn't apply.
      const template = typeof templateId === 'string' && templateId ? templateId.trim() : undefined;
      return { kind: 'email', to: documents.read(`users/${uid}`)!['email'], subject: 'Test', text, template };
    }
    if (type !== 'text') throw new CallError(400, 'Only an email or a text message can be tested.');
    const to = phoneOf(business, uid);
    if (!to) throw new CallError(400, 'There is no phone number on your profile.');
    return { kind: 'sms', to, text };
  }

  functions.add({
    path: 'stripeExpressApp/test/webhook',
    who: 'staff',
    async run({ body: { url, payload } }) {
      const call = { type: 'application/x-www-form-urlencoded', body: JSON.stringify(payload ?? {}) };
      // Both outcomes become text, so a webhook that fails still gives a normal answer: 204 counts
      // as arrived, 404 as refused, and a rejected request tells its reason.
      const answer = await postWebhook(String(url), call, settings.privateWebhooks).then(
        (status) => (status >= 200 && status <= 299 ? `It has arrived (${status}).` : `It was refused (${status}).`),
        (error: Error) => `It hasn’t worked. ${reasonIn(error)}`,
      );
      return { answer };
    },
  });

  functions.add({
    path: 'stripeExpressApp/test/notifications',
    who: 'staff',
    async run({ caller, body: { type, templateId } }) {
      const message = testMessage(caller!.uid, type, templateId);
      const isForService = message.kind === 'email' && !!message.template && !canMail(settings, documents.read(emailPath), true);
      const sent =
        !isForService &&
        (await outbox.deliver(message).catch((error: Error) => {
          throw new CallError(502, isUnreached(error) ? "The service can't be reached right now. Please try again later." : error.message);
        }));
      // Reached when the outbox returns false or was skipped for the template; a delivery that
      // throws has become a 502 before.
      if (!sent) throw new CallError(503, `There is no ${message.kind === 'sms' ? 'SMS' : 'mail'} service yet that could send this.`);
      return { success: true, to: message.to };
    },
  });
}
