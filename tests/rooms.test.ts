/*
 * Follows people through chat rooms and a news feed in real pages: they write, react, comment,
 * talk in twos, post pictures, record their voice and lose their connection. Every journey has
 * `furnish` write the configs `chat` and `feed` first, as the address of a room names one of them.
 * What one person does is checked on the pages of others or in the stored documents. To disturb
 * the line or stand in for the microphone, a journey puts a web socket route or its own
 * `getUserMedia` into the page before the app needs it.
 */
import assert from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import { roomOfTwo } from '#domain/rooms';
import { journey } from './browser.ts';
import { type OpenBusiness, type Person, until } from './person.ts';

/**
 * The id is taken from the end of the path, so `engagers/cheers` is the `cheers` that `engagerId`
 * refers to.
 */
const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

const all = { showText: true, showImage: true, engagerId: 'cheers', displayParticipants: 'header-toolbar' };
const reactions = [
  { id: 'like', name: 'Like', emoji: '\u{1F44D}' },
  { id: 'haha', name: 'Haha', emoji: '\u{1F601}' },
];

/**
 * Both configs share an engager and differ in how they are laid out: `chat` writes in the footer,
 * `feed` in a window of its own.
 */
const furnish = ({ documents }: OpenBusiness) =>
  documents.write([
    put('engagers/cheers', { name: 'Cheers', reactions, comments: true, ratings: false, share: true }),
    put('interactorConfigs/chat', {
      ...all,
      name: 'Yoga friends',
      displayInput: 'footer-toolbar',
      displayOrder: 'chat',
      displayItem: 'chat-facebook',
    }),
    put('interactorConfigs/feed', {
      ...all,
      name: 'Studio news',
      displayInput: 'fab-modal',
      displayOrder: 'feed',
      displayItem: 'feed-facebook',
    }),
  ]);

/** Gives the first person who came, or a later one, a name. */
async function call({ accounts, documents }: OpenBusiness, place: number, firstName: string): Promise<string> {
  const { uid } = accounts.find(`member${place}@example.com`)!;
  await documents.write([{ type: 'merge', path: `users/${uid}`, data: { firstName, lastName: 'bell' } }]);
  return uid;
}

/** Keeps a finger on a message. */
async function hold({ page }: Person, message: string) {
  // Five pixels inside the corner of the message, so that the press lands on it.
  const { x, y } = (await page.getByText(message, { exact: true }).boundingBox())!;
  await page.mouse.move(x + 5, y + 5);
  await page.mouse.down();
  // The finger stays down until the menu is there, which spares guessing how long a press has to
  // last.
  await page.getByRole('heading', { name: 'Cheers' }).or(page.getByText('Cheers')).first().waitFor();
  await page.mouse.up();
}

