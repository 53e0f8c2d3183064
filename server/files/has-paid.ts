/*
 * Decides from the stored records whether one person has ever paid, stopping at the first record
 * that proves it.
 */
import type { Documents } from '../business.ts';

const sales = ['orders', 'ordersArchive', 'bookings', 'bookingsArchive'];
const renewals = ['subscriptionPayments', 'subscriptionPaymentsArchive'];

/** Whether somebody has ever paid here. Whoever only says that they will hasn't. */
export async function hasPaid(documents: Pick<Documents, 'read' | 'seek'>, uid: string): Promise<boolean> {
  // Without this mark on the user's record, nothing is searched.
  if (!documents.read(`users/${uid}`)?.['lastPurchase']) return false;
  const whose = { field: 'uid', op: '==', value: uid } as const;
  // A renewal counts by existing; a sale must also be marked as paid.
  const asked = [
    ...renewals.map((collection) => ({ collection, where: [whose] })),
    ...sales.map((collection) => ({ collection, where: [whose, { field: 'paid', op: '==', value: true } as const] })),
  ];
  for (const spec of asked) if ((await documents.seek({ ...spec, order: [], limit: 1 })).length) return true;
  return false;
}
