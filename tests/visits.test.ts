import assert from 'node:assert/strict';
import { newCodeBlock } from '#domain/code-blocks';
import { newContentPage } from '#domain/content';
import { newCtaElement } from '#domain/cta-element';
import { decode } from '#domain/encoding';
import type { Request } from '#domain/socket-protocol';
import { journey } from './browser.ts';
import { type OpenBusiness, type Person, until } from './person.ts';

const write = ({ business }: OpenBusiness, records: Record<string, object>) =>
  business.documents.write(
    Object.entries(records).map(([path, data]) => ({ type: 'set', path, data: { id: path.split('/').at(-1), ...data } })),
  );

/** What the app follows at this moment, from the next time that it is opened. */
function followed({ page }: Person) {
  let open = new Map<number, string>();
  page.on('websocket', (socket) => {
    open = new Map();
    socket.on('framesent', ({ payload }) => {
      const request = decode(String(payload)) as Request;
      if (request.type === 'follow') open.set(request.n, JSON.stringify(request.what));
      if (request.type === 'stop') open.delete(request.n);
    });
  });
  return () => [...open.values()].sort();
}

journey('a page that somebody leaves by a link, a tab or the menu rests until they come back', async ({ business, person }) => {
  const script = { inline: "document.querySelector('#prices-said').textContent = 'Runs'", attributes: [] };
  await write(business, {
    'pages/prices': { ...newCodeBlock(), title: 'Prices', html: '<p id="prices-said"></p>', scripts: [script] },
    'content/about': newContentPage({
      id: 'about',
      heading: 'About us',
      ctas: [newCtaElement({ cta: 'Where we are', route: '/location' })],
    }),
  });
  const anna = await person('member', { at: '#/profile' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const following = followed(anna);
  await anna.page.reload();
  await anna.see('Logout');

  const seconds = () => (business.documents.read(`users/${uid}/contentEngagement/about`)?.['time'] as number | undefined) ?? 0;
  for (const leave of ['Where we are', 'Shop']) {
    await anna.open('#/pages/prices');
    await anna.see('Runs');
    await anna.tap('Studio');
    await anna.isAt('#/location');
    await anna.seeNoMore('Runs');
    await anna.page.waitForFunction(() => ![...document.scripts].some(({ text }) => text.includes('prices-said')));

    const before = seconds();
    let there = 0;
    /** What somebody does on the page, timed, however slow the machine is. */
    const visit = async (leave: () => Promise<void>) => {
      const start = Date.now();
      await anna.open('#/contentdetail/about');
      await anna.see('About us');
      await leave();
      there += (Date.now() - start) / 1000;
    };
    await visit(async () => {
      await anna.page.waitForTimeout(1100);
      await anna.tap(leave);
    });
    await until(() => seconds() > before);
    // Time elsewhere is no time here
    await anna.page.waitForTimeout(3000);
    await visit(() => anna.tap('Studio'));
    await anna.isAt('#/location');
    await anna.page.waitForTimeout(300);
    assert.ok(seconds() - before <= there + 1, `${seconds() - before} seconds instead of ${there}`);
  }
  assert.deepEqual(
    following().filter((what) => what.includes('content/about')),
    [],
  );
});
