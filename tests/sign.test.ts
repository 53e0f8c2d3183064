/*
 * Takes people through signing up, signing in and replacing a password, including the awkward
 * cases: lost answers, double presses, several tabs and a shared tablet. Many journeys hold back,
 * drop or change answers by routing requests in the browser, while the real server does its work
 * behind them. What counts in the end is the page where somebody lands and, in several cases, the
 * records read straight from the server.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Data } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import { formsPath, newField, newForm } from '#domain/forms/form';
import { journey } from './browser.ts';
import { type OpenBusiness, Person } from './person.ts';

/**
 * Reads the whole collection from the server itself, so the result doesn't depend on what the app
 * shows.
 */
const records = ({ business }: OpenBusiness, collection: string): Data[] => business.documents.query({ collection, where: [], order: [] });

/** Chooses a password where the newest mail leads, on a slow line and in a hurry. */
async function choosePassword(person: Person, business: OpenBusiness, password: string) {
  // The link opens in a page of its own, which is closed at the end. The page of `person` stays
  // where it was and can show what the new password does to it.
  const page = await person.followMail(business);
  await page.getByLabel(/New password/).fill(password);
  // The server answers at once, but the page hears of it 300 ms later, so the second click at 100
  // ms falls into the wait.
  await page.route('**/accounts/password', async (route) => {
    const response = await route.fetch();
    await pause(300);
    // The page may be closed by the time an answer is due, and fulfilling it then fails. That must
    // not fail the journey.
    await route.fulfill({ response }).catch(() => undefined);
  });
  const save = page.getByRole('button', { name: 'Save password' });
  // The clicks come from timers inside the page, as Playwright's own click would wait for a
  // disabled button to be enabled again.
  await save.evaluate((button: HTMLElement) => [0, 100].forEach((wait) => setTimeout(() => button.click(), wait)));
  await page.getByText('Your password is set').waitFor();
  await page.close();
}

