/** Webhook events about invoices: one record in `subscriptionPayments` for each, however often its event arrives. */

import { type Data, newId } from '#domain/documents';
import { firstStatus, stepLists } from '#domain/status-steps';
import { plansIn, subscribablesPath } from '#domain/subscriptions';
import type { Business } from '../business.ts';
import { cardSubscription } from './card-subscriptions.ts';
import { type Sold, sellerOfPlans, taxesIn } from './invoice-taxes.ts';
import { locationOf } from '../locations/location-of.ts';

/** An event about an invoice, which is in `data.object`. */
export interface InvoiceEvent extends Data {
  id: string;
  type: string;
  /** In seconds since 1970. */
  created: number;
  data: { object: Data };
}

/** The id of an event that the provider has forgotten, and that its invoice still tells. */
export const forgottenId = (invoiceId: string) => `evt_${invoiceId}`;

const { settings, field } = stepLists.subscriptionPayments;
const idOf = (named: unknown) => (typeof named === 'string' ? named : ((named as Data | null | undefined)?.['id'] as string | undefined));

/** Returns a function that handles one event. */
export function invoiceEvents({ db, documents }: Pick<Business, 'db' | 'documents'>) {
  db.exec('CREATE TABLE IF NOT EXISTS invoice_events (id TEXT PRIMARY KEY) WITHOUT ROWID');
  const known = db.prepare('SELECT 1 FROM invoice_events WHERE id = ?');
  const note = db.prepare('INSERT INTO invoice_events (id) VALUES (?)');
  const first = (collection: string, name: string, value: unknown): Data | undefined =>
    value ? documents.query({ collection, where: [{ field: name, op: '==', value }], order: [], limit: 1 })[0] : undefined;

  /** The event of the first payment often comes before the app has stored the subscription. Then the customer's record says who pays. */
  function subscriptionOf(subscriptionId: string, customerId: string | undefined): Data | null {
    const stored = first('subscriptions', 'subscriptionId', subscriptionId);
    if (stored) return stored;
    const member = first('users', 'stripeCustomerId', customerId);
    if (!member) return null;
    const { id: uid, email, firstName, lastName, typedNames = null, photo, activeLocation } = member;
    return { uid, email, firstName, lastName, typedNames, photo, subscriptionId, customerId, status: 'active', location: activeLocation };
  }

  function subscribableOf({ subscribableId, subscribable }: Data, invoice: Data): Data | null {
    const named = subscribableId && documents.read(`${subscribablesPath}/${subscribableId}`);
    return named || subscribable || sellerOfPlans(documents, plansIn(invoice));
  }

  /** An invoice is paid once, even if its event has another id by now. It can fail several times. */
  const isStored = ({ id, type, data }: InvoiceEvent) =>
    (type === 'invoice.payment_succeeded' || id === forgottenId(data.object['id'])) &&
    ['subscriptionPayments', 'subscriptionPaymentsArchive'].some((collection) =>
      documents
        .query({ collection, where: [{ field: 'invoice.data.object.id', op: '==', value: data.object['id'] ?? '' }], order: [] })
        .some(({ invoice }) => invoice?.type === type),
    );

  return async function receive(event: InvoiceEvent): Promise<void> {
    if (known.get(event.id) || isStored(event)) return;
    const invoice = event.data.object;
    const subscriptionId = idOf(invoice['parent']?.subscription_details?.subscription ?? invoice['subscription']);
    // The same provider account may be used for other sales.
    const subscription = subscriptionId && subscriptionOf(subscriptionId, idOf(invoice['customer']));
    const made = cardSubscription(documents, subscriptionId);
    if (!subscription || made?.givenBack) return;
    // nobody subscribes before the first payment has come in, and who is refused tries again
    if (made?.isPaid === false && event.type === 'invoice.payment_failed') return void note.run(event.id);
    const [id, date] = [newId(), new Date(event.created * 1000)];
    const location = locationOf(documents, subscription);
    const subscribable = subscribableOf(subscription, invoice);
    const sold = { subscription, subscribable } as Sold;
    const payment = {
      id,
      uid: subscription['uid'],
      location,
      ...taxesIn(documents, sold, invoice['amount_paid'] ?? 0, date),
      status: event.type === 'invoice.payment_failed' ? 'failed' : firstStatus(documents.read(settings)?.[field]),
      date,
      subscription,
      subscribable,
      invoice: event,
    };
    await documents.write([{ type: 'set', path: `subscriptionPayments/${id}`, data: payment }], () => void note.run(event.id));
  };
}
