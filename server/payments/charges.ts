/*
 * Answers questions about card charges and invoices for staff, managers and members. Charges are
 * read from the card provider, for one customer or page by page, and the managers' full list also
 * gets what is booked here for each charge. An invoice combines the provider's amounts with taxes,
 * title and seller worked out from the documents. The two refund paths do nothing but throw.
 */
import type { StripeCharge, StripeList } from '#domain/payments';
import { isStaff } from '#domain/roles';
import type { SubscribableRecord } from '#domain/subscriptions';
import { CallError, type CloudFunction, type Documents } from '../business.ts';
import type { Cards } from './cards.ts';
import { bookedFor, heldWith, paymentOf, sellerOf, sellerOfPlans, taxesIn, taxesOf, titleOf } from './invoice-taxes.ts';
import type { ChargeFilter } from './provider.ts';

/** Apps of before gave money back here that no sale knew of. Theirs read the sentence in `raw`. */
function refuseRefund() {
  const message = 'Nothing has been refunded. Please close the app and open it again, then refund it on the page of the sale.';
  throw new CallError(410, message, { raw: { message } });
}

/** Lists what was charged. */
export function chargeFunctions(documents: Documents, { provider, person, customerOf }: Cards): CloudFunction[] {
  // Somebody without a customer at the provider gets an empty list; an unknown `uid` ends in the
  // 404 of `person`.
  const chargesOf = async (uid: unknown): Promise<StripeList<StripeCharge>> => {
    const customer = await customerOf(person(uid));
    return { data: customer ? await provider().chargesOf(customer.id) : [], has_more: false };
  };
  const idIn = (value: unknown): string => {
    if (typeof value === 'string' && value) return value;
    throw new CallError(400, 'Which one is meant?');
  };
  // Rounds inwards, so that no bound gets wider than asked: `gte` 1000.2 becomes 1001, `lte`
  // 2000.9 becomes 2000. Values of another type are dropped without an error, which leaves that
  // side open.
  const page = ({ gte, lte, startingAfter }: Record<string, unknown>): ChargeFilter => ({
    // the app divides milliseconds by 1000, which can leave a fraction
    ...(typeof gte === 'number' && { gte: Math.ceil(gte) }),
    ...(typeof lte === 'number' && { lte: Math.floor(lte) }),
    ...(typeof startingAfter === 'string' && { startingAfter }),
  });

  return [
    ...['stripe/refund', 'stripeExpressApp/charges/refund'].map((path): CloudFunction => ({ path, who: 'staff', run: refuseRefund })),
    {
      path: 'stripeExpressApp/charges/getAll',
      who: 'manager',
      async run({ body: { startingAfter } }): Promise<StripeList<StripeCharge>> {
        // Only the cursor is passed on, so a time range in the body has no effect here.
        const { data, has_more } = await provider().charges(page({ startingAfter }));
        return { data: data.map((charge) => ({ ...charge, booked: bookedFor(documents, charge) })), has_more };
      },
    },
    { path: 'stripeExpressApp/charges/getAllBetween', who: 'manager', run: ({ body }) => provider().charges(page(body)) },
    { path: 'stripeExpressApp/charges/getUser/staff', who: 'staff', run: ({ body }) => chargesOf(body['uid']) },
    { method: 'GET', path: 'stripeExpressApp/charges/getUser', who: 'member', run: ({ caller }) => chargesOf(caller!.uid) },
    {
      path: 'stripeExpressApp/invoice',
      who: 'member',
      async run({ caller, body }) {
        const id = idIn(body['invoiceId']);
        // `customer` and `plans` are taken out here, which keeps them from the answer.
        const { customer, plans, ...invoice } = await provider().invoice(id);
        // Only the provider's answer tells whose invoice it is, so this has to follow it. Staff
        // may see anyone's.
        if (!isStaff(caller!.roles) && (await customerOf(person(caller!.uid)))?.id !== customer) {
          throw new CallError(403, 'This is the invoice of somebody else.');
        }
        const payment = paymentOf(documents, id);
        if (payment)
          return { ...invoice, ...taxesOf(documents, payment), title: titleOf(payment), soldAt: sellerOf(documents, payment)?.id };
        // nobody has told of it yet, or staff have deleted it
        const subscribable = heldWith(documents, customer, plans) ?? (sellerOfPlans(documents, plans) as SubscribableRecord | null);
        // Takes the place of the payment, with an empty subscription. If no subscribable was found
        // either, the title stays undefined.
        const sold = { subscription: {}, subscribable };
        // The invoice has its date in seconds, `Date` takes milliseconds.
        const taxes = taxesIn(documents, sold, invoice.amount_paid, new Date(invoice.date * 1000));
        return { ...invoice, ...taxes, title: subscribable?.title, soldAt: sellerOf(documents, sold)?.id };
      },
    },
  ];
}
