import assert from 'node:assert/strict';
import { test } from 'node:test';
import { outsideAddress } from './outside.ts';

test('a website, phone number or mail address becomes a link as people write it', () => {
  const links = {
    'www.example.com': 'https://www.example.com',
    'example.com/classes?day=1': 'https://example.com/classes?day=1',
    ' https://example.com ': 'https://example.com',
    '+353 (0)91 123 456': 'tel:+35391123456',
    '(091) 123-456': 'tel:091123456',
    'tel:+353 91 123 456': 'tel:+353 91 123 456',
    'hello@example.com': 'mailto:hello@example.com',
    'https://': null,
    'tel:': null,
    'javascript:alert(1)': null,
    '/products': null,
    products: null,
    '12': null,
    'Call us': null,
  };
  for (const [written, link] of Object.entries(links)) assert.equal(outsideAddress(written), link, written);
});
