import { type RecordOf, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { Refundable } from '#domain/refunds';
import { CallError, type Documents } from '../business.ts';

const isId = (value: unknown): value is string => typeof value === 'string' && /^[^/]+$/.test(value);

export const gone = () => new CallError(404, 'This has been deleted meanwhile.');

/** Looks for the record of a sale in all its copies: the member may have deleted theirs, staff may have archived it. */
export function saleIn<K extends Refundable>(documents: Documents, { kind, id, uid }: Data & { kind: K }): RecordOf<K> | null {
  const { business, member, archive } = copiesOf(kind, { id, uid: isId(uid) ? uid : null });
  const record = documents.read(business) ?? documents.read(archive!) ?? (member && documents.read(member));
  return record ? ({ ...record, id } as RecordOf<K>) : null;
}

/** The same for what a request names. */
export function findSale(documents: Documents, { kind, id, uid }: Data): { kind: Refundable; record: RecordOf<Refundable> } {
  if (!(['orders', 'bookings'] as const).some((one) => one === kind) || !isId(id)) throw new CallError(400, 'What is it about?');
  const record = saleIn(documents, { kind, id, uid });
  if (!record) throw gone();
  return { kind, record };
}
