/*
 * Runs the backup and restore scripts as processes of their own and checks how they end, what they
 * print and what is on the disk afterwards. One set of data folders is made before the tests: two
 * states of one business, and another business. The tests share them, so whatever alters data does
 * so in a copy. Full disks, missing rights and power cuts are played by code that is loaded into
 * the process ahead of the script and replaces functions of `node:fs`.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import fs, {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  truncateSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { after, before, test } from 'node:test';
import { emailPath, stripeHooksPath, stripePublishablePath, stripeSecretPath, twilioPath } from '#domain/integrations';
import { webhooksPath } from '#domain/webhooks';
import { put, testBusiness } from '../tests/business.ts';
import { playCardService } from '../tests/outside-services.ts';
import { openDatabase } from './database.ts';

let folder: string;
/** One business as a power cut leaves it: what it stored last is only in its log. */
let early: string;
/**
 * The same business later on, with a second file and a newer note.
 */
let late: string;
/**
 * Another business, whose data must not be mixed up with the first.
 */
let other: string;

/**
 * The order counts: `before` takes them apart by position. The trial's test looks for each of them
 * in the restored database.
 */
const secrets = ['pk_live_1234', 'sk_live_1234', 'whsec_1234', 'mail-key', 'sms-token', 'https://other.example.com/hook'];

before(async () => {
  folder = mkdtempSync(join(tmpdir(), 'backups-'));
  [early, late, other] = ['early', 'late', 'other'].map((name) => join(folder, name)) as [string, string, string];
  const dataDir = join(folder, 'running');
  playCardService('sk_live_1234');
  await using business = await testBusiness({ dataDir });
  const save = (name: string) => business.files.save({ path: `media/${name}`, type: 'text/plain', bytes: Buffer.from(name) });
  const write = (time: string) => business.documents.write([put('notes/time', { time })]);
  await save('logo');
  const [publishableKey, secretKey, secret, apiKey, authToken, url] = secrets;
  const hook = put(`${webhooksPath}/crm`, { url, type: 'hook' });
  // The webhook's address is stored twice, in its own record and in the history of changes, so a
  // trial that cleared just the record would still contain it.
  await business.documents.write([
    put(stripePublishablePath, { publishableKey }),
    put(stripeSecretPath, { secretKey }),
    put(`${stripeHooksPath}/one`, { secret }),
    put(emailPath, { apiKey, senderName: 'Studio' }),
    put(twilioPath, { authToken }),
    hook,
    put('trackedChanges/one', { path: `/${webhooksPath}/crm`, old: null, new: hook.data }),
  ]);
  await write('early');
  // Copied while the business is running, and before the next two writes. So `early` has the file
  // `logo` and the time `early`, while `late` has `logo`, `party` and the time `late`.
  cpSync(dataDir, early, { recursive: true });
  await save('party');
  await write('late');
  cpSync(dataDir, late, { recursive: true });
  await using another = await testBusiness({ dataDir: join(folder, 'another') });
  await another.documents.write([put('notes/time', { time: 'other' })]);
  cpSync(join(folder, 'another'), other, { recursive: true });
});
after(() => rmSync(folder, { recursive: true }));

/**
 * Each caller needs a name of its own, as copying into an existing folder would mix the two. What
 * is made here goes away with `folder` at the end.
 */
const copyOf = (data: string, name: string) => {
  cpSync(data, join(folder, name), { recursive: true });
  return join(folder, name);
};

async function run(script: 'backup' | 'restore', DATA_DIR: string, words: string[], ...options: string[]) {
  // Options stand before the script, as Node would otherwise hand them to the script as its words.
  // The environment is cut down to two variables, so settings of whoever runs the tests don't
  // reach the script.
  const child = spawn(process.execPath, [...options, join(import.meta.dirname, `../scripts/${script}.ts`), ...words], {
    env: { PATH: process.env['PATH'], DATA_DIR },
  });
  let text = '';
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (part) => (text += part));
  // Unlike `exit`, `close` comes after both streams have ended, so `text` is complete. A killed
  // process has no code, and `end` is then the signal's name.
  const [code, signal] = await once(child, 'close');
  return { end: signal ?? code, text };
}

