/*
 * Brings lists of people in through the import screen and checks the accounts, user records,
 * segments and roles that result. Each test hands a CSV to the file chooser, matches columns or
 * options by tapping, runs the import and compares the store with the list row by row. Several
 * rows may mean the same person, by address or by phone, and people may exist beforehand, so much
 * of the checking is about who is merged with whom and which fields survive. Imports are run again
 * on the same screen to show that a repeat adds nobody.
 */
import assert from 'node:assert/strict';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { newSegment, segmentsPath } from '#domain/segments';
import { journey } from './browser.ts';
import type { OpenBusiness } from './person.ts';

/**
 * Eleven rows follow the heading, the blank one included. Mary appears twice by address in
 * different case, Ben twice by phone in different notation, and four rows share the number 0412
 * 345 678 without being one person. The last row has no usable address.
 */
const list = `firstName,lastName,email,phone,Regular
Mary Ann,Van Dyke,Mary@Example.com,0412 345 678,TRUE
,Solo,solo@example.com,(02) 9000 1111,true
Ben,Lee,,0413 000 111,TRUE
Ben,Lee,ben@example.com,+61413000111,
Mary,Other,mary@example.com,,

New,Name,member1@example.com,0414 000 222,TRUE
Kim,Van Dyke,kim@example.com,0412 345 678,
Tom,Van Dyke,,0412 345 678,
,,family@example.com,0412 345 678,
Bad,Address,no address,,`;

const people = ({ business: { documents } }: OpenBusiness) => documents.query({ collection: 'users', where: [], order: [] });

