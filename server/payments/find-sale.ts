import { type Owned, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { Refundable } from '#domain/refunds';
import { CallError, type Documents } from '../business.ts';

const isId = (value: unknown): value is string => typeof value === 'string' && /^[^/]+$/.test(value);

/** Finds the record of a sale in any of its copies: the member may have deleted theirs, staff may have archived it. */
export function findSale(documents: Documents, { kind, id, uid }: Data): { kind: Refundable; record: Owned } {
  if (!(['orders', 'bookings'] as const).some((one) => one === kind) || !isId(id)) throw new CallError(400, 'What is it about?');
  const { business, member, archive } = copiesOf(kind, { id, uid: isId(uid) ? uid : null });
  const record = documents.read(business) ?? documents.read(archive!) ?? (member && documents.read(member));
  if (!record) throw new CallError(404, 'This has been deleted meanwhile.');
  return { kind, record: { ...record, id } };
}
