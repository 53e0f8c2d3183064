/*
 * Checks both directions of a link: text that people typed becomes an address a device can open,
 * and a copied address of the app becomes a route inside it. Each table maps an input to its
 * result, with null for no result.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inApp, outsideAddress } from './outside.ts';

test('a website, phone number or mail address becomes a link as people write it', () => {
  // Only an exact "(0)" is dropped, so "(091)" keeps its zero. Text that already has a scheme is
  // returned as typed, blanks included.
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

test('the app’s own address, as a browser shows it, is a page in the app', () => {
  const homes = ['capacitor://localhost', 'https://app.example.com', 'https://staff.example.com'];
  // Null stands for a link that comes back unchanged. Scheme, host and port must all match a home;
  // capitals in the host don't matter. A query before the "#" is dropped, one behind it stays as
  // typed.
  const links = {
    'https://app.example.com/#/content/course': '/content/course',
    ' https://STAFF.example.com/?from=mail#/contentdetail/a?home=b&day=1%2F2 ': '/contentdetail/a?home=b&day=1%2F2',
    'https://app.example.com/#/contentdetail/{{ page }}': '/contentdetail/{{ page }}',
    'https://app.example.com': '/',
    'https://app.example.com/go/summer': null,
    'https://app.example.com/files/prices.pdf#/2': null,
    'https://app.example.com.other.com/#/content': null,
    'http://app.example.com:8080/#/content': null,
    'https://www.example.com/#/content': null,
    'mailto:hello@example.com': null,
    '/content/course': null,
    '{{link}}': null,
  };
  for (const [link, page] of Object.entries(links)) assert.equal(inApp(link, homes), page ?? link, link);
});