journey('members meet in a room, react and comment, and two of them talk where nobody else hears it', async ({ business, person }) => {
  const { documents } = business.business;
  await furnish(business);
  const room = '#/interactor/r1?interactor-config=chat';
  const anna = await person('member', { at: room });
  const her = await call(business, 1, 'anna');
  await anna.see('You');
  // Who opens the empty room first takes part without pressing anything. Ben, who comes second,
  // presses "Join".
  assert.deepEqual(documents.read('interactorStatus/r1')!['participants'], [her]);

  const ben = await person('member', { at: room, width: 1280 });
  const his = await call(business, 2, 'ben');
  await ben.tap('Join');
  await ben.see('Leave');
  // The focus alone has to show ben that somebody is typing, as no letter has been written yet.
  await (await anna.field('Message')).focus();
  await ben.page.getByAltText('typing profile').waitFor();
  await anna.fill('Message', 'hi');
  await anna.tap('Send');
  await ben.see('hi');
  // On the wide page the pointer over a message brings up "React". Anna holds a finger on it
  // instead.
  await ben.page.getByText('hi', { exact: true }).hover();

  await ben.tap('React');
  await ben.tap('Emoji');
  await ben.tap('Like, 0');
  await hold(anna, 'hi');
  await anna.tap('Emoji');
  for (const who of [anna, ben]) await who.page.getByRole('button', { name: 'Like, 1' }).waitFor();
  const said = () => documents.query({ collection: 'engagements', where: [], order: [] });
  assert.equal(said().length, 1);
  // Pressing the same reaction again takes it back, and its record goes too instead of staying
  // with a count of 0.
  await ben.tap('Like, 1');
  for (const who of [anna, ben]) await who.page.getByRole('button', { name: 'Like, 0' }).waitFor();
  assert.equal(said().length, 0);

  await ben.tap('Comments');
  await ben.tap('0 comments');
  await ben.page.locator('ion-modal.show-modal app-engage').waitFor();
  await ben.fill('Message', 'hello!');
  await ben.tap('Send');
  await anna.tap('Comments');
  await anna.see('1 comment');
  await ben.fill('Message', 'anybody there?');
  await ben.tap('Send');
  const comments = ben.page.locator('app-engage app-list-row');
  // `allTextContents` doesn't wait, so the second row has to be there before the list is read. The
  // newest comment comes first.
  await comments.nth(1).waitFor();
  assert.deepEqual(await comments.locator('.comment').allTextContents(), ['anybody there?', 'hello!']);
  // The dot takes any character before AM or PM, as that space isn't the same everywhere.
  assert.match((await comments.first().locator('ion-note').textContent())!, /\d:\d\d.[AP]M/);
  await anna.tap('Close');
  await ben.tap('Close');
  // The comments have a "Message" field too. Once they are gone, the next text goes into the
  // room's own.
  await ben.page.locator('ion-modal').waitFor({ state: 'detached' });

  // Worked out here with anna first, yet ben opens the room from his side and has to arrive at the
  // same address.
  const closed = roomOfTwo(her, his);
  const address = `#/interactor/${closed}?interactor-config=chat`;
  // Left unsent on purpose. It has to be in the field of the shared room when ben comes back from
  // the private one.
  await ben.fill('Message', 'not yet');
  await ben.tap('Anna Bell');
  await ben.isAt(`${address}&forceBack=true`);
  await ben.fill('Message', 'just for you');
  await ben.tap('Send');
  await anna.tap('My chats');
  await anna.see('New');
  await anna.tap('Ben Bell');
  await anna.see('just for you');
  await anna.tap('Back');
  await anna.seeNoMore('New');
  await ben.fill('Message', 'and for nobody else');
  await ben.tap('Send');
  await anna.see('New');
  await anna.open('#/profile');
  // Pages left behind may still be in the document, so only a visible "New" counts.
  const news = anna.page.locator('app-profile-rows ion-item', { hasText: 'My chats' }).getByText('New').filter({ visible: true });
  await news.waitFor();
  await anna.tap('My chats');
  await anna.tap('Ben Bell');
  await anna.see('and for nobody else');
  await anna.open('#/profile');
  await anna.see('My chats');
  // Having read the message, she has to lose the mark on her profile as well.
  await news.waitFor({ state: 'detached' });
  await anna.page.goBack();
  await ben.tap('Back');
  await ben.see('hi');
  // Both rooms are on the screen while one goes
  await ben.seeNoMore('just for you');
  assert.equal(await (await ben.field('Message')).inputValue(), 'not yet');
  await ben.open('#/interaction-index');
  await ben.see('Anna Bell');

  const cleo = await person('member', { at: address });
  // Cleo has the right address but isn't one of the two. Waiting for this sentence first matters,
  // as the counts below don't wait and would be 0 on an empty page.
  await cleo.see('What is said here is for them alone.');
  assert.equal(await cleo.page.getByText('just for you').count(), 0);
  assert.equal(await cleo.page.getByLabel('Message', { exact: true }).count(), 0);
  const guest = await person('guest', { at: room });
  await guest.see('Sign in to read and write here.');
});

