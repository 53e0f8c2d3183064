/*
 * Runs a table of typed numbers through `internationalPhone`, each from one of a few addresses,
 * and compares the result with the full number or with null. The same digits can end differently
 * by address, so a row names its own.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { internationalPhone } from './phone-numbers.ts';

test('a phone number is dialled from everywhere, however people have typed it', () => {
  // `prefixAlone` has a country and a code that disagree, and the code wins: "0170 1234567"
  // becomes +49, not +61. Where the code is empty, the country decides.
  const at = {
    australia: { country: 'Australia', internationalCallingPrefix: '61' },
    britain: { country: 'United Kingdom', internationalCallingPrefix: '44' },
    america: { country: 'United States', internationalCallingPrefix: '1' },
    germany: { country: 'Germany', internationalCallingPrefix: '49' },
    prefixAlone: { country: 'Australia', internationalCallingPrefix: '49' },
    countryAlone: { country: 'New Zealand', internationalCallingPrefix: '' },
    nowhere: { country: null },
  };
  // A first digit from 1 to 9 lets a code be read without its plus, but only for a mobile number:
  // "49 170 1234567" gets no second 49, while "0491 1234567" keeps 491 as part of the number.
  const cases: [typed: unknown, where: keyof typeof at, expected: string | null][] = [
    ['0412 345 678', 'australia', '+61412345678'],
    ['412345678', 'australia', '+61412345678'],
    ['61 412 345 678', 'australia', '+61412345678'],
    ['0011 44 7400 123456', 'australia', '+447400123456'],
    [412345678, 'australia', '+61412345678'],
    ['07400 123456', 'britain', '+447400123456'],
    ['+44 (0)7400 123456', 'britain', '+447400123456'],
    ['+44 (0)7400 123456', 'australia', '+447400123456'],
    ['00 61 412 345 678', 'britain', '+61412345678'],
    ['1-415-555-0100', 'america', '+14155550100'],
    ['(415) 555-0100', 'america', '+14155550100'],
    ['011 44 7400 123456', 'america', '+447400123456'],
    ['0170 1234567', 'prefixAlone', '+491701234567'],
    ['021 123 4567', 'countryAlone', '+64211234567'],
    ['49 170 1234567', 'germany', '+491701234567'],
    ['0491 1234567', 'germany', '+494911234567'],
    ['0412 345 678 (mum)', 'australia', '+61412345678'],
    ['+49170', 'australia', '+49170'],
    ['07400 123456', 'nowhere', null],
    ['none', 'australia', null],
    ['', 'australia', null],
    [undefined, 'australia', null],
  ];
  for (const [typed, where, expected] of cases) assert.equal(internationalPhone(typed, at[where]), expected, `${typed} in ${where}`);
});
