/*
 * Follows what is kept of a bookable after it is deleted: a record under `formerBookablesPath`,
 * there while bookings of it remain outside the archive. The first test deletes, archives,
 * restores and puts back, and looks at the records after each step. The second opens one data
 * directory twice, to see that a start adds records that are missing without reminding anybody of
 * what is gone.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { bookablesPath, formerBookablesPath, itemsOf } from '#domain/bookables';
import type { Owned } from '#domain/copies';
import { archiveCopies, restoreCopies } from '../../app/core/update-copies.ts';
import { put, testBusiness } from '../../tests/business.ts';
import { openStudio } from '../../tests/open-studio.ts';
import { hour, later } from '../../tests/studio.ts';
import { allDone, sent } from '../../tests/wait-for-jobs.ts';
import type { Documents } from '../business.ts';

const former = (documents: Documents) => documents.query({ collection: formerBookablesPath, where: [], order: [] });
const remove = (path: string) => ({ type: 'delete', path }) as const;
const [yoga, advice] = ['yoga', 'advice'].map((id) => `${bookablesPath}/${id}`) as [string, string];
/**
 * Begins an hour after the class, so the two reminders differ: 6:00 PM and 7:00 PM.
 */
const talk = { bookableId: 'advice', bookableItemId: 'talk', bookableItem: { price: 0 }, startTime: new Date(later.getTime() + hour) };

test('who has booked what was deleted is reminded, and staff find them until they are archived', async () => {
  await using business = await openStudio();
  const { booking, change, connect, documents, member, news, store, until } = business;
  const [anna, sam] = [await member(), connect(await member('manager')).business];
  await change('yoga', ['inappPayment', 'optional']);
  const class_ = await store(anna, booking(anna));
  await store(anna, booking(anna, talk));
  await news();
  const kept = documents.read(yoga)!;
  // Both go while anna's bookings are still to come, so each leaves a record with its name and
  // type but without items.
  await documents.write([yoga, advice].map(remove));
  assert.deepEqual(
    former(documents).map((one) => [one['name'], one['type'], itemsOf(one)]),
    [['advice', 'ongoing', []], ['yoga', 'recurring', []]],
  ); // prettier-ignore
  await until(talk.startTime);
  assert.deepEqual(await news(), ['yoga - mon begins at 6:00 PM on Wed 9 Jan.', 'advice - talk begins at 7:00 PM on Wed 9 Jan.']);

  const ids = () => former(documents).map(({ id }) => id);
  // Archiving anna's booking isn't enough to drop yoga, because `eight` is a booking of it, too.
  // Once that is deleted the record goes, and restoring hers brings it back.
  await archiveCopies(sam, 'bookings', class_ as Owned);
  assert.deepEqual(ids(), ['advice', 'yoga'], 'somebody else has booked it, too');
  await documents.write([remove('bookings/eight')]);
  assert.deepEqual(ids(), ['advice']);
  await restoreCopies(sam, 'bookings', class_ as Owned);
  assert.deepEqual(ids(), ['advice', 'yoga']);
  // With the bookable itself back, its record goes although anna's booking is still there.
  await documents.write([put(yoga, kept)]);
  assert.deepEqual(ids(), ['advice']);
});

test('staff find bookings of what was deleted by an earlier version, too, but nobody is reminded of it', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'former-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  // The first business is closed when this function returns, before the second opens the same
  // directory. Its clock is passed on, so that time continues from there.
  const { clock } = await (async () => {
    await using before = await openStudio({ dataDir });
    const { booking, change, db, documents, item, member, store } = before;
    const anna = await member();
    const dates = ['mon', 'tue'].map((id) => ({ ...item('yoga'), id, name: id }));
    await change('yoga', ['inappPayment', 'optional'], ['recurringOptions.bookableItems', dates]);
    const processTemplates = [newProcessTemplate({ type: 'push', title: 'Hi', message: 'How was it?', minsFromTrigger: 120 })];
    await documents.write([put('autoprocessors/a', newAutoprocessor({ triggerTypes: ['booking'], processTemplates }))]);
    // Three bookings: one of advice, which is deleted, one of the date that is taken out of yoga,
    // and one of `tue`, which stays.
    for (const more of [talk, {}, { bookableItemId: 'tue' }]) await store(anna, booking(anna, more));
    await before.done();
    await documents.write([remove(advice)]);
    await change('yoga', ['recurringOptions.bookableItems', [dates[1]]]);
    // as earlier versions have left it
    await documents.write([remove(`${formerBookablesPath}/advice`)]);
    // Without this row the next start goes through the bookings again and puts back the record
    // deleted above.
    db.exec("DELETE FROM seeded WHERE name = 'bookings:of what was deleted'");
    return before;
  })();
  await using business = await testBusiness({ dataDir }, clock);
  assert.deepEqual(former(business.documents).map(({ id, name }) => [id, name]), [['advice', 'advice']]); // prettier-ignore
  const earlier = sent(business).length;
  // An hour before the class, at its start and four hours after, which leaves time for the message
  // set to 120 minutes. `move` takes seconds, hence the division by 1000.
  for (const hours of [-1, 0, 4]) {
    clock.move({ seconds: (later.getTime() + hours * hour - clock.now().getTime()) / 1000 });
    await allDone(business);
  }
  // Only the first line of each text counts, and only what was sent since the second start.
  const said = sent(business).slice(earlier).map((message) => 'text' in message && message.text.split('\n')[0]); // prettier-ignore
  assert.deepEqual(said, ['yoga - tue begins at 6:00 PM on Wed 9 Jan.', 'How was it?'], 'of the one that is still there');
});
