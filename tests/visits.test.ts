/*
 * Checks what becomes of pages that stay alive beneath others while somebody goes on through the
 * app: they have to rest meanwhile, and on return show present data and act on the right record.
 * The journeys write documents directly, put the needed links into the app's menu and walk by
 * them, since a typed address would begin anew. Results are compared with the store or with the
 * text on the screen. The last two journeys share `comeBack`, which leads a long-open tab and a
 * fresh one over the same addresses and takes any lasting difference between them for stale data.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { newCodeBlock } from '#domain/code-blocks';
import { newContentPage } from '#domain/content';
import { newCtaElement } from '#domain/cta-element';
import { features } from '#domain/collections';
import type { Write } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import { newField, newForm } from '#domain/forms/form';
import { newMenuEntry } from '#domain/menu';
import { newNotebook, newNote } from '#domain/notes';
import type { Request } from '#domain/socket-protocol';
import { firstLocation } from '../server/seed/documents.ts';
import { addressesFor, entrance, openPage } from './everywhere.ts';
import { journey, type Start } from './browser.ts';
import { furnish } from './furnished.ts';
import { type OpenBusiness, Person, type Who, until } from './person.ts';

/**
 * The last part of each path becomes the record's id, so `pages/prices` gets the id `prices`. An
 * id within the data wins, as the data is spread after it.
 */
const write = ({ business }: OpenBusiness, records: Record<string, object>) =>
  business.documents.write(
    Object.entries(records).map(([path, data]) => ({ type: 'set', path, data: { id: path.split('/').at(-1), ...data } })),
  );

/** What stands in the menu, by name. On a wide screen it is always there. Whatever is opened by it lies over the pages before. */
async function menu({ documents }: OpenBusiness, links: Record<string, string>) {
  // Menu entries hold routes without the hash sign: `#/location` is stored as `/location`.
  const pages = Object.entries(links).map(([title, address]) => ({ ...newMenuEntry([]), title, route: address.slice(1) }));
  await documents.write([{ type: 'merge', path: 'theme/theme', data: { pages } }]);
}

/** What the app follows at this moment, from the next time that it is opened. */
function followed({ page }: Person) {
  // The requests are read from the frames that the page sends: `follow` enters one under its
  // number, and `stop` with the same number takes it out. A new socket begins with an empty map,
  // as what was asked on the one before is over.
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
  // `followed` hears only of sockets that are opened after it was called, so the page has to
  // connect once more.
  await anna.page.reload();
  await anna.see('Sign out');

  // Before the first visit is recorded there is no document or no time in it, and both count as
  // zero.
  const seconds = () => (business.documents.read(`users/${uid}/contentEngagement/about`)?.['time'] as number | undefined) ?? 0;
  // The first round leaves by the link that stands in the page itself, the second by one outside
  // it. Each round first opens and leaves the page with the script, so the second also shows that
  // the script runs again.
  for (const leave of ['Where we are', 'Shop']) {
    await anna.open('#/pages/prices');
    await anna.see('Runs');
    await anna.tap('Studio');
    await anna.isAt('#/location');
    await anna.seeNoMore('Runs');
    // The script element has to leave the document as well, not just the text that it wrote.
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
    // Waits until the first visit is on record, so that what follows is measured against a time
    // that has begun to count.
    await until(() => seconds() > before);
    // Time elsewhere is no time here
    await anna.page.waitForTimeout(3000);
    await visit(() => anna.tap('Studio'));
    await anna.isAt('#/location');
    await anna.page.waitForTimeout(300);
    // One second of tolerance is added to the measured time. For visits of 2 and 1 seconds up to 4
    // would pass, while counting the 3 seconds elsewhere as well would give 6 and fail.
    assert.ok(seconds() - before <= there + 1, `${seconds() - before} seconds instead of ${there}`);
  }
  // Once the page is left, no request that is still open may name its document.
  assert.deepEqual(
    following().filter((what) => what.includes('content/about')),
    [],
  );
});

const wide = { width: 1280 };