async function works(...all: Parameters<typeof run>) {
  const { end, text } = await run(...all);
  assert.equal(end, 0, text);
  return text;
}

/**
 * A refusal is one line and code 1. An uncaught error also ends with 1, but its stack has several
 * lines and fails here.
 */
async function fails(expected: RegExp, ...all: Parameters<typeof run>) {
  const { end, text } = await run(...all);
  assert.equal(end, 1, text);
  assert.match(text, expected);
  assert.equal(text.trim().split('\n').length, 1, text);
}

const timeIn = (data: string) => {
  const db = new DatabaseSync(join(data, 'business.db'));
  // Each write of the time goes to the same path, so there is one row to find.
  const row = db.prepare("SELECT data ->> '$.time' AS time FROM documents WHERE collection = 'notes'").get();
  db.close();
  return row?.['time'];
};
/**
 * Gives the contents, not the names on the disk. `before` saves each file with its own name as
 * content, so `media/logo` shows up here as `logo`. Sorted, as the order in a folder says nothing.
 */
const filesIn = (data: string) =>
  readdirSync(join(data, 'files'), { withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ name }) => readFileSync(join(data, 'files', name), 'utf8'))
    .sort();
/** As the start of a business does it. */
const open = (data: string) => openDatabase(data).close();

/** As one bad page of the disk does it. */
const damage = (data: string) => {
  const file = join(data, 'business.db');
  const db = new DatabaseSync(file);
  const { page } = db.prepare("SELECT rootpage AS page FROM sqlite_schema WHERE name = 'documents_path'").get() as { page: number };
  const { page_size: size } = db.prepare('PRAGMA page_size').get() as { page_size: number };
  // SQLite moves the write-ahead log into the file when the last connection closes. Read earlier,
  // the file could lack pages that are still in the log.
  db.close();
  const bytes = readFileSync(file);
  // Pages count from 1: with pages of 4096 bytes, page 5 is bytes 16384 to 20479. The file's first
  // page stays whole, so it still opens as a database and the damage has to be looked for.
  bytes.fill(0xff, (page - 1) * size, page * size);
  writeFileSync(file, bytes);
};

/** Has the system answer otherwise than it does. */
const played = (code: string) => {
  // Without the sync at the end, a script that imports `copyFile` or `renameSync` by name would
  // still get the real one.
  const whole = `import fs from 'node:fs'; import { syncBuiltinESMExports } from 'node:module'; ${code}; syncBuiltinESMExports();`;
  return `--import=data:text/javascript,${encodeURIComponent(whole)}`;
};

/** There was room when the copy began. */
const fullDisk = played(`fs.promises.copyFile = async () => { throw Object.assign(new Error(), { code: 'ENOSPC' }); }`);

/** As whoever isn't root finds what root has copied. */
const closed = played(`fs.accessSync = (path) => { throw Object.assign(new Error(), { code: 'EACCES', path }); }`);

/**
 * Dies at the first file to be copied, so it leaves a copy that was begun and not finished.
 */
const endedByForce = played(`fs.promises.copyFile = async () => process.kill(process.pid, 'SIGKILL');`);

/** Ends the process, as a power cut does, before it gives a file or folder its name for the nth time. */
const endAt = (n: number) =>
  played(`const rename = fs.renameSync;
    let left = ${n};
    fs.renameSync = (...names) => {
      if (left-- === 0) process.kill(process.pid, 'SIGKILL');
      rename(...names);
    }`);