journey('who reads old messages keeps their place, and who is at the end sees the newest', async ({ business, person }) => {
  const { documents } = business.business;
  await furnish(business);
  // One hour apart, so the number gives the order: message 50 is 50 hours younger than message 0.
  const message = (n: number) =>
    put(`interactions/m${n}`, {
      interactorId: 'r1',
      interactorConfigId: 'chat',
      senderUid: 'ben',
      senderName: 'ben bell',
      time: new Date(Date.UTC(2026, 0, 1) + n * 3600_000),
      text: `Message ${n}.`,
    });
  await documents.write(Array.from({ length: 200 }, (_, n) => message(n)));
  const anna = await person('member', { at: '#/interactor/r1?interactor-config=chat' });
  // Measured from the upper edge of the window, so it changes whenever the list moves under the
  // reader.
  const top = (text: string) => anna.page.getByText(text, { exact: true }).evaluate((found) => found.getBoundingClientRect().top);
  // In sight means wholly between the strip of participants and the composer, not just somewhere
  // in the document. The function runs in the page, so `text` has to be handed over.
  const isInSight = (text: string) =>
    anna.page.waitForFunction((text) => {
      const found = [...document.querySelectorAll('app-bubble .text')].find(({ textContent }) => textContent === text);
      const [above, below] = [document.querySelector('app-participant-strip'), document.querySelector('app-composer')];
      if (!found || !above || !below) return false;
      const { top, bottom } = found.getBoundingClientRect();
      return above.getBoundingClientRect().bottom <= top && bottom <= below.getBoundingClientRect().top;
    }, text);
  await isInSight('Message 199.');
  // Of 200 messages the last 20 are loaded. Older ones come while scrolling.
  assert.equal(await anna.page.locator('app-bubble').count(), 20);

  // As long as it takes to get to last month
  await anna.page.mouse.move(180, 400);
  for (const end = Date.now() + 60_000; !(await anna.page.getByText('Message 50.', { exact: true }).count()); await pause(20)) {
    assert.ok(Date.now() < end, 'Older messages come while scrolling.');
    await anna.page.mouse.wheel(0, -600);
  }
  await anna.page.getByText('Message 50.', { exact: true }).scrollIntoViewIfNeeded();
  /** Where it stands once nothing moves any more. */
  const rest = async (text: string) => {
    // NaN equals nothing, so there are at least two looks, 300 ms apart. The place counts once two
    // in a row agree.
    for (let last = NaN, now = await top(text); ; [last, now] = [now, await top(text)]) {
      if (now === last) return Math.round(now);
      await pause(300);
    }
  };
  const before = await rest('Message 50.');
  for (let n = 200; n < 210; n++) await documents.write([message(n)]);
  // Attached is enough: the message is below what she sees, and must not pull her down to it.
  await anna.page.getByText('Message 209.', { exact: true }).waitFor({ state: 'attached' });
  assert.equal(await rest('Message 50.'), before);

  await anna.fill('Message', 'Back again');
  await anna.tap('Send');
  // Sending something of her own does take her to the end.
  await isInSight('Back again');
});

journey('a post goes out with its picture, once, however bad the line is', async ({ business, person }) => {
  const { documents } = business.business;
  await furnish(business);
  const anna = await person('member', { at: '#/profile' });
  const lines = new Set<{ close(): Promise<void> }>();
  let deaf = false;
  await anna.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    lines.add(app);
    // While `deaf`, answers are dropped, but what the page sends still arrives.
    backend.onMessage((answer) => (deaf ? undefined : app.send(answer)));
  });
  // Only a socket opened after the route was set passes through it.
  await anna.page.reload();
  await anna.open('#/interactor/news?interactor-config=feed');
  await anna.see('none');
  await anna.tap('Post');
  // Listened for before the tap, or the event could be over already.
  const chooser = anna.page.waitForEvent('filechooser');
  await anna.tap('Add image');
  const picture = await anna.page.screenshot();
  await (await chooser).setFiles({ name: 'image.png', mimeType: 'image/png', buffer: picture });
  await anna.fill(
    'Content',
    'New <b>mats</b><svg onload="document.title=1"></svg><i style="position: fixed; inset: 0; z-index: 99999"></i>',
  );
  // The upload has to be finished before the answers stop.
  await anna.page.getByText('Uploading').waitFor({ state: 'detached' });

  // It arrives, and the answer is lost
  const posts = () => documents.query({ collection: 'interactions', where: [], order: [] });
  deaf = true;
  await anna.page.locator('ion-modal').getByRole('button', { name: 'Post', exact: true }).click();
  // Waits until the post is stored, so that just its answer is lost. After ten seconds it goes on,
  // and the checks below decide.
  for (const end = Date.now() + 10_000; !posts().length && Date.now() < end;) await pause(20);
  deaf = false;
  // `deaf` is off before the lines close, so the app hears answers again on its next connection.
  // It can't know that the post arrived, and whatever it sends again must not make a second one.
  for (const line of lines) await line.close();
  await anna.see('mats');
  await anna.page.getByAltText('image', { exact: true }).waitFor();
  await anna.page.locator('article').getByText('0 comments').waitFor();
  assert.equal(await anna.page.locator('article').count(), 1);
  assert.deepEqual(
    posts().map(({ text, video }) => [text.slice(0, 3), video]),
    [['New', null]],
  );
  // The title would be "1" if the `onload` in the text had run.
  assert.notEqual(await anna.page.title(), '1');
  // It covers nothing
  await anna.page.getByAltText('profileImage').click({ trial: true, timeout: 5000 });
});

