/*
 * Checks that `listText` finds the right letters in raw bytes, with the country as its only hint
 * where the bytes aren't Unicode.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { listText } from './list-text.ts';

test('names arrive as they are, whatever a spreadsheet writes them in', () => {
  const written: [country: string, names: string, hex: string][] = [
    [
      'Switzerland',
      'Léa Müller;François Strauß;Zoë;Anaïs O’Brien',
      '4ce961204dfc6c6c65723b4672616ee76f6973205374726175df3b5a6feb3b416e61ef73204f92427269656e',
    ],
    ['Switzerland', 'Léa Müller;François Strauß;Zoë', '4c8e61204d9f6c6c65723b4672616e8d6f6973205374726175a73b5a6f91'],
    ['Australia', '山田太郎;佐藤 花子;タナカ', '8e52936391be98593b8db293a12089d48e713b835e8369834a'],
    ['Japan', '中村;ﾀﾅｶ', '928691ba3bc0c5b6'],
    ['Japan', 'Léa Müller;Zoë', '4ce961204dfc6c6c65723b5a6feb'],
    ['Poland', 'Łukasz Wójcik;Żaneta', 'a3756b61737a2057f36a63696b3baf616e657461'],
    ['South Korea', '김민준;이서연', 'b1e8b9cec1d83bc0ccbcadbfac'],
  ];
  // The country is the message, so a failure tells which row it was.
  for (const [country, names, hex] of written) assert.equal(listText(Buffer.from(hex, 'hex'), country), names, country);

  const lea = 'Léa;山田太郎';
  // Plain UTF-8, UTF-8 with a byte order mark and UTF-16 with one have to give the same text,
  // without the mark and whatever the country.
  for (const bytes of [Buffer.from(lea), Buffer.from(`\ufeff${lea}`), Buffer.from(`\ufeff${lea}`, 'utf16le')])
    assert.equal(listText(bytes, 'Japan'), lea);
});
