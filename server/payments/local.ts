/*
 * Plays the part of the card service with a single table that holds customers, cards and intents
 * as JSON. `createPayment` and `createSetup` open an intent and hand out its secret, with which
 * the payment sheet reads it through `intent` and pays through `confirm`. A confirmation ends as
 * succeeded, waits for the holder's answer to the bank, or is refused, which opens the intent for
 * another try. Each step stores the intent again, so the next call goes on from the table and not
 * from memory.
 */
import type { DatabaseSync } from 'node:sqlite';
import { cardProblems, testCards } from '#domain/cards';
import type { CardEntry, TestCard } from '#domain/cards';
import { newId } from '#domain/documents';
import type { IntentCreateResponse, StripePaymentMethod } from '#domain/payments';
import type { Clock } from '../business.ts';
import { CardProviderError } from './provider.ts';
import type { CardProvider } from './provider.ts';

interface Intent {
  id: string;
  secret: string;
  customer: string;
  /** 0 saves a card without taking money. */
  amount: number;
  currency: string;
  status: 'requires_payment_method' | 'requires_action' | 'succeeded';
  /** Being paid with, while its bank waits for the holder's answer. */
  card?: KeptCard;
  /**
   * Decided when the card is chosen and stored with the intent, because the card is kept only on
   * success, which may come a call later, after the bank's question.
   */
  save?: boolean;
}

/** A card without its number: what it looks like, and how its bank behaves. */
interface KeptCard extends StripePaymentMethod {
  /**
   * Stays with a saved card, so it is refused or asks again at later payments too.
   */
  bank: Pick<TestCard, 'refusal' | 'asks'>;
}

/** What the payment sheet sends: a card as typed, a saved one, or the holder's answer to the bank's question. */
export interface Confirmation {
  card?: CardEntry;
  savedCard?: string;
  save?: boolean;
  /**
   * Left out, this is a try with a card. False is an answer as well, and refuses the payment.
   */
  approved?: boolean;
}

export interface LocalCards extends CardProvider {
  /** What the sheet shows about the intent that this secret opens. */
  intent(secret: string): { amount: number; currency: string; status: string; cards: StripePaymentMethod[] };
  confirm(secret: string, confirmation: Confirmation): { status: string };
}

