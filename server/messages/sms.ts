import type { Data } from '#domain/documents';
import type { Business, Message } from '../business.ts';
import { joinTexts } from './join-texts.ts';
import { apiKey, isGiven } from '../api-key.ts';
import { NoSuchAddress, NotThisOne } from './failures.ts';

/** The service's numbers for: no number, no mobile phone, and somebody who has answered "STOP". */
const noSuchNumber = [21211, 21614, 21610];
/** And for one that it can't reach now, or may not from here. */
const notThisNumber = [21408, 21612];

/** Whether staff have connected the SMS service, and said from which number it sends. */
export const canText = (config: Data | null) => ['accountSid', 'authToken', 'fromNumber'].every((field) => isGiven(config?.[field]));

/** Gives false when nobody has set up a way out. */
export function createSms({ documents }: Pick<Business, 'documents'>) {
  return async function sendSms({ to, text }: Extract<Message, { kind: 'sms' }>): Promise<boolean> {
    const config = documents.read('config/twilio/config/config') ?? {};
    const [accountSid, authToken] = [config['accountSid'], config['authToken']].map(apiKey);
    const fromNumber = config['fromNumber']?.trim();
    if (!accountSid || !authToken || !fromNumber) return false;
    const answer = await fetch(`https://api.twilio.com/2010-04-01/Accounts/${encodeURIComponent(accountSid)}/Messages.json`, {
      method: 'POST',
      headers: { authorization: `Basic ${Buffer.from(`${accountSid}:${authToken}`).toString('base64')}` },
      body: new URLSearchParams({
        To: to,
        From: fromNumber,
        Body: joinTexts(config['messagePrefix'], text, config['messageAppendedLink']),
      }),
      signal: AbortSignal.timeout(30_000),
    });
    if (answer.ok) return true;
    const { message, code = 0 } = (await answer.json().catch(() => ({}))) as { message?: string; code?: number };
    const reason = message ?? `The SMS service answered ${answer.status}.`;
    if (noSuchNumber.includes(code)) throw new NoSuchAddress(reason);
    throw notThisNumber.includes(code) ? new NotThisOne(reason) : new Error(reason);
  };
}