journey('staff work with the booking and the rows that they tapped last', async ({ business, person }) => {
  const { uid } = await business.member();
  const item = { id: 'monday', name: 'Monday', price: 20 };
  const bookable = { ...newBookable(), id: 'yoga', name: 'Yoga', type: 'recurring' as const, availableAt: firstLocation };
  // The two bookings differ in little more than their id, first name and class name, so a page
  // that mixes them up is found out by the class it shows and by the record it changes.
  const bookings = ['one', 'two'].map((id) => {
    const start = new Date(Date.now() + 24 * 3600_000);
    const its = {
      id,
      uid,
      firstName: id,
      lastName: 'berg',
      location: firstLocation,
      bookableId: 'yoga',
      bookableItemId: 'monday',
      bookable,
    };
    return {
      ...its,
      bookableItem: { ...item, name: `Class ${id}` },
      number: 1,
      status: 'confirmed',
      sentAt: start,
      startTime: start,
      paid: false,
    };
  });
  // Each booking is stored twice with the same data, once among all bookings and once under its
  // user. The menu below leads to the lists under that user.
  await write(business, {
    ...Object.fromEntries(bookings.flatMap((one) => [`bookings/${one.id}`, `users/${uid}/bookings/${one.id}`].map((path) => [path, one]))),
    ...Object.fromEntries(
      ['one', 'two'].map((id) => [`users/${uid}/customerNotes/${id}`, newNote({ title: `Note ${id}`, addedBy: 'staff' })]),
    ),
    'subscriptions/gold': { uid, firstName: 'goldie', status: 'active', created: new Date() },
  });
  const own = `#/controls/users/${uid}`;
  await menu(business, {
    Bookings: `${own}/bookings`,
    Subscribers: '#/subscriptions/manager',
    Answers: `${own}/forms?formId=f&type=form`,
    'New engager': '#/engager/manager/add',
    Where: '#/location',
  });

  // The first booking is opened by its address and the second through the list, so two pages of
  // the same kind exist when 'Cancel' is tapped. The press has to reach the second, and the first
  // has to stay confirmed.
  const sam = await person('manager', { ...wide, at: '#/staffDetailBooking?id=one' });
  await sam.see('Class one');
  await sam.tap('Bookings');
  await sam.tap('Class two');
  await sam.isAt(`#/staffDetailBooking?id=two&uid=${uid}`);
  await sam.see('Class two');
  await sam.tap('Cancel');
  await sam.tap('Cancel booking');
  await until(() => business.documents.read('bookings/two')!['status'] === 'cancelled');
  assert.equal(business.documents.read('bookings/one')!['status'], 'confirmed');
  await sam.tap('OK');

  // The number of rows tells which list was exported. One subscription exists and no form answer,
  // so an export that still took the subscribers would say 1 where 0 is expected for 'Answers'.
  const exported = async (from: string, rows: number) => {
    await sam.tap(from);
    await sam.tap('Export');
    await sam.tap('Next');
    await sam.tap('Export');
    await sam.see(`${rows} pieces of source data available`);
  };
  await exported('Subscribers', 1);
  await exported('Answers', 0);

  // The second round comes back to a form that has already added an engager. It has to make
  // another record and not rename 'Cheers'.
  for (const name of ['Cheers', 'Stars']) {
    await sam.tap('New engager');
    await sam.fill('Name', name);
    await sam.tap('Add');
    await sam.see('Added engager');
    await sam.tap('Where');
    await sam.isAt('#/location');
  }
  const engagers = business.documents.query({ collection: 'engagers', where: [], order: [{ field: 'name', direction: 'asc' }] });
  assert.deepEqual(
    engagers.map(({ name }) => name),
    ['Cheers', 'Stars'],
  );
});