test('a backup takes the place of an earlier one of the same business, and of nothing else', async () => {
  const data = copyOf(early, 'weekly');
  const monday = join(folder, 'backups/monday');
  await works('backup', data, [monday]);
  assert.equal(timeIn(monday), 'early');
  // Reading it leaves these
  for (const end of ['wal', 'shm']) writeFileSync(join(monday, `business.db-${end}`), '');

  // What has gone from the disk since is still in the earlier one
  for (const name of readdirSync(join(data, 'files'))) rmSync(join(data, 'files', name));
  // The slash at the end must still mean the same backup. The file is gone from the data, so the
  // script names it, and the new backup gets it from the one it replaces.
  assert.match(await works('backup', data, [`${monday}/`]), /missing in .*\n {2}media\/logo/);
  assert.deepEqual(filesIn(monday), ['logo']);

  await fails(/is there already/, 'backup', other, [monday]);
  // A file that no backup has put there is enough to refuse, even for the same business.
  writeFileSync(join(monday, 'notes.txt'), 'mine');
  await fails(/is there already/, 'backup', data, [monday]);
  rmSync(join(monday, 'notes.txt'));

  const large = join(data, 'files/large');
  writeFileSync(large, '');
  // Gives the file a size of 8 TiB without writing anything, so it takes hardly any room here and
  // still can't fit on the disk by its size.
  truncateSync(large, 2 ** 43);
  await fails(/^This takes \d+ MB, and the disk with ".*" has only \d+ MB left/, 'backup', data, [monday]);
  // Small again, so that the check of the room passes and the next failure comes from the copying
  // itself.
  truncateSync(large, 5);
  await fails(/^The disk is full/, 'backup', data, [monday], fullDisk);
  await fails(/^This user has no right to ".*monday"/, 'backup', data, [monday], closed);
  assert.equal((await run('backup', data, [join(folder, 'backups/sunday')], endedByForce)).end, 'SIGKILL');
  // The refused backups have left nothing, and the killed one is still under its provisional name.
  // The next backup clears that away, though it is for another day.
  assert.deepEqual(readdirSync(join(folder, 'backups')), ['monday', 'sunday.part']);
  await works('backup', data, [monday]);
  assert.deepEqual(readdirSync(join(folder, 'backups')), ['monday']);
  assert.equal(timeIn(monday), 'early');
});

test('a damaged database replaces no good backup, and is not restored', async () => {
  const data = copyOf(early, 'damaged');
  const backups = join(folder, 'nightly');
  await works('backup', data, [join(backups, 'monday')]);
  damage(data);
  await fails(/The database is damaged/, 'backup', data, [join(backups, 'monday')]);
  assert.deepEqual(readdirSync(backups), ['monday', 'monday.damaged']);
  await fails(/The database is damaged/, 'backup', data, [join(backups, 'tuesday')]);
  // Just the newest damaged copy is kept: the one of tuesday has taken the place of monday's,
  // while the good backup stays.
  assert.deepEqual(readdirSync(backups), ['monday', 'tuesday.damaged']);

  const running = copyOf(late, 'undamaged');
  // Opened before the folder is listed, so that what a start itself adds or removes isn't taken
  // for a change by the restore.
  open(running);
  const there = readdirSync(running);
  await fails(/is damaged .* Nothing has changed/, 'restore', running, [join(backups, 'tuesday.damaged')]);
  assert.deepEqual(readdirSync(running), there);
  assert.equal(timeIn(running), 'late');
  await works('restore', running, [join(backups, 'monday')]);
  assert.equal(timeIn(running), 'early');
});

