/*
 * Plays whole journeys of staff, members and guests in a browser and checks notifications from
 * both sides: what the screens say and what the documents of the business hold. Documents written
 * straight from a test stand for what happens elsewhere, such as a push going out or a message
 * arriving while the app is closed, and the screens have to follow. Steps run strictly in order,
 * since a check often relies on something having been seen or stored just before it. Where a
 * record appears without a visible sign, the tests poll for it instead of looking once.
 */
import assert from 'node:assert/strict';
import { dateText } from '#domain/dates';
import { type NotificationRecord, newNotification, newsPath } from '#domain/notifications';
import { emailPath } from '#domain/integrations';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { until, withDevice } from './person.ts';
import { playMessageServices } from './outside-services.ts';

const day = 24 * 60 * 60 * 1000;

journey('staff plan a push for nine in the morning, edit it while it goes out, and then send a mail', async ({ business, person }) => {
  const { documents } = business;
  const news = () => documents.query({ collection: newsPath, where: [], order: [{ field: 'date', direction: 'asc' }] }) as unknown[];
  // Gives the last record by ascending date, read afresh at each call. While the push is the sole
  // record it returns that one, and after the mail has gone out it returns the mail.
  const only = () => news().at(-1) as NotificationRecord;
  // Johannesburg is two hours ahead of UTC all year, without summer time. So nine o'clock there is
  // 07:00 UTC on whatever date the test runs.
  const sam = await person('staff', { at: '#/controls/marketing', zone: 'Africa/Johannesburg' });
  await sam.tap('PUSH');
  await sam.fill('Title', 'Summer party');
  await sam.tap('Send');
  await sam.see('Enter a body');
  await sam.fill('Body', 'On Friday at eight');
  await sam.tap('Audience');
  await sam.tap('Store location');
  await sam.seeNoMore('Last active');
  await sam.tap('Send');
  await sam.see('Choose a location'); // nobody could say whom it reaches
  await sam.page.getByRole('button', { name: /^Location/ }).click();
  await sam.tap('Studio');
  await sam.seeNoMore('Done');
  await sam.tap('Audience');
  await sam.tap('All users');
  await sam.seeNoMore('Done');
  // This is tomorrow by the UTC date. Nine in Johannesburg on that date is 07:00 UTC, so it lies
  // at least seven hours ahead, even late in the evening when the date there has already changed.
  const tomorrow = new Date(Date.now() + day).toISOString().slice(0, 10);
  // Ten past isn't a multiple of 15 minutes, so the form has to show its hint. The full hour typed
  // next is accepted.
  await sam.fill('Schedule', `${tomorrow}T09:10`);
  await sam.page.getByRole('img', { name: 'The minutes go by steps of 15' }).waitFor();
  await sam.fill('Schedule', `${tomorrow}T09:00`);
  await sam.tap('Schedule');
  await sam.see('Schedule?');
  await sam.tap('Schedule');
  await sam.see(/Scheduled for: .*, 9:00 AM/);
  // The stored hhmmutc has no leading zeros: 09:00 in Johannesburg is 07:00 UTC, hour 7 and minute
  // 0, hence 7:0. The topic all comes from the audience All users, chosen after the location was
  // given up.
  const { id, status, scheduledTime, hhmmutc, push, topic } = only();
  const due = new Date(`${tomorrow}T07:00Z`);
  assert.deepEqual([status, scheduledTime, hhmmutc, push, topic], ['scheduled', due, '7:0', true, 'all']);

  await sam.tap('Summer party');
  await sam.fill('Title', 'Garden party');
  // The status becomes sent while the form still holds the record as scheduled. Saving must store
  // the new title and leave the status alone; writing back scheduled would make a push that is out
  // look as if it were still to come.
  await documents.write([{ type: 'update', path: `${newsPath}/${id}`, changes: [['status', 'sent']] }]);
  await sam.tap('Save');
  await sam.tap('Edit');
  await sam.see('Garden party');
  assert.deepEqual([only().title, only().status], ['Garden party', 'sent']);

  await sam.open('#/controls/marketing');
  await sam.tap('EMAIL');
  await sam.see('No mail service is connected');
  await sam.fill('Title', 'Thank you');
  await sam.fill('Body', 'It was a pleasure');
  playMessageServices();
  // The form is open already and has said that no mail service is connected. It has to notice this
  // document by itself, for the next tap needs the button that names the number of people.
  await documents.write([{ type: 'set', path: emailPath, data: { senderEmail: 'hi@studio.example', apiKey: 'SG.good' } }]);
  await sam.tap('Send to 2 people');
  await sam.see('Send to 2 people?');
  await sam.tap('Send');
  await sam.see('Sent notification');
  await sam.see('Thank you');
  await sam.see('Reached 2 people');
  // The mail is now the newest record. It went out at once, so it has no scheduled time, and it is
  // marked as email and not as push.
  const mail = only();
  assert.deepEqual([mail.title, mail.status, mail.scheduledTime, mail.push, mail.email], ['Thank you', 'sent', null, false, true]);
  await sam.tap('Thank you');
  await sam.see('2 of 2');
  await sam.tap('Delete');
  await sam.see('Delete notification?');
  // The page behind has a Delete button too, so the search is limited to the alert.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await sam.see('Garden party');
  await sam.seeNoMore('Thank you');
});

