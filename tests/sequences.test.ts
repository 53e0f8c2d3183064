import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { newNote, notesPath } from '#domain/notes';
import { newRewardProgram, newRule, programsPath } from '#domain/rewards';
import { newSegment, segmentsPath } from '#domain/segments';
import { type SequenceInterval, type SequenceRecord, newInterval, newSequence } from '#domain/sequences';
import { journey } from './browser.ts';
import { type OpenBusiness, Person, until } from './person.ts';

/**
 * The length is in seconds. The extra fields come last, so they can turn a counted interval into a
 * triggered one, which waits for a tap.
 */
const interval = (name: string, length: number, more: Partial<SequenceInterval> = {}) => ({ ...newInterval(name), name, length, ...more });

/** A sequence by which people join the runners, and get two visits. */
async function offer({ business }: OpenBusiness, intervals: SequenceInterval[], more: Partial<SequenceRecord> = {}) {
  const texts = { name: 'Morning run', completionMessage: 'Well done!' };
  // The ids tie the records together: run is also the asset of the reward rule, and runners the
  // segment that a completion leads into.
  const sequence = { ...newSequence(), id: 'run', ...texts, intervals, addToGroup: 'runners', ...more };
  const rule = { ...newRule('earner'), earnerAssetType: 'sequence', selectedAssetId: 'run', earns: 2 };
  const records: Record<string, Data> = {
    'sequences/run': sequence,
    [`${segmentsPath}/runners`]: { ...newSegment(), id: 'runners', name: 'runners' },
    [`${programsPath}/visits`]: { ...newRewardProgram({ name: 'Visits' }), id: 'visits', rewardProgramAssetConfigs: [rule] },
  };
  await business.documents.write(Object.entries(records).map(([path, data]) => ({ type: 'set', path, data })));
}

/**
 * Throws if no account has the email. Without a rewards document the visits count as 0.
 */
function kept({ business, accounts }: OpenBusiness, email: string) {
  const { uid } = accounts.find(email)!;
  const runs = business.documents.query({ collection: `users/${uid}/sequenceCompletions`, where: [], order: [] });
  const visits = business.documents.read(`users/${uid}/rewards/rewards`)?.['visits'] ?? 0;
  return { runs, visits, isRunner: !!business.documents.read(`users/${uid}/groups/runners`) };
}

journey('a run goes on while its member reads another page, and earns what it is worth', async ({ business, person }) => {
  await offer(business, [interval('Walk', 3), interval('Run', 3)]);
  const anna = await person('member', { at: '#/sequences/run' });
  await anna.see('Walk');
  // Notes each new time the timer bar shows, leaving out repeats. The list lives on the page's
  // global object, so a reload would lose it.
  await anna.page.evaluate(() => {
    const seen: string[] = ((globalThis as Data)['seen'] = []);
    new MutationObserver(() => {
      const time = /\d+:\d+/.exec(document.querySelector('app-timer-bar')?.textContent ?? '')?.[0];
      if (time && time !== seen.at(-1)) seen.push(time);
    }).observe(document.body, { subtree: true, childList: true, characterData: true });
  });
  // The time stands still until she is on the other page, however long that takes
  await anna.page.evaluate(() => {
    // Keeps the real clock and puts a constant in its place. goOn then subtracts the time spent
    // standing still: stopped at 1000 and released at 6000, late is 5000 and the clock resumes at
    // 1000 without a jump.
    const { now } = Date;
    const stopped = now();
    Date.now = () => stopped;
    const goOn = () => {
      const late = now() - stopped;
      Date.now = () => now() - late;
    };
    Object.assign(globalThis, { goOn });
  });
  await anna.tap('Play');
  await anna.see(/Morning run\s+\(00:0\d\)/);
  await anna.open('#/rewards');
  await anna.see('Visits (0)');
  await anna.page.evaluate(() => (globalThis as Data)['goOn']());
  await anna.see('Well done!');
  await anna.tap('Ok');
  await anna.see('Visits (2)');

  // A busy machine may leave out a second, but never changes their order
  const seen = await anna.page.evaluate(() => (globalThis as Data)['seen'] as string[]);
  let rest = ['00:03', '00:02', '00:01', '00:00', '00:03', '00:02', '00:01', '00:00'];
  // Each time seen must still be in the rest, which is then cut behind it. After 00:03 and 00:01
  // the rest begins at 00:00, so a skipped 00:02 passes, but in the second interval a 00:02 after
  // 00:01 finds no match.
  for (const time of seen) {
    assert.ok(rest.includes(time), `${time} in ${seen.join()}`);
    rest = rest.slice(rest.indexOf(time) + 1);
  }
  const { runs, isRunner } = kept(business, 'member1@example.com');
  assert.deepEqual([runs.length, isRunner], [1, true]);
  const { sequence, start, end } = runs[0]!;
  const after = (time: Date) => time.getTime() - start.getTime();
  // Measured from the start: Walk is complete after 4000 ms, Run after 9000, and the run ends at
  // the same moment as its last interval. An interval left incomplete would give a falsy value in
  // place of its time.
  assert.deepEqual([...sequence.intervals.map(({ complete, completeTime }: Data) => complete && after(completeTime)), after(end)], [4000, 9000, 9000]); // prettier-ignore

  await anna.open('#/mysequencecompletions');
  await anna.tap('Morning run');
  await anna.see("'Walk' interval");
});

