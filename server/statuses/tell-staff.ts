import { isStaff } from '#domain/roles';
import type { Business, Message } from '../business.ts';

type News = Omit<Extract<Message, { kind: 'push' }>, 'kind' | 'to'>;

/** Sends a push message to the staff who subscribed to this location's news. */
export async function tellStaff({ documents, accounts, outbox }: Business, location: string | null | undefined, news: News) {
  if (!location) return;
  const id = `staff-${location}`;
  const switchedOn = documents.paths({ collection: 'groups', group: true, where: [{ field: 'id', op: '==', value: id }], order: [] });
  for (const path of switchedOn) {
    const [users, uid] = path.split('/');
    // Former staff may still have it switched on.
    if (users === 'users' && isStaff(accounts.rolesOf(uid!))) await outbox.send({ kind: 'push', to: uid!, ...news });
  }
}
