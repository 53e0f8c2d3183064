import { webhooksPath } from '#domain/webhooks';
import type { Business, Message } from '../business.ts';
import { postWebhook } from './webhook-request.ts';

/** Posts as the test in the webhook's editor does. Gives false when staff have taken the address away. */
export function createWebhook({ documents, settings }: Pick<Business, 'documents' | 'settings'>) {
  return async function callWebhook({ to, text }: Extract<Message, { kind: 'webhook' }>, id?: string): Promise<boolean> {
    const { type, url, password = null } = documents.read(`${webhooksPath}/${to}`) ?? {};
    if (!url) return false;
    // An endpoint's would let in whoever hears it
    const body = JSON.stringify({ ...JSON.parse(text), password: type === 'endpoint' ? null : password });
    const status = await postWebhook(url, { type: 'application/x-www-form-urlencoded', body, id }, settings.privateWebhooks);
    if (status < 200 || status > 299) throw new Error(`The webhook answered ${status}.`);
    return true;
  };
}