journey('staff bring in the list of their last system, twice', async ({ business, person }) => {
  const { documents, accounts } = business.business;
  const { uid } = await business.member();
  await documents.write([
    { type: 'set', path: `${segmentsPath}/reg`, data: newSegment({ id: 'reg', name: 'regulars' }) },
    { type: 'merge', path: `users/${uid}`, data: { firstName: 'anna', lastName: 'bell' } },
  ]);
  const sam = await person('staff', { at: '#/controls/users/import', width: 1280 });
  // Taken after the member and Sam are set up, so that the difference later is what the import has
  // added.
  const before = people(business).length;
  // Reads the label of the icon in each row's first cell, from top to bottom. It does not wait, so
  // the outcome of the import has to be on the screen before it is called.
  const marks = async (...expected: string[]) => {
    const cells = sam.page.locator('tbody tr td:first-child');
    assert.deepEqual(
      await cells.locator('ion-icon').evaluateAll((icons) => icons.map((icon) => icon.getAttribute('aria-label'))),
      expected,
    );
  };

  await sam.tap('Multiple');
  // The wait starts before the tap and is awaited after it; started later, it could miss the
  // event.
  const chooser = sam.page.waitForEvent('filechooser');
  await sam.tap('Select CSV');
  await (await chooser).setFiles({ name: 'people.csv', mimeType: 'text/csv', buffer: Buffer.from(list) });
  await sam.tap('Regular');
  await sam.see('"Regulars" grouper');
  assert.equal(await sam.page.getByText('"Manager" grouper').count(), 0, 'who gives no roles is offered none');
  await sam.tap('"Regulars" grouper');
  await sam.tap('Options');
  // Local numbers get the country code in place of the leading zero: 0412 345 678 becomes
  // +61412345678. This also lets Ben's two spellings meet.
  await sam.tap('Repair the phone numbers');
  await sam.see('+61412345678');
  await sam.fill('New group all', 'From the old system');
  await sam.tap('Import');
  await sam.see('1 of 11 rows failed. Each of them says why.');
  await sam.expectProblem(/400/);
  await sam.expectProblem(/look like an email address/);
  await sam.tap('OK');
  await sam.see("That doesn't look like an email address.");
  // One mark per row, in the order of the list. Rows four and five repeat Ben and Mary from above,
  // and row seven is the existing member; the blank row counts as neither done nor failed.
  await marks(
    'Imported',
    'Imported',
    'Imported',
    'Was here already',
    'Was here already',
    'Empty',
    'Was here already',
    'Imported',
    'Imported',
    'Imported',
    'Failed',
  );

  const [all] = documents.query({
    collection: segmentsPath,
    where: [{ field: 'name', op: '==', value: 'From the old system' }],
    order: [],
  });
  // Goes from the address to the account and from there to the user record, so it also proves that
  // both carry the same id. It throws if there is no account.
  const found = (email: string) => documents.read(`users/${accounts.find(email)!.uid}`)!;
  // Reads the segments kept under the person, by name and in no set order, which is why longer
  // lists are sorted before they are compared.
  const groupsOf = ({ id }: { id?: string }) =>
    documents.query({ collection: `users/${id}/groups`, where: [], order: [] }).map(({ name }) => name);
  // A family shares one number
  assert.equal(found('kim@example.com')['phone'], '+61412345678');
  assert.equal(found('family@example.com')['firstName'], null, 'it could be the address of any of them');
  const [mary, solo, anna] = [found('mary@example.com'), found('solo@example.com'), documents.read(`users/${uid}`)!];
  // Ben is looked up by phone because his first row had no address. Finding him under his
  // account's id below shows that the second row completed the same record.
  const [ben] = documents.query({ collection: 'users', where: [{ field: 'phone', op: '==', value: '+61413000111' }], order: [] });
  // Names are stored in lower case. The later row "Mary Other" had the same address, yet the names
  // from the first row stay.
  assert.partialDeepStrictEqual(mary, {
    firstName: 'mary ann',
    lastName: 'van dyke',
    phone: '+61412345678',
    passwordUnknown: true,
    source: 'csv',
  });
  // An empty first name becomes null, and brackets and spaces go: (02) 9000 1111 turns into
  // +61290001111.
  assert.partialDeepStrictEqual(solo, { firstName: null, lastName: 'solo', phone: '+61290001111' });
  assert.partialDeepStrictEqual(ben, { firstName: 'ben', lastName: 'lee', noAuth: false, source: 'import' });
  assert.equal(accounts.find('ben@example.com')?.uid, ben!['id'], 'his address is on another line');
  // The row says "New Name", but names that are already there win; only the phone is taken from
  // the list.
  assert.partialDeepStrictEqual(anna, { firstName: 'anna', lastName: 'bell', phone: '+61414000222' });
  for (const one of [mary, ben!, anna]) assert.deepEqual(groupsOf(one).sort(), ['From the old system', 'regulars']);
  // His row says "true" in small letters, and he is not in "regulars"; the rows that say "TRUE"
  // are.
  assert.deepEqual(groupsOf(solo), ['From the old system']);
  assert.ok(all);
  // Six new people: Mary, Solo, Ben, Kim, Tom and the family address. The shared number did not
  // fold the last three into Mary.
  assert.equal(people(business).length, before + 6);

  // The list is still loaded, so the same rows run against the people they have just made.
  await sam.tap('Import');
  await sam.see('1 of 11 rows failed. Each of them says why.');
  await sam.expectProblem(/400/);
  await sam.expectProblem(/look like an email address/);
  await sam.tap('OK');
  const known = 'Was here already';
  await marks(known, known, known, known, known, 'Empty', known, known, known, known, 'Failed');
  assert.equal(people(business).length, before + 6);
  // The second run finds the segment by its name and uses it again.
  assert.equal(documents.query({ collection: segmentsPath, where: [], order: [] }).filter(({ name }) => name === all!['name']).length, 1);
});

journey('whom a lost connection has cut off is in the segment of the list after the next try', async ({ business, person }) => {
  const anna = await business.member();
  const sam = await person('staff', { at: '#/controls/users/import', width: 1280 });
  await sam.tap('Multiple');
  const chooser = sam.page.waitForEvent('filechooser');
  await sam.tap('Select CSV');
  // Anna has an account before the import, the other two do not. That difference decides the
  // segments at the end.
  const buffer = Buffer.from(`firstName,email\nAnna,${anna.email}\nMary,mary@example.com\nBen,ben@example.com`);
  await (await chooser).setFiles({ name: 'people.csv', mimeType: 'text/csv', buffer });
  await sam.tap('Options');
  await sam.fill('New group all', 'Old list');
  await sam.tap('Update existing');
  // The server creates the account while the browser sees a failure, so the screen cannot know
  // whether the person exists.
  await sam.page.route('**/create_user', async (route) => {
    // Only the answer is lost
    await route.fetch();
    await route.abort();
  });
  await sam.tap('Import');
  await sam.see('Import stopped');
  // Three problems are expected, and either text may come at each turn, because their order is not
  // fixed.
  for (let problem = 0; problem < 3; problem++) await sam.expectProblem(/ERR_FAILED|Nobody knows yet/);
  await sam.tap('OK');
  // The next try has to reach the server normally. It meets at least one person whom the
  // interrupted run has already created.
  await sam.page.unroute('**/create_user');
  await sam.tap('Import');
  await sam.see('Import complete');
  const { accounts, documents } = business.business;
  const groupsOf = (email: string) =>
    documents.query({ collection: `users/${accounts.find(email)!.uid}/groups`, where: [], order: [] }).map(({ name }) => name);
  // Mary and Ben are in the segment although the first run broke off. Anna was there before the
  // list came, and stays out of it.
  assert.deepEqual([anna.email, 'mary@example.com', 'ben@example.com'].map(groupsOf), [[], ['Old list'], ['Old list']]);
});

