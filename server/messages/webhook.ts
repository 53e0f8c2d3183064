import { webhooksPath } from '#domain/webhooks';
import type { Business, Message } from '../business.ts';

/** Posts as the test in the webhook's editor does. Gives false when staff have taken the address away. */
export function createWebhook({ documents }: Pick<Business, 'documents'>) {
  return async function callWebhook({ to, text }: Extract<Message, { kind: 'webhook' }>): Promise<boolean> {
    const { url, password = null } = documents.read(`${webhooksPath}/${to}`) ?? {};
    if (!url) return false;
    const answer = await fetch(url, {
      method: 'POST',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: JSON.stringify({ ...JSON.parse(text), password }),
      signal: AbortSignal.timeout(30_000),
    });
    if (!answer.ok) throw new Error(`The webhook answered ${answer.status}.`);
    return true;
  };
}
