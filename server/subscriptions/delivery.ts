/** Where the boxes of a subscription go: to the address that was chosen for them, as its owner keeps it by now. */

import type { Data, Condition } from '#domain/documents';
import { type ShippingAddressRecord, defaultAddress } from '#domain/shipping';
import { type SubscriptionRecord, subscribablesPath } from '#domain/subscriptions';
import type { Business, Documents } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { find } from '../documents/find.ts';
import { inBatches } from '../in-batches.ts';

type Reader = Pick<Documents, 'read' | 'query'>;

const kind = 'addresses of earlier subscriptions';

const active: Condition = { field: 'status', op: '==', value: 'active' };

/**
 * The membership as it is now decides whether there is something to deliver. The copy in the
 * subscription counts only if the membership is gone.
 */
const lacksAddress = (documents: Reader, { shippingAddress, subscribable, subscribableId }: SubscriptionRecord): boolean =>
  !shippingAddress &&
  !!(find(documents, subscribablesPath, subscribableId) ?? (subscribable as Data | null))?.['subscriptionRequresDelivery'];

/** What was chosen, or else the owner's default address if there is something to deliver. */
export function addressOf(documents: Reader, record: SubscriptionRecord): ShippingAddressRecord | null {
  // Without anything to deliver this gives null, even if the owner has a default address.
  if (!lacksAddress(documents, record)) return record.shippingAddress ?? null;
  const addresses = documents.query({ collection: `users/${record.uid}/shippingAddresses`, where: [], order: [] });
  return defaultAddress(addresses as ShippingAddressRecord[]) ?? null;
}

export async function keepAddresses(business: Business) {
  const { clock, documents, jobs } = business;
  documents.guard('users/{uid}/shippingAddresses/{id}', ({ params, after: address, write }) => {
    if (!address) return;
    const where: Condition[] = [{ field: 'uid', op: '==', value: params['uid'] }, active];
    // A subscription with an address follows the one with the same id. One without takes this
    // address only if it is the default and there is something to deliver.
    const goesThere = (record: SubscriptionRecord) =>
      record.shippingAddress ? record.shippingAddress.id === params['id'] : address['default'] === true && lacksAddress(documents, record);
    const subscriptions = documents.query({ collection: 'subscriptions', where, order: [] }) as SubscriptionRecord[];
    for (const one of subscriptions.filter(goesThere)) {
      // From now on the address counts as chosen, with its id. A default address that is named
      // later doesn't move these boxes, but a change to this one does.
      write(...changeCopies(documents, 'subscriptions', one, { shippingAddress: address }));
    }
  });

  jobs.handle(kind, async () => {
    // The records are collected first and written after the search is through, so the writes don't
    // mix with the reading in batches.
    const without: [SubscriptionRecord, ShippingAddressRecord][] = [];
    await inBatches(await documents.seek({ collection: 'subscriptions', where: [active], order: [] }), (path) => {
      const record = documents.read(path) as SubscriptionRecord | null;
      const address = record && !record.shippingAddress && addressOf(documents, record);
      if (address) without.push([record, address]);
    });
    for (const [record, shippingAddress] of without)
      await documents.write(changeCopies(documents, 'subscriptions', record, { shippingAddress }));
  });
  // The job is scheduled under a name that `changeDataOnce` keeps, so earlier subscriptions are
  // gone through once and not at each start.
  await changeDataOnce(business, 'subscriptions:addresses', () => jobs.schedule({ kind, key: '', at: clock.now() }));
}
