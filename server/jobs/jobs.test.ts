/*
 * Checks when jobs run, how keys replace or separate them, and what happens on failures, restarts
 * and closing. Tests usually register a handler, schedule, move the test clock by hand and wait
 * until the due jobs are done before they look at what ran. Jobs are rows of the `jobs` table,
 * which some tests read or block directly. The two tests about closing keep their data in a
 * temporary folder, so that a second business can carry on with it.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { type Data, increment } from '#domain/documents';
import { TestClock, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

const inMinutes = (clock: TestClock, minutes: number) => new Date(clock.now().getTime() + minutes * 60_000);

test('a job runs at its time and once, the same key moves it, and it can be called off', async () => {
  await using business = await testBusiness();
  const { jobs, clock } = business;
  const ran: string[] = [];
  // Calling getUTCFullYear works only if the date in a job's data comes back as a Date.
  jobs.handle('remind', ({ text, day }) => void ran.push(`${text} ${day.getUTCFullYear()}`));
  const remind = (key: string, minutes: number, text = key) =>
    jobs.schedule({ kind: 'remind', key, at: inMinutes(clock, minutes), data: { text, day: clock.now() } });

  await remind('b', 20);
  await remind('a', 10);
  await remind('called off', 10);
  await remind('moved', 5, 'too early');
  // Same kind and key as the line before, so both the time and the data of the first are replaced.
  await remind('moved', 30, 'moved');
  await jobs.cancel('remind', 'called off');
  await allDone(business);
  clock.move({ minutes: 9 });
  await allDone(business);
  assert.deepEqual(ran, []);
  // This is minute 29. Jobs a and b are due at 10 and 20 and run in that order, although b was
  // scheduled first; `moved` is due at 30.
  clock.move({ minutes: 20 });
  await allDone(business);
  assert.deepEqual(ran, ['a 2030', 'b 2030']);
  clock.move({ days: 2 });
  await allDone(business);
  assert.deepEqual(ran, ['a 2030', 'b 2030', 'moved 2030']);
});

test('a job that schedules itself again goes on, and one key never runs twice at a time', async () => {
  await using business = await testBusiness();
  const { jobs, clock } = business;
  let runs = 0;
  let busy = 0;
  jobs.handle('tick', async () => {
    // The value before the increment is 0 unless another run is still between here and the end of
    // the handler.
    assert.equal(busy++, 0);
    runs++;
    // The first run schedules the next for right now while it is still busy itself, which tempts
    // the two to overlap. It also shows that finishing a run doesn't remove what was scheduled
    // during it.
    await jobs.schedule({ kind: 'tick', key: '', at: runs === 1 ? clock.now() : inMinutes(clock, 60) });
    await pause(10);
    busy--;
  });
  await jobs.schedule({ kind: 'tick', key: '', at: clock.now() });
  const until = async (count: number) => {
    while (runs < count || busy > 0) await pause(5);
    assert.equal(runs, count);
  };
  await until(2);
  clock.move({ hours: 1 });
  await until(3);
});

test('a failing job is tried again after growing pauses, without holding up the others', async (context) => {
  context.mock.method(console, 'error', () => {});
  await using business = await testBusiness();
  const { jobs, clock, db } = business;
  const tries: number[] = [];
  const start = clock.now().getTime();
  jobs.handle('call', ({ works }) => {
    if (works) return;
    tries.push((clock.now().getTime() - start) / 60_000);
    // The try is noted before this check, so the first three fail and the fourth succeeds.
    if (tries.length < 4) throw new Error('Nobody answers.');
  });
  await jobs.schedule({ kind: 'call', key: 'fails', at: clock.now(), data: {} });
  await jobs.schedule({ kind: 'call', key: 'works', at: clock.now(), data: { works: true } });
  await allDone(business);
  // The job that worked has left the table, and the failed one waits there with its error.
  assert.deepEqual(
    db
      .prepare("SELECT key, error FROM jobs WHERE kind = 'call'")
      .all()
      .map((row) => ({ ...row })),
    [{ key: 'fails', error: 'Nobody answers.' }],
  );
  // Small steps give each try its own minute; one big jump would hide the pauses.
  for (let minute = 0; minute < 20; minute++) {
    clock.move({ minutes: 1 });
    await allDone(business);
  }
  // The pauses are 1, 2 and 4 minutes. After the success at minute 7 nothing more is tried.
  assert.deepEqual(tries, [0, 1, 3, 7]);
  assert.equal(db.prepare("SELECT * FROM jobs WHERE kind = 'call'").all().length, 0);
});

test('a job that fails says so in the log at first and once a day, as long as it fails', async (context) => {
  await using business = await testBusiness();
  const { jobs, clock } = business;
  const log = context.mock.method(console, 'error', () => {});
  const days: number[] = [];
  jobs.handle('call', () => {
    throw new Error('Nobody answers.');
  });
  await jobs.schedule({ kind: 'call', key: '', at: clock.now() });
  for (let hour = 0; hour < 5 * 24; hour++) {
    await allDone(business);
    const lines = log.mock.calls;
    log.mock.resetCalls();
    // The `s` flag lets the pattern reach across line breaks in what was logged.
    for (const { arguments: said } of lines) assert.match(said.join(' '), /"call".*Nobody answers\./s);
    // Adds a date for each line, so two lines on one day leave a duplicate that the comparison
    // with the set finds.
    days.push(...lines.map(() => clock.now().getUTCDate()));
    clock.move({ hours: 1 });
  }
  assert.equal(days[0], 7);
  assert.equal(new Set(days).size, days.length, 'never twice on one day');
  assert.ok(days.length >= 4, `on ${days.join()}`);
});

test('a clock that jumps a year ahead and back stops neither what is done each day nor what is tried again', async (context) => {
  await using business = await testBusiness();
  const { jobs, clock } = business;
  context.mock.method(console, 'error', () => {});
  const ran = { daily: 0, failing: 0 };
  await jobs.daily('daily', () => void ran.daily++);
  jobs.handle('failing', () => {
    ran.failing++;
    throw new Error('Nobody answers.');
  });
  await jobs.schedule({ kind: 'failing', key: '', at: clock.now() });
  await allDone(business);
  assert.deepEqual(ran, { daily: 1, failing: 1 });
  // Whatever runs now may plan its next time from a date a year ahead. Once the clock is back,
  // waiting for that time would mean a year without a run.
  clock.move({ days: 365 });
  await allDone(business);
  clock.move({ days: -365 });
  await allDone(business);
  // Taken after the way back, so runs during the jump don't count towards the three days that
  // follow.
  const before = { ...ran };
  for (let days = 0; days < 3; days++) {
    clock.move({ days: 1 });
    await allDone(business);
  }
  assert.equal(ran.daily, before.daily + 3);
  assert.ok(ran.failing > before.failing);
});

test('a job is done once also while the disk is full', async (context) => {
  await using business = await testBusiness();
  const { jobs, clock, db } = business;
  const complaints = context.mock.method(console, 'error', () => {});
  let runs = 0;
  jobs.handle('call', () => void runs++);
  // what every business begins with
  await allDone(business);
  // The job can run, but its row can't be removed afterwards.
  db.exec("CREATE TRIGGER full BEFORE DELETE ON jobs BEGIN SELECT RAISE(ABORT, 'disk is full'); END");
  await jobs.schedule({ kind: 'call', key: '', at: clock.now() });
  const complained = async (times: number) => {
    while (complaints.mock.callCount() < times) await pause(1);
  };
  await complained(1);
  clock.move({ minutes: 1 });
  // The second complaint shows that the job was taken up again, and the final count of one run
  // shows that its handler wasn't called again.
  await complained(2);
  db.exec('DROP TRIGGER full');
  clock.move({ minutes: 1 });
  await allDone(business);
  const left = db.prepare("SELECT * FROM jobs WHERE kind = 'call'").all().length;
  assert.deepEqual([runs, complaints.mock.callCount(), left], [1, 2, 0]);
});

test('what came due while the business was closed runs once at the next start, whenever its kind is known', async (context) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'jobs-test-'));
  context.after(() => rm(dataDir, { recursive: true }));
  const clock = new TestClock();
  const first = await testBusiness({ dataDir }, clock);
  // This business has no handler for the kind, so the job is merely stored.
  await first.jobs.schedule({ kind: 'remind', key: 'overdue', at: inMinutes(clock, 5) });
  await first.jobs.schedule({ kind: 'remind', key: 'later', at: inMinutes(clock, 60 * 24 * 3) });
  await first.close();
  // After two days `overdue` has been due for long, while `later` still has a day to go.
  clock.move({ days: 2 });

  let runs = 0;
  // The second start expects no further run, as the finished job must not come back from the
  // stored data.
  for (const expected of [1, 1]) {
    await using business = await testBusiness({ dataDir }, clock);
    // Lets the business run for a while before the kind has a handler; the due job must neither
    // fail nor get lost meanwhile.
    await pause(20);
    business.jobs.handle('remind', () => void runs++);
    await allDone(business);
    assert.equal(runs, expected);
  }
});

test('a job made inside a reaction is made once and does its own work, however often the reaction is tried', async (context) => {
  await using business = await testBusiness();
  const { documents, jobs, clock } = business;
  context.mock.method(console, 'error', () => {});
  // Increments add up, so a write that is applied twice shows in the sum.
  const add = (n: number) => documents.write([{ type: 'merge', path: 'counts/sales', data: { n: increment(n) } }]);
  let jobsDone = 0;
  jobs.handle('receipt', async () => {
    await add(100);
    jobsDone++;
  });
  let tries = 0;
  documents.react('sale', 'orders/{id}', async () => {
    tries++;
    await add(1);
    // What the job writes now looks like what the first try wrote further down.
    if (tries > 1) await jobs.schedule({ kind: 'receipt', key: `try ${tries}`, at: clock.now() });
    // Leaves time for the job to run, so that its own write falls between the two writes of this
    // try.
    await pause(20);
    await add(1);
    // Fails after all its work is done, so each new try asks for the same writes again.
    if (tries < 4) throw new Error('No');
  });
  await allDone(business);
  await documents.write([{ type: 'set', path: 'orders/a', data: {} }]);
  for (let i = 0; i < 4; i++) {
    await documents.settled();
    clock.move({ minutes: 1 });
  }
  await allDone(business);
  // Four tries ask for eight increments of 1, but two are stored; the single job adds 100. Tries 2
  // to 4 use different keys and still make one job.
  assert.deepEqual([tries, jobsDone, documents.read('counts/sales')?.['n']], [4, 1, 102]);
});

test(
  'a business that closes finishes the jobs that run and begins no others, and some kinds leave room for the rest',
  { timeout: 30_000 },
  async (context) => {
    const dataDir = await mkdtemp(join(tmpdir(), 'jobs-test-'));
    context.after(() => rm(dataDir, { recursive: true }));
    const clock = new TestClock();
    const ran: string[] = [];
    let busy = 0;
    // Both businesses share the folder, the clock and the list of what ran, so the second
    // continues where the first stopped.
    const open = async () => {
      const business = await testBusiness({ dataDir }, clock);
      const work = async ({ key }: Data) => {
        // The limit of 4 is the one given to `handle` below.
        assert.ok(++busy <= 4);
        ran.push(key);
        // Every fourth run takes longer, so that places become free at different moments.
        await pause(ran.length % 4 === 0 ? 40 : 10);
        busy--;
      };
      business.jobs.handle('many', work, 4);
      business.jobs.handle('one', ({ key }) => void ran.push(key));
      return business;
    };
    {
      await using business = await open();
      const add = (kind: string, key: string) => business.jobs.schedule({ kind, key, at: clock.now(), data: { key } });
      // All 61 jobs are due at once, and the urgent one is added last. It must not have to wait
      // for the 60 others.
      await Promise.all([...Array.from({ length: 60 }, (_, n) => add('many', `${n}`)), add('one', 'urgent')]);
      // Leaving this block closes the business while many jobs are still waiting.
      while (!ran.includes('urgent')) await pause(1);
    }
    assert.ok(ran.length < 61);
    await using _ = await open();
    // Waits until each key has run at least once. The length compared below then shows that none
    // ran a second time, including those that were running while the first business closed.
    while (new Set(ran).size < 61) await pause(5);
    assert.equal(ran.length, 61);
  },
);
