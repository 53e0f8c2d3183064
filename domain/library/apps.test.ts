/*
 * Checks how offered assets are judged before and while they are installed. The first two tests
 * look at what an asset is: whether it acts by itself, under which name, and whether it is built.
 * The last follows one webhook through withoutAddress, then through a first and a repeated
 * installation.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newCodeBlock } from '../code-blocks.ts';
import { newWebhook, webhooksPath } from '../webhooks.ts';
import { actsByItself, isBuilt, withoutAddress } from './apps.ts';
import { type PlatformAssetRecord, newAsset } from './assets.ts';
import { freshRecord, reinstalled, replacesOwn } from './installing.ts';

test('scripts are found wherever they stand', () => {
  const acts = (asset: object) => !!actsByItself(newAsset(new Date(), { firestorePath: 'content', assetId: 'page', asset }));
  const block = newCodeBlock();
  // Each of these would run in a browser, though the script hides behind spaces, capitals, a
  // slash, character references, a line break or a page within the page.
  for (const content of [
    { ...block, scripts: [{ inline: 'send()' }] },
    { ...block, html: '<img src="x" onerror = "send()">' },
    { ...block, links: '<a href="JavaScript:send()">Press</a>' },
    { ...block, html: '<img alt=">"src="x"onerror=send()>' },
    { ...block, html: '<svg/onload=send()>' },
    { ...block, links: '<a href=&#106;ava&Tab;script&colon;send()>Press</a>' },
    { ...block, html: '<iframe srcdoc="&lt;script>"></iframe>' },
    { url: 'java\nscript:send()' },
  ])
    assert.ok(acts({ content: [content] }));
  // Words that only look like a handler or a script address, outside a tag or in a description,
  // don't count.
  assert.ok(!acts({ content: [{ ...block, html: '<p>Mats on = sale</p>' }], description: 'Learn Javascript: on Mondays' }));
});

test('whoever offers something names its place in any way, and it is still known for what it is', () => {
  // The fields in own come last, so a test can replace the method and the empty asset.
  const asset = (firestorePath: string, assetId: string | null, own: Partial<PlatformAssetRecord> = {}) =>
    newAsset(new Date(), { method: 'add', firestorePath, assetId, asset: {}, ...own });
  // The path may be divided anywhere between firestorePath and assetId, even with the first one
  // empty.
  assert.equal(actsByItself(asset('config/tuvo', 'webhooks/orders')), 'webhook');
  assert.equal(actsByItself(asset('', 'autoprocessors/welcome')), 'automation');
  // An update of a single field names it in setValue, and the value itself is the asset.
  assert.equal(
    actsByItself(asset('pages/hello', null, { method: 'update', setValue: 'scripts', asset: [{ inline: 'send()' }] })),
    'scripts of',
  );
  // Here the divide is within the path of the webhooks, and the address and password still have to
  // go.
  const hook = withoutAddress(asset('config', 'tuvo/webhooks/orders', { asset: { url: 'https://north.example.com', password: 'secret' } }));
  assert.deepEqual(hook.asset, {});
  assert.deepEqual([asset('news', 'sale'), asset('', 'bookings/yoga'), asset('bookables/bookables/bookables', 'yoga')].map(isBuilt), [
    false,
    false,
    true,
  ]);
});

test('the webhook of another app calls nobody, and takes no address from who has one', () => {
  const here = { location: null, locations: [] };
  const theirs = { ...newWebhook(), id: 'orders', url: 'https://north.example.com', password: 'secret' };
  const asset = withoutAddress(newAsset(new Date(), { method: 'add', firestorePath: webhooksPath, assetId: 'orders', asset: theirs }));
  // Null stands for no record here yet, so there is no address to keep.
  const fresh = freshRecord(asset, null, here);
  assert.deepEqual([fresh['url'], fresh['password']], [undefined, undefined]);
  // Differs from theirs in just the address and password. Both outlast a repeated installation,
  // and the difference doesn't count as replacing the business's own work.
  const ours = { ...theirs, url: 'https://south.example.com', password: 'ours' };
  const again = reinstalled(asset, ours, here);
  assert.deepEqual([again['url'], again['password']], [ours.url, ours.password]);
  assert.equal(replacesOwn(asset, ours, here), false);
});
