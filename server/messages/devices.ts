import type { Data, Write } from '#domain/documents';
import { isOpenApp } from '#domain/push-tokens';
import type { Documents } from '../business.ts';

type Reader = Pick<Documents, 'query'>;

/** How many are looked through for those that were used last. */
const mostRead = 100;
/** Whoever has used another device so much later doesn't look at this one. */
const longestRest = 30 * 24 * 60 * 60 * 1000;

const collectionOf = (uid: string) => `users/${uid}/pushTokens`;
const usedAt = ({ time }: Data) => Number(time ?? 0);

/** On which somebody gets messages. The one used last comes first. */
export const devicesOf = (documents: Reader, uid: string): Data[] =>
  documents.query({ collection: collectionOf(uid), where: [], order: [], limit: mostRead }).sort((a, b) => usedAt(b) - usedAt(a));

/** Those that show a message by themselves, and are looked at: an old laptop in a drawer takes everything, too. */
export function reachedBy([last, ...others]: readonly Data[]): Data[] {
  const inUse = others.filter((device) => usedAt(last!) - usedAt(device) <= longestRest);
  return (last ? [last, ...inUse] : []).filter(({ id }) => !isOpenApp(id));
}

/** With what they haven't read there. */
export const forgetting = (documents: Pick<Documents, 'below'>, uid: string, tokens: readonly string[]): Write[] =>
  tokens
    .map((token) => `${collectionOf(uid)}/${token}`)
    .flatMap((path) => [path, ...documents.below(path)])
    .map((path) => ({ type: 'delete', path }));

/** Also messages of devices that are forgotten already. */
export const forgettingAll = (documents: Pick<Documents, 'below' | 'paths'>, uid: string): Write[] =>
  [...documents.paths({ collection: collectionOf(uid), where: [], order: [] }), ...documents.below(collectionOf(uid))].map((path) => ({
    type: 'delete',
    path,
  }));
