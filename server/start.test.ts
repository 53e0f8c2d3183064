import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { after, before, test } from 'node:test';

let folder: string;
before(() => (folder = mkdtempSync(join(tmpdir(), 'business-'))));
after(() => rmSync(folder, { recursive: true }));

/** The process as `npm start` runs it, with an app that somebody else has built. */
function start(settings: NodeJS.ProcessEnv) {
  const env = { PATH: process.env['PATH'], PORT: '0', APP_DIR: join(folder, 'app'), ...settings };
  const child = spawn(process.execPath, [join(import.meta.dirname, 'start.ts')], { env });
  let text = '';
  const ended = new Promise<number | string | null>((resolve) => child.on('exit', (code, signal) => resolve(signal ?? code)));
  const open = new Promise<string>((resolve, reject) => {
    const read = (part: Buffer) => {
      text += part;
      const url = /is open at (\S+)/.exec(text)?.[1];
      if (url) resolve(url);
    };
    child.stdout.on('data', read);
    child.stderr.on('data', read);
    void ended.then(() => reject(new Error(text)));
  });
  open.catch(() => {});
  return { open, ended, kill: (signal: NodeJS.Signals) => child.kill(signal), text: () => text };
}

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
    [{ DATA_DIR: join(folder, 'new'), PORT: '80a' }, /^PORT has to be/],
    [{ DATA_DIR: join(folder, 'new'), PUBLIC_URL: 'app.example.com' }, /^PUBLIC_URL has to be/],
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
