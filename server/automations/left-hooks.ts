/*
 * Asks staff about a webhook when the person who entered its address has no role any more, and
 * deletes the webhook if they answer so. The search for such webhooks runs from two places: once
 * over everybody's, and again for one person when a change takes their last role. A deletion isn't
 * settled by the answer but by the guard on the webhook's path, which also settles the question
 * when the address is changed elsewhere.
 */
import type { TrackedChangeRecord } from '#domain/changes';
import { newId } from '#domain/documents';
import { urlOf } from '#domain/outside';
import { nameOf } from '#domain/user-records';
import { type WebhookRecord, webhooksPath } from '#domain/webhooks';
import { losesLastRole, roles } from '../accounts/loses-last-role.ts';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';

const pathOf = (id: string) => `${webhooksPath}/${id}`;

/** A webhook goes on telling about members after the colleague who has set it up has left. Staff decide about each. */
export async function askAboutLeftHooks(business: Business) {
  const { accounts, clock, documents, matters } = business;
  const read = (id: string) => documents.read(pathOf(id)) as (WebhookRecord & { id: string }) | null;

  const question = matters.kind('webhook of a former colleague', async (answer, id, { uid }) => {
    const hook = read(id);
    if (answer !== 'delete' || !hook) return question.settle(id);
    // The password is taken out here because `old` goes into the history, where it would outlive
    // the webhook.
    const { password: _secret, ...old } = hook;
    const change = { type: 'webhooks', operation: 'delete', path: pathOf(id), old, new: null, date: clock.now(), staffUid: uid };
    // Its guard settles this
    await documents.write([
      { type: 'delete', path: pathOf(id) },
      { type: 'set', path: `trackedChanges/${newId()}`, data: change },
    ]);
  });

  documents.guard(`${webhooksPath}/{id}`, ({ params, before, after, write }) => {
    const id = params['id']!;
    // On a deletion `after` is null, so the address counts as changed. A new name alone leaves the
    // question standing.
    if (before && before['url'] !== after?.['url'] && question.stands(id)) write(question.settled(id));
  });

  /** Who has entered its address, as far as the history tells. */
  function setUpBy({ id, url }: { id: string; url: string | null }): string | null {
    // The history has paths with and without a leading slash, so both forms are looked up.
    const where = [{ field: 'path', op: 'in' as const, value: [pathOf(id), `/${pathOf(id)}`] }];
    const changes = documents.query({ collection: 'trackedChanges', where, order: [{ field: 'date', direction: 'desc' }] });
    // Newest first, so this finds the latest change that brought in today's address. One that only
    // renamed the webhook has the same `url` in `old` and `new` and is passed over.
    const entered = (changes as unknown as TrackedChangeRecord[]).find((one) => one.new?.['url'] === url && one.old?.['url'] !== url);
    return entered?.staffUid ?? null;
  }

  async function look(hasLeft: (uid: string) => boolean) {
    const hooks = documents.query({ collection: webhooksPath, where: [], order: [] }) as (WebhookRecord & { id: string })[];
    for (const hook of hooks) {
      const { id, name, type, url } = hook;
      const uid = type === 'hook' && url ? setUpBy(hook) : null;
      // The single run lets everybody through `hasLeft`, so it's the missing roles that tell who
      // has left.
      if (!uid || !hasLeft(uid) || accounts.rolesOf(uid).length) continue;
      // the rest of an address often holds a key, and this is written into the log
      const host = urlOf(url!)?.host;
      const person = documents.read(`users/${uid}`);
      await question.raise({
        about: id,
        heading: `“${name || 'A webhook'}” goes on telling another system about members`,
        line: `${person ? nameOf(person) : 'Somebody'} has set it up, and is no longer on the staff.${host ? ` It calls ${host}.` : ''}`,
        route: `/controls/integrations/webhooks/${id}`,
        answers: [
          { id: 'keep', label: 'Keep it' },
          { id: 'delete', label: 'Delete it', sure: 'Then the other system hears of nothing any more.' },
        ],
      });
    }
  }

  documents.react(
    'webhooks of a dismissed colleague',
    roles,
    ({ params }) => look((uid) => uid === params['uid']),
    (change) => losesLastRole(accounts, change),
  );
  await changeDataOnce(business, 'automations:webhooks of colleagues who have left', () => look(() => true));
}