journey('staff hear on their dashboard what was not sent, and send or delete it', async ({ business, person }) => {
  const { documents } = business;
  // Makes a notification that is still scheduled although its time passed two days ago, which is
  // what the dashboard reports as not sent. The id serves as the title too, so tests can find it
  // by either.
  const missed = (id: string) => {
    const scheduledTime = new Date(Date.now() - 2 * day);
    return put(`${newsPath}/${id}`, newNotification({ title: id, description: 'Come!', status: 'scheduled', scheduledTime }));
  };
  await documents.write([missed('Sale')]);
  const sam = await person('staff', { at: '#/controls' });
  await sam.tap('“Sale” wasn’t sent');
  await sam.tap('Delete');
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await sam.seeNoMore('Sale');
  // This one is written while the dashboard is open, so its prompt has to appear without a reload.
  await documents.write([missed('Party tonight')]);
  await sam.tap('Send');
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Send' }).click();
  await sam.see(/^Reached \d of 2 people/);
  assert.equal(documents.read(`${newsPath}/Party tonight`)?.['status'], 'sent');
});

journey('members find what was sent to them, and guests what was sent to everybody', async ({ business, person }) => {
  const { documents } = business;
  // Within this journey this hides the imported put. The fields in own come last and win over the
  // defaults, so Planned ends up scheduled although sent is the default.
  const put = (id: string, own: Partial<NotificationRecord>) =>
    ({
      type: 'set',
      path: `${newsPath}/${id}`,
      data: newNotification({ id, status: 'sent', title: id, description: 'Read me', ...own }),
    }) as const;
  // One message for everybody, one for a group that Anna hasn't joined, and one that hasn't gone
  // out. She may find the first and neither of the others.
  await documents.write([
    put('Everybody', {}),
    put('Gold', { type: 'userGroup', groupId: 'gold' }),
    put('Planned', { status: 'scheduled' }),
  ]);
  const anna = await person('member', { at: '#/notifications' });
  const guest = await person('guest', { at: '#/notifications' });
  await anna.see('Everybody');
  await guest.tap('Everybody');
  await guest.see('Read me');
  // The count is taken once, without waiting, so it proves something only after Everybody has been
  // seen: the three were written together, and by then the list has loaded.
  assert.equal(await anna.page.getByText(/Gold|Planned/).count(), 0);

  const { uid } = await business.signIn({ email: 'member1@example.com', password: 'secret' });
  // The group is joined before the next message is written, so Golden hour is addressed to a group
  // that Anna is in by then, and has to reach the list she has open.
  await documents.write([{ type: 'set', path: `users/${uid}/groups/gold`, data: { name: 'Gold', type: 'group' } }]);
  await documents.write([put('Golden hour', { type: 'userGroup', groupId: 'gold', route: '/collections' })]);
  await anna.tap('Golden hour');
  await anna.see('Read me');
  await anna.page.locator('notification-detail').getByRole('button', { name: 'Open' }).click();
  await anna.isAt('#/collections');
});

journey('who has no push service reads on opening the app what has come meanwhile, in its order', async ({ business, person }) => {
  const { documents } = business;
  const anna = await person('member', { at: '#/profile' });
  const uid = await withDevice(business);
  const [device] = documents.query({ collection: `users/${uid}/pushTokens`, where: [], order: [] });
  const inbox = `users/${uid}/pushTokens/${device!.id}`;
  const now = Date.now();
  // Leaves the app, writes the messages while it is closed, and opens it again at the same
  // address. The first title is one day old, the next two days, and so on: of the five below, Four
  // is the newest and Class cancelled, five days old, the oldest. The sheet lists them the other
  // way round, oldest first. Without titles it just reopens the app.
  const comeBackTo = async (...titles: string[]) => {
    const { page } = anna;
    const url = page.url();
    await page.goto('about:blank');
    await documents.write(
      titles.map((title, n) => {
        const time = new Date(now - (n + 1) * day);
        return put(`${inbox}/messages/m${n}`, { title, text: `${title}!`, data: { route: '/collections' }, time });
      }),
    );
    await page.goto(url);
  };
  const sheet = anna.page.locator('arrived-modal');
  // Reading a message removes its document, so an inbox with nothing below it has been read.
  const isRead = () => documents.below(inbox).length === 0;

  // The newest first, as they are made here
  await comeBackTo('Four', 'Three', 'Two', 'One', 'Class cancelled');
  await sheet.waitFor();
  assert.deepEqual(await sheet.locator('h3').allTextContents(), ['Class cancelled', 'One', 'Two', 'Three', 'Four']);
  await anna.tap('One');
  await anna.isAt('#/collections');
  // Opening one message removes that one alone: of five, four stay.
  await until(() => documents.below(inbox).length === 4);
  // The others may not have been read
  await comeBackTo();
  await sheet.waitFor();
  assert.deepEqual(await sheet.locator('h3').allTextContents(), ['Class cancelled', 'Two', 'Three', 'Four']);
  // Done settles all that the sheet still lists, without opening them one by one.
  await anna.tap('Done');
  await until(isRead);

  await anna.readsSlowly();
  await comeBackTo('Second', 'First');
  // Two messages come as toasts, one after the other, the older first: Second was made one day old
  // and First two. A toast has to be closed before the next is awaited.
  for (const [daysAgo, title] of [
    [2, 'First'],
    [1, 'Second'],
  ] as const) {
    const toast = anna.page.locator('ion-toast.message');
    await toast.getByText(`${title}!`).waitFor();
    // On the clock of the business, where it may be tomorrow already
    await toast.getByText(dateText(new Date(now - daysAgo * day), 'Australia/Sydney', 'day')).waitFor();
    await anna.tap('Close');
  }
  await until(isRead);

  // Whoever has the device next reads nothing of hers
  await anna.open('#/profile');
  await anna.tap('Sign out');
  await anna.page.locator('ion-action-sheet').getByRole('button', { name: 'Sign out' }).click();
  await anna.isAt('#/sign');
  // The messages are gone already, so this waits for the document of the device itself to
  // disappear.
  await until(() => !documents.read(inbox));
});

