/*
 * Brings webhook calls that wait for staff in the outbox before them as one matter per webhook.
 * The returned function schedules a job, which counts the waiting rows and raises the matter. The
 * answer comes back to `answered`, which either hands the calls to `callAgain` or deletes them.
 * Deleting the webhook's record settles the matter and drops its calls too. Each step reads the
 * outbox afresh.
 */
import { type WebhookRecord, webhooksPath } from '#domain/webhooks';
import type { Business } from '../business.ts';
import type { MatterKind } from '../matters.ts';

type Parts = Pick<Business, 'clock' | 'db' | 'documents' | 'http' | 'jobs' | 'matters'>;

const unanswered = 'calls without an answer';

/** Calls that a webhook has taken twice without an answer. Only staff can find out whether they have arrived. */
export function createUnanswered(business: Parts, callAgain: (id: number) => void) {
  const { clock, db, documents, http, jobs } = business;
  const ofWebhook = "waits = 'staff' AND message ->> '$.kind' = 'webhook' AND message ->> '$.to' = ?";
  const all = db.prepare(`SELECT id, message ->> '$.text' AS text FROM outbox WHERE ${ofWebhook} ORDER BY id`);
  // Takes all calls waiting at that moment, including any that joined after the matter was raised.
  const drop = db.prepare(`DELETE FROM outbox WHERE ${ofWebhook}`);

  async function answered(answer: string, webhook: string) {
    await documents.write([matter().settled(webhook)], () => {
      if (answer === 'again') for (const { id } of all.all(webhook)) callAgain(Number(id));
      else drop.run(webhook);
    });
  }

  // The dashboard comes after the outbox
  let known: MatterKind | null = null;
  // Asked for at first use and then kept, so `answered` is registered once.
  const matter = () => (known ??= business.matters.kind('webhook', answered));
  http.addHook('onReady', async () => void matter());

  documents.guard(`${webhooksPath}/{id}`, ({ params, after, write }) => {
    // Goes on only for a deletion, and only if at least one call waits.
    if (after || !all.get(params['id']!)) return;
    write(matter().settled(params['id']!));
    void documents.write([], () => void drop.run(params['id']!));
  });

  jobs.handle(unanswered, async ({ webhook }) => {
    const calls = all.all(webhook);
    // The calls may have been settled between scheduling and this run.
    if (!calls.length) return;
    const { name } = (documents.read(`${webhooksPath}/${webhook}`) ?? {}) as Partial<WebhookRecord>;
    // Rows come in order of id: with 4, 7 and 9 waiting, staff read “3 calls” and the name from 9.
    const person = JSON.parse(String(calls.at(-1)!['text']))['name'];
    const count = calls.length === 1 ? 'One call' : `${calls.length} calls`;
    await matter().raise({
      about: webhook,
      heading: `“${name || 'A webhook'}” takes calls, but doesn’t answer`,
      line: `${count} may be missing there${person ? `, the last about ${person}` : ''}. Please look whether everything has arrived.`,
      route: `/controls/integrations/webhooks/${webhook}`,
      answers: [
        { id: 'there', label: 'Nothing is missing' },
        { id: 'again', label: 'Call again', sure: 'What has arrived already may be there twice then.' },
      ],
    });
  });

  /** In the transaction in which one more waits for staff. */
  return (webhook: string) => void jobs.schedule({ kind: unanswered, key: webhook, at: clock.now(), data: { webhook } });
}
