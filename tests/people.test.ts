/*
 * Follows staff through the list of people, the page of one person and the form for their details.
 * Records are written straight into the store, the screens are worked by visible text, and the
 * outcome is read from the screen or polled from the store with `until`, since a tap returns
 * before its write has arrived. Several tests write again while a page is open and expect it to
 * follow. Checks that something is absent come after a wait for something that loads with it.
 */
import assert from 'node:assert/strict';
import { newBookable } from '#domain/bookables';
import { features } from '#domain/collections';
import { newForm } from '#domain/forms/form';
import { notebooksPath } from '#domain/notes';
import { newSegment, segmentsPath } from '#domain/segments';
import { newSubscribable } from '#domain/subscriptions';
import { journey } from './browser.ts';
import { until } from './person.ts';

/**
 * Takes the id from the last part of the path, so the two cannot disagree: 'users/zoe' gives
 * 'zoe'. It is spread last and replaces an id already in the data.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

journey('staff find who is on the phone, see what there is of them, and note how the call went', async ({ business, person }) => {
  const { documents } = business.business;
  const anna = await business.member();
  // Merged, so the member keeps what signing up has stored. Two of the forms, one subordinate and
  // one an object, are there only to be left out of her page.
  await documents.write([
    {
      type: 'merge',
      path: `users/${anna.uid}`,
      data: { firstName: 'anna', lastName: 'bell', phone: '+61412345678', teamOwnerId: 'coaches' },
    },
    put(`${segmentsPath}/coaches`, newSegment({ name: 'Coaches', appTeam: true })),
    put(`${features.forms.items.path}/check`, { ...newForm(), name: 'Health check' }),
    put(`${features.forms.items.path}/part`, { ...newForm(), name: 'Part of another', subordinate: true }),
    put(`${features.forms.items.path}/menu`, { ...newForm(), name: 'Menu of the week', object: true, object_type: 'staff_display' }),
    put(`${notebooksPath}/coaching`, { name: 'Coaching notes', staff: true }),
    put('users/zoe', { uid: 'zoe', firstName: 'zoe', email: 'zoe@gmail.com', noAuth: true, signedUp: new Date() }),
  ]);

  const sam = await person('staff', { at: '#/controls/users' });
  await sam.see('Zoe');
  // Zoe has no responsible team, so choosing one hides her and leaves Anna.
  await sam.tap('Responsible team');
  await sam.tap('Coaches');
  await sam.seeNoMore('Zoe');
  await sam.see('Anna Bell');
  // A search is for everybody, whoever looks after them
  await sam.fill('email', 'Zoe@');
  await sam.tap('gmail');
  await sam.tap('com');
  await sam.see('Zoe');
  await sam.seeNoMore('Anna Bell');
  // Emptied first, so that the search by name is not still bound to the address.
  await sam.fill('email', '');
  // Names are stored in lower case, and capitals must find them all the same.
  await sam.fill('first', 'ANNA');
  await sam.page.keyboard.press('Enter');
  await sam.seeNoMore('Zoe');
  await sam.see('Anna Bell');
  // Half a name, as somebody says it on the phone
  for (const [half, name, other] of [
    ['zo', 'Zoe', 'Anna Bell'],
    ['bel', 'Anna Bell', 'Zoe'],
  ] as const) {
    // The one field searches both names: "zo" is the start of a first name, "bel" that of a last
    // name.
    await sam.fill('first', half);
    await sam.see(name);
    await sam.seeNoMore(other);
  }
  await sam.tap('Anna Bell');

  await sam.see('Coaching notes');
  await sam.see('Health check');
  // "Coaching notes" and "Health check" are on the screen by now, so a count of 0 means left out
  // and not merely late.
  for (const hidden of ['Part of another', 'Menu of the week', 'Orders', 'Pages']) {
    assert.equal(await sam.page.getByRole('link', { name: hidden }).count(), 0, hidden);
  }

  await sam.tap('Detail');
  await sam.tap('Use Mobile phone');
  await sam.tap('Call');
  await sam.tap('NoAnswer');
  await sam.tap('Add');
  await sam.see('Details');
  const notes = () => documents.query({ collection: `users/${anna.uid}/staffNotes`, where: [], order: [] });
  // The note is written after the tap, so the store is polled before its text is compared.
  await until(() => notes().length > 0);
  // The sentence is built from the two choices, without any typing.
  assert.equal(notes()[0]!['content'], 'Called on phone. No answer.');
});

journey('staff read at once how to call a member, for what they pay, and to what they come next', async ({ business, person }) => {
  const { documents } = business.business;
  const { uid } = await business.member();
  const yoga = { ...newBookable(), name: 'Yoga' };
  // Places a booking a number of hours from now; -2 lies two hours back and 0.5 is in thirty
  // minutes. The name serves as id and as the item's title, so the screen tells which booking was
  // picked.
  const booking = (name: string, hours: number, status = 'confirmed') => {
    const startTime = new Date(Date.now() + hours * 3600_000);
    const its = { uid, status, startTime, bookable: yoga, bookableItem: { name, price: 0 } };
    return put(`users/${uid}/bookings/${name}`, its);
  };
  // The next booking has to be "later", nine hours away: "over" is past, and the one in an hour is
  // cancelled. A subscription is on offer here, but she holds none yet.
  await documents.write([
    { type: 'merge', path: `users/${uid}`, data: { phone: '+61412345678' } },
    put(`${features.bookables.items.path}/yoga`, yoga),
    put(`${features.subscribables.items.path}/gold`, newSubscribable()),
    booking('over', -2),
    booking('called off', 1, 'cancelled'),
    booking('later', 9),
  ]);
  const sam = await person('staff', { at: `#/controls/users/${uid}` });
  await sam.see('No subscription');
  await sam.see('Yoga - later');
  await sam.tap('+61412345678');
  await sam.see('SMS');
  await sam.tap('Cancel');

  const gold = { ...newSubscribable(), title: 'Gold', amount: 19, interval: 'month' };
  // These arrive while Sam has the page open. Of the two subscriptions only the active one may
  // show, and the booking in half an hour has to take the place of the one in nine.
  await documents.write([
    put(`users/${uid}/subscriptions/old`, { uid, status: 'cancelled', subscribable: { ...gold, title: 'Silver' } }),
    put(`users/${uid}/subscriptions/gold`, { uid, status: 'active', subscribable: gold }),
    booking('now', 0.5),
  ]);
  await sam.see('$19 each month');
  await sam.see('Yoga - now');
  await sam.seeNoMore('Yoga - later');
  await sam.tap('Yoga - now');
  await sam.see('confirmed');
});

journey('two of the staff correct the same member, and neither takes away what the other types', async ({ business, person }) => {
  const { documents } = business.business;
  const anna = await business.member();
  // Read anew at each call, since `until` asks repeatedly for the current state.
  const record = () => documents.read(`users/${anna.uid}`)!;
  await documents.write([{ type: 'merge', path: `users/${anna.uid}`, data: { firstName: 'ana', lastName: 'bell', phone: '1' } }]);

  const at = `#/controls/users/${anna.uid}/detail`;
  // Both forms are loaded before anything is changed, so each starts with the old values.
  const [sam, pat] = [await person('staff', { at }), await person('staff', { at })];
  // Typed but not saved. Sam's two saves reach the store in the meantime and must not wipe it from
  // Pat's form.
  await pat.fill('Home phone', '22');
  await sam.fill('First name', ' Anna ');
  await sam.tap('Save First name');
  // Spaces around the name are cut off and it is stored in lower case.
  await until(() => record()['firstName'] === 'anna');
  await sam.fill('Mobile phone', '333');
  await sam.tap('Save Mobile phone');
  await until(() => record()['phone'] === '333');
  // Pat's form was loaded with "ana" and phone "1". Only the home phone may be written, or Sam's
  // corrections would be lost.
  await pat.tap('Save Home phone');
  await until(() => record()['phoneHome'] === '22');
  assert.partialDeepStrictEqual(record(), { firstName: 'anna', lastName: 'bell', phone: '333', email: anna.email });

  await sam.tap('Socials');
  // A scheme other than that of a web page is turned away with a message when the link is tapped.
  await sam.fill('Instagram', 'javascript:alert(1)');
  await sam.tap('Open Instagram');
  await sam.see('This is no address of a web page.');

  await sam.tap('Change email');
  // Looked for inside the dialog, because the form behind it has text fields too.
  const newEmail = sam.page.getByRole('alertdialog').getByRole('textbox');
  // An address whose domain has no dot is refused, and the dialog stays open for another try.
  await newEmail.fill('anna@home');
  await sam.tap('Continue');
  await sam.see('Please enter a valid email address');
  await newEmail.fill('anna@home.example');
  await sam.tap('Continue');
  await until(() => record()['email'] === 'anna@home.example');

  const prospect = () => documents.read('users/ben')!;
  await documents.write([{ type: 'set', path: 'users/ben', data: { uid: 'ben', firstName: 'ben', noAuth: true } }]);
  await pat.open('#/controls/users/ben/detail');
  await pat.fill('Email ()', 'none');
  await pat.tap('Save email');
  await pat.see('Please enter a valid email address');
  // The refusal is on the screen by now, and nothing of the invalid value has been stored.
  assert.equal(prospect()['email'], undefined);
  await pat.fill('Email ()', 'ben@home.example');
  await pat.tap('Save email');
  await until(() => prospect()['email'] === 'ben@home.example');
  await pat.see('Not confirmed');
  await documents.write([{ type: 'set', path: 'users/eve', data: { uid: 'eve', firstName: 'eve', noAuth: true } }]);
  // Eve is given the address that Ben has just received. The message names him, so staff can tell
  // whose account it is.
  await pat.open('#/controls/users/eve/detail');
  await pat.fill('Email ()', 'ben@home.example');
  await pat.tap('Save email');
  await pat.see('There is already an account with the address ben@home.example, that of Ben.');
  await pat.expectProblem(/Failed.+409/);
  await pat.expectProblem(/that of Ben/);
  await pat.tap('OK');

  const { uid } = anna;
  const gold = { uid, status: 'active', subscribableTitle: 'Gold', subscribable: {}, subscribableId: 'gold' };
  // An active subscription and a booking one hour ahead, so that the warning before deletion has
  // both to mention.
  await documents.write([
    { type: 'set', path: 'subscriptions/gold', data: gold },
    { type: 'set', path: 'bookings/yoga', data: { uid, status: 'confirmed', startTime: new Date(Date.now() + 3600_000) } },
  ]);
  await sam.tap('Delete user');
  // The pattern allows any white space between the sentences, as they may stand on separate lines.
  await sam.see(/Their membership of “Gold” ends\.\s+A booking to come is cancelled\./);
  await sam.tap('Delete');
  await sam.see('Nobody');
  // Reading a path that no longer holds a document gives null, so the record itself is gone and
  // not just hidden from the list.
  assert.equal(documents.read(`users/${anna.uid}`), null);
});
