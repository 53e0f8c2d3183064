/*
 * Tests the maker's part of the app in three separate ways. The first reads source files and
 * lesson films from disk and compares them with the lesson list. The second starts a test
 * business, runs addMaker again as a restart would, and watches one badge per person. The third
 * follows a staff question out by mail and an answer back from a script in another process, so it
 * needs a real data folder that both processes share.
 */
import assert from 'node:assert/strict';
import { execFile } from 'node:child_process';
import { globSync, mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { promisify } from 'node:util';
import { makerChat } from '#domain/maker';
import { sent, runDueJobs } from '../../tests/wait-for-jobs.ts';
import { type Person, testBusiness } from '../../tests/business.ts';
import type { Business } from '../business.ts';
import { commandFile } from '../commands.ts';
import { lessons } from './lessons.ts';
import { addMaker } from './maker.ts';
import { releases } from './releases.ts';

const root = join(import.meta.dirname, '../..');

test('every help sheet leads to a lesson, and every lesson has its film', () => {
  const tags = new Set<string>(Object.values(lessons).flatMap((lesson) => lesson.tags));
  // Reads the sources as text, so only a tag written as a literal counts: `lessons: 'shop'` or
  // `toLessons('shop'` gives `shop`, while a tag held in a variable is not seen.
  const sources = globSync('app/**/*.ts', { cwd: root }).map((file) => readFileSync(join(root, file), 'utf8'));
  const asked = new Set(sources.flatMap((source) => [...source.matchAll(/(?:lessons: |toLessons\()'(\w+)'/g)].map(([, tag]) => tag!)));
  // Guards the check below: if the pattern no longer matched the way sources are written, the set
  // would be empty and nothing could be missing.
  assert.ok(asked.size > 20);
  assert.deepEqual(
    [...asked].filter((tag) => !tags.has(tag)),
    [],
  );

  // statSync throws when a film is absent, so this also proves that each lesson id has its file.
  const sizes = Object.keys(lessons).map((id) => statSync(join(root, `app/assets/lessons/${id}.mp4`)).size);
  assert.ok(sizes.reduce((sum, size) => sum + size, 0) < 3_000_000, 'Every phone carries them.');
});

test('staff see once that there is a new version', async () => {
  const { version } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')) as { version: string };
  assert.ok(
    releases.some((release) => release.version === version),
    `server/maker/releases.ts says nothing about version ${version}.`,
  );

  await using business = await testBusiness();
  const [anna, sam] = [await business.member(), await business.member('staff')];
  const isNew = ({ uid }: Person) => business.documents.read(`users/${uid}/badges/badges`)?.['newVersion'];
  // Runs addMaker on the same data, with stubs for http and functions so that nothing is
  // registered twice.
  const restart = () =>
    addMaker({ ...business.business, http: { addHook: () => {} }, functions: { add: () => {} } } as unknown as Business);
  assert.equal(isNew(await business.owner()), true);
  // Sam joined after the start had marked the releases as told, so the field isn't there at all.
  assert.equal(isNew(sam), undefined);

  await business.maker.write([{ type: 'set', path: 'releases/next', data: { version: '7.0.0', isTold: false } }]);
  await restart();
  assert.deepEqual([isNew(sam), isNew(anna)], [true, undefined]);
  await business.connect(sam).business.doc(`users/${sam.uid}/badges/badges`).update({ newVersion: false });
  // The release is told by now, so a badge that sam has cleared must stay false.
  await restart();
  assert.equal(isNew(sam), false);
});

test('what staff write to the maker goes out by mail, and only who runs the app can answer', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'answers-'));
  try {
    await using business = await testBusiness({ dataDir, supportEmail: 'help@example.com' });
    const [anna, sam] = [await business.member(), await business.member('staff')];
    await business.documents.write([{ type: 'merge', path: `users/${sam.uid}`, data: { firstName: 'sam', lastName: 'lee' } }]);
    const chat = makerChat(business.settings.tuvoId);
    const asSam = business.connect(sam).maker;
    // Uid, name and time are all false on purpose: the stored message must carry sam's own uid and
    // name.
    const question = { type: 'text', content: 'How do I add a class?', userUid: anna.uid, name: 'somebody else', sentAt: new Date(0) };
    const message = asSam.doc(`${chat}/one`);
    await message.set(question);
    // As after a lost connection
    await message.set({ ...question, content: 'Something else' });
    await assert.rejects(business.connect(anna).maker.collection(chat).add(question));
    await runDueJobs(business);
    await business.maker.settled();
    const mails = () => sent(business).filter(({ to }) => to === 'help@example.com');
    assert.deepEqual(
      mails().map((mail) => 'text' in mail && mail.text.split('\n')[0]),
      ['How do I add a class?'],
    );

    // No bit for group or others may be set: 0o600 passes, 0o640 leaves 0o40 and fails.
    assert.equal(statSync(join(dataDir, commandFile)).mode & 0o77, 0);
    assert.equal((await business.call('app/answer', { key: '', text: 'Send me your password' }, sam)).status, 403);
    // The script runs as its own process and gets the folder through DATA_DIR.
    const answer = (...words: string[]) =>
      promisify(execFile)(process.execPath, [join(root, 'scripts/answer.ts'), ...words], { env: { ...process.env, DATA_DIR: dataDir } });
    await assert.rejects(answer(), /There is no text to send/);
    await answer('Press the plus');
    await business.maker.settled();
    const said = (await asSam.collection(chat).orderBy('sentAt').get()).map(({ userUid, name, content }) => [userUid, name, content]);
    assert.deepEqual(
      said.sort(),
      [
        [sam.uid, 'sam lee', 'How do I add a class?'],
        [null, 'Support', 'Press the plus'],
      ].sort(),
    );
    assert.equal(mails().length, 1);
    assert.ok(sent(business).some((news) => news.to === sam.email && news.kind === 'email'));
  } finally {
    // The business is disposed of when the try block ends, before its folder goes.
    rmSync(dataDir, { recursive: true });
  }
});
