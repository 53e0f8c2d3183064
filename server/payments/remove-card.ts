/*
 * Lets members remove one of their own saved cards. A card that pays for an open membership is
 * refused first, then a last card while an unpaid booking or order needs one. Only after both
 * checks is the provider told to remove it. Whether a card is on account is noted before the
 * second check and worked out again at the end, whatever the outcome.
 */
import { bookablesPath } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { amountIn } from '#domain/money';
import { isCalledOff } from '#domain/refunds';
import { type Business, CallError, type CloudFunction } from '../business.ts';
import { checkoutSettings } from '../checkout/buyers.ts';
import { find } from '../documents/find.ts';
import { noteCards } from './card-on-account.ts';
import { recordsOf } from './card-subscriptions.ts';
import type { Cards } from './cards.ts';
import type { CardCustomer } from './provider.ts';

/** Removes a saved card of somebody's own, unless something still counts on it. */
export function removeCardFunction(
  { clock, documents }: Pick<Business, 'clock' | 'documents'>,
  { provider, person }: Cards,
  savedCardsOf: (uid: unknown) => Promise<{ customer: CardCustomer | null; cards: { id: string }[] }>,
): CloudFunction {
  const of = (collection: string, uid: string): Data[] =>
    documents.query({ collection, where: [{ field: 'uid', op: '==', value: uid }], order: [] });

  /** What was only taken unpaid because there is a card. */
  function isOwing(uid: string): boolean {
    const asksForCard = ({ bookableId }: Data) => !!find(documents, bookablesPath, bookableId)?.['reqCardOnAccountForSend'];
    // Free, paid and cancelled bookings don't hold a card back; a missing price has to count as
    // nothing owed.
    const isBooked = (one: Data) => !one['paid'] && one['status'] !== 'cancelled' && amountIn(one['bookableItem']?.price) > 0;
    const isOrdered = (one: Data) => !one['paid'] && !isCalledOff(one) && amountIn(one['price']) > 0;
    // Bookings depend on the setting of their own bookable, orders on one setting for the whole
    // checkout.
    return (
      of('bookings', uid).some((one) => isBooked(one) && asksForCard(one)) ||
      (checkoutSettings(documents).reqCardOnAccountForSend && of('orders', uid).some(isOrdered))
    );
  }

  async function checkMemberships({ id: customer, defaultCard }: CardCustomer, cardId: string) {
    const open = await provider().openSubscriptions(customer);
    // A membership without a card of its own is paid by the customer's default card: with `card`
    // null, removing the default card is refused. An incomplete one doesn't count.
    const paid = open.find(({ card, status }) => (card ?? defaultCard) === cardId && status !== 'incomplete');
    if (!paid) return;
    const title = recordsOf(documents, paid.id)[0]?.['subscribableTitle'];
    throw new CallError(409, `This card pays for ${title ? `“${title}”` : 'a membership'}. Please choose another card there first.`);
  }

  return {
    path: 'stripe/methods/remove',
    who: 'member',
    async run({ caller, body: { paymentMethodId } }) {
      const { id: uid } = person(caller!.uid);
      const { customer, cards } = await savedCardsOf(uid);
      // somebody may have removed it in another window
      if (!customer || !cards.some(({ id }) => id === paymentMethodId)) return;
      // Stays outside the `try`: a refusal here has changed no note, so there is nothing to work
      // out again.
      await checkMemberships(customer, paymentMethodId);
      try {
        // Noted first: from then on nothing is taken unpaid that counts on it
        if (cards.length === 1) await noteCards(documents, uid, false, clock.now());
        // With two cards, the other one still covers what is owed. Throwing inside the `try`
        // matters, since `finally` then corrects the note that there is no card.
        if (cards.length === 1 && isOwing(uid))
          throw new CallError(
            409,
            'Something that you have booked or ordered isn’t paid yet, and needs a card. Please add another one first.',
          );
        await provider().removeCard(customer.id, paymentMethodId);
      } finally {
        // it notes whether there is one left, which the app asks again before it counts
        await savedCardsOf(uid).catch((error: unknown) => console.error(error));
      }
    },
  };
}