journey('no post lays itself over the app, also when something in it is pressed', async ({ business, person }) => {
  await furnish(business);
  const anna = await person('member', { at: '#/interactor/news?interactor-config=feed' });
  // The button would open the `popover` above everything else on the page, as large as the window.
  const text = '<b popover id="over" style="width: 100vw; height: 100vh">Sign in again</b><button popovertarget="over">Prices</button>';
  const post = { interactorId: 'news', interactorConfigId: 'feed', senderUid: 'ben', senderName: 'ben', text, time: new Date() };
  await business.business.documents.write([put('interactions/post', post)]);
  await anna.tap('Prices');
  // A trial does all the checks of a click without pressing, and fails if something else lies over
  // the button.
  await anna.page.getByRole('button', { name: 'Post', exact: true }).click({ trial: true, timeout: 5000 });
});

journey('a link in a post leaves the app open, and one into the app opens there', async ({ business, person }) => {
  await furnish(business);
  const anna = await person('member', { at: '#/interactor/news?interactor-config=feed' });
  const text = '<a href="https://example.com/prices">Prices</a> <a href="#/profile">Profile</a>';
  const post = { interactorId: 'news', interactorConfigId: 'feed', senderUid: 'ben', senderName: 'ben', text, time: new Date() };
  await business.business.documents.write([put('interactions/post', post)]);
  // The new window is awaited before the tap that opens it. Anna's own page stays where it was, so
  // the second link can still be pressed there.
  const [site] = await Promise.all([anna.page.waitForEvent('popup'), anna.tap('Prices')]);
  await site.close();
  await anna.tap('Profile');
  await anna.isAt('#/profile');
});

journey('a voice message is heard, and the microphone is free again', async ({ business, person }) => {
  const { documents } = business.business;
  await furnish(business);
  await documents.write([{ type: 'update', path: 'interactorConfigs/chat', changes: [['showMic', true]] }]);
  const anna = await person('member', { at: '#/interactor/r1?interactor-config=chat' });
  await anna.field('Message');
  // A steady tone takes the place of a microphone. The stream stays within reach through the
  // handle, to see later whether it was let go.
  const microphone = await anna.page.evaluateHandle(() => {
    const sound = new AudioContext();
    const heard = sound.createMediaStreamDestination();
    const tone = sound.createOscillator();
    tone.connect(heard);
    tone.start();
    const { stream } = heard;
    navigator.mediaDevices.getUserMedia = async () => stream;
    return stream;
  });
  await anna.tap('Record a message');
  await anna.see('Recording ...');
  await pause(500);
  await anna.tap('Stop recording');
  const send = anna.page.locator('ion-modal').getByRole('button', { name: 'Send', exact: true });
  await send.and(anna.page.locator(':enabled')).click();
  await anna.page.locator('app-bubble audio').waitFor();
  // "ended" means the app has stopped the track, not merely the recording.
  assert.deepEqual(await microphone.evaluate((stream) => stream.getTracks().map(({ readyState }) => readyState)), ['ended']);
  const sent = () => documents.query({ collection: 'interactions', where: [], order: [] });
  await until(() => sent().length > 0);
  const [{ audio }] = sent() as [{ audio: string }];
  // Browsers record in different containers, and may call one with nothing but sound a video.
  assert.match((await fetch(audio)).headers.get('content-type')!, /^(audio|video)\/(mp4|webm)/);
});

