import type { Data, Write } from '#domain/documents';
import { isOpenApp } from '#domain/push-tokens';
import type { Documents } from '../business.ts';

type Reader = Pick<Documents, 'query' | 'read'>;

/** How many are looked through for those that were used last. */
const mostRead = 100;
/** Whoever has used another one so much later doesn't look at this one. */
const longestRest = 30 * 24 * 60 * 60 * 1000;

const collectionOf = (uid: string) => `users/${uid}/pushTokens`;

/** On which somebody gets messages. The one used last comes first. */
export const devicesOf = (documents: Reader, uid: string): Data[] =>
  documents
    .query({ collection: collectionOf(uid), where: [], order: [], limit: mostRead })
    .sort((a, b) => Number(b['time'] ?? 0) - Number(a['time'] ?? 0));

/** Those on which a message is read though the app is closed. An old laptop in a drawer takes it, too, and tells nobody. */
export function devicesInUse(documents: Reader, uid: string): Data[] {
  const devices = devicesOf(documents, uid);
  // The one used last may be gone
  const times = [documents.read(`users/${uid}`)?.['lastActive'], devices[0]?.['time']].map((time) => Number(time ?? 0));
  const since = Math.max(...times) - longestRest;
  return devices.filter(({ id, time }) => !isOpenApp(id) && !(time < since));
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