journey('the screen stays on while a run counts, and whoever comes back to it finds their place', async ({ business, person }) => {
  // The 99 repeats make the first interval long, so the second lies far below its top and coming
  // back has to scroll.
  const long = { onStartMessage: 'Breathe in, and breathe out. '.repeat(99) };
  await offer(business, [interval('Breathe', 2, long), interval('Wake up', 0, { type: 'triggered' })]);
  const anna = await person('guest', { at: '#/sequences/run' });
  await anna.see('Wake up');
  // Replaces the browser's wake lock with one that writes down each request and release. The
  // release is due once Breathe is over, as the triggered interval counts nothing.
  await anna.page.evaluate(() => {
    const awake = ((globalThis as Data)['awake'] = [] as string[]);
    const request = async () => (awake.push('on'), { release: async () => awake.push('off') });
    Object.defineProperty(navigator, 'wakeLock', { value: { request } });
  });
  await anna.tap('Play');
  await anna.open('#/rewards');
  await anna.page.waitForFunction(() => (globalThis as Data)['awake'].length > 1);
  assert.deepEqual(await anna.page.evaluate(() => (globalThis as Data)['awake']), ['on', 'off']);
  // Staff change nothing that somebody is in the middle of
  await business.business.documents.write([{ type: 'merge', path: 'sequences/run', data: { intervals: [] } }]);
  await anna.open('#/sequences/run');
  const next = anna.page.locator('sequence-detail').getByText('Finish');
  await next.waitFor();
  // Waits until the page itself has brought the button above the lower edge of the window. This
  // must precede the click, since Playwright scrolls to what it clicks and would hide a page that
  // doesn't.
  await anna.page.waitForFunction((button) => button!.getBoundingClientRect().bottom < innerHeight, await next.elementHandle());
  await next.click();
  await anna.see('Well done!');
  await anna.tap('Ok');
  await anna.see('There are no intervals in it yet.');
});

journey('a guest who signs up in the middle keeps the run, and runs from before', async ({ business, person }) => {
  await offer(business, [
    interval('Squats', 0, { type: 'triggered', triggerMessage: 'Done', displayMessage: 'toast', toastMessage: 'Ten, slowly' }),
  ]);
  const anna = await person('guest', { at: '#/sequences/run' });
  const complete = async () => {
    await anna.page.locator('sequence-detail').getByText('Finish').click();
    await anna.see('Well done!');
    await anna.tap('Ok');
  };
  await anna.tap('Play');
  await anna.see('Ten, slowly');
  await complete();
  // This second run is still open when she signs up, and she finishes it as a member.
  await anna.tap('Play');
  await anna.see('Ten, slowly');
  await anna.open('#/sign');
  await anna.tap('Sign up');
  const details = {
    Email: 'anna@example.com',
    'First name': 'Anna',
    'Last name': 'Smith',
    'Password *': 'secret',
    'Confirm Password': 'secret',
  };
  for (const [label, text] of Object.entries(details)) await anna.fill(label, text);
  await anna.page.keyboard.press('Enter');
  await anna.isAt('#/location');
  await anna.open('#/sequences/run');
  await complete();
  await anna.open('#/rewards');
  // What a guest does earns nothing
  await anna.see('Visits (2)');
  // Both runs are kept, though the visits are 2 and not 4.
  assert.equal(kept(business, 'anna@example.com').runs.length, 2);
});

journey('a run that ends without a connection waits for it, and for whoever it belongs to', async ({ business, person }) => {
  await offer(business, [interval('Walk', 1)]);
  const tim = await business.member();
  let anna = await person('member', { at: '#/profile' });
  // The context outlives the page, and with it what the device has stored.
  const device = anna.page.context();
  const line = await lineOf(anna);
  await anna.open('#/sequences/run');
  await anna.see('Walk');
  line.cut();
  await anna.tap('Play');
  await anna.see('Well done!');
  await anna.see(/kept on this device/);

  await anna.page.close();
  anna = new Person(await device.newPage());
  await anna.page.goto(`${business.url}/#/mysequencecompletions`);
  await anna.see('Kept on this device until there is a connection');
  await anna.see('Morning run');

  // Puts her session aside as JSON, so that Tim can use the same device and she can come back
  // without signing in.
  const session = await anna.page.evaluate(() => JSON.stringify(localStorage));
  await anna.page.evaluate(() => localStorage.clear());
  // A change of hash alone wouldn't load the app anew. The blank page also ends the old one before
  // the connection is mended, so it can't send the run itself.
  await anna.page.goto('about:blank');
  line.mend();
  await anna.page.goto(`${business.url}/#/sign`);
  await anna.tap('Sign in');
  await anna.fill('Email', tim.email);
  await anna.fill('Password', tim.password);
  await anna.tap('Sign in');
  await anna.isAt('#/location');
  await anna.open('#/mysequencecompletions');
  await anna.see('None');
  assert.deepEqual(kept(business, tim.email).runs, []);

  // The function runs in the browser and can't see variables from here, so the session is passed
  // in. The reload lets the app start with it.
  await anna.page.evaluate((session) => {
    localStorage.clear();
    Object.assign(localStorage, JSON.parse(session));
  }, session);
  await anna.page.reload();
  await anna.see('Morning run');
  await anna.seeNoMore('Kept on this device until there is a connection');
  await anna.open('#/rewards');
  await anna.see('Visits (2)');
  const { runs, isRunner } = kept(business, 'member2@example.com');
  assert.deepEqual([runs.length, isRunner], [1, true]);
});

