/*
 * Plays reminders and recurring notes through a browser as members and a guest meet them, and
 * compares the stored documents with what the screen says. The journeys get a business, whose
 * documents and clock they reach directly, and people who tap, fill and read. Waiting for a text
 * or for the state of a button is itself a check, so a step relies on the screen that the one
 * before it has left.
 */
import assert from 'node:assert/strict';
import { sendingPath, twilioPath } from '#domain/integrations';
import { remindersPath } from '#domain/reminders';
import { journey } from './browser.ts';
import { withDevice } from './person.ts';

journey('a member sets a reminder for tomorrow, gets it at that time, and finds none left', async ({ business, person }) => {
  const { clock, documents } = business;
  const anna = await person('member', { at: '#/myreminders', zone: 'Australia/Brisbane' });
  await anna.see('None');
  await anna.tap('Add');
  await anna.fill('Title', 'Drink a glass of water');
  // Brisbane is ten hours ahead of UTC all year, so 10 + 24 hours are added and the date is read
  // in UTC. At 15:00 UTC on 1 May it is 01:00 on 2 May there; 34 hours later the UTC date is 3
  // May, which is her tomorrow.
  const tomorrow = new Date(Date.now() + (10 + 24) * 60 * 60 * 1000).toISOString().slice(0, 10);
  await anna.fill('Time', `${tomorrow}T09:07`);
  await anna.page.getByRole('img', { name: 'The minutes go by steps of 5' }).waitFor();
  await anna.fill('Time', `${tomorrow}T09:05`);
  await anna.tap('Add');
  await anna.see('Reminder: Drink a glass of water');

  const uid = await withDevice(business);
  const [reminder] = documents.query({ collection: remindersPath(uid), where: [], order: [] });
  // The offset is written out, so the expected moment doesn't depend on the zone of the machine
  // that runs the test.
  const due = new Date(`${tomorrow}T09:05+10:00`);
  // 09:05 in Brisbane is 23:05 UTC of the day before, and the stored text has no leading zeros,
  // hence 23:5.
  assert.deepEqual([reminder?.['hhmmutc'], reminder?.['time']], ['23:5', due]);

  await anna.tap('Reminder: Drink a glass of water');
  await anna.fill('Message', 'Before the class');
  await anna.tap('Save');
  await anna.seeNoMore('Message');
  await anna.open('#/profile');
  await anna.readsSlowly();
  clock.moveTo(due);
  // The message was added after the first save, so seeing it proves that the edit counts too.
  await anna.see('Before the class');
  await anna.tap('Open');
  await anna.isAt('#/myreminders');
  await anna.see('None');
});

journey('who can’t be reached while the app is closed reads so while setting a reminder', async ({ business, person }) => {
  await business.documents.write([{ type: 'set', path: sendingPath, data: { email: true, sms: false } }]);
  const anna = await person('member', { at: '#/myreminders' });
  await anna.tap('Add');
  await anna.see('This doesn’t reach you yet while the app is closed.');
  await anna.see('Confirm your address');
  // The device is registered while the form is open: the warning has to go without a reload.
  const device = `users/${await withDevice(business)}/pushTokens/phone`;
  await business.documents.write([{ type: 'set', path: device, data: { token: 'phone', time: new Date() } }]);
  await anna.seeNoMore('This doesn’t reach you yet');
});

journey('a member has a note written every Monday, and a guest signs in first', async ({ business, person }) => {
  const guest = await person('guest', { at: '#/addnoterecurring/x' });
  await guest.isAt('#/sign');

  const anna = await person('member', { at: '#/myrecurringnotes' });
  await anna.tap('Add');
  await anna.fill('Note title', 'Weight');
  await anna.tap('Weekly');
  await anna.tap('Day');
  await anna.tap('monday');
  await anna.seeDisabled('Add'); // it has no time yet
  await anna.fill('Time', '08:30');
  await anna.fill('Limit occurrences', '2');
  await anna.tap('Add');
  await anna.see('recurring: weekly');
  await anna.tap('Note: Weight');
  // Monday reads as 1, and 08:30 loses its leading zero.
  await anna.see('weekly: 1 - 8:30');
  await anna.fill('Title', '');
  // The notes have to have a name
  await anna.page.getByRole('button', { name: 'Save', disabled: true }).waitFor();
  await anna.tap('Delete');
  await anna.tap('Delete');
  await anna.see('None');
  // A group query takes in the collections of this name under any parent, so a leftover of any
  // member would show.
  assert.deepEqual(business.documents.query({ collection: 'reminders', group: true, where: [], order: [] }), []);
});

journey(
  'who writes a reminder that is too long for a text message reads so, with the business’s own words counted',
  async ({ business, person }) => {
    const texts = { accountSid: 'AC1', authToken: 'token', fromNumber: '+1', messagePrefix: 'Studio:' };
    await business.documents.write([{ type: 'set', path: twilioPath, data: texts }]);
    const anna = await person('member', { at: '#/myreminders' });
    await anna.tap('Add');
    await anna.tap('Text');
    await anna.fill('Title', 'Water');
    await anna.fill('Message', 'x'.repeat(1600));
    await anna.page.getByRole('img', { name: 'Too long for a text message, by 14 characters' }).waitFor();
    await anna.seeDisabled('Add');
    // With 1600 characters it was 14 too long, so 1600 - 14 = 1586 is the longest message that
    // fits beside this title and prefix.
    await anna.fill('Message', 'x'.repeat(1586));
    await anna.page.getByRole('button', { name: 'Add', disabled: false }).waitFor();
  },
);
