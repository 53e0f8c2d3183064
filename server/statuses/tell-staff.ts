import { isStaff } from '#domain/roles';
import type { Business, Message } from '../business.ts';

type News = Omit<Extract<Message, { kind: 'push' }>, 'kind' | 'to'>;

/** Reaches the staff who have switched on what this location has to tell. */
export async function tellStaff({ documents, accounts, outbox }: Business, location: string | null | undefined, news: News) {
  if (!location) return;
  const id = `staff-${location}`;
  const switchedOn = documents.paths({ collection: 'groups', group: true, where: [{ field: 'id', op: '==', value: id }], order: [] });
  for (const path of switchedOn) {
    const [users, uid] = path.split('/');
    // Who has left the staff may still have it on
    if (users === 'users' && isStaff(accounts.rolesOf(uid!))) await outbox.send({ kind: 'push', to: uid!, ...news });
  }
}
