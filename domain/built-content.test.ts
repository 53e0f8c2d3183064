/*
 * Checks how built documents and settings lists become asset records, and the order in which a
 * package installs them. The builders take the time as an argument, so one fixed date serves all
 * of them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { discountCodesList, documentAsset, listAsset, newPackage } from './built-content.ts';
import { webhooksPath } from './webhooks.ts';

const now = new Date('2026-03-01T10:00:00Z');

test('an asset says how it is installed', () => {
  // Only the first underscore of the type becomes a space, since `replace` is given a string:
  // "content_container_x" gives "content container_x".
  const page = documentAsset('content', 'content_container_x', { id: 'p1', title: 'Hello' }, '/icon.png', now);
  assert.deepEqual(
    [page.name, page.method, page.assetId, page.setValue, page.invisibleInPackage],
    ['content container_x', 'add', 'p1', null, true],
  );
  assert.equal(documentAsset('x', 'bookable', { id: 'b1' }, '', now).invisibleInPackage, false);
  // The path, not the type, decides that the password is dropped.
  const hook = documentAsset(webhooksPath, 'webhooks', { id: 'h1', url: 'https://a.example', password: 'sesame' }, '', now);
  assert.deepEqual(hook.asset, { id: 'h1', url: 'https://a.example' });

  const codes = listAsset(discountCodesList, [], '', now);
  assert.deepEqual(
    [codes.firestorePath, codes.method, codes.assetId, codes.setValue],
    ['checkoutSettings/checkoutSettings', 'update', null, 'discountCodes'],
  );
});

test('a package installs the theme first, screenshots to header bars, and discount codes last', () => {
  const assets = { themeLists: ['header', 'menu', 'screenshots'], documents: ['a', 'b'], discountCodes: ['codes'] };
  // Only the theme lists are reversed; documents keep the order they came in.
  assert.deepEqual(newPackage(assets).ids, ['screenshots', 'menu', 'header', 'a', 'b', 'codes']);
});
