import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { appLinkAddress, appLinksPath, linkTaken, newAppLink } from '#domain/app-links';
import { testBusiness } from '../../tests/business.ts';

test('a short link belongs to whoever takes it first', async () => {
  await using business = await testBusiness();
  const people = [await business.member('staff'), await business.member('staff')];
  const [one, other] = people.map((person) => business.connect(person).maker.collection(appLinksPath));
  const link = (linkId: string, uid = 'this-app') => newAppLink(uid, { linkId });

  const claims = await Promise.allSettled([one!.add(link('yoga')), other!.add(link('yoga', 'other-app'))]);
  const refused = claims.flatMap((claim) => (claim.status === 'rejected' ? [claim.reason.message] : []));
  assert.deepEqual(refused, [linkTaken]);

  const second = await one!.add(link('Yoga'));
  await assert.rejects(second.update({ linkId: 'yoga' }), { message: linkTaken });
  await second.update({ description: 'Come in' });
  const taken = await one!.get();
  assert.deepEqual(taken.map(({ linkId }) => linkId).sort(), ['Yoga', 'yoga']);

  await Promise.all(taken.map(({ id }) => one!.doc(String(id)).delete()));
  await other!.add(link('yoga'));
});

test('behind a short link are the ways into the app, those for the own device first', async () => {
  await using business = await testBusiness({ appName: 'Ben & Co', androidStoreId: 'com.example.app' });
  const { maker, settings, url } = business;
  const ids = ['Café yoga?', 'a//b', '<i>', 'yoga/', ' %2F '];
  const description = '<script>alert(1)</script>';
  await maker.write(
    ids.map((linkId) => ({
      type: 'set',
      path: `${appLinksPath}/${ids.indexOf(linkId)}`,
      data: newAppLink(settings.tuvoId, { linkId, description }),
    })),
  );
  const open = async (linkId: string, device = '') => {
    const response = await fetch(appLinkAddress(url, linkId), { headers: { 'user-agent': device } });
    const text = await response.text();
    assert.doesNotMatch(text, /<script>alert|<i>/);
    return { status: response.status, ways: [...text.matchAll(/class="button.*? href="(.*?)"/g)].map(([, address]) => address), text };
  };

  const store = 'https://play.google.com/store/apps/details?id=com.example.app';
  for (const id of ids) assert.deepEqual((await open(id)).ways, ['/', store], id);
  const { ways, text } = await open('a//b', 'Mozilla/5.0 (Linux; Android 15)');
  assert.deepEqual(ways, [store, '/']);
  assert.match(text, /Welcome to Ben &amp; Co/);
  for (const id of ['nobody has this', '']) assert.deepEqual((await open(id)).ways, ['/'], id);
});

test('who runs no scripts, as a chat that shows a link, sees the name of the business, a line and its picture', async () => {
  const appDir = mkdtempSync(join(tmpdir(), 'app-'));
  try {
    await using business = await testBusiness({ appName: 'Ben & "Co"', appDir });
    assert.equal((await fetch(business.url, { headers: { accept: 'text/html' } })).status, 503);
    writeFileSync(join(appDir, 'index.html'), '<html><title id="appTitle"></title>');
    const picture = `${business.url}/files/icon`;
    await business.documents.write([{ type: 'merge', path: 'theme/images', data: { images: { inappicon: picture } } }]);
    const answer = await fetch(business.url);
    const text = await answer.text();
    for (const tag of ['<title id="appTitle">Ben &amp; &quot;Co&quot;</title>', `"og:image" content="${picture}"`, '"og:description"'])
      assert.ok(text.includes(tag), text);
    assert.match(answer.headers.get('content-security-policy')!, /frame-ancestors \*/);
    const { name, icons } = await (await fetch(`${business.url}/app.webmanifest`)).json();
    assert.deepEqual([name, icons[0].src], ['Ben & "Co"', picture]);
  } finally {
    rmSync(appDir, { recursive: true });
  }
});
