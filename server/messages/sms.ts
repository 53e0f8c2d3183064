import type { Data } from '#domain/documents';
import { longestText, textProblem } from '#domain/integrations';
import type { Business, Message } from '../business.ts';
import { timeFor } from './awaited.ts';
import { joinTexts } from './join-texts.ts';
import { apiKey, isGiven } from '../api-key.ts';
import { NoSuchAddress, NotThisOne, Unsendable } from './failures.ts';

/** The service's numbers for: no number, no mobile phone, and somebody who has answered "STOP". */
const noSuchNumber = [21211, 21614, 21610];
/** And for the business's own number. What else it calls a bad request is about the message. */
const aboutSender = [21212, 21601, 21603, 21606, 21659, 21660, 21661];
const minute = 60_000;

/** Whether staff have connected the SMS service, and said from which number it sends. */
export const canText = (config: Data | null) => ['accountSid', 'authToken', 'fromNumber'].every((field) => isGiven(config?.[field]));

/** What was written at this time, and tried before, perhaps in other words. Its answer may be all that was lost. */
export interface Earlier {
  texts: string[];
  time: Date;
}

/** Gives false when nobody has set up a way out. */
export function createSms({ documents }: Pick<Business, 'documents'>) {
  return async function sendSms({ to, text }: Extract<Message, { kind: 'sms' }>, name?: string, earlier?: Earlier): Promise<boolean> {
    const config = documents.read('config/twilio/config/config') ?? {};
    const [accountSid, authToken] = [config['accountSid'], config['authToken']].map(apiKey);
    const fromNumber = config['fromNumber']?.trim();
    if (!accountSid || !authToken || !fromNumber) return false;
    const problem = textProblem(longestText(config), text);
    if (problem) throw new Unsendable(`${problem}.`);
    const address = `https://api.twilio.com/2010-04-01/Accounts/${encodeURIComponent(accountSid)}/Messages.json`;
    const headers = { authorization: `Basic ${Buffer.from(`${accountSid}:${authToken}`).toString('base64')}` };
    if (earlier && (await hasSent(`${address}?${new URLSearchParams({ To: to })}`, headers, earlier))) return true;
    const answer = await fetch(address, {
      method: 'POST',
      headers,
      body: new URLSearchParams({
        To: to,
        From: fromNumber,
        Body: joinTexts(config['messagePrefix'], text, config['messageAppendedLink']),
      }),
      signal: timeFor(name),
    });
    if (answer.ok) return true;
    const { message, code = 0 } = (await answer.json().catch(() => ({}))) as { message?: string; code?: number };
    const reason = message ?? `The SMS service answered ${answer.status}.`;
    if (noSuchNumber.includes(code)) throw new NoSuchAddress(reason);
    throw answer.status === 400 && !aboutSender.includes(code) ? new NotThisOne(reason) : new Error(reason);
  };
}

/** The service repeats no answer, but tells what it has sent to a number. */
async function hasSent(address: string, headers: Record<string, string>, { texts, time }: Earlier): Promise<boolean> {
  const answer = await fetch(address, { headers, signal: AbortSignal.timeout(30_000) });
  if (!answer.ok) throw new Error(`The SMS service answered ${answer.status}.`);
  const { messages = [] } = (await answer.json()) as { messages?: { body: string; date_created: string }[] };
  // Its clock may be behind
  return messages.some(
    ({ body, date_created }) =>
      texts.some((text) => body.includes(text.trim())) && new Date(date_created).getTime() > time.getTime() - minute,
  );
}
