import assert from 'node:assert/strict';
import { execFile, execFileSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { after, before, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { startProcess } from '../tests/process.ts';

let folder: string;
before(() => (folder = mkdtempSync(join(tmpdir(), 'business-'))));
after(() => rmSync(folder, { recursive: true }));

const start = (settings: NodeJS.ProcessEnv) => startProcess({ APP_DIR: join(folder, 'app'), ...settings });

const signIn = async (url: string, password: string) => {
  const body = JSON.stringify({ email: 'owner@example.com', password });
  return (await fetch(`${url}/accounts/sign-in`, { method: 'POST', headers: { 'content-type': 'application/json' }, body })).status;
};

test('the owner is told a password once, and keeps it however the process ends', async () => {
  const DATA_DIR = join(folder, 'first');
  let business = start({ DATA_DIR });
  let url = await business.open;
  const password = /password (\S+)/.exec(business.text())![1];
  assert.equal(await signIn(url, password), 200);
  business.kill('SIGKILL');
  await business.ended;

  business = start({ DATA_DIR });
  url = await business.open;
  assert.doesNotMatch(business.text(), /password/);
  assert.equal(await signIn(url, password), 200);
  business.kill('SIGTERM');
  assert.equal(await business.ended, 0);
});

test('an owner who is locked out gets a link for a new password where the app runs', async () => {
  const DATA_DIR = join(folder, 'locked-out');
  const first = start({ DATA_DIR });
  await first.open;
  first.kill('SIGTERM');
  await first.ended;
  // Nothing listens at "localhost" then
  const HOST = '127.0.0.2';
  const business = start({ DATA_DIR, HOST, OWNER_EMAIL: 'me@example.com', OWNER_PASSWORD: 'forgotten' });
  const url = (await business.open).replace('localhost', HOST);
  assert.match(business.text(), /OWNER_EMAIL names no account: "me@example\.com"/);
  const command = (email: string) =>
    promisify(execFile)(process.execPath, [join(import.meta.dirname, '../scripts/password.ts'), email], {
      env: { ...process.env, DATA_DIR },
    });
  await assert.rejects(command('me@example.com'), /These may do everything: owner@example\.com/);
  const { stdout } = await command('Owner@Example.com');
  const link = new URL(/http\S+/.exec(stdout)![0]);
  const body = new URLSearchParams({ code: link.searchParams.get('code')!, password: 'remembered' });
  assert.equal((await fetch(url + link.pathname, { method: 'POST', body })).status, 200);
  assert.equal(await signIn(url, 'remembered'), 200);
  business.kill('SIGTERM');
  await business.ended;
});

test('a stop finishes what runs, also when npm passes on the signal that the system has sent already', async () => {
  const silent = createServer().listen(0, '127.0.0.1');
  const asked = once(silent, 'connection');
  await once(silent, 'listening');
  const SMTP_URL = `smtp://127.0.0.1:${(silent.address() as AddressInfo).port}`;
  const business = start({ DATA_DIR: join(folder, 'mailing'), OWNER_PASSWORD: 'owner-secret', SMTP_URL });
  const url = await business.open;
  const headers = { 'content-type': 'application/json' };
  await fetch(`${url}/accounts/send-password`, { method: 'POST', headers, body: JSON.stringify({ email: 'owner@example.com' }) });
  await asked;
  business.kill('SIGTERM');
  await pause(300);
  business.kill('SIGTERM');
  assert.equal(await business.ended, 0);
  silent.close();
});

test('a start that can’t be ends with one line that says what to do', async () => {
  const running = start({ DATA_DIR: join(folder, 'running') });
  await running.open;
  const other = createServer().listen(0, 'localhost');
  await new Promise((resolve) => other.once('listening', resolve));
  const damaged = mkdtempSync(join(folder, 'damaged-'));
  const whole = readFileSync(join(folder, 'running/business.db'));
  writeFileSync(join(damaged, 'business.db'), Buffer.concat([Buffer.alloc(5000, 'x'), whole]));
  writeFileSync(join(folder, 'a-file'), '');
  const held = mkdtempSync(join(folder, 'held-'));
  const program = new DatabaseSync(join(held, 'business.db'));
  program.exec('PRAGMA journal_mode = WAL; BEGIN IMMEDIATE');

  const cases: [NodeJS.ProcessEnv, RegExp][] = [
    [{ DATA_DIR: join(folder, 'running') }, /in use by another running business/],
    [
      { DATA_DIR: join(folder, 'new'), OWNER_PASSWORD: 'secret', PORT: String((other.address() as AddressInfo).port) },
      /^Port \d+ is in use/,
    ],
    [{ DATA_DIR: join(folder, 'a-file/data') }, /can't be written/],
    [{ DATA_DIR: damaged }, /is damaged/],
    [{ DATA_DIR: held }, /in use by another program/],
    [{ DATA_DIR: '/proc/nope' }, /^The folder "\/proc\/nope" can't be written/],
    [{ DATA_DIR: join(folder, 'new'), PORT: '80a' }, /^PORT has to be/],
    [{ DATA_DIR: join(folder, 'new'), PORT: '80.5' }, /^PORT has to be a whole number/],
    [{ DATA_DIR: join(folder, 'new'), PUBLIC_URL: 'app.example.com' }, /^PUBLIC_URL has to be/],
    [{ DATA_DIR: join(folder, 'new'), PUBLIC_URL: 'https://example.com/app/' }, /^PUBLIC_URL can't have a path/],
    [
      { DATA_DIR: join(folder, 'new'), LIBRARY_URL: 'http://library.example.com', LIBRARY_KEY: 'app.a.b.c' },
      /^LIBRARY_URL has to begin with/,
    ],
    [{ DATA_DIR: join(folder, 'new'), SMTP_URL: 'smtp://anna:se#cret@mail.example.com:587' }, /"#" as %23/],
    [{ DATA_DIR: join(folder, 'new-host'), OWNER_PASSWORD: 'secret', HOST: '203.0.113.7' }, /^HOST names/],
    [{ DATA_DIR: join(folder, 'ownerless'), OWNER_PASSWORD: 'short' }, /^OWNER_EMAIL and OWNER_PASSWORD make no account/],
  ];
  const starts = cases.map(async ([settings, expected]) => {
    const business = start(settings);
    assert.equal(await business.ended, 1);
    assert.match(business.text(), expected);
    assert.equal(business.text().trim().split('\n').length, 1, business.text());
  });
  await Promise.all(starts);
  program.close();
  other.close();
  running.kill('SIGINT');
  assert.equal(await running.ended, 0);
});

test('on a full disk a start ends with a sentence', async (context) => {
  const disk = mkdtempSync(join(folder, 'disk-'));
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=200k', 'tmpfs', disk], { stdio: 'ignore' });
  } catch {
    return context.skip('This user can make no small disk.');
  }
  try {
    const business = start({ DATA_DIR: join(disk, 'data') });
    assert.equal(await business.ended, 1);
    assert.match(business.text(), /^The disk with the folder ".*" is full\. Make room there, then start again\.\n$/);
  } finally {
    execFileSync('umount', [disk]);
  }
});

test('a backup of a running business holds one moment, closed to others, and is put back by one command', async () => {
  const DATA_DIR = join(folder, 'busy');
  const backup = join(folder, 'backup');
  mkdirSync(DATA_DIR, { mode: 0o755 });
  const settings = { DATA_DIR, OWNER_PASSWORD: 'owner-secret' };
  let business = start(settings);
  let url = await business.open;
  const headers = async () => {
    const body = JSON.stringify({ email: 'owner@example.com', password: 'owner-secret' });
    const answer = await fetch(`${url}/accounts/sign-in`, { method: 'POST', headers: { 'content-type': 'application/json' }, body });
    return { authorization: `Bearer ${((await answer.json()) as { token: string }).token}`, 'content-type': 'text/plain' };
  };
  const owner = await headers();
  const upload = async (name: string) => {
    const answer = await fetch(`${url}/files?path=${name}`, { method: 'POST', headers: owner, body: name });
    return new URL(((await answer.json()) as { url: string }).url).pathname;
  };
  const kept = await upload('kept');
  let done = false;
  const coming = (async () => {
    for (let n = 0; !done; n++) {
      await upload(`more-${n}`);
      await fetch(`${url}/files?path=more-${n - 1}`, { method: 'DELETE', headers: owner });
    }
  })();
  const run = (script: string) =>
    promisify(execFile)(process.execPath, [join(import.meta.dirname, '../scripts', script), backup], { env: { ...process.env, DATA_DIR } });
  await run('backup.ts');
  done = true;
  await coming;
  await assert.rejects(run('restore.ts'), /in use by another running business/);
  const records = new DatabaseSync(join(backup, 'business.db'));
  const named = records.prepare('SELECT token FROM files').all();
  records.close();
  for (const { token } of named) assert.ok(existsSync(join(backup, 'files', String(token))), 'every file that is named is there');
  const open = readdirSync(DATA_DIR, { recursive: true, encoding: 'utf8' }).filter((name) => statSync(join(DATA_DIR, name)).mode & 0o077);
  assert.deepEqual(open, []);
  assert.equal(statSync(DATA_DIR).mode & 0o777, 0o700);

  const later = await upload('later');
  business.kill('SIGTERM');
  await business.ended;
  await run('restore.ts');
  business = start(settings);
  url = await business.open;
  assert.equal(await (await fetch(url + kept)).text(), 'kept');
  assert.equal((await fetch(url + later)).status, 404);
  business.kill('SIGTERM');
  await business.ended;
});