journey('a member writes into what they opened last, and reads what is so now', async ({ business, person }) => {
  const { documents } = business.business;
  const anna = await person('member', { ...wide, at: '#/thanks' });
  const { uid } = business.accounts.find('member1@example.com')!;
  const question = (name: string) => ({ ...newField(name), name, type: 'input_text' as const, required: true });
  const form = { ...newForm(), name: 'Feedback', items: [question('Mood'), { ...newField('day'), name: 'Day', type: 'date' as const }] };
  const note = (title: string, collection: string) => newNote({ title, collection });
  // `${uid}` and `{{title}}` stand in single quotes in the last record, so they are stored as they
  // are, for the app to fill in.
  await write(business, {
    'forms/forms/forms/feedback': form,
    ...Object.fromEntries(['ideas', 'goals'].map((id) => [`${features.notebooks.items.path}/${id}`, newNotebook()])),
    [`users/${uid}/customerNotes/one`]: note('Read more', 'ideas'),
    [`users/${uid}/customerNotes/two`]: note('Run far', 'goals'),
    'content/home': newContentPage({ heading: 'Your plans', dynamicPath: 'users/${uid}/customerNotes', dynamicHeading: '{{title}}' }),
  });
  await menu(business, {
    Home: '#/contentdetail/home',
    Ideas: '#/mynotes/ideas',
    Goals: '#/mynotes/goals',
    Feedback: '#/forms/feedback',
    Answers: '#/myforms/form/feedback',
  });
  await anna.tap('Home');
  await anna.see('Run far');
  // Opens a note in each of two notebooks before one is edited, so that two note pages have been
  // used. The change must land in note `two`, which was opened last.
  await anna.tap('Ideas');
  await anna.tap('Read more');
  await anna.tap('Goals');
  await anna.tap('Run far');
  await anna.tap('Actions');
  await anna.tap('Edit');
  await anna.fill('Title', 'Run further');
  await anna.tap('Save');
  await until(() => documents.read(`users/${uid}/customerNotes/two`)!['title'] === 'Run further');
  await anna.tap('Home');
  await anna.see('Run further');

  const sent = () => documents.query({ collection: 'formSubmissions', where: [], order: [] });
  // 'Mood' is the first item of the form, also after another question is added at its end, so
  // index 0 stays right throughout.
  const moods = () => sent().map(({ form }) => form.items[0].value);
  await anna.tap('Feedback');
  await anna.fill('Mood', 'Fine');
  await anna.tap('Submit');
  await until(() => sent().length === 1);
  // The same answer is edited twice, from 'Fine' to 'Good' and then to 'Great'. The second round
  // must start from the present answer, and a single submission has to remain.
  for (const mood of ['Good', 'Great']) {
    await anna.tap('Answers');
    // 'Feedback' is also the name of a menu entry, so the search is limited to the list of
    // answers.
    await anna.page.locator('form-submissions-index').getByText('Feedback').click();
    await anna.tap('Manage');
    await anna.tap('Edit');
    await anna.fill('Mood', mood);
    await anna.tap('Submit');
    await until(() => moods()[0] === mood);
  }
  assert.deepEqual(moods(), ['Great']);

  // What staff ask since then is asked, and an answer that wasn't sent is still there
  await anna.tap('Feedback');
  // This answer is left unsent while the form gains the question 'Sleep'. Coming back, the member
  // fills in only the new question, and 'Tired' has to be sent along with it.
  await anna.fill('Mood', 'Tired');
  await anna.tap('Goals');
  await write(business, { 'forms/forms/forms/feedback': { ...form, items: [...form.items, question('Sleep')] } });
  await anna.tap('Feedback');
  await anna.fill('Sleep', 'Short');
  await anna.tap('Submit');
  await until(() => sent().length === 2);
  assert.deepEqual(moods().sort(), ['Great', 'Tired']);
});

/** What can be read on the page that is open, and in its fields, once it has settled. */
const shownAt = ({ page }: Person, address: string) =>
  page.evaluate(
    ([open, address]) => {
      // `follow` marks the page that is being left. Skipping it here keeps the old page from being
      // read while the next one is still on its way.
      const shown = document.querySelector<HTMLElement>(`${open}:not([data-left])`);
      // This sentence and the next one stand in for the page's text, and `settled` goes on waiting
      // as long as it gets one of them.
      if (!shown || location.hash !== address) return `The app is at ${location.hash}`;
      if (shown.querySelector('ion-spinner, ion-skeleton-text')) return 'It is loading';
      // What is typed into fields isn't part of `innerText`, so the values are added behind it.
      // Runs of white space shrink to one blank, so that line breaks make no difference.
      const fields = [...shown.querySelectorAll<HTMLInputElement>('input, textarea')].map(({ value }) => value);
      return [shown.innerText, ...fields].join('\n').replace(/\s+/g, ' ');
    },
    [openPage, address] as const,
  );

