import type { Business, Message } from '../business.ts';
import { wordingOf } from './wording.ts';

export const allowsPush = (documents: Pick<Business['documents'], 'query'>, uid: string) =>
  documents.query({ collection: `users/${uid}/pushTokens`, where: [], order: [], limit: 1 }).length > 0;

/** What one member has to know: a push message, or an e-mail where no device allows that. */
export function messageTo(business: Business, uid: string, text: string, route: string): Message | null {
  const { push, email } = wordingOf(business, { title: null, description: text, imageUrl: null, route });
  if (allowsPush(business.documents, uid)) return { ...push, to: uid } as Message;
  const address = business.accounts.byId(uid)?.email;
  return address ? ({ ...email, to: address } as Message) : null;
}