journey('a member logs a run by hand, corrects it and takes it away', async ({ business, person }) => {
  await offer(business, [interval('Walk', 3), interval('Run', 3)], { displayManualAdd: true, associateCompletionWithNote: true });
  const anna = await person('member', { at: '#/sequences/run' });
  const email = 'member1@example.com';
  const { uid } = business.accounts.find(email)!;
  await business.business.documents.write([
    { type: 'set', path: `${notesPath(uid)}/knee`, data: newNote({ id: 'knee', title: 'My knee' }) },
  ]);
  // Minutes from the start to the end of each interval, then to the end of the run. Walk and Run
  // are equally long, so a run of 30 minutes gives 15, 30 and 30, and one of 45 gives 22.5, 45 and
  // 45.
  const minutes = () => {
    const { start, end, sequence } = kept(business, email).runs[0]!;
    return [...sequence.intervals.map(({ completeTime }: Data) => completeTime), end].map(
      (time) => (time.getTime() - start.getTime()) / 60_000,
    );
  };
  await anna.tap('Add');
  await anna.fill('Duration (mins)', '30');
  await anna.tap('Associate a note');
  await anna.tap('My knee');
  await anna.tap('Confirm');
  await anna.see('Note : My knee');
  await anna.tap('Add');
  await anna.seeNoMore('Add completion');
  assert.deepEqual(minutes(), [15, 30, 30]);

  await anna.open('#/mysequencecompletions/note/knee');
  await anna.tap('Morning run (My knee)');
  await anna.see("'Walk' interval");
  await anna.tap('Edit');
  await anna.fill('Duration (mins)', '45');
  await anna.tap('Save');
  await anna.seeNoMore('Edit completion');
  assert.deepEqual(minutes(), [22.5, 45, 45]);
  await anna.tap('Edit');
  await anna.tap('Delete');
  await anna.tap('Delete');
  await anna.isAt('#/mysequencecompletions/note/knee');
  await anna.see('None');
  // Taking the run away takes back its visits too.
  assert.deepEqual([kept(business, email).runs, kept(business, email).visits], [[], 0]);
});

/** The connection of somebody's device to the business's documents, which can be cut. */
async function lineOf({ page }: Person) {
  let isCut = false;
  const open = new Set<() => Promise<void>>();
  // The route applies to sockets opened after it, hence the reload below. Being set on the
  // context, it also holds for a page opened later on the same device.
  await page.context().routeWebSocket(/\/documents$/, (socket) => {
    if (isCut) return void socket.close();
    socket.connectToServer();
    open.add(() => socket.close());
  });
  await page.reload();
  return {
    cut() {
      // Set before the sockets close, so that an attempt to reconnect right away is refused too.
      isCut = true;
      for (const close of open) void close();
      open.clear();
    },
    // Lets new sockets through but opens none; the page has to connect again.
    mend: () => void (isCut = false),
  };
}

for (const who of ['member', 'guest'] as const) {
  journey(`a reload in the middle of a ${who}'s run goes on with it, at the same place`, async ({ business, person }) => {
    await offer(business, [
      interval('Warm up', 0, { type: 'triggered', triggerMessage: 'Ready' }),
      interval('Squats', 0, { type: 'triggered', triggerMessage: 'Done', displayMessage: 'toast', toastMessage: 'Ten, slowly' }),
    ]);
    const anna = await person(who, { at: '#/sequences/run' });
    await anna.tap('Play');
    await anna.tap('Ready');
    await anna.see('Ten, slowly');
    // Intervals count from 0, so index 1 is Squats. Without this wait the reload could come before
    // the new place is kept.
    await anna.keeps('running', '"index":1');
    await anna.page.reload();
    await anna.see('Ten, slowly');
    await anna.tap('Done');
    await anna.see('Well done!');
    // A guest has no account to look runs up by.
    if (who === 'guest') return;
    await anna.tap('Ok');
    // The run must be stored before the reload, which then has to offer Play and not resume.
    await until(() => kept(business, 'member1@example.com').runs.length === 1);
    await anna.page.reload();
    await anna.see('Play');
  });
}