journey('somebody new signs up and is home', async ({ business, person }) => {
  const anna = await person();
  await anna.tap('Sign up');
  await anna.fill('Email', 'anna@example');
  // An address without a dot in its domain counts as unfinished.
  await anna.see('Please give your whole email address.');
  await anna.fill('Email', 'anna@example.com');
  // Typed with spaces and capitals on purpose: the record below has to hold `anna` and `smith`.
  await anna.fill('First name', ' Anna ');
  await anna.fill('Last name', 'SMITH');
  await anna.fill('Password *', 'secret');
  await anna.fill('Confirm Password', 'secrte');
  await anna.see(/passwords don't match/i);
  await anna.fill('Confirm Password', 'secret');
  // In a hurry, too, this makes one account
  await Promise.all([anna.page.keyboard.press('Enter'), anna.page.keyboard.press('Enter')]);
  await anna.isAt('#/location');

  const [record] = records(business, 'users').filter(({ email }) => email === 'anna@example.com');
  const [location] = records(business, 'location/location/locations');
  // A phone number left out is stored as an empty text, and the first location becomes the active
  // one.
  assert.partialDeepStrictEqual(record, { firstName: 'anna', lastName: 'smith', phone: '', activeLocation: location!['id'] });
});

journey('a new account whose details get lost leads to the profile', async ({ business, person }) => {
  const anna = await person();
  // With the page's clock under control, the long wait of the app can be skipped below.
  await anna.page.clock.install();
  const created = Promise.withResolvers<void>();
  await anna.page.route('**/accounts/create', async (route) => {
    const response = await route.fetch();
    const { account } = (await response.json()) as Data;
    // The account exists, but its record is gone before the app hears of it. Deleting it after
    // `fulfill` would leave the app a chance to read the details.
    await business.business.documents.write([{ type: 'delete', path: `users/${account['uid']}` }]);
    await route.fulfill({ response });
    created.resolve();
  });
  await anna.tap('Sign up');
  for (const [label, text] of Object.entries({ Email: 'anna@example.com', 'First name': 'Anna', 'Last name': 'Smith' })) {
    await anna.fill(label, text);
  }
  await anna.fill('Password *', 'secret');
  await anna.fill('Confirm Password', 'secret');
  await anna.tap('Sign up');
  await created.promise;
  // Real time, not the page's clock: the app needs a moment to take in the answer and start its
  // wait.
  await pause(500);
  // As long as the app waits for them. It does so by itself if it hasn't begun to by now
  await anna.page.clock.fastForward(15_000);
  await anna.isAt('#/profile');
  await anna.see(/Your account has been created. Your name & location failed to save/);
  await anna.expectProblem(/^Error/);
});

journey('a sign-up whose answer got lost goes on at the next press, with the form as it was corrected', async ({ business, person }) => {
  const { documents } = business.business;
  const mobile = { ...newField('mobile'), name: 'Mobile', type: 'input_number', configurations: [{ key: 'phone', value: 'true' }] };
  // The form takes one submission per person, so sending both versions of the answers could not go
  // well.
  const waiver = { ...newForm(), id: 'waiver', name: 'Waiver', restrictSubmissionNo: 1, items: [mobile] };
  await documents.write([{ type: 'set', path: `${formsPath}/waiver`, data: waiver }]);
  const anna = await person('guest');
  // The same form is filled in twice before there is an account. The first number is one digit
  // short, and the second is the one that has to arrive.
  for (const number of ['0412 345 67', '0412 345 678']) {
    await anna.open('#/forms/waiver');
    await anna.fill('Mobile', number);
    await anna.tap('Submit');
    await anna.see('Your answers are sent as soon as you have an account.');
  }
  await anna.tap('Continue');
  await anna.isAt('#/sign');
  // The server gets the request and creates the account, but the app sees a failed connection.
  // `times: 1` lets the second press through untouched.
  await anna.page.route('**/accounts/create', async (route) => void (await route.fetch(), await route.abort()), { times: 1 });
  await anna.tap('Sign up');
  await anna.fill('Email', 'anna@example.com');
  await anna.fill('First name', 'Anna');
  await anna.fill('Last name', 'Smith');
  // The passwords are typed again for each attempt; the other fields must still hold what was
  // entered before.
  const press = async () => {
    await anna.fill('Password *', 'secret');
    await anna.fill('Confirm Password', 'secret');
    await anna.page.keyboard.press('Enter');
  };
  await press();
  await anna.see(/can't be reached/);
  await anna.expectProblem(/^POST.+ERR_FAILED/);
  await anna.expectProblem(/ERR_FAILED/);
  // The account exists by now, so the app has to go on with it instead of stopping at an address
  // that is taken.
  await press();
  await anna.isAt('#/location');

  const record = () => records(business, 'users').find(({ email }) => email === 'anna@example.com')!;
  // The form's answers reach the record some time after the sign-up, so this asks until the
  // corrected number is there.
  while (record()['phone'] !== '0412 345 678') await pause(50);
  assert.partialDeepStrictEqual(record(), { firstName: 'anna', lastName: 'smith' });
  const sent = records(business, 'formSubmissions').map(({ name, form }) => [name, form.items[0].value]);
  // A single submission with the later number shows that the first version was replaced, not sent
  // as well.
  assert.deepEqual(sent, [['Anna Smith', '0412 345 678']]);
});

for (const [template, signin] of Object.entries({ default: 'Sign in', two: 'Sign in', one: 'Sign in' })) {
  journey(`a guest signs in and gets what was refused before, layout ${template}`, async ({ business, person }) => {
    // `merge` changes the template and leaves the rest of the theme as it is.
    await business.documents.write([{ type: 'merge', path: 'theme/theme', data: { theme: { signinTemplate: template } } }]);
    const { email, password } = await business.member();
    // The query has to survive the detour through the sign page, as the end checks for the full
    // address.
    const guest = await person('guest', { at: '#/checkout?x=1' });
    await guest.see('To go on, please sign in or sign up.');
    await guest.isAt('#/sign');
    await guest.tap(signin);
    await guest.tap('Forgotten password?');
    // Without an address there is nowhere to send a mail, so the link turns into this hint until
    // one is typed.
    await guest.see('Please enter your email address.');
    await guest.fill('Email', email);
    await guest.see('Forgotten password?');
    await guest.fill('Password', 'something else');
    await guest.page.keyboard.press('Enter');
    await guest.see('Sign-in error');
    await guest.tap('Ok');
    await guest.expectProblem(/401/);

    await guest.fill('Password', password);
    await guest.page.keyboard.press('Enter');
    await guest.isAt('#/checkout?x=1');
    // Nobody has to go back through the sign page, nor through the address that was refused
    assert.equal(await guest.page.evaluate(() => history.length), 2);
  });
}

journey(
  'a guest gets to the page that they wanted, also when their segments can’t be read, unless they turned back',
  async ({ business, person }) => {
    const { documents } = business;
    // An entry for staff in front means that choosing a homepage depends on the groups of whoever
    // signs in, which can't be read here. The existing entries follow as the fallback.
    const homepages = [{ mode: 'authenticated', group: 'staff', route: '/controls' }, ...documents.read('theme/theme')!['homepages']];
    await documents.write([{ type: 'merge', path: 'theme/theme', data: { homepages } }]);
    const { email, password } = await business.member();
    // Those who go straight on reach the page they wanted. Those who turned back have given it up
    // and reach the homepage.
    for (const [turnsBack, arrives] of [
      [false, '#/profile'],
      [true, '#/location'],
    ] as const) {
      const guest = await person('guest', { at: '#/products' });
      await guest.page.routeWebSocket(/documents$/, (app) => {
        const backend = app.connectToServer();
        app.onMessage((message) => {
          // `n` ties an answer to its question, so the error is sent back with the same one. A
          // message without a `what` doesn't match the pattern and passes on.
          const { n, what } = decode(String(message)) as Data;
          if (/^users\/\w+\/groups$/.test(what?.collection))
            app.send(encode({ n, error: { code: 'failed', message: 'The disk is slow.' } }));
          else backend.send(message);
        });
      });
      // The route takes hold of sockets opened from now on, so the app has to connect again.
      await guest.page.reload();
      await guest.see('Shop');
      await guest.open('#/profile');
      await guest.see('To go on, please sign in or sign up.');
      if (turnsBack) {
        await guest.tap('Back');
        await guest.isAt('#/products');
        // Opening the sign page by hand must not bring back the wish for `#/profile`.
        await guest.open('#/sign');
      }
      await guest.tap('Sign in');
      await guest.fill('Email', email);
      await guest.fill('Password', password);
      await guest.page.keyboard.press('Enter');
      await guest.isAt(arrives);
    }
  },
);

journey('who signs in in one tab is let in in the others', async ({ business, person }) => {
  const { email, password } = await business.member();
  const first = await person();
  await first.isAt('#/sign');
  // A second page in the same context shares its storage, as two tabs of one browser do. `person`
  // isn't used here, so the page is wrapped by hand.
  const second = new Person(await first.page.context().newPage());
  await second.page.goto(business.url);
  // The other tab has its sign-in form open, so the check at the end can tell whether it closes by
  // itself.
  await second.tap('Sign in');
  await first.tap('Sign in');
  await first.fill('Email', email);
  await first.fill('Password', password);
  await first.tap('Sign in');
  await second.isAt('#/location');
  await second.seeNoMore('Forgotten password?');
});

journey('the next guest on a shared tablet finds nothing of who was about to sign up', async ({ person }) => {
  const guest = await person('guest', { at: '#/products' });
  const typed = { Email: 'anna@example.com', 'First name': 'Anna', 'Phone number': '0400 111 222', 'Password *': 'secret' };
  // Opens the form again and compares the given fields with what they show.
  const shows = async (expected: Record<string, string>) => {
    await guest.tap('Sign up');
    for (const [label, text] of Object.entries(expected)) await guest.shows(label, text);
  };
  await guest.open('#/sign');
  await guest.tap('Sign up');
  for (const [label, text] of Object.entries(typed)) await guest.fill(label, text);
  await guest.tap('Close');
  await guest.seeNoMore('Confirm Password');
  // Closing the form keeps what was typed, except for the password: the later key in the spread
  // overrides the earlier one.
  await shows({ ...typed, 'Password *': '' });
  await guest.tap('Close');
  // Leaving the sign page is what clears the form. After coming back, the same labels have to be
  // empty.
  await guest.open('#/products');
  await guest.seeNoMore('Sign up');
  await guest.open('#/sign');
  await shows(Object.fromEntries(Object.keys(typed).map((label) => [label, ''])));
});

journey('a forgotten password is replaced by the link in the mail', async ({ business, person }) => {
  const { email, password } = await business.member();
  const member = await person('guest', { at: '#/products' });
  await member.open('#/sign');
  await member.tap('Sign in');
  await member.fill('Email', email);
  // Going back with the form open has to close it, and going forward must leave a page on which it
  // opens again.
  await member.page.goBack();
  await member.seeNoMore('Forgotten password?');
  await member.page.goForward();

  await member.tap('Sign in');
  await member.fill('Email', email);
  // Two quick clicks, yet the outbox may hold one mail.
  await member.page.getByText('Forgotten password?').dblclick();
  await member.see('Look into your mail');
  assert.equal(business.db.prepare('SELECT * FROM outbox').all().length, 1);
  await choosePassword(member, business, 'brand new');
  await member.tap('Ok');

  // The old password has to fail first. Otherwise the success with the new one would not show that
  // it replaced the old.
  await member.fill('Password', password);
  await member.tap('Sign in');
  await member.see('Sign-in error');
  await member.tap('Ok');
  await member.expectProblem(/401/);
  await member.fill('Password', 'brand new');
  await member.tap('Sign in');
  await member.isAt('#/location');
});

journey('a new password ends the session in every open app', async ({ business, person }) => {
  const anna = await person('member', { at: '#/profile' });
  await anna.see('member1@example.com');
  // Asked for on the server, so that the app of the member has no part in it and learns of the
  // change from outside.
  await business.accounts.sendPasswordReset('member1@example.com');
  await choosePassword(anna, business, 'brand new');
  await anna.isAt('#/sign');
  await anna.expectProblem(/401/);
});

journey('somebody whose account staff have made is expected', async ({ business, person }) => {
  // Staff know the address but no password, and the flag in the record says so. Choosing a
  // password has to turn it to `false`, as the last check confirms.
  const uid = await business.accounts.create({ email: 'anna@example.com', record: { passwordUnknown: true } });
  const anna = await person();
  await anna.tap('Sign up');
  await anna.fill('Email', 'anna@example.com');
  // The address alone brings up this message, before the form is sent.
  await anna.see('We knew you were coming! So we already set up an account for you.');
  await choosePassword(anna, business, 'my first');
  await anna.fill('Password', 'my first');
  await anna.tap('Sign in');
  await anna.isAt('#/location');
  assert.equal(business.documents.read(`users/${uid}`)?.['passwordUnknown'], false);
});

journey('who is expected is helped to a password also when nobody could ask while they typed the address', async ({ business, person }) => {
  await business.accounts.create({ email: 'anna@example.com', record: { passwordUnknown: true } });
  const anna = await person();
  // With the question cut off, the app can't recognise the address while it is typed, and the form
  // looks like that of anybody new.
  await anna.page.route('**/checkPasswordUnknown', (route) => route.abort());
  await anna.tap('Sign up');
  const typed = {
    Email: 'anna@example.com',
    'First name': 'Anna',
    'Last name': 'Smith',
    'Password *': 'secret',
    'Confirm Password': 'secret',
  };
  for (const [label, text] of Object.entries(typed)) await anna.fill(label, text);
  await anna.expectProblem(/ERR_FAILED/);
  // The connection is back before the form is sent. The server refuses the address with a 409,
  // which has to lead to the same help.
  await anna.page.unroute('**/checkPasswordUnknown');
  await anna.page.keyboard.press('Enter');
  await anna.see('We knew you were coming! So we already set up an account for you.');
  await anna.expectProblem(/409/);
  // The question may have failed more than once during the typing, so what is left of these
  // problems is dropped.
  anna.problems.length = 0;
});

journey(
  'who signs up while somebody else is still signed in is the only one in, with everything that was typed',
  async ({ business, person }) => {
    // A member is signed in and opens the sign page all the same.
    const anna = await person('member', { at: '#/sign' });
    await anna.tap('Sign up');
    await anna.fill('Email', 'ben@example.com');
    await anna.fill('First name', 'Ben');
    await anna.fill('Last name', 'Hill');
    await anna.fill('Password', 'secret');
    await anna.fill('Confirm Password', 'secret');
    // Listening starts before the click, as the load could otherwise be over before anybody waits
    // for it.
    const fresh = anna.page.waitForEvent('load');
    // The page beneath can have a button of the same name, so the last visible one is taken.
    await anna.page.getByRole('button', { name: 'Sign up', exact: true }).filter({ visible: true }).last().click();
    await fresh;
    await anna.isAt('#/location');
    // Asked by address, since the member who was signed in before has a record, too.
    const [ben] = business.documents.query({
      collection: 'users',
      where: [{ field: 'email', op: '==', value: 'ben@example.com' }],
      order: [],
    });
    // The names went through the reload and are stored in small letters.
    assert.deepEqual([ben?.['firstName'], ben?.['lastName']], ['ben', 'hill']);
    await anna.open('#/profile');
    // The profile has to be that of the new account, not of the member from before.
    await anna.see(/ben@example.com/);
  },
);
