/*
 * Two journeys through automations as staff set them up in the browser, checked against the stored
 * documents. The first makes reminders for a bookable and follows them into a member's list, while
 * the booking behind them is written straight to the documents, moved and cancelled. The second
 * duplicates an automation, merges the original into the copy and then gives the copy a trigger by
 * hand. Each step relies on the screen that the one before has left.
 */
import assert from 'node:assert/strict';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate } from '#domain/automations';
import { bookablesPath, newBookable } from '#domain/bookables';
import { dateText, dayjs } from '#domain/dates';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { until } from './person.ts';

journey('staff have those who book an appointment reminded two hours before', async ({ business, person }) => {
  const { documents } = business;
  const massage = { ...newBookable(), id: 'massage', name: 'Massage', type: 'ongoing' };
  await documents.write([{ type: 'set', path: `${bookablesPath}/massage`, data: massage }]);

  const sam = await person('staff', { at: '#/bookables/manager/massage' });
  await sam.tap('Settings');
  await sam.tap('Reminders');
  await sam.tap('Add reminder');
  await sam.tap('Processes');
  // One round for each process. A press moves the slider by one of the chosen unit: one day to the
  // right reads as 24.00 hours after, two hours to the left as 2.00 hours before.
  for (const [counter, key, presses] of [
    ['days', 'ArrowRight', 1],
    ['hours', 'ArrowLeft', 2],
  ] as const) {
    // prettier-ignore
    await sam.tap('Add Process');
    await sam.tap('Send a push notification');
    await sam.see('asap after the booking start time.');
    await sam.tap(counter);
    const slider = sam.page.getByRole('slider');
    for (let i = 0; i < presses; i++) await slider.press(key);
    await sam.see(counter === 'days' ? '24.00 hours after the booking start time.' : '2.00 hours before the booking start time.');
    await sam.fill('Push title', counter === 'days' ? 'How was it?' : 'See you soon');
    await sam.tap('Add');
  }
  await sam.see('-120mins');
  await sam.tap('Add');
  await sam.see('Added autoprocess');

  const [rule] = documents.query({ collection: autoprocessorsPath, where: [], order: [] });
  assert.deepEqual(
    [rule!['name'], rule!['marker'], rule!['triggerTypes'], rule!['triggerFilterIds']],
    ['Massage autoreminder', 'autoreminder', ['booking'], ['massage']],
  );
  // In the order of their times, not in that of adding them: -2 * 60 = -120 stands before 24 * 60
  // = 1440.
  assert.deepEqual(
    rule!['processTemplates'].map(({ title, minsFromTrigger }: Record<string, unknown>) => [title, minsFromTrigger]),
    [
      ['See you soon', -120],
      ['How was it?', 1440],
    ],
  );

  // Who books finds it among their reminders. It moves with the booking, and goes with it.
  const anna = await person('member', { at: '#/myreminders' });
  await anna.see('None');
  const { uid } = business.accounts.find('member2@example.com')!;
  // Two days ahead at 15:00, so that the reminder, due at 13:00, is still to come at whatever hour
  // the test runs.
  const start = dayjs().add(2, 'day').startOf('day').hour(15);
  const booking = { id: 'b', uid, bookableId: 'massage', bookable: massage, bookableItem: { price: 0 }, status: 'confirmed' };
  await documents.write([{ type: 'set', path: 'bookings/b', data: { ...booking, startTime: start.toDate() } }]);
  await anna.see('Reminder: See you soon');
  await anna.see(dateText(start.hour(13).toDate()));
  // Only the start changes, from 15:00 to 16:00, which has to move the reminder from 13:00 to
  // 14:00.
  await documents.write([{ type: 'merge', path: 'bookings/b', data: { startTime: start.hour(16).toDate() } }]);
  await anna.see(dateText(start.hour(14).toDate()));
  // A reminder left over from the cancelled booking would keep the list from showing "None" again.
  await documents.write([{ type: 'merge', path: 'bookings/b', data: { status: 'cancelled' } }]);
  await anna.see('None');

  await sam.tap('Back');
  await sam.tap('Reminders');
  await sam.tap('Massage autoreminder');
  await sam.tap('Delete');
  await sam.tap('Delete');
  await sam.isAt('#/bookables/manager/massage');
  assert.equal(documents.read(`${autoprocessorsPath}/${rule!.id}`), null);
});

journey('a duplicated automation starts nothing yet, and merging says what becomes of the other one', async ({ business, person }) => {
  const { documents } = business;
  const processTemplates = [newProcessTemplate({ type: 'push', title: 'Welcome', minsFromTrigger: 60 })];
  const marker = 'autoreminder';
  await documents.write([
    put(`${autoprocessorsPath}/class`, newAutoprocessor({ name: 'Class', marker, triggerTypes: ['booking'], processTemplates })),
  ]);
  const sam = await person('staff', { at: '#/controls/autoprocess-manager', width: 1280 });
  await sam.tap('Reorder');
  await sam.tap('Duplicate');
  await sam.see('Class [duplicate]');
  await sam.see('No trigger · 1 step');
  // "Class" is part of both names, so the original is found as the row without the suffix of the
  // copy.
  const row = sam.page.locator('app-collection-rows .row').filter({ hasNotText: '[duplicate]' });
  await row.getByRole('button', { name: 'Merge' }).click();
  await sam.see('to merge "Class" into');
  await sam.tap('Class [duplicate]');
  await sam.see(/The triggers and steps of "Class \[duplicate\]" are replaced\. Who is in the middle of it gets none of its old steps/);
  // Searched within the alert, as the rows behind it have buttons of the same name.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Merge', exact: true }).click();
  await sam.see('Merged');

  // The copy got its id when it was made, so it is found as the one that isn't "class".
  const copy = documents.query({ collection: autoprocessorsPath, where: [], order: [] }).find(({ id }) => id !== 'class')!;
  // Merging must not bring the trigger along: with "booking" in both, each booking would start the
  // same steps twice.
  assert.deepEqual(copy['triggerTypes'], [], 'nobody gets everything twice');
  await sam.open(`#/controls/autoprocess-manager/${copy.id}`);
  await sam.tap('Triggers');
  await sam.page.getByRole('button', { name: /^Trigger type/ }).click();
  await sam.tap('booking start');
  await sam.tap('Done');
  await sam.tap('Save');
  // No text on the screen is awaited after "Save", so the document itself is asked until it has
  // the trigger.
  await until(() => documents.read(`${autoprocessorsPath}/${copy.id}`)!['triggerTypes'].includes('booking'));
});