/** By the menu, so that the pages before stay beneath. An address that is typed in begins anew. */
const follow = ({ page }: Person, address: string) =>
  page.evaluate(
    ([open, to]) => {
      // Takes away the earlier mark, then marks the open page, unless the address is already the
      // current one. In that case no page is left, and a mark would keep `shownAt` from reading
      // the right one.
      document.querySelector('[data-left]')?.removeAttribute('data-left');
      if (location.hash !== to) document.querySelector(open)?.setAttribute('data-left', '');
      document.querySelector<HTMLAnchorElement>(`app-side-menu a[href="${to}"]`)!.click();
    },
    [openPage, address] as const,
  );

const others = {
  yoga: 'judo',
  Yoga: 'Judo',
  Gold: 'Silver',
  'Warm-up': 'Cool-down',
  Visits: 'Trips',
  'New here': 'Well known',
  Pets: 'Plants',
};
/**
 * Replaces the words in the encoded write as a whole, so the path, the ids and the texts change
 * alike and records still refer to each other. Case counts, which is why 'yoga' and 'Yoga' both
 * have an entry.
 */
const reword = (write: Write): Write[] => {
  const text = Object.entries(others).reduce((now, [from, to]) => now.replaceAll(from, to), encode(write));
  return [decode(text) as Write];
};

/** Whoever never closes the app sees on every page what somebody sees who has just opened it. */
async function comeBack({ business, person }: Start, who: Who) {
  // Opened before the business is furnished, so this tab lives through every later change.
  const old = await person(who, { width: 1280, at: entrance });
  const { uid } = business.accounts.find('member1@example.com') ?? (await business.member());
  await furnish(business, uid);
  const fresh = new Person(await old.page.context().newPage());
  await fresh.page.goto(`${business.url}/${entrance}`);

  const addresses = addressesFor(who, uid);
  // `follow` clicks a menu link with exactly the wanted address, so each address gets an entry and
  // serves as its own title.
  await menu(business, Object.fromEntries(addresses.map((address) => [address, address])));
  await Promise.all([old, fresh].map((one) => one.page.locator(`app-side-menu a[href="${addresses.at(-1)}"]`).waitFor()));
  // Reads the page every 50 ms until two readings in a row agree and neither is a message about
  // waiting. After 100 tries it returns the last reading as it is, so that the comparison can
  // report what was there.
  const settled = async (somebody: Person, address: string) => {
    let before = '';
    for (let tries = 0; tries < 100; tries++) {
      const now = await shownAt(somebody, address);
      if (now === before && !/^(The app is at|It is loading)/.test(now)) return now;
      before = now;
      await somebody.page.waitForTimeout(50);
    }
    return before;
  };
  // The long-open tab visits every page before anything changes, so that each has old data which
  // it could wrongly keep.
  for (const address of addresses) {
    await follow(old, address);
    await settled(old, address);
  }
  // The same furnishing runs again with other words, while the visited pages lie beneath the
  // current one.
  await furnish(business, uid, reword);

  const stale: Record<string, [string, string]> = {};
  // From the top down: a page that is taken up again takes along what lies above it
  for (const address of addresses.reverse()) {
    await Promise.all([follow(old, address), follow(fresh, address)]);
    // Both tabs may hear of a change at different moments, so a difference is compared again after
    // 200 ms. The seventh comparison that still differs, at `tries` 6, is recorded with both
    // texts, and the walk goes on to the next address.
    for (let tries = 0; ; tries++) {
      const [now, expected] = await Promise.all([settled(old, address), settled(fresh, address)]);
      if (now === expected) break;
      if (tries > 5) {
        stale[address] = [now, expected];
        break;
      }
      await old.page.waitForTimeout(200);
    }
  }
  // Comparing the whole record at the end reports all stale pages at once and not just the first.
  assert.deepEqual(stale, {});
}

journey('a member who never closes the app sees on every page what is so now', (start) => comeBack(start, 'member'), {}, 400_000);
journey('so do staff who have it open all day', (start) => comeBack(start, 'staff'), {}, 400_000);