for (const isApart of [false, true]) {
  test(`a restore that ends at any step is completed by the same command, ${isApart ? 'with files in a volume of their own' : 'in one folder'}`, async () => {
    const backup = join(folder, `for-${isApart}`);
    await works('backup', early, [backup]);
    const interrupted = async (n: number) => {
      const data = copyOf(late, `step-${isApart}-${n}`);
      if (isApart) {
        // `files` becomes a link to a folder beside the data, so the restore meets a link where it
        // otherwise finds a folder.
        renameSync(join(data, 'files'), `${data}-files`);
        symlinkSync(`${data}-files`, join(data, 'files'));
      }
      // Counted from 0: with 0 it ends before the first renaming, with 3 after three of them.
      // Where `n` is larger than the number of renamings, the restore gets to its end.
      const { end, text } = await run('restore', data, [backup], endAt(n));
      if (end !== 'SIGKILL') assert.equal(end, 0, text);
      else {
        // This entry marks the point from which old and new data may be mixed. While it is there,
        // neither the app nor a backup may use the folder, and a restore from a different backup
        // is refused too.
        if (existsSync(join(data, 'restore-change'))) {
          assert.throws(() => open(data), { message: /was interrupted\. Give the same command again: npm run restore -- ".*"$/ });
          await fails(/was interrupted/, 'restore', data, [early]);
          await fails(/was interrupted/, 'backup', data, [join(folder, 'never')]);
        } else {
          // Before that point the old data is still complete, and the app opens it as if nothing
          // had been tried.
          open(data);
          assert.equal(timeIn(data), 'late');
          assert.deepEqual(filesIn(data), ['logo', 'party']);
        }
        await works('restore', data, [backup]);
      }
      open(data);
      assert.equal(timeIn(data), 'early');
      assert.deepEqual(filesIn(data), ['logo']);
      // However the restore was interrupted, the old data is put aside once, and with both of its
      // files. A second folder would mean that the repeated command had put half-restored data
      // aside.
      const [aside, ...more] = readdirSync(data).filter((name) => name.startsWith('before-'));
      assert.deepEqual(more, []);
      assert.deepEqual(filesIn(join(data, aside!)), ['logo', 'party']);
      // What was put aside can itself be restored like a backup. The runs that got through do so,
      // and the others just read its database.
      if (end !== 'SIGKILL') await works('restore', data, [join(data, aside!)]);
      assert.equal(timeIn(end === 'SIGKILL' ? join(data, aside!) : data), 'late');
      return end;
    };
    // These run at the same time, which works as each has a data folder of its own and they share
    // just the backup they read.
    const ends = await Promise.all(Array.from({ length: 14 }, (_, n) => interrupted(n)));
    // The last run lets 13 renamings pass. If it were killed as well, there would be steps that no
    // run has tried, and the 14 above would have to grow.
    assert.equal(ends.at(-1), 0, 'every step has been tried');
  });
}

test('the app starts with the old data also where it may not delete what root has begun to restore', async (t) => {
  const data = copyOf(late, 'begun-by-root');
  assert.equal((await run('restore', data, [early], endedByForce)).end, 'SIGKILL');
  const refuses = t.mock.method(fs, 'rmSync', (path: string) => {
    throw Object.assign(new Error(), { code: 'EACCES', path });
  });
  const told = t.mock.method(console, 'warn', () => {});
  // `database.ts` may import `rmSync` by name, and the mock reaches such an import only after
  // this. The same call is needed again after the mock is taken back.
  syncBuiltinESMExports();
  try {
    open(data);
  } finally {
    refuses.mock.restore();
    syncBuiltinESMExports();
  }
  assert.match(String(told.mock.calls[0]?.arguments[0]), /left a copy in ".*restore-copy"/);
  assert.equal(timeIn(data), 'late');
  // With the right to delete, the next start removes the copy that the first had to leave.
  open(data);
  assert.ok(!existsSync(join(data, 'restore-copy')));
});

