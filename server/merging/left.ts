import type { Data, Write } from '#domain/documents';
import type { Documents } from '../business.ts';
import type { Kind } from './kinds.ts';
import { part } from './parting.ts';
import { type Gained, mergedPath } from './successor.ts';

/** What was merged into a record, and has come `back` while that one was gone itself. */
interface Left {
  from: string;
  gained: readonly Gained[];
  back: Data;
}

const leftBelow = (collection: string, id: string) => `${mergedPath(collection, id)}/left`;

export const noteOfLeft = (collection: string, id: string, left: Left) =>
  ({ type: 'set', path: `${leftBelow(collection, id)}/${left.from}`, data: { ...left } }) as const;

/** A record that is there again, without the dates or plans that have left it meanwhile: the other one sells them. */
export function withoutLeft(documents: Pick<Documents, 'query'>, kind: Kind, record: Data, write: (write: Write) => void): Data {
  const below = leftBelow(kind.path, record['id']);
  const left = documents.query({ collection: below, where: [], order: [] }) as unknown as Left[];
  for (const { from } of left) write({ type: 'delete', path: `${below}/${from}` });
  return left.reduce((now, { gained, back }) => part(kind, gained, back, now).other, record);
}
