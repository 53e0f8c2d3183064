import { newsGroup } from '#domain/location-news';
import { isStaff } from '#domain/roles';
import type { Business, Message } from '../business.ts';
import { pushOrMail } from '../messages/member-message.ts';

type News = Omit<Extract<Message, { kind: 'push' }>, 'kind' | 'to' | 'otherwise'>;

/** Whoever has this location's news switched on, former staff included. */
const followersOf = (documents: Business['documents'], location: string) =>
  documents.paths({ collection: 'groups', group: true, where: [{ field: 'id', op: '==', value: newsGroup(location) }], order: [] });

/** For the `concerns` of a reaction that does nothing but tell staff. */
export const isFollowed = (documents: Business['documents'], location: unknown) =>
  typeof location === 'string' && followersOf(documents, location).length > 0;

/** The staff who have this location's news switched on. */
export const listenersAt = ({ documents, accounts }: Pick<Business, 'documents' | 'accounts'>, location: string): string[] =>
  followersOf(documents, location)
    .map((path) => path.split('/'))
    // Former staff may still have it switched on
    .filter(([users, uid]) => users === 'users' && isStaff(accounts.rolesOf(uid!)))
    .map(([, uid]) => uid!);

/**
 * Tells the staff who have this location's news switched on: by a push message, or by mail where no device takes that. What goes on in a
 * chat isn't worth a mail each time, and has `mails` off. In a transaction, to all or none.
 */
export async function tellStaff(business: Business, location: string | null | undefined, news: News, { mails = true } = {}) {
  const { accounts, outbox } = business;
  const said = { title: news.title, description: news.text, route: news.data?.['route'] ?? null };
  const messages = (location ? listenersAt(business, location) : []).map((uid) =>
    mails ? pushOrMail(business, uid, said, accounts.byId(uid)?.email) : ({ kind: 'push', to: uid, ...news } as const),
  );
  await Promise.all(messages.flatMap((message) => (message ? outbox.send(message) : [])));
}
