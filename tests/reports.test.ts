/*
 * Fills the archives of bookings and form submissions directly, then reads the reports on them in
 * a browser. The bookings have amounts that can be added up by hand, which the totals, the list
 * and the downloaded file must agree on. The submissions come in numbers large enough to need
 * several reads, and one journey makes a later read fail to see what staff are told. The records
 * are all dated from yesterday unless a journey gives its own time, so a search finds them.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import type { Data, Write } from '#domain/documents';
import { decode, encode } from '#domain/encoding';
import { firstLocation } from '../server/seed/documents.ts';
import { journey } from './browser.ts';
import { until } from './person.ts';

const yesterday = new Date(Date.now() - 24 * 3600_000);

/**
 * What is given in `own` replaces the defaults, as it is spread last. With `paymentAmount` null,
 * the report counts the price of the item, which is 20.
 */
const archived = (id: string, own: object = {}) => ({
  id,
  uid: null,
  firstName: 'anna',
  lastName: 'bell',
  email: 'a@b.c',
  location: firstLocation,
  archived: true,
  bookableId: 'yoga',
  bookableName: 'yoga',
  bookableItemId: 'mat',
  number: 1,
  status: 'confirmed',
  cancelledBy: null,
  bookable: { id: 'yoga', name: 'yoga', gst: 'inclusive' },
  bookableItem: { id: 'mat', name: 'mat', price: 20 },
  startTime: yesterday,
  endTime: yesterday,
  sentAt: yesterday,
  redeemed: false,
  paid: true,
  paidAt: yesterday,
  paymentMethod: 'stripe',
  paymentIntentId: 'pi_1',
  paymentAmount: null,
  refundedAmount: 0,
  activeDiscountCode: null,
  ...own,
});
const into = (collection: string, ...records: { id: string }[]): Write[] =>
  records.map((data) => ({ type: 'set', path: `${collection}/${data.id}`, data }));

journey('the owner sees what bookings brought in, takes one back from the archive, and has the rest as a file', async (start) => {
  const { documents } = start.business;
  const anna = await start.business.member();
  const back = archived('back', { uid: anna.uid, paymentAmount: 110, refundedAmount: 10 });
  // Four of these count in the report. The one from 2020 is outside the period, and the open one
  // is only mentioned as not archived yet.
  await documents.write([
    ...into('bookingsArchive', back, archived('one'), archived('two'), archived('three')),
    ...into('bookingsArchive', archived('old', { startTime: new Date(2020, 0) })),
    ...into(`users/${anna.uid}/bookings`, back),
    ...into('bookings', archived('open', { archived: false })),
  ]);
  const mia = await start.person('owner', { at: '#/bookings/report' });
  await mia.tap('Search');
  await mia.tap('Table');
  // Gross is 110 + 3 * 20 = 170, and net is 10 less for the refund. GST is included in the price,
  // so it is an eleventh: 160 / 11 = 14.55.
  for (const figure of ['gross: $170', 'net: $160', 'GST: $14.55']) await mia.see(figure);
  await mia.tap('List');
  await mia.see('Stripe (4)');
  await mia.see(/Bookings of this period that aren’t archived yet.*: 1/);
  await mia.tap('Download');
  await mia.see('4 pieces of source data available');
  // The wait starts before the tap, as a download that began earlier than the wait would be
  // missed.
  const waiting = mia.page.waitForEvent('download');
  await mia.tap('Download');
  const file = await waiting;
  assert.equal(file.suggestedFilename(), 'Bookings.csv');
  // Rows are parted by CRLF. A line break at the end of the file would give one more, empty row
  // and fail the comparison below.
  const [head, first, ...others] = (await readFile(await file.path(), 'utf8')).split('\r\n');
  assert.equal(
    head,
    'first_name,last_name,email,bookable,item,price,price_paid,refunded,tax,payment_method,number,start_time,end_time,currency',
  );
  // Columns 6 to 8 are price_paid, refunded and tax. The rows are sorted by the price paid, so
  // their order in the file doesn't matter. Tax is taken after the refund: (110 - 10) / 11 = 9.09.
  const paid = [first, ...others].map((line) => line!.split(',').slice(6, 9).map(Number));
  assert.deepEqual(paid.toSorted((a, b) => b[0]! - a[0]!), [[110, 10, 9.09], [20, 0, 1.82], [20, 0, 1.82], [20, 0, 1.82]]); // prettier-ignore
  await mia.page.goBack();

  await mia.tap('Paid: $110');
  await mia.tap('Unarchive');
  await mia.see('Stripe (3)');
  // The same booking is looked up in three places. Once it is back, the business and the member
  // both have it as not archived, and the archive has nothing, which reads as undefined.
  const copies = () =>
    ['bookings', `users/${anna.uid}/bookings`, 'bookingsArchive'].map((path) => documents.read(`${path}/back`)?.['archived']);
  assert.deepEqual(copies(), [false, false, undefined]);
});

