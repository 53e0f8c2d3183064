/*
 * Checks currency, tax and code by the country's English name, as these lookups take names and not
 * codes. Unknown names and null must give nulls or false and not throw.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { countryList } from './countries.ts';
import { countryCode, lacksCurrency, pricesIn } from './country-prices.ts';

test('a country has its currency and its tax', () => {
  // A null rate beside a tax name means that there is a tax but no single rate. Sweden shows that
  // tax can be known without a currency.
  const cases: [country: string, currency: string | null, taxName: string | null, taxRate: number | null][] = [
    ['Australia', 'aud', 'GST', 10],
    ['New Zealand', 'nzd', 'GST', 15],
    ['United Kingdom', 'gbp', 'VAT', 20],
    ['Ireland', 'eur', 'VAT', 23],
    ['Germany', 'eur', 'VAT', 19],
    ['France', 'eur', 'VAT', 20],
    ['Spain', 'eur', 'VAT', 21],
    ['Netherlands', 'eur', 'VAT', 21],
    ['United States', 'usd', 'Sales tax', null],
    ['Canada', 'cad', 'GST/HST', null],
    ['Sweden', null, 'VAT', 25],
    ['Japan', null, null, null],
    ['Atlantis', null, null, null],
  ];
  for (const [country, currency, taxName, taxRate] of cases) {
    assert.deepEqual(pricesIn(country), { currency, taxName, taxRate }, country);
    if (currency) assert.ok(countryList.includes(country), `Nobody can choose ${country}`);
  }
  // Atlantis and null have no country code, so they don't count as lacking a currency.
  assert.deepEqual(['Switzerland', 'Japan', 'Germany', 'Atlantis', null].map(lacksCurrency), [true, true, false, false, false]);
  assert.deepEqual(['Czech Republic', 'Czechia', 'Türkiye', 'Serbia', null].map(countryCode), ['CZ', 'CZ', 'TR', 'RS', null]);
});