/** A card provider inside the business's own database. Everything works, no money moves, and no card number is kept. */
export function localProvider(db: DatabaseSync, clock: Clock): LocalCards {
  // The owner depends on the kind: the member's uid for a customer, the customer's id for cards
  // and intents.
  db.exec(`CREATE TABLE IF NOT EXISTS local_cards (
    id TEXT PRIMARY KEY, kind TEXT NOT NULL, owner TEXT NOT NULL, record TEXT NOT NULL
  ) STRICT`);
  const insert = db.prepare('INSERT OR REPLACE INTO local_cards (id, kind, owner, record) VALUES (?, ?, ?, ?)');
  const select = db.prepare('SELECT record FROM local_cards WHERE kind = ? AND id = ?');
  // Newest first. Replacing a row gives it a new rowid, so storing a record again would also move
  // it to the front.
  const selectOwned = db.prepare('SELECT record FROM local_cards WHERE kind = ? AND owner = ? ORDER BY rowid DESC');

  const keep = (kind: string, owner: string, record: { id: string }) => insert.run(record.id, kind, owner, JSON.stringify(record));
  const read = (row: Record<string, unknown> | undefined) => row && JSON.parse(row['record'] as string);
  const cardsOf = (customer: string): KeptCard[] => selectOwned.all('card', customer).map(read);

  return {
    createCustomer({ uid }) {
      const id = localId('cus');
      keep('customer', uid, { id });
      return Promise.resolve(id);
    },

    findCustomer(id, uid) {
      // An id that belongs to another member is answered like an unknown one, with null.
      const own = selectOwned.all('customer', uid).some((row) => read(row).id === id);
      return Promise.resolve(own ? { id, defaultCard: null } : null);
    },

    savedCards: (customer) => Promise.resolve(cardsOf(customer).map(shown)),
    createPayment: (customer, amount, currency) => Promise.resolve(open(customer, amount, currency)),
    createSetup: (customer) => Promise.resolve(open(customer, 0, '')),

    intent(secret) {
      const { amount, currency, status, customer } = opened(secret);
      return { amount, currency, status, cards: cardsOf(customer).map(shown) };
    },

    confirm(secret, { card, savedCard, save, approved }) {
      const intent = opened(secret);
      // an answer may have been lost on its way, and asking again must not pay twice
      if (intent.status === 'succeeded') return { status: intent.status };
      // An answer comes without a card, so it is dealt with before one is looked for.
      if (approved !== undefined) {
        // An approval counts only while the bank is waiting. Sent to a fresh or refused intent, it
        // is refused and can't pay.
        const waiting = intent.status === 'requires_action' ? intent.card : undefined;
        if (!waiting || !approved) return refuse(intent, notAuthenticated);
        return succeed(intent, waiting);
      }

      // A saved card is searched among those of the intent's own customer, so another customer's
      // card id finds nothing.
      const chosen = card ? checked(card, clock.now()) : cardsOf(intent.customer).find(({ id }) => id === savedCard);
      if (!chosen) throw new CardProviderError(404, { code: 'resource_missing', message: 'This card is no longer saved.' });
      if (chosen.bank.refusal) return refuse(intent, chosen.bank.refusal);
      // Set anew at each try. A typed card is kept if the holder wishes, or if the amount is 0, as
      // saving is then the whole purpose. A card that is saved already is not stored twice.
      intent.save = !!card && (save === true || intent.amount === 0);
      if (!chosen.bank.asks) return succeed(intent, chosen);
      // `Object.assign` changes `intent` itself, so the line below returns “requires_action”.
      keep('intent', intent.customer, Object.assign(intent, { status: 'requires_action', card: chosen }));
      return { status: intent.status };
    },
  };

  function open(customer: string, amount: number, currency: string): IntentCreateResponse {
    // The amount alone tells the two sorts apart: 0 gives an id with “seti” and an answer under
    // `setupIntent`, anything else “pi” and `paymentIntent`.
    const id = localId(amount ? 'pi' : 'seti');
    const secret = `${id}_secret_${newId()}`;
    const intent: Intent = { id, secret, customer, amount, currency, status: 'requires_payment_method' };
    keep('intent', customer, intent);
    return {
      customerId: customer,
      [amount ? 'paymentIntent' : 'setupIntent']: { id, client_secret: secret },
      ephemeralKey: { secret: localId('ek') },
    };
  }

  function opened(secret: string): Intent {
    // The secret starts with the intent's id: “pi_local_test_A_secret_B” leads to the row
    // “pi_local_test_A”.
    const intent: Intent | undefined = read(select.get('intent', secret.split('_secret_')[0]!));
    // The whole secret has to match, since the part before it is just the id, which isn't enough
    // to open an intent.
    if (intent?.secret === secret) return intent;
    throw new CardProviderError(404, { code: 'resource_missing', message: 'This payment is no longer open.' });
  }

  function succeed(intent: Intent, card: KeptCard) {
    // Cards get into the table here and nowhere else, so a refused or unanswered one is never
    // offered as saved.
    if (intent.save) keep('card', intent.customer, card);
    keep('intent', intent.customer, Object.assign(intent, { status: 'succeeded', card }));
    return { status: intent.status };
  }

  function refuse(intent: Intent, reason: CardProviderError['raw']): never {
    // JSON leaves out undefined fields, so the stored intent forgets the card that was waiting,
    // and a late approval finds none.
    keep('intent', intent.customer, Object.assign(intent, { status: 'requires_payment_method', card: undefined }));
    throw new CardProviderError(402, reason);
  }
}

/** Whoever reads a record of such a payment sees what it was. */
const localId = (kind: string) => `${kind}_local_test_${newId()}`;

/**
 * Leaves out `bank`, which would tell the sheet beforehand how the card will behave.
 */
const shown = ({ id, card }: KeptCard): StripePaymentMethod => ({ id, card });

const notAuthenticated = {
  code: 'payment_intent_authentication_failure',
  message: 'We are unable to authenticate your payment method. Please choose a different payment method and try again.',
};

function checked(typed: CardEntry, now: Date): KeptCard {
  // What was typed may arrive as text or as numbers. The number stays text, as it is compared with
  // the test cards and cut by characters.
  const entry = { number: String(typed.number), month: Number(typed.month), year: Number(typed.year), code: String(typed.code) };
  // Only the first problem is told, even if several fields are wrong.
  const problem = Object.values(cardProblems(entry, now))[0];
  if (problem) throw new CardProviderError(402, { code: 'invalid_card', message: problem });
  const known = testCards.find(({ number }) => number === entry.number);
  if (!known) {
    throw new CardProviderError(402, {
      code: 'card_declined',
      decline_code: 'test_mode_live_card',
      message: 'Your card was declined. This is a test, and only the test cards work here.',
    });
  }
  const { brand, refusal, asks } = known;
  // From here on the number is reduced to its last four digits, and the code is dropped.
  return {
    id: localId('pm'),
    card: { brand, last4: entry.number.slice(-4), exp_month: entry.month, exp_year: entry.year },
    bank: { refusal, asks },
  };
}
