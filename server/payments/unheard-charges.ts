import type { Data } from '#domain/documents';
import type { Business } from '../business.ts';
import { atOnce } from './cards.ts';
import type { Movement, idempotentTransfer } from './idempotent-transfer.ts';
import { CardProviderError } from './provider.ts';
import type { Charged } from './sale-charges.ts';

/** By then the provider has told of all that it had done when it was asked first. */
const late = 10 * 60 * 1000;

/**
 * Finds out what became of a charge whose answer never came. It only looks, until the provider has answered, and once more some minutes
 * later: who has paid otherwise by now, or has left, isn't charged to find out. `find` gives back what nobody wants any more.
 */
export function unheardCharges(
  { clock, documents, jobs }: Pick<Business, 'clock' | 'documents' | 'jobs'>,
  /** The one that charges, so that nobody looks while it does. */
  once: ReturnType<typeof idempotentTransfer>,
  kind: string,
  chargeOf: (sale: Data, begun: Data) => Movement<Charged>,
) {
  const nothing = new CardProviderError(404, { message: 'Nothing was charged.' });

  jobs.handle(
    kind,
    async ({ sale, begun }) => {
      const charge = chargeOf(sale, begun);
      const made = await charge.find(begun['key'], begun['begunAt']);
      if (made) await documents.write(charge.note(made));
    },
    atOnce,
  );

  return async (sale: Data, begun: Data): Promise<void> => {
    const lookAgain = async (key: string) => {
      await jobs.schedule({ kind, key, at: new Date(clock.now().getTime() + late), data: { sale, begun } });
      throw nothing;
    };
    await once({ ...chargeOf(sale, begun), move: lookAgain }).catch((error: unknown) => {
      if (error !== nothing) throw error;
    });
  };
}
