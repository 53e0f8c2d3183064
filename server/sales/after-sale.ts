import type { Data } from '#domain/documents';
import type { Business } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';

/** When each kind of purchase was made, if it was one. */
const purchases: Record<string, (record: Data) => unknown> = {
  orders: ({ time }) => time,
  bookings: ({ sentAt, bookableItem }) => (bookableItem?.price > 0 ? sentAt : null),
  subscriptions: ({ created }) => created,
};

/** What follows when something has been sold, whoever sold it. */
export function followSales({ documents, outbox, settings }: Business) {
  for (const [kind, timeOf] of Object.entries(purchases)) {
    documents.react(`last purchase by ${kind}`, `${kind}/{id}`, async ({ before, after, time: now }) => {
      const person = !before && after?.['uid'] ? documents.read(`users/${after['uid']}`) : null;
      // what comes back from the archive is no new purchase
      const time = after && timeOf(after);
      if (!person || time === null) return;
      const lastPurchase = time instanceof Date && time < now ? time : now;
      if (person['lastPurchase'] >= lastPurchase) return;
      await documents.write([{ type: 'update', path: `users/${person['id']}`, changes: [['lastPurchase', lastPurchase]] }]);
    });
  }

  documents.react('orders that are shipped', 'orders/{id}', async ({ before, after }) => {
    const { shippingNotify, shippingNotificationMessage: text } = checkoutSettings(documents);
    if (!before || before['shipped'] || !after?.['shipped'] || !after['uid'] || !shippingNotify || !text) return;
    await outbox.send({ kind: 'push', to: after['uid'], title: settings.appName, text, data: { route: '/purchases' } });
  });
}
