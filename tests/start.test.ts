/*
 * Browser journeys around the first moments of the app: where each role lands, what a redirect, a
 * sign-in or a sign-out in another tab leads to, and how the start copes with lost files, refused
 * storage or a backend that is away. A journey first bends the page with routes or init scripts,
 * then reloads or navigates so that the change holds from the first request, and then looks at the
 * address and the text. Where requests are aborted on purpose, the journey names the resulting
 * problems with `expectProblem` at its end.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { journey } from './browser.ts';
import { Person } from './person.ts';

journey('everybody lands where their day starts', async ({ person }) => {
  await (await person('guest')).isAt('#/sign');
  await (await person('member')).isAt('#/location');
  await (await person('owner', { width: 1400 })).isAt('#/controls');
});

journey('the app opens at home with no other page in between, also where home has moved', async ({ business, person }) => {
  const member = await person('member');
  await member.isAt('#/location');
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { homepage: '/profile' } }]);
  // Init scripts run before the page's own scripts on each load, so the observer is there before
  // the router adds its first page. It has to be registered before the `goto` below.
  await member.page.addInitScript(() => {
    const pages: string[] = [];
    Object.assign(window, { pages });
    new MutationObserver((changes) => {
      // Counts just the direct children of the router outlet; text nodes and changes deeper inside
      // a page are passed over.
      for (const { target, addedNodes } of changes) {
        if (target.nodeName === 'ION-ROUTER-OUTLET') for (const node of addedNodes) if (node instanceof Element) pages.push(node.localName);
      }
    }).observe(document, { childList: true, subtree: true });
  });
  // Without a fragment in the address this is a full load, not a jump within the open page, so
  // `pages` starts empty.
  await member.page.goto(business.url);
  await member.isAt('#/profile');
  await member.see('Profile');
  // A detour over the old home would show here as a second entry, such as ['location', 'profile'].
  assert.deepEqual(await member.page.evaluate('pages'), ['profile']);
});

journey('a page for staff leads others to their own home, also when they sign in for it', async ({ business, person }) => {
  const { email, password } = await business.member();
  const guest = await person('guest', { at: '#/controls' });
  await guest.isAt('#/sign');
  await guest.tap('Sign in');
  await guest.fill('Email', email);
  await guest.fill('Password', password);
  await guest.tap('Sign in');
  // The guest asked for `#/controls`, but what counts after signing in is the role: a member goes
  // home and not back to the page asked for.
  await guest.isAt('#/location');
  await (await person('member', { at: '#/purchases/report' })).isAt('#/location');
});

journey('who signs out in one tab leaves nothing open in the others', async ({ person }) => {
  const owner = await person('owner', { at: '#/profile' });
  // A page of the same browser context shares its storage, so this second tab is signed in as the
  // same owner without a sign-in of its own.
  const next = new Person(await owner.page.context().newPage());
  await next.page.goto(new URL('#/location/manager', owner.page.url()).href);
  await next.see('Locations');
  await owner.tap('Sign out');
  // The first tap opens an action sheet whose button has the same name, so the second click is
  // confined to the sheet.
  await owner.page.locator('ion-action-sheet').getByRole('button', { name: 'Sign out' }).click();
  await next.isAt('#/sign');
});

journey('who lets no site keep anything signs in for one visit', async ({ business, person }) => {
  const { email, password } = await business.member();
  const anna = await person('guest');
  // Reading either storage throws, and so does opening a database, as in a browser that blocks
  // site data. It takes effect with the reload.
  await anna.page.addInitScript(() => {
    const refuse = () => {
      throw new DOMException('The operation is insecure.', 'SecurityError');
    };
    for (const name of ['localStorage', 'sessionStorage']) Object.defineProperty(window, name, { get: refuse, configurable: true });
    IDBFactory.prototype.open = refuse;
  });
  await anna.page.reload();
  await anna.tap('Sign in');
  await anna.fill('Email', email);
  await anna.fill('Password', password);
  await anna.page.keyboard.press('Enter');
  await anna.isAt('#/location');
  await anna.open('#/profile');
  // The address on another page shows that the session lasts although nothing could be stored.
  await anna.see(email);
});

journey('a start without a backend goes on when it is back, and so does a page that could not be fetched', async ({ person }) => {
  const owner = await person('owner');
  let away = true;
  // The handler reads `away` anew for each socket, so flipping the variable is enough to let the
  // next attempt through.
  await owner.page.routeWebSocket(/documents/, (socket) => void (away ? socket.close() : socket.connectToServer()));
  await owner.page.reload();
  await owner.see(/No connection/);
  away = false;
  // The browser itself was never offline, so the event that tells of a returned connection is sent
  // by hand.
  await owner.page.evaluate(() => dispatchEvent(new Event('online')));
  await owner.isAt('#/controls');

  // The route has to be there before the page is first opened: code that has been loaded once
  // would not be fetched again.
  await owner.page.route(/location\.page/, (request) => request.abort());
  await owner.open('#/location');
  await owner.see('Not loaded');
  await owner.page.unroute(/location\.page/);
  await owner.tap('Try again');
  await owner.isAt('#/location');
  for (const problem of [/GET .*ERR_FAILED/, /Failed to load/, /Failed to fetch/]) await owner.expectProblem(problem);
});

journey('a sheet that could not be fetched is told, and opens once the app has started again', async ({ person }) => {
  const anna = await person('member', { at: '#/users/myaddresses' });
  await anna.page.route(/shipping-address-crud/, (request) => request.abort());
  await anna.tap('Add address');
  await anna.see('Not everything has loaded');
  await anna.page.unroute(/shipping-address-crud/);
  await anna.tap('Try again');
  await anna.seeNoMore('Not everything has loaded');
  // The new start doesn't bring the sheet along, so it is asked for a second time.
  await anna.tap('Add address');
  await anna.field('City');
  for (const problem of [/GET .*ERR_FAILED/, /Failed to load/, /Failed to fetch/]) await anna.expectProblem(problem);
});

journey('a file that gets lost on the first visit comes later, and what people have typed stays', async (start) => {
  const { email, password } = await start.business.member();
  const list = await (await fetch(`${start.business.url}/first-page.js`)).text();
  // Each constant stands on one line as JSON, which the pattern cuts out up to the last semicolon.
  // `pages` holds places in `files`: if `records` were [4, 7], the lost file would be `files[4]`.
  const [files, pages] = ['files', 'pages'].map((name) => JSON.parse(new RegExp(`const ${name} = (.*);`).exec(list)![1]!)) as [
    string[],
    Record<string, number[]>,
  ];
  const lost = files[pages['records']![0]!]!;

  // The lost file stays blocked in both rounds, so the app has to get it by another request. The
  // second round blocks that one too, until the message has been seen.
  for (const isLong of [false, true]) {
    const guest = await start.person('guest');
    await guest.page.route(`**/${lost}`, (request) => request.abort());
    if (isLong) await guest.page.route(/records-copy/, (request) => request.abort());
    await guest.page.reload();
    await guest.tap('Sign in');
    await guest.fill('Email', email);
    if (isLong) {
      await guest.see('Not everything has loaded');
      // Nobody has to press it, but an open sheet doesn't lie over it
      await guest.page.getByText('Try again').click({ trial: true });
      await guest.page.unroute(/records-copy/);
      await guest.seeNoMore('Not everything has loaded');
      // However often it was tried
      guest.problems.splice(0, Infinity, ...guest.problems.filter((problem) => !problem.includes('records-copy')));
    }
    await guest.seeNoMore('Not everything has loaded');
    // The email is not filled in again: signing in works just because it is still in its field.
    await guest.fill('Password', password);
    await guest.tap('Sign in');
    await guest.isAt('#/location');
    await guest.see('Studio');
    for (const problem of [/GET .*ERR_FAILED/, /Failed to load/]) await guest.expectProblem(problem);
  }
});

journey('a first page that could not be fetched opens by itself', async ({ person }) => {
  const member = await person('member');
  await member.isAt('#/location');
  let asked = 0;
  // `asked++` gives 0 for the first request, which is aborted, and more for later ones, which
  // pass. Nobody taps "Try again", so the second request comes from the app.
  await member.page.route(/location\.page/, (request) => (asked++ ? request.continue() : request.abort()));
  await member.page.reload();
  await member.see('Studio');
  assert.equal(asked, 2);
  for (const problem of [/GET .*ERR_FAILED/, /Failed to load/, /Failed to fetch/]) await member.expectProblem(problem);
});

journey('a new look is on every open screen at once', async ({ business, person }) => {
  // A narrow and a wide screen, both open before the write. Neither is reloaded, so the color has
  // to reach them while they run.
  const members = [await person('member'), await person('member', { width: 1400 })];
  for (const member of members) await member.isAt('#/location');
  await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme: { appprimary: '#c0ffee' } } }]);
  for (const { page } of members) {
    await page.waitForFunction(() => getComputedStyle(document.documentElement).getPropertyValue('--ion-color-primary') === '#c0ffee');
  }
});

journey('in the app from a store the start picture goes, and the status bar has the color of the page', async ({ person }) => {
  const member = await person('member');
  const bridge = await readFile('node_modules/@capacitor/android/capacitor/src/main/assets/native-bridge.js', 'utf8');
  const plugins = { App: ['addListener'], SplashScreen: ['hide'], StatusBar: ['setBackgroundColor', 'setStyle'] };
  // The shape in which Capacitor's bridge learns of native plugins: `App` becomes { name: 'App',
  // methods: [{ name: 'addListener', rtype: 'promise' }] }. A method that isn't listed here is
  // unknown to the bridge.
  const headers = Object.entries(plugins).map(([name, methods]) => ({
    name,
    methods: methods.map((name) => ({ name, rtype: 'promise' })),
  }));
  // What a phone puts before the app, with answers of its own
  await member.page.addInitScript(`
    window.asked = new Set();
    window.androidBridge = {
      postMessage(text) {
        const call = JSON.parse(text);
        asked.add(call.pluginId + '.' + call.methodName);
        setTimeout(() => Capacitor.fromNative({ ...call, success: true, data: {} }));
      },
    };
    window.Capacitor = { Plugins: {}, PluginHeaders: ${JSON.stringify(headers)} };
    ${bridge}
  `);
  await member.page.reload();
  await member.isAt('#/location');
  // Calls are noted as plugin and method joined by a dot. Waiting is needed because they may come
  // after the page is shown.
  await member.page.waitForFunction(`asked.has('SplashScreen.hide') && asked.has('StatusBar.setBackgroundColor')`);
});
