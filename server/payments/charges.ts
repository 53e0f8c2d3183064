import type { StripeCharge, StripeList } from '#domain/payments';
import { isStaff } from '#domain/roles';
import { CallError, type CloudFunction, type Documents } from '../business.ts';
import { type Cards, checkAmount } from './cards.ts';
import type { ChargeFilter } from './provider.ts';
import { refundNote } from './payment-ledger.ts';

/** Lists charges and refunds them. */
export function chargeFunctions(documents: Documents, { provider, person, customerOf }: Cards): CloudFunction[] {
  const refund = async (which: { payment: string } | { charge: string }, amount: number) =>
    documents.write(
      refundNote(documents, await provider('payment' in which ? which.payment : which.charge).refund({ ...which, amount }), amount),
    );
  const chargesOf = async (uid: unknown): Promise<StripeList<StripeCharge>> => {
    const customer = await customerOf(person(uid));
    return { data: customer ? await provider().chargesOf(customer.id) : [], has_more: false };
  };
  const idIn = (value: unknown): string => {
    if (typeof value === 'string' && value) return value;
    throw new CallError(400, 'Which one is meant?');
  };
  const page = ({ gte, lte, startingAfter }: Record<string, unknown>): ChargeFilter => ({
    // the app divides milliseconds by 1000, which can leave a fraction
    ...(typeof gte === 'number' && { gte: Math.ceil(gte) }),
    ...(typeof lte === 'number' && { lte: Math.floor(lte) }),
    ...(typeof startingAfter === 'string' && { startingAfter }),
  });

  return [
    {
      path: 'stripe/refund',
      who: 'staff',
      run: ({ body }) => refund({ payment: idIn(body['paymentIntentId']) }, checkAmount(body['amount'])),
    },
    {
      path: 'stripeExpressApp/charges/refund',
      who: 'staff',
      run: ({ body }) => refund({ charge: idIn(body['chargeId']) }, checkAmount(body['refundAmount'])),
    },
    {
      path: 'stripeExpressApp/charges/getAll',
      who: 'manager',
      run: ({ body: { startingAfter } }) => provider().charges(page({ startingAfter })),
    },
    { path: 'stripeExpressApp/charges/getAllBetween', who: 'manager', run: ({ body }) => provider().charges(page(body)) },
    { path: 'stripeExpressApp/charges/getUser/staff', who: 'staff', run: ({ body }) => chargesOf(body['uid']) },
    { method: 'GET', path: 'stripeExpressApp/charges/getUser', who: 'member', run: ({ caller }) => chargesOf(caller!.uid) },
    {
      path: 'stripeExpressApp/invoice',
      who: 'member',
      async run({ caller, body }) {
        const { customer, ...invoice } = await provider().invoice(idIn(body['invoiceId']));
        if (!isStaff(caller!.roles) && (await customerOf(person(caller!.uid)))?.id !== customer) {
          throw new CallError(403, 'This is the invoice of somebody else.');
        }
        const where = [{ field: 'invoice.data.object.id', op: '==' as const, value: body['invoiceId'] }];
        const [payment] = ['subscriptionPayments', 'subscriptionPaymentsArchive'].flatMap((collection) =>
          documents.query({ collection, where, order: [], limit: 1 }),
        );
        return { ...invoice, taxRate: payment?.['taxRate'] };
      },
    },
  ];
}