journey('an archive of many thousands is read bit by bit, and only what is in view is drawn', async ({ business, person }) => {
  // Six writes of 500 give s0 to s2999.
  for (let from = 0; from < 3000; from += 500) {
    await business.documents.write(into('formSubmissionArchive', ...Array.from({ length: 500 }, (_, i) => submission(from + i))));
  }
  const sam = await person('staff', { at: '#/reports/forms' });
  await sam.tap('Search');
  await sam.see('Submissions: 3000');
  assert.ok((await sam.page.locator('app-rows-in-view app-list-row').count()) < 60);
  // Written after the search, so the count can only change if the open report follows the
  // collection.
  await business.documents.write(into('formSubmissionArchive', submission(3000)));
  await sam.see('Submissions: 3001');
});

journey('staff hear how much is missing before they take half a report for all of it', async ({ business, person }) => {
  await business.documents.write(into('formSubmissionArchive', ...Array.from({ length: 510 }, (_, i) => submission(i))));
  const sam = await person('staff', { at: '#/reports/forms' });
  // Stands between the app and the server. A `get` with a `start` asks for a further part, and
  // gets an error under its own `n`; other messages from the app are passed on by hand, since a
  // handler ends the automatic forwarding. The first 500 therefore arrive and the last 10 don't.
  await sam.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    app.onMessage((message) => {
      const { type, n, what } = decode(String(message)) as Data;
      if (type === 'get' && what.start) app.send(encode({ n, error: { code: 'failed', message: 'The disk is slow.' } }));
      else backend.send(message);
    });
  });
  const opened = new Date();
  // Only sockets opened after the route was set go through it, so the page has to connect anew.
  await sam.page.reload();
  await sam.tap('Search');
  await sam.see('The disk is slow.');
  await sam.tap('Download');
  await sam.see('Only 500 of 510 are here. Take these?');
  await sam.tap('Take these');
  await sam.see('500 pieces of source data available');

  // The app from a store can't keep a file. Before it passes for one, it has told as a browser how messages reach it
  const { uid } = business.accounts.find('member1@example.com')!;
  // Only a token newer than the reload counts; one from the first visit would end the wait too
  // early.
  const told = { collection: `users/${uid}/pushTokens`, where: [{ field: 'time', op: '>' as const, value: opened }], order: [] };
  await until(() => business.documents.query(told).length > 0);
  await sam.page.evaluate(() => void (window as unknown as { Ionic: { platforms: string[] } }).Ionic.platforms.push('capacitor'));
  await sam.page.goBack();
  await sam.tap('Download');
  await sam.see('A file needs a browser');
});

/**
 * Each place is a millisecond later than the one before, so no two submissions share a time.
 */
const submission = (place: number) => ({
  id: `s${place}`,
  name: `person ${place}`,
  email: 'a@b.c',
  status: 'new',
  profileImage: null,
  archived: true,
  submissionTime: new Date(yesterday.getTime() + place),
  form: { id: 'f', name: 'intake', items: [] },
  formId: 'f',
});
