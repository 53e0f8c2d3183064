import { webhooksPath } from '#domain/webhooks';
import type { Business, Message } from '../business.ts';
import type { MatterKind } from '../matters.ts';
import { Unanswered, reasonIn } from './failures.ts';
import { postWebhook } from './webhook-request.ts';

/** Posts as the test in the webhook's editor does. Gives false when staff have taken the address away. What fails stands on their dashboard. */
export function createWebhook(business: Pick<Business, 'documents' | 'matters' | 'settings'>) {
  const { documents, settings } = business;
  // The dashboard comes after the outbox
  let known: MatterKind | null = null;
  const failing = () => (known ??= business.matters.kind('failing webhook'));

  documents.guard(`${webhooksPath}/{id}`, ({ params, before, after, write }) => {
    const id = params['id']!;
    if (before && before['url'] !== after?.['url'] && failing().stands(id)) write(failing().settled(id));
  });

  return async function callWebhook({ to, text }: Extract<Message, { kind: 'webhook' }>, id?: string): Promise<boolean> {
    const { name, type, url, password = null } = documents.read(`${webhooksPath}/${to}`) ?? {};
    if (!url) return false;
    // An endpoint's would let in whoever hears it
    const body = JSON.stringify({ ...JSON.parse(text), password: type === 'endpoint' ? null : password });
    try {
      const status = await postWebhook(url, { type: 'application/x-www-form-urlencoded', body, id }, settings.privateWebhooks);
      if (status < 200 || status > 299) throw new Error(`The webhook answered ${status}.`);
    } catch (error) {
      // Staff are asked about those in another way. Somebody may have corrected the address meanwhile
      if (!(error instanceof Unanswered) && documents.read(`${webhooksPath}/${to}`)?.['url'] === url) {
        await failing().raise({
          about: to,
          heading: `“${name || 'A webhook'}” doesn’t take calls`,
          line: `Each is tried again for a day. The last reason: ${reasonIn(error as Error)}`,
          route: `/controls/integrations/webhooks/${to}`,
        });
      }
      throw error;
    }
    await failing().settle(to);
    return true;
  };
}
