/*
 * Plays the support chat between members and staff in real browser pages, with the server's
 * documents at hand to prepare and check what the pages can't. The journeys follow a request from
 * question to done, tell staff who can't read a chat, and keep the newest message in view. The
 * last one measures whether a notification covers the bars of a page. Several steps depend on two
 * pages being open at once, so the order in which people act is part of what is checked.
 */
import assert from 'node:assert/strict';
import { locationsPath } from '#domain/locations';
import { newLocation } from '#domain/new-location';
import { staffChat, supportPath, supportRequestsPath } from '#domain/support';
import { refuse } from '../server/documents/guards.ts';
import { journey } from './browser.ts';
import { put } from './business.ts';
import { withDevice } from './person.ts';

journey('a member asks, staff answer at once, and both see the same chat until it is done', async ({ business, person }) => {
  const { documents } = business.business;
  // The text travels in the address, with its question mark encoded as %3F. Nothing is typed
  // before the first Send.
  const anna = await person('member', { at: '#/support?message=Are you open on Monday%3F' });
  // Called while anna's page is the only one open, so the id is hers.
  const uid = await withDevice(business);
  await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName: 'anna', lastName: 'bell' } }]);
  const sam = await person('staff', { at: '#/location/manager', width: 1280 });
  const [{ name }] = documents.query({ collection: locationsPath, where: [], order: [] }) as [{ name: string }];
  await sam.tap(`Notifications of ${name}`);
  await sam.see('Location staff notifications on');
  await withDevice(business, 2);

  await anna.tap('Send');
  await sam.tap('Anna Bell');
  await sam.see('Are you open on Monday?');
  // The request names the location by its id, city, and both are written together so that the
  // overview can show "City: 1".
  const ben = { uid: 'ben', firstName: 'ben', activeLocation: 'city', lastMessageContent: 'Hello?', unseenNoBadge: 1 };
  await documents.write([put(`${locationsPath}/city`, { ...newLocation(), name: 'City' }), put(`${supportRequestsPath}/ben`, ben)]);
  await sam.open('#/controls');
  await sam.see('1 waiting');
  await sam.see('City: 1');
  await sam.open('#/supportStaffIndex');
  await sam.page.getByLabel('1 not answered').waitFor();
  await sam.see('City: 1');
  // Sam's list is open at this moment and has to drop the entry by itself.
  await documents.write([{ type: 'delete', path: `${supportRequestsPath}/ben` }]);
  await sam.seeNoMore('City: 1');
  // Members can store what no page of theirs writes. Staff can still answer
  const odd = { uid, customerUid: uid, staff: false, messageType: 'appointment', messageContent: null };
  // An appointment without content has to leave the chat usable. It stays stored and counts among
  // the five messages at the end.
  await documents.write([{ type: 'set', path: `${supportPath(uid)}/odd`, data: odd }]);
  await sam.tap('anna bell');
  await sam.see('Are you open on Monday?');
  // The full stop ends the sentence and must not become part of the link, which is why the link is
  // looked up by its exact name.
  await sam.fill('Message', 'Yes, see https://example.com/hours.');
  await sam.page.keyboard.press('Enter');
  await anna.see('https://example.com/hours');
  assert.equal(await anna.page.getByRole('link', { name: 'https://example.com/hours', exact: true }).count(), 1);

  // What arrives on the open chat has been read
  const unread = () => documents.read(`users/${uid}/badges/badges`)?.['newSupportMessages'];
  // Polls for up to ten seconds until the count is 0. A missing record gives undefined, which
  // keeps the loop waiting too, and the assertion after it then fails with the value last seen.
  for (const end = Date.now() + 10_000; unread() !== 0 && Date.now() < end;) await anna.page.waitForTimeout(50);
  assert.equal(unread(), 0);

  // Anna leaves the chat, so that the next answer has to reach her on another page and lead her
  // back from there.
  await anna.open('#/profile');
  await anna.isAt('#/profile');
  // Typed but not sent. The draft has to survive going back to the list and opening the chat
  // again.
  await sam.fill('Message', 'Until nine');
  // Somebody comes to the till meanwhile
  await sam.tap('Back');
  await sam.isAt('#/supportStaffIndex');
  await sam.tap('anna bell');
  await sam.page.waitForFunction(() => document.querySelector<HTMLTextAreaElement>('app-message-field textarea')?.value === 'Until nine');
  await sam.tap('Send');
  await anna.tap('Until nine');
  await anna.isAt('#/support');

  await sam.tap('Done');
  await sam.see('Is this support request fully resolved?');
  // Anna writes while sam still has the question open. His Yes must not close a request with a
  // message newer than the one he was asked about, so the list goes on showing one not answered.
  await anna.fill('Message', 'And on Sunday?');
  await anna.tap('Send');
  await sam.see('And on Sunday?');
  await sam.tap('Yes');
  await sam.isAt('#/supportStaffIndex');
  await sam.page.getByLabel('1 not answered').waitFor();
  await sam.tap('anna bell');
  await sam.see('And on Sunday?');
  await sam.tap('Done');
  await sam.tap('Yes');
  await sam.isAt('#/supportStaffIndex');
  await sam.see('None');
  // The question, the odd record, two answers and the question about Sunday make five: closing a
  // request deletes no message.
  assert.equal(documents.query({ collection: supportPath(uid), where: [], order: [] }).length, 5);
});

