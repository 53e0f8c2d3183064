/**
 * Finds a card's picture by the brand's exact spelling; a missing or unlisted brand gets the
 * generic one.
 */
const pictures: Record<string, string> = {
  Visa: 'visa.png',
  visa: 'visa.png',
  MasterCard: 'master.png',
  mastercard: 'master.png',
  'American Express': 'amex.png',
  'american express': 'amex.png',
};

export const cardImagePath = (brand: string | null | undefined) => `assets/payment_cards/${pictures[brand ?? ''] ?? 'generic.png'}`;
