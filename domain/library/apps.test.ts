import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newCodeBlock } from '../code-blocks.ts';
import { newWebhook, webhooksPath } from '../webhooks.ts';
import { actsByItself, withoutAddress } from './apps.ts';
import { newAsset } from './assets.ts';
import { freshRecord, reinstalled, replacesOwn } from './installing.ts';

test('scripts are found wherever they stand', () => {
  const acts = (asset: object) => !!actsByItself({ firestorePath: 'content', asset });
  const block = newCodeBlock();
  for (const content of [
    { ...block, scripts: [{ inline: 'send()' }] },
    { ...block, html: '<img src="x" onerror = "send()">' },
    { ...block, links: '<a href="JavaScript:send()">Press</a>' },
  ])
    assert.ok(acts({ content: [content] }));
  assert.ok(!acts({ content: [{ ...block, html: '<p>Mats on = sale</p>' }], description: 'Learn Javascript: on Mondays' }));
});

test('the webhook of another app calls nobody, and takes no address from who has one', () => {
  const here = { location: null, locations: [] };
  const theirs = { ...newWebhook(), id: 'orders', url: 'https://north.example.com', password: 'secret' };
  const asset = withoutAddress(newAsset(new Date(), { method: 'add', firestorePath: webhooksPath, assetId: 'orders', asset: theirs }));
  const fresh = freshRecord(asset, null, here);
  assert.deepEqual([fresh['url'], fresh['password']], [undefined, undefined]);
  const ours = { ...theirs, url: 'https://south.example.com', password: 'ours' };
  const again = reinstalled(asset, ours, here);
  assert.deepEqual([again['url'], again['password']], [ours.url, ours.password]);
  assert.equal(replacesOwn(asset, ours, here), false);
});
