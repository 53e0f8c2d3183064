/** Test cards for the test mode, which moves no money. Only these numbers are accepted, so that nobody types a real card into a test. */

/** Stands where the provider's publishable key will stand. */
export const testKey = 'local_test_cards';

export const isTestKey = (key: string | null | undefined) => !!key?.startsWith('local_test_');

export interface TestCard {
  number: string;
  brand: CardBrand;
  /** For a person who chooses among them. */
  label: string;
  /** What its bank answers to everything. */
  refusal?: CardRefusal;
  /** Its bank asks the holder first. */
  asks?: true;
}

export interface CardRefusal {
  code: string;
  decline_code?: string;
  message: string;
}

export const testCards: readonly TestCard[] = [
  { number: '4242424242424242', brand: 'visa', label: 'Works' },
  {
    number: '4000000000000002',
    brand: 'visa',
    label: 'Refused',
    refusal: { code: 'card_declined', decline_code: 'generic_decline', message: 'Your card was declined.' },
  },
  { number: '4000002760003184', brand: 'visa', label: 'Asks first', asks: true },
  { number: '5555555555554444', brand: 'mastercard', label: 'Mastercard' },
  { number: '378282246310005', brand: 'amex', label: 'Amex' },
  {
    number: '4000000000009995',
    brand: 'visa',
    label: 'No funds',
    refusal: { code: 'card_declined', decline_code: 'insufficient_funds', message: 'Your card has insufficient funds.' },
  },
];

type CardBrand = 'visa' | 'mastercard' | 'amex' | 'unknown';

/** As written on the card, which is also how the app knows its picture. */
export const brandName = (brand: string) => ({ visa: 'Visa', mastercard: 'MasterCard', amex: 'American Express' })[brand] ?? brand;

export function cardBrand(number: string): CardBrand {
  if (/^4/.test(number)) return 'visa';
  if (/^(5[1-5]|2[2-7])/.test(number)) return 'mastercard';
  if (/^3[47]/.test(number)) return 'amex';
  return 'unknown';
}

export interface CardEntry {
  /** Digits only. */
  number: string;
  month: number;
  /** With its century. */
  year: number;
  code: string;
}

export type CardField = 'number' | 'expiry' | 'code';

/** What is wrong with a card as it was typed, field by field; nothing when the provider may be asked. */
export function cardProblems(card: CardEntry, now: Date): Partial<Record<CardField, string>> {
  const problems: Partial<Record<CardField, string>> = {};
  if (card.number.length < cardLength(card.number)) problems.number = 'Your card number is incomplete.';
  else if (!passesCheckDigit(card.number)) problems.number = 'Your card number is invalid.';

  if (!(card.month >= 1 && card.month <= 12)) problems.expiry = "Your card's expiration date is incomplete.";
  else if (card.year * 12 + card.month < now.getFullYear() * 12 + now.getMonth() + 1) {
    problems.expiry = "Your card's expiration date is in the past.";
  } else if (!(card.year <= now.getFullYear() + 50)) problems.expiry = "Your card's expiration year is invalid.";

  if (!new RegExp(`^\\d{${codeLength(card.number)}}$`).test(card.code)) problems.code = "Your card's security code is incomplete.";
  return problems;
}

export const cardLength = (number: string) => (cardBrand(number) === 'amex' ? 15 : 16);
export const codeLength = (number: string) => (cardBrand(number) === 'amex' ? 4 : 3);

/** In the groups that are printed on the card. */
export function spaced(number: string): string {
  const groups = cardBrand(number) === 'amex' ? /^(\d{1,4})(\d{1,6})?(\d{1,5})?/ : /^(\d{1,4})(\d{1,4})?(\d{1,4})?(\d{1,4})?/;
  return (groups.exec(number)?.slice(1) ?? []).filter(Boolean).join(' ');
}

function passesCheckDigit(number: string): boolean {
  const sum = [...number].reverse().reduce((total, digit, place) => {
    const value = Number(digit) * (place % 2 ? 2 : 1);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}
