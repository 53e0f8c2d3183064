import { arrayUnion } from '#domain/documents';
import type { Business } from '../business.ts';
import type { CardRefunds } from './card-refunds.ts';
import type { Cards } from './cards.ts';
import { eachDay } from './each-day.ts';

/** Which of them staff have been told of. */
const path = 'cardEvents/refunds';

/** A bank may send a refund back days later, as when the card was closed. Then the business has the money again, and staff decide. */
export const findFailedRefunds = (business: Business, { provider }: Pick<Cards, 'provider'>, refunds: CardRefunds) =>
  eachDay(business, 'refunds that a bank has sent back', async () => {
    const { clock, documents } = business;
    for (const { id, ...refund } of await provider().failedRefunds()) {
      if (documents.read(path)?.['told'].includes(id)) continue;
      const name = `again-${id}`;
      const line = 'The bank of this card has sent it back, as it does when a card was closed.';
      const told = { type: 'merge', path, data: { told: arrayUnion(id) } } as const;
      await refunds.decide(name, { ...refund, name, begunAt: clock.now() }, line, [told]);
    }
  });