journey('staff read that somebody can’t read their chat, until they have an account', async ({ business, person }) => {
  const member = await business.member();
  const walkIn = { uid: 'ben', firstName: 'ben', email: null, noAuth: true };
  await business.documents.write([{ type: 'set', path: 'users/ben', data: walkIn }]);
  const staff = await person('staff', { at: `#${staffChat('ben')}` });
  await staff.see('Ben has no account and can’t read this chat.');
  // The address gives ben an account while the chat is open, and the notice has to go without a
  // reload.
  await business.accounts.changeEmail('ben', 'ben@example.com');
  await staff.seeNoMore('has no account');
  await staff.open(`#${staffChat(member.uid)}`);
  // Waiting for this text first makes sure the chat has loaded, as a notice is also absent from a
  // page that is still empty.
  await staff.see('No messages yet');
  await staff.seeNoMore('has no account');
});

journey('the newest message stays in sight, and one that could not be sent is back in the field', async ({ business, person }) => {
  const anna = await person('member', { at: '#/profile' });
  const uid = await withDevice(business);
  const { documents } = business.business;
  for (let n = 1; n <= 25; n++) {
    const data = { uid, customerUid: uid, staff: false, messageType: 'text', messageContent: `Message ${n}.` };
    // Awaited one by one, so that the messages are stored in the order of their numbers.
    await documents.write([{ type: 'set', path: `${supportPath(uid)}/m${n}`, data: { ...data, id: `m${n}` } }]);
  }
  const inSight = (text: string) =>
    anna.page.waitForFunction((text) => {
      // The text has to match in full, or "Message 2." could be mistaken for another. In sight
      // means ending above the field: a bottom of 500 passes with a field that starts at 520, and
      // 530 does not.
      const message = [...document.querySelectorAll('[role=log] p')].find(({ textContent }) => textContent === text);
      const field = document.querySelector('app-message-field');
      return message && field && message.getBoundingClientRect().bottom <= field.getBoundingClientRect().top;
    }, text);
  await anna.open('#/support');
  await inSight('Message 25.');
  // Of the 25 stored messages, 20 are on the page at first.
  assert.equal(await anna.page.getByText(/^Message \d+\.$/).count(), 20);
  // A phone's keyboard lies over the page, or makes it smaller
  await anna.page.evaluate(() => {
    // An own property hides the getter of the prototype, so the visible height shrinks while
    // innerHeight stays. The browser knows nothing of it, hence the event sent by hand.
    Object.defineProperty(visualViewport, 'height', { value: innerHeight - 300, configurable: true });
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  await anna.page.waitForFunction(
    () => document.querySelector('app-message-field .foot')!.getBoundingClientRect().bottom <= innerHeight - 300,
  );
  await inSight('Message 25.');
  await anna.page.evaluate(() => {
    // Without the own property the real height counts again, before the window itself is made
    // smaller.
    Reflect.deleteProperty(visualViewport!, 'height');
    visualViewport!.dispatchEvent(new Event('resize'));
  });
  await anna.page.setViewportSize({ width: 360, height: 400 });
  await inSight('Message 25.');

  // The browser tells of a scroll only after the list has grown further
  await anna.page.evaluate(() => {
    // The padding moves the end of the list away before the scroll event arrives. That event must
    // not be taken for a reader who has scrolled up.
    document.querySelector<HTMLElement>('[role=log]')!.style.paddingTop = '500px';
    document
      .querySelector('app-chat')!
      .closest('ion-content')!
      .shadowRoot!.querySelector('main, .inner-scroll')!
      .dispatchEvent(new Event('scroll'));
  });
  await inSight('Message 25.');

  // From here on the chat takes no message, and the reason given is what anna has to read after
  // "Not sent."
  documents.guard(`${supportPath(uid)}/{id}`, () => refuse('There is no room left.'));
  await anna.fill('Message', 'Hello?');
  await anna.tap('Send');
  await anna.see('Not sent. There is no room left.');
  assert.equal(await (await anna.field('Message')).inputValue(), 'Hello?');
});

journey('a message leaves the way back and the buttons at the foot free, also on the next page', async ({ business, person }) => {
  /** Bars that the message lies over; null once it has gone. */
  const covered = () => {
    // The box is measured inside the shadow root, because that is where the visible part of the
    // toast lies.
    const message = document.querySelector('ion-toast.message')?.shadowRoot?.querySelector('.toast-wrapper')?.getBoundingClientRect();
    if (!message?.height) return null;
    // Two boxes overlap when each starts before the other ends: a message from 700 to 750 covers a
    // bar from 744 to 800, but not one that starts at 750. Bars without height are left out.
    // toJSON is needed because spreading a DOMRect copies none of its measures.
    return [...document.querySelectorAll('ion-header, ion-footer, app-tabbar')]
      .map((bar) => ({ bar: bar.localName, ...bar.getBoundingClientRect().toJSON() }))
      .filter(({ height, top, bottom }) => height && top < message.bottom && bottom > message.top)
      .map(({ bar }) => bar);
  };
  for (const [at, width] of [360, 1280].entries()) {
    const anna = await person('member', { width, at: '#/profile' });
    const uid = await withDevice(business, at + 1);
    await business.outbox.send({ kind: 'push', to: uid, title: 'Yoga', text: 'Your class begins in an hour.' });
    await anna.page.locator('ion-toast.message').waitFor();
    // An empty list means a message that is there and covers nothing. Null would fail here, so a
    // message that has already gone can't pass.
    assert.deepEqual(await anna.page.evaluate(covered), []);
    await anna.open('#/support');
    await anna.field('Message');
    // Gives the change of page time to settle, as bars that are still moving would be measured in
    // the wrong place.
    await anna.page.waitForTimeout(500);
    assert.deepEqual(await anna.page.evaluate(covered), []);
  }
});
