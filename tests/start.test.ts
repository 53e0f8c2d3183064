import { journey } from './browser.ts';

journey('everybody lands where their day starts', async ({ person }) => {
  await (await person('guest')).isAt('#/sign');
  await (await person('member')).isAt('#/location');
  await (await person('owner', { width: 1400 })).isAt('#/controls');
});

journey('a new look is on every open screen at once', async ({ business, person }) => {
  const members = [await person('member'), await person('member', { width: 1400 })];
  for (const member of members) await member.isAt('#/location');
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme: { appprimary: '#c0ffee' } } }]);
  for (const { page } of members) {
    await page.waitForFunction(() => getComputedStyle(document.documentElement).getPropertyValue('--ion-color-primary') === '#c0ffee');
  }
});
