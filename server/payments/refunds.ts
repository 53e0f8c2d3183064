/*
 * Gives staff two calls for a sale: one tells what has gone back and to which card, the other
 * refunds an amount. Both look the sale up in the records and let `paymentIn` decide whether money
 * can return to a card. A refund first hears what the provider already gave back, then reads the
 * sale again and checks the request against it. After that it is either just noted in the records,
 * or begun and then made through `refunds`, in that order.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { newId } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import type { PayingCard, Refunding } from '#domain/payments';
import { paymentIn } from '#domain/refunds';
import { brandName } from '#domain/test-cards';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { saleEntry } from './sale-history.ts';
import { priceText } from '../locations/location-of.ts';
import type { CardRefunds } from './card-refunds.ts';
import { type Cards, checkAmount } from './cards.ts';
import { findSale } from './find-sale.ts';
import { refundsNoted } from './refunds-at-provider.ts';

/** How long staff have to finish a refund that was cut off, before it finishes by itself. */
const minute = 60_000;

/** Staff who want to refund something don't wait longer for the name of a card. */
const patience = 3000;

/** Refunds by staff, written into every copy of the record. */
export function refundFunctions(
  { clock, documents }: Pick<Business, 'clock' | 'documents'>,
  { provider }: Pick<Cards, 'provider'>,
  refunds: CardRefunds,
): CloudFunction[] {
  async function cardOf(paid: { payment: string } | { charge: string }): Promise<PayingCard | null> {
    const card = await provider('payment' in paid ? paid.payment : paid.charge).paidWith(paid);
    return card && { ...card, brand: brandName(card.brand) };
  }

  /** Staff may just have given back a part at the card service itself. */
  async function hear(payment: string) {
    const charge = await provider(payment).charged(payment);
    // With `refundedAt` set to now it is less than a day old, so `refundsNoted` raises
    // `refundedAmount` but leaves a booking's `refundedUntold` alone.
    const writes = charge ? refundsNoted({ clock, documents }, { ...charge, payment, refundedAt: clock.now() }) : [];
    if (writes.length) await documents.write(writes);
  }

  const refunding: CloudFunction = {
    path: 'stripeExpressApp/sales/refunding',
    who: 'staff',
    /** Also tells those who can't read the archive what has gone back of something there. */
    async run({ body }): Promise<Refunding> {
      const { kind, record } = findSale(documents, body);
      const { comesBack, charge, payment } = paymentIn(kind, record);
      const asked = comesBack ? cardOf(charge ? { charge } : { payment: payment! }).catch(() => null) : null;
      // Where nothing comes back, `asked` is null and wins the race at once. A slow or failing
      // provider also ends in a null card, so the refunded amount is told regardless.
      return { refundedAmount: record.refundedAmount ?? 0, card: await Promise.race([asked, pause(patience, null, { ref: false })]) };
    },
  };

  const refund: CloudFunction = {
    path: 'stripeExpressApp/sales/refund',
    who: 'staff',
    async run({ body, caller }) {
      const amount = checkAmount(body['amount']);
      const sold = findSale(documents, body);
      const paidBy = paymentIn(sold.kind, sold.record).payment;
      if (paidBy) await Promise.race([hear(paidBy).catch(() => null), pause(patience, null, { ref: false })]);
      // Read again, because `hear` may just have raised `refundedAmount`. If staff saw 0 and 500
      // cents were noted meanwhile, 5 differs from 0 and the request is turned down.
      const { kind, record } = findSale(documents, body);
      const { comesBack, charge, payment, left } = paymentIn(kind, record);
      const before = record.refundedAmount ?? 0;
      if (before !== body['refunded']) throw new CallError(409, 'Somebody else has refunded this meanwhile.');
      if (amount > left) throw new CallError(400, 'This is more than what was paid.');
      const by = caller!.uid;
      // No card is involved here, so the provider isn't asked. `refundedAmount` isn't in cents,
      // unlike `amount`: 5 and a refund of 250 make 7.5.
      if (!comesBack) {
        const refundedAmount = sum([before, fromCents(amount)]);
        const noted = saleEntry(documents, kind, record, { by, at: clock.now(), operation: 'refund' }, fromCents(amount));
        return documents.write([...changeCopies(documents, kind, record, { refundedAmount }), noted]);
      }

      const id = `${kind}-${record.id}`;
      // The id is the same for each refund of this sale, so one that is still open is found here.
      // Only the same amount may go on.
      const open = refunds.read(id);
      if (open && open.amount !== amount) {
        const sent = priceText(documents, fromCents(open.amount ?? 0), record);
        throw new CallError(409, `A refund of ${sent} has been begun, and may have reached the card. Please refund ${sent} to finish it.`);
      }
      const sale = { kind, id: record.id, uid: body['uid'] ?? null };
      const refund = { ...(charge ? { charge } : { payment: payment! }), amount, sale, by, name: newId(), begunAt: clock.now() };
      // Begun before it is made, with a time one minute ahead, so that a refund cut off between
      // the two steps isn't lost.
      await refunds.begin(id, refund, [], new Date(clock.now().getTime() + minute));
      await refunds.make(id, true);
    },
  };

  return [refunding, refund];
}