journey('a list from a spreadsheet mends the names that an earlier one had garbled, and no others', async ({ business, person }) => {
  const { accounts, documents } = business.business;
  // Gives a user as an earlier import would have left them, without a sign-in. `own` is spread
  // last, so a phone given there replaces the null.
  const came = (id: string, own: object) => ({
    id,
    uid: id,
    noAuth: true,
    import: true,
    source: 'import',
    email: null,
    phone: null,
    ...own,
  });
  const known: Record<string, object> = {
    lea: { firstName: 'l\ufffda', lastName: 'm\ufffdller', phone: '+41791234567' },
    zoe: { firstName: 'zo\ufffd', lastName: 'bell', phone: '+41791234568' },
    // Nobody can say which of them is meant
    jorg: { firstName: 'j\ufffdrg', phone: '+41791234569' },
    jurg: { firstName: 'j\ufffdrg', phone: '+41791234569' },
  };
  await documents.write([
    ...Object.entries(known).map(([id, own]) => ({ type: 'set', path: `users/${id}`, data: came(id, own) }) as const),
  ]);
  const { uid } = await business.member();
  // A member with an account and a damaged first name, but a sound last name that differs from the
  // one in the list.
  await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName: 'ann\ufffd', lastName: 'own' } }]);
  const lines = [
    'Vorname;Nachname;Mail;Telefon',
    'Léa;Müller;;+41791234567',
    'Zoë;Bell;zoe@example.com;+41791234568',
    'Jörg;;;+41791234569',
    'Anné;Other;member1@example.com;',
  ];

  const sam = await person('staff', { at: '#/controls/users/import', width: 1280 });
  // Work that follows from the setup is finished before the rule exists, so those earlier changes
  // cannot set it off.
  await documents.settled();
  const hello = newProcessTemplate({ type: 'push', title: 'Free class', minsFromTrigger: 60 });
  // The rule would react both to a new user and to somebody joining a segment, and the import
  // below does the latter for its people. Its message is due 60 minutes after the trigger, so a
  // start would leave a reminder behind.
  const rule = newAutoprocessor({ triggerTypes: ['new_user', 'segment'], segmentOperator: 'add', processTemplates: [hello] });
  await documents.write([{ type: 'set', path: `${autoprocessorsPath}/new`, data: rule }]);
  const choose = async (buffer: Buffer) => {
    const chooser = sam.page.waitForEvent('filechooser');
    await sam.tap('Select CSV');
    await (await chooser).setFiles({ name: 'people.csv', mimeType: 'text/csv', buffer });
  };
  await sam.tap('Multiple');
  // This file is valid UTF-8 but already contains the replacement character, so its names are lost
  // and it is turned down with an example.
  await choose(Buffer.from('name\nL\ufffda M\ufffdller'));
  await sam.see('as in “L\ufffda M\ufffdller”');
  await sam.tap('OK');
  // In Latin-1 "é" is a single byte that is not valid UTF-8 here. The names come out right only if
  // the import notices the encoding.
  await choose(Buffer.from(lines.join('\r\n'), 'latin1'));
  await sam.see('The email addresses are needed.');
  // The German headings are not matched by themselves, so each column is assigned by hand. They
  // are tapped in capitals, as the screen shows them.
  for (const [heading, key] of [
    ['Vorname', 'First name'],
    ['Nachname', 'Last name'],
    ['Mail', 'Email'],
    ['Telefon', 'Phone'],
  ] as const) {
    await sam.tap(heading.toUpperCase());
    await sam.tap(key);
  }
  await sam.tap('Options');
  await sam.fill('New group all', 'Old list');
  await sam.tap('Import');
  await sam.see('Import complete');

  const names = (id: string) => ['firstName', 'lastName'].map((field) => documents.read(`users/${id}`)![field]);
  assert.deepEqual(['lea', 'zoe', 'jorg', 'jurg', uid].map(names), [
    ['léa', 'müller'],
    ['zoë', 'bell'],
    ['j\ufffdrg', undefined],
    ['j\ufffdrg', undefined],
    ['anné', 'own'],
  ]);
  // The account made for her address takes the id of her existing record, so she is not split in
  // two.
  assert.equal(accounts.find('zoe@example.com')?.uid, 'zoe');
  // An empty list of reminders proves something only when all the work that follows the import is
  // done.
  await documents.settled();
  assert.deepEqual(documents.paths({ collection: 'reminders', group: true, where: [], order: [] }), [], 'no automation has started');
});

