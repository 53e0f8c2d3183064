/** Amounts of money: rounding and adding without floating-point errors, tax and percentages, writing them for people. */

/**
 * Rounds as people do on paper, halves going up: 1.005 is 1.01 to two places. Multiplying by a power of ten would make
 * it 1.00, because 1.005 * 100 is a little less than 100.5; moving the decimal point in the number's text is exact.
 */
export const round = (value: number, places: number): number => movePoint(Math.round(movePoint(value, places)), -places) + 0;

function movePoint(value: number, places: number): number {
  const [digits, exponent = '0'] = `${value}`.split('e');
  return Number(`${digits}e${Number(exponent) + places}`);
}

/** Records hold units of the currency; payments are asked for in whole cents. */
export const toCents = (amount: number): number => Math.round(movePoint(amount, 2)) + 0;

/** A typed amount in cents: "14.759" gives 1475. Invalid and negative ones give 0. */
export function typedCents(text: string): number {
  const amount = Number(text.trim().replace(/,(\d{1,2})$/, '.$1'));
  return Math.max(0, Math.floor(exact(amount * 100)) || 0);
}

export const fromCents = (cents: number): number => round(cents / 100, 2);

/** Older and imported records hold text. */
export const amountIn = (value: unknown): number => parseFloat(String(value)) || 0;

/** Removes floating-point errors: 3 * 0.1 is 0.3. */
export const exact = (amount: number): number => round(amount, 8);

/** What can be paid, in whole cents: a third of 19.99 is 6.66. */
export const payable = (amount: number): number => round(exact(amount), 2);

export const sum = (amounts: readonly number[]): number => exact(amounts.reduce((total, amount) => total + amount, 0));

/** Divides an amount by weight into whole cents that add up to it. */
export function sharesOf(amount: number, weights: readonly number[]): number[] {
  const [cents, all] = [toCents(amount), sum(weights)];
  let [weight, given] = [0, 0];
  return weights.map((own) => {
    weight += own;
    const until = all ? Math.round((cents * weight) / all) : 0;
    const share = until - given;
    given = until;
    return fromCents(share);
  });
}

/** Not rounded to cents. */
export const percentOf = (amount: number, percent: number | null | undefined): number => exact((amount * (percent ?? 0)) / 100);

/** The tax that a price holds in which it is included: 110 at 10 % hold 10. Not rounded to cents. */
export const taxIn = (price: number, rate: number | null | undefined): number => exact((price * (rate ?? 0)) / (100 + (rate ?? 0)));

const formats = new Map<string, Intl.NumberFormat>();

function formatOf(currency: string): Intl.NumberFormat {
  let format = formats.get(currency);
  if (!format) {
    const style = { style: 'currency', currency, currencyDisplay: 'narrowSymbol', trailingZeroDisplay: 'stripIfInteger' } as const;
    formats.set(currency, (format = new Intl.NumberFormat('en-US', style)));
  }
  return format;
}

const symbolOf = (currency: string) =>
  formatOf(currency)
    .formatToParts(0)
    .find(({ type }) => type === 'currency')?.value;

const isCurrency = (code: string | null | undefined): code is string => /^[a-z]{3}$/i.test(code ?? '');

/**
 * How an amount is written for people: "$45", "$4.50", "£1,299.50". Where the business takes several currencies with the same sign,
 * the code stands behind: "$45 NZD". In the app, `moneyWriter()` knows them.
 */
export function moneyText(
  amount: unknown,
  currency: string | null | undefined,
  taken: readonly (string | null | undefined)[] = [],
): string {
  const code = (isCurrency(currency) ? currency : 'aud').toUpperCase();
  const text = formatOf(code).format(round(amountIn(amount), 2));
  const others = taken.filter(isCurrency).map((other) => other.toUpperCase());
  return others.some((other) => other !== code && symbolOf(other) === symbolOf(code)) ? `${text} ${code}` : text;
}