test('where there was no data, no empty business opens after a restore that has failed', async () => {
  const data = join(folder, 'new');
  const backup = copyOf(early, 'unfit');
  const large = join(backup, 'files/large');
  writeFileSync(large, '');
  truncateSync(large, 2 ** 43);
  await fails(/^This takes/, 'restore', data, [backup]);
  // An empty database made here would look like a business that has lost everything, so the start
  // has to fail until the restore is done.
  assert.throws(() => open(data), { message: /didn't get to its end, and there was no data before\. Give the same command again/ });
  rmSync(large);
  await works('restore', data, [backup]);
  open(data);
  assert.equal(timeIn(data), 'early');
  // There was nothing to put aside.
  assert.ok(!readdirSync(data).some((name) => name.startsWith('before-')));
});

test('who was dismissed since the backup is signed out again, and named to whoever restores', async () => {
  const data = join(folder, 'people');
  const backup = join(folder, 'people-before');
  const [anna, mia, tom, zoe, newcomer] = await (async () => {
    await using business = await testBusiness({ dataDir: data });
    const people = [
      await business.member(),
      await business.member('manager'),
      await business.member(),
      await business.member('staff'),
    ] as const;
    const [, mia, tom] = people;
    await business.documents.write([{ type: 'merge', path: `users/${mia.uid}`, data: { firstName: 'mia' } }]);
    // The backup is taken between the two states: Mia is still a manager in it and Tom has an
    // account, while the newcomer isn't known yet.
    cpSync(data, backup, { recursive: true });
    await business.documents.write([{ type: 'delete', path: `users/${mia.uid}/groups/manager` }]);
    await business.accounts.delete(tom.uid);
    return [...people, await business.member()] as const;
  })();
  // Starts a business on the folder and tells for each of the five, in this order, whether the
  // token from before still signs them in.
  const signedIn = async (where: string) => {
    await using business = await testBusiness({ dataDir: where });
    return [anna, mia, tom, zoe, newcomer].map(({ token }) => !!business.accounts.caller(token));
  };
  const lost = /have it again.*:\n {2}Mia, member2@example\.com: manager\n {2}member3@example\.com: account\n/;

  const cut = copyOf(data, 'people-cut');
  // Ends after three renamings, when the change has begun. The command that completes the restore
  // must still find out who was dismissed, though part of the data may be replaced by then.
  const { end, text } = await run('restore', cut, [backup], endAt(3));
  assert.deepEqual([end, existsSync(join(cut, 'restore-change'))], ['SIGKILL', true], text);
  for (const where of [cut, data]) {
    assert.match(await works('restore', where, [backup]), lost);
    // Anna and Zoe stay signed in, as nothing about them differs. The backup gives Mia her role
    // and Tom his account back, so their old tokens must not work. The newcomer has no account in
    // it.
    assert.deepEqual(await signedIn(where), [true, false, false, true, false]);
  }

  // Taken back at noon, and then made again
  const [aside] = readdirSync(data).filter((name) => name.startsWith('before-'));
  assert.doesNotMatch(await works('restore', data, [join(data, aside!)]), /again/);
  assert.deepEqual(await signedIn(data), [true, false, false, true, true], 'who came since the backup stays');
  assert.match(await works('restore', data, [backup]), lost);

  const unreadable = copyOf(data, 'people-unreadable');
  // Without a readable database nobody can tell who was dismissed since. So everybody is signed
  // out, and those with a role in the backup are listed for whoever restores to go through.
  writeFileSync(join(unreadable, 'business.db'), 'no database');
  const all = 'Mia, member2@example\\.com: manager\\n {2}Studio Owner, owner@example\\.com: .*\\n {2}member4@example\\.com: staff\\n';
  assert.match(await works('restore', unreadable, [backup]), new RegExp(`everybody has to sign in again.*\\n {2}${all}`));
  assert.deepEqual(await signedIn(unreadable), [false, false, false, false, false]);

  // With no data, or that of another business, there is nothing to compare with either. Here those
  // with a role are signed out, while Anna and Tom, who have none, stay signed in.
  for (const where of [join(folder, 'people-new'), copyOf(other, 'people-other')]) {
    assert.match(await works('restore', where, [backup]), new RegExp(`^These people have to sign in again.*\\n {2}${all}`));
    assert.deepEqual(await signedIn(where), [true, false, true, false, false]);
  }
});

test('a trial has no keys with which it could reach members or money, and never replaces data', async () => {
  const data = join(folder, 'trial');
  await works('restore', data, [early, '--trial']);
  // Reads the raw file, with one character for each byte, so that a key is also found where SQLite
  // has freed its place without overwriting it.
  const all = readFileSync(join(data, 'business.db'), 'latin1');
  for (const secret of secrets) assert.ok(!all.includes(secret), secret);
  await fails(/There is data in/, 'restore', data, [early, '--trial']);
  mkdirSync(join(folder, 'empty'));
  await fails(/There is no backup in/, 'restore', data, [join(folder, 'empty')]);

  await using business = await testBusiness({ dataDir: data });
  // Keys are taken out one by one: the other fields of the same record are still there.
  assert.equal(business.documents.read(emailPath)!['senderName'], 'Studio');
  assert.match(business.documents.read(stripePublishablePath)!['publishableKey'], /test/);
});
