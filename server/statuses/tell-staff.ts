import { isStaff } from '#domain/roles';
import type { Business, Message } from '../business.ts';

type News = Omit<Extract<Message, { kind: 'push' }>, 'kind' | 'to'>;

/** Whoever has this location's news switched on, former staff included. */
const followersOf = (documents: Business['documents'], location: string) => {
  const id = `staff-${location}`;
  return documents.paths({ collection: 'groups', group: true, where: [{ field: 'id', op: '==', value: id }], order: [] });
};

/** For the `concerns` of a reaction that does nothing but tell staff. */
export const isFollowed = (documents: Business['documents'], location: unknown) =>
  typeof location === 'string' && followersOf(documents, location).length > 0;

/** Sends a push message to the staff who subscribed to this location's news. In a transaction, to all or none. */
export async function tellStaff({ documents, accounts, outbox }: Business, location: string | null | undefined, news: News) {
  const people = location ? followersOf(documents, location).map((path) => path.split('/')) : [];
  // Former staff may still have it switched on.
  const staff = people.filter(([users, uid]) => users === 'users' && isStaff(accounts.rolesOf(uid!)));
  await Promise.all(staff.map(([, uid]) => outbox.send({ kind: 'push', to: uid!, ...news })));
}
