import { newsGroup } from '#domain/location-news';
import { isStaff } from '#domain/roles';
import type { Business, Message } from '../business.ts';
import { pushOrMail } from '../messages/member-message.ts';
import { hasPaid } from '../payments/has-paid.ts';
import { type Limit, sharedLimits } from '../rate-limit.ts';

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

/** Mails about what one member does, and about all who have never paid here: free accounts could fill the mailboxes of staff. */
const mostMails = { member: { most: 30, minutes: 60 }, newcomers: { most: 100, minutes: 60 } } satisfies Record<string, Limit>;
const lastMail = 'So much is coming in that there are no more emails about it for an hour. You find all of it in the app.';

function mailsLeft(business: Business, uid: string): 'some' | 'last' | 'none' {
  const limits = sharedLimits(business);
  const isFull = (who: string, most: Limit) => !limits.take(`mails to staff about ${who}`, most);
  const isNew = () => !hasPaid(business.documents, uid);
  const full = isFull(uid, mostMails.member) ? uid : isNew() && isFull('newcomers', mostMails.newcomers) ? 'newcomers' : null;
  if (!full) return 'some';
  return isFull(`${full}, the last`, { most: 1, minutes: 60 }) ? 'none' : 'last';
}

interface Telling {
  /** Whose doing it is. */
  by: string | null | undefined;
  mails?: boolean;
}

/**
 * Tells the staff who have this location's news switched on: by a push message, or by mail where no device takes that. What goes on in a
 * chat isn't worth a mail each time, and has `mails` off. In a transaction, to all or none.
 */
export async function tellStaff(business: Business, location: string | null | undefined, news: News, { by, mails = true }: Telling) {
  const { accounts, outbox } = business;
  const listeners = location ? listenersAt(business, location) : [];
  const left = !mails || !listeners.length ? 'none' : by ? mailsLeft(business, by) : 'some';
  const description = [news.text, left === 'last' && lastMail].filter(Boolean).join('\n\n');
  const said = { title: news.title, description, route: news.data?.['route'] ?? null };
  const messages = listeners.map((uid) =>
    left !== 'none' ? pushOrMail(business, uid, said, accounts.byId(uid)?.email) : ({ kind: 'push', to: uid, ...news } as const),
  );
  await Promise.all(messages.flatMap((message) => (message ? outbox.send(message) : [])));
}