journey(
  'a member allows notifications by a tap, reads how once they have refused, and is promised only what comes',
  async ({ business, person }) => {
    const thanks = '#/thanks?mode=bookable&status=confirmed';
    const anna = await person('member', { at: thanks });
    // A browser that asks nobody without a tap, and a member who refuses
    await anna.page.addInitScript(() => {
      navigator.serviceWorker.getRegistration = async () => ({}) as ServiceWorkerRegistration;
      let permission: NotificationPermission = 'default';
      // With a tap behind it the request is refused; without one the permission stays as it was.
      // So an app that asked by itself would get default and still have to offer the button.
      const requestPermission = async () => (permission = navigator.userActivation.isActive ? 'denied' : permission);
      Object.defineProperty(window, 'Notification', {
        value: {
          // A getter, so that the page reads denied after the refusal and not the value from the
          // start.
          get permission() {
            return permission;
          },
          requestPermission,
        },
      });
    });
    await anna.page.reload();
    await anna.see(/^Your booking has been confirmed\.$/);
    await anna.tap('Allow notifications');
    await anna.seeNoMore('Allow notifications');
    await anna.open('#/profile');
    await anna.tap('Allow notifications');
    await anna.see('They are blocked on this device.');
    await anna.tap('OK');

    const { uid } = await business.signIn({ email: 'member1@example.com', password: 'secret' });
    // Another device of the same member can receive pushes. The thanks page may then promise
    // reminders, although this browser has refused them.
    await business.documents.write([
      put(`users/${uid}/pushTokens/phone`, { token: 'phone', userId: uid, platforms: [], time: new Date() }),
    ]);
    await anna.open(thanks);
    await anna.see('You will receive reminders via push notifications.');
  },
);

journey('a message to everybody that has gone out before the app was closed isn’t offered once more', async ({ business, person }) => {
  const news = () => business.documents.query({ collection: newsPath, where: [], order: [] });
  const sam = await person('staff', { at: '#/controls/marketing' });
  // Requests that name the title still reach the business, as the stored record shows, but their
  // answers are held back until the returned function is called.
  const hearsAgain = await sam.losesAnswersTo('Summer party');
  await sam.tap('PUSH');
  await sam.fill('Title', 'Summer party');
  await sam.fill('Body', 'On Friday at eight');
  const send = sam.page.getByRole('button', { name: /^Send/ });
  await send.and(sam.page.locator(':enabled')).waitFor();
  await send.click();
  await sam.page.getByRole('alertdialog').getByRole('button', { name: 'Send' }).click();
  // Reloading before the record is stored could lose the message itself instead of just its
  // answer.
  await until(() => news().length > 0);
  hearsAgain();
  // Playwright dismisses dialogs unless there is a listener, and a dismissed question about
  // leaving the page would stop the reload.
  sam.page.on('dialog', (dialog) => void dialog.accept());
  await sam.page.reload();
  await sam.see('What you have typed before has arrived.');
  await sam.shows('Title', '');
  assert.equal(news().length, 1);
});

journey('a device on which the app stays open for days counts as used', async ({ business, person }) => {
  const anna = await person('member', { at: '#/profile' });
  // The clock is replaced before the reload, so that the timers the page starts belong to it and
  // can be moved forward below.
  await anna.page.clock.install();
  await anna.page.reload();
  const uid = await withDevice(business);
  const device = () => business.documents.query({ collection: `users/${uid}/pushTokens`, where: [], order: [] })[0]!;
  // What the page writes about the device in its first six seconds comes before the time is set
  // back. A later write of that kind would be mistaken for the one awaited at the end.
  await anna.page.waitForTimeout(6000);
  const time = new Date(0);
  await business.documents.write([{ type: 'merge', path: `users/${uid}/pushTokens/${device().id}`, data: { time } }]);
  await anna.page.clock.fastForward('24:00:00');
  await until(() => device()['time'] > time);
});
