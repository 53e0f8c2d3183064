/** How long a member waits for a large room to open: 500 people, 10,000 messages, twenty of them typing. */
import { arrayRemove, arrayUnion, newId } from '#domain/documents';
import { startBrowser } from '../chromium.ts';
import { openApp, openBusiness } from '../person.ts';
import { figure, median } from './figure.ts';

const [browser, business] = await Promise.all([startBrowser(), openBusiness()]);
const { documents } = business;
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

/**
 * Only these twenty need accounts, as they connect later to type. The other 480 are ids with a
 * name, which makes 500 participants.
 */
const writers = await Promise.all(Array.from({ length: 20 }, () => business.member()));
const people = [...writers.map(({ uid }) => uid), ...Array.from({ length: 480 }, newId)];
await documents.write(people.map((uid, n) => put(`users/${uid}`, { uid, firstName: `member ${n}`, lastName: 'bell', photo: null })));
const config = {
  displayInput: 'footer-toolbar',
  displayOrder: 'chat',
  displayItem: 'chat-facebook',
  displayParticipants: 'header-toolbar',
};
await documents.write([
  put('interactorConfigs/chat', { ...config, name: 'Everybody', showText: true }),
  put('interactorStatus/all', { name: 'Everybody', participants: people, typing: [], lastSeen: [], interactorConfig: 'chat' }),
]);
// Each batch has one message from each of the 500 people, so all of them have written 20 in the
// end. The times are a minute apart and rise with the number, which makes "Message 9999." the
// latest.
for (let from = 0; from < 10_000; from += 500) {
  const messages = Array.from({ length: 500 }, (_, n) => {
    const senderUid = people[n]!;
    const its = { interactorId: 'all', interactorConfigId: 'chat', senderUid, senderName: `member ${n} bell` };
    return put(`interactions/${newId()}`, {
      ...its,
      time: new Date(1_700_000_000_000 + (from + n) * 60_000),
      text: `Message ${from + n}.`,
    });
  });
  await documents.write(messages);
}

/**
 * Measures in a new app each time, from a profile that has had a second to settle. It is called
 * twice, for the quiet room and for the busy one, so both are timed alike.
 */
const times = async () => {
  const found = [];
  for (let i = 0; i < 5; i++) {
    const { page } = await openApp(browser, business, 'member', { at: '#/profile' });
    await page.locator('ion-router-outlet ion-item').first().waitFor();
    await page.waitForTimeout(1000);
    found.push(
      await page.evaluate(async () => {
        const start = performance.now();
        location.hash = '#/interactor/all?interactor-config=chat';
        // The room counts as open when its last bubble is the latest message; older ones alone
        // don't end the wait.
        const isThere = () => [...document.querySelectorAll('app-bubble')].at(-1)?.textContent.includes('Message 9999.');
        while (!isThere()) await new Promise(requestAnimationFrame);
        return performance.now() - start;
      }),
    );
    await page.context().close();
  }
  return median(found);
};
figure('A room of 500 people and 10,000 messages opens', await times(), 'ms');

/**
 * Each writer has a connection of their own and takes turns between adding and removing their uid,
 * beginning with adding. Together that is about twenty changes a second to the one document that
 * all share.
 */
const typing = writers.map((writer) => {
  const room = business.connect(writer).business.doc('interactorStatus/all');
  let on = false;
  return setInterval(() => void room.update({ typing: ((on = !on) ? arrayUnion : arrayRemove)(writer.uid) }), 1000);
});
figure('The same while twenty of them type', await times(), 'ms');
// Stops the updates before the business they go to is closed.
for (const timer of typing) clearInterval(timer);
await browser.close();
await business[Symbol.asyncDispose]();
