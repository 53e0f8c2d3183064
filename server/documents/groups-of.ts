import type { Documents } from '../business.ts';

/** The ids of the groups that somebody is in. */
export const groupsOf = (documents: Pick<Documents, 'query'>, uid: string): string[] =>
  documents.query({ collection: `users/${uid}/groups`, where: [], order: [] }).map(({ id }) => id);