journey('a manager brings in new staff with one password, and says whom of them they know', async ({ business, person }) => {
  const { accounts } = business.business;
  // Anybody can sign up with these
  const [thief, tom] = [await business.member(), await business.member()];
  const mia = await person('manager', { at: '#/controls/users/import', width: 1280 });
  await mia.tap('Multiple');
  const chooser = mia.page.waitForEvent('filechooser');
  await mia.tap('Select CSV');
  // All but Eve are marked for the team. Sam and Sue are new, the last two rows are people who had
  // signed up themselves.
  const buffer = Buffer.from(
    'email,Team\nsam@example.com,TRUE\nsue@example.com,TRUE\neve@example.com,\n' + `${thief.email},TRUE\n${tom.email},TRUE`,
  );
  await (await chooser).setFiles({ name: 'team.csv', mimeType: 'text/csv', buffer });
  await mia.tap('Team');
  await mia.tap('"Staff" grouper');
  await mia.tap('Import');
  await mia.fill('Password', 'secret');
  await mia.tap('Continue');
  await mia.see('Do you know them?');
  // Only Tom is confirmed; the other existing member is left unticked although his row says TRUE.
  await mia.tap(tom.email);
  await mia.tap('Give role');
  await mia.see('Import complete');
  // Roles are read from the accounts in the order of the list. The new accounts have theirs
  // without being asked about, and the unconfirmed member has none.
  const roles = ['sam@example.com', 'sue@example.com', 'eve@example.com', thief.email, tom.email].map((email) =>
    accounts.rolesOf(accounts.find(email)!.uid),
  );
  assert.deepEqual(roles, [['staff'], ['staff'], [], [], ['staff']]);
});

journey('staff add one person, and find the one who was there already', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/controls/users/import' });
  await sam.fill('Email', 'Eve@Example.com');
  await sam.fill('Display name', 'Eve Van Dyke');
  await sam.fill('Phone number', '0412 345 678');
  // Five characters, one too few. The form keeps its other values after the refusal, so only the
  // password is typed again.
  await sam.fill('Password', 'short');
  await sam.tap('Add');
  await sam.see('An error occurred');
  await sam.expectProblem(/400/);
  await sam.expectProblem(/at least 6 characters/);
  await sam.fill('Password', 'long enough');
  await sam.tap('Add');
  // The form empties its address field once the person is added, which is the sign that signing in
  // can be tried.
  await sam.page.waitForFunction(() => !document.querySelector<HTMLInputElement>('input[type=email]')!.value);
  // Signing in with the lower-case address shows that the case typed by staff does not matter and
  // that the chosen password works.
  const { uid } = await business.signIn({ email: 'eve@example.com', password: 'long enough' });
  // The display name is split after its first word. The phone stays as typed, since no repair was
  // asked for, and the password counts as known because staff chose it.
  assert.partialDeepStrictEqual(business.documents.read(`users/${uid}`), {
    firstName: 'eve',
    lastName: 'van dyke',
    phone: '0412 345 678',
    passwordUnknown: false,
    source: 'import',
  });

  // The address is taken, so instead of an error or a second person the screen leads to the
  // existing one.
  await sam.fill('Email', 'eve@example.com');
  await sam.tap('Add');
  await sam.isAt(`#/controls/users/${uid}`);
  await sam.see('nobody has confirmed that it is theirs');
});
