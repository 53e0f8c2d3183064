import { copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { Refundable } from '#domain/refunds';
import { CallError, type Documents } from '../business.ts';

const isId = (value: unknown): value is string => typeof value === 'string' && /^[^/]+$/.test(value);

/** What staff take or give back money for, and where all its copies lie. Its member may have deleted theirs, staff may have archived it. */
export function findSold(documents: Documents, { kind, id, uid }: Data) {
  if (!(['orders', 'bookings'] as const).some((one) => one === kind) || !isId(id)) throw new CallError(400, 'What is it about?');
  const { business, archive } = copiesOf(kind, { id });
  const kept = documents.read(business) ?? documents.read(archive!);
  const { member } = copiesOf(kind, { id, uid: kept ? kept['uid'] : isId(uid) ? uid : null });
  const record = kept ?? (member && documents.read(member));
  if (!record) throw new CallError(404, 'This has been deleted meanwhile.');
  return {
    kind: kind as Refundable,
    record,
    copies: [business, member, archive].filter((path) => path && documents.read(path)) as string[],
  };
}