journey('the microphone listens once, and only while its page is there', async ({ business, person }) => {
  await furnish(business);
  await business.business.documents.write([{ type: 'update', path: 'interactorConfigs/chat', changes: [['showMic', true]] }]);
  const anna = await person('member', { at: '#/interactor/r1?interactor-config=chat' });
  await anna.field('Message');
  const allowed = await anna.page.evaluateHandle(() => {
    const sound = new AudioContext();
    const tone = sound.createOscillator();
    tone.start();
    // Gets an entry for each time the app asks for the microphone, so its length shows how often
    // that was. A stream is live from the start, but the app has it only after `allow`.
    const all: { stream: MediaStream; allow: () => void }[] = [];
    navigator.mediaDevices.getUserMedia = () =>
      new Promise((resolve) => {
        const heard = sound.createMediaStreamDestination();
        tone.connect(heard);
        all.push({ stream: heard.stream, allow: () => resolve(heard.stream) });
      });
    return all;
  });
  const listening = () => allowed.evaluate((all) => all.map(({ stream }) => stream.getTracks()[0]!.readyState === 'live'));
  // Answers whatever has been asked so far. Requests answered before are not touched, as a promise
  // resolves once.
  const allow = () => allowed.evaluate((all) => all.forEach((one) => one.allow()));

  await anna.tap('Record a message');
  await anna.tap('Record a message');
  await allow();
  await anna.see('Recording ...');
  // Two presses before the answer, but one entry: the second didn't ask again.
  assert.deepEqual(await listening(), [true]);
  await pause(500);
  await anna.tap('My chats');
  await anna.isAt('#/interaction-index');
  await pause(1000);
  // Leaving the page has to stop the track although nobody pressed stop.
  assert.deepEqual(await listening(), [false]);
  assert.equal(await anna.page.locator('ion-modal').count(), 0);

  // What she has said until then is still there
  await anna.page.goBack();
  await anna.page.locator('ion-modal app-player').waitFor();
  // Cleared away, so that the next recording can begin.
  await anna.page.locator('ion-modal').getByRole('button', { name: 'Remove audio' }).click();

  // She allows it only once she has gone on
  await anna.tap('Record a message');
  await anna.open('#/profile');
  await anna.isAt('#/profile');
  await allow();
  await pause(1000);
  // The first entry is from before, the second was allowed after she had left. It has to be
  // stopped too, though its page was gone when it came.
  assert.deepEqual(await listening(), [false, false]);
});

journey(
  'what is sent without a connection goes out once there is one, even if the app was closed meanwhile',
  async ({ business, person }) => {
    const { documents } = business.business;
    await furnish(business);
    const anna = await person('member', { at: '#/profile' });
    const lines = new Set<{ close(): Promise<void> }>();
    let isThere = true;
    // While `isThere` is false, a new line is closed at once, so each try of the app fails.
    // Otherwise both directions pass unchanged.
    await anna.page.routeWebSocket(/documents$/, (line) => {
      if (!isThere) return void line.close();
      line.connectToServer();
      lines.add(line);
    });
    await anna.page.reload();
    await anna.open('#/interactor/r1?interactor-config=chat');
    await anna.see('You');
    // Before the lines are closed, or the app could be connected again straight away.
    isThere = false;
    for (const line of lines) await line.close();
    await anna.see('No connection. Trying again …');
    for (const text of ['In a tunnel', 'Still there']) {
      await anna.fill('Message', text);
      await anna.tap('Send');
      await anna.see(text);
    }
    const sent = () => documents.query({ collection: 'interactions', where: [], order: [{ field: 'time', direction: 'asc' }] });
    // Both texts are on her screen by now, but none has reached the server.
    assert.equal(sent().length, 0);
    // They have to be stored in the browser before the page goes, as nothing else outlives it.
    for (const text of ['In a tunnel', 'Still there']) await anna.keeps('messages', text);

    await anna.page.goto('about:blank');
    isThere = true;
    // Opened on the profile, not in the room: what waits has to go out wherever the app starts.
    await anna.page.goto(`${business.url}/#/profile`);
    for (const end = Date.now() + 20_000; sent().length < 2 && Date.now() < end;) await pause(50);
    await anna.open('#/interactor/r1?interactor-config=chat');
    await anna.see('Still there');
    // Sorted by time, so they have to carry the order in which she wrote them.
    assert.deepEqual(
      sent().map(({ text }) => text),
      ['In a tunnel', 'Still there'],
    );
    // Two bubbles, so neither the kept messages nor those from the server are shown twice.
    assert.equal(await anna.page.locator('app-bubble').count(), 2);
  },
);

journey('what somebody has begun to write in a room waits there, also after a reload', async ({ business, person }) => {
  await furnish(business);
  const anna = await person('member', { at: '#/interactor/r1?interactor-config=chat' });
  const written = async (label: string) => (await anna.field(label)).inputValue();
  await anna.fill('Message', 'Shall we');
  // Typed text has to be stored before the reload, which would lose it otherwise.
  await anna.keeps('typed', 'Shall we');
  await anna.page.reload();
  // The draft may come back a little later than the field, so the field is read again until it is
  // there.
  while ((await written('Message')) !== 'Shall we') await pause(20);
  await anna.tap('Send');
  await anna.see('Shall we');

  await anna.open('#/interactor/news?interactor-config=feed');
  await anna.tap('Post');
  await anna.fill('Content', 'Picnic');
  await anna.tap('Close');
  // The first window has to be gone, so that the field read below belongs to the second.
  await anna.seeNoMore('Content');
  await anna.tap('Post');
  assert.equal(await anna.page.locator('ion-modal textarea').inputValue(), 'Picnic');
});
