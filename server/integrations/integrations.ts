import type { Data } from '#domain/documents';
import { internationalPhone, type LocationRecord, locationsPath } from '#domain/locations';
import { type Business, CallError, type Message } from '../business.ts';

/** Staff try out the mail and SMS services that they have connected. */
export function addIntegrations({ documents, functions, outbox, settings }: Business) {
  const phoneOf = ({ phone, activeLocation }: Data) =>
    internationalPhone(phone, activeLocation ? (documents.read(`${locationsPath}/${activeLocation}`) as LocationRecord | null) : null);

  function testMessage(type: unknown, templateId: unknown, person: Data): Message {
    const text = `This is a test message from ${settings.appName}.`;
    if (type === 'email') {
      const template = typeof templateId === 'string' && templateId ? templateId.trim() : undefined;
      return { kind: 'email', to: person['email'], subject: 'Test', text, template };
    }
    if (type !== 'text') throw new CallError(400, 'Only an e-mail or a text message can be tested.');
    const to = phoneOf(person);
    if (!to) throw new CallError(400, 'There is no phone number on your profile.');
    return { kind: 'sms', to, text };
  }

  functions.add({
    path: 'stripeExpressApp/test/notifications',
    who: 'staff',
    async run({ caller, body: { type, templateId } }) {
      const message = testMessage(type, templateId, documents.read(`users/${caller!.uid}`) ?? {});
      const sent = await outbox.deliver(message).catch((error: Error) => {
        throw new CallError(502, error.message);
      });
      if (!sent) throw new CallError(503, `There is no ${message.kind === 'sms' ? 'SMS' : 'mail'} service yet that could send this.`);
      return { success: true, to: message.to };
    },
  });
}
