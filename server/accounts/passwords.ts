import { randomBytes, scrypt, type ScryptOptions, timingSafeEqual } from 'node:crypto';
import { readFile, readdir } from 'node:fs/promises';
import { availableParallelism, setPriority } from 'node:os';
import { promisify } from 'node:util';
import { FairQueue } from '../fair-queue.ts';

/** Under this many characters a password is refused. The sign-up form says so too. */
export const shortestPassword = 6;

/** Somebody may have picked up a phone that is signed in: what gives rights for good goes through a cloud function that asks for it. */
export const passwordMissing = 'This needs your password. If you are not asked for it, close the app and open it again.';

/** Cost of a password hash, as a power of two. Stored with each hash, so that it can be raised later. */
export interface HashCost {
  work: number;
}

/** Hashes a password (scrypt). Requests take turns by where they come `from`, and there by account, so that nobody's many delay others. */
export async function hashPassword(password: string, { work }: HashCost, from = '', email = ''): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, work, from, email);
  return `${work}.${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

export async function passwordFits(password: string, stored: string, from = '', email = ''): Promise<boolean> {
  const [work, salt, hash] = stored.split('.');
  const expected = Buffer.from(hash, 'base64url');
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64url'), Number(work), from, email), expected);
}

/** All cores but one hash. Two of the background threads (`thread-pool.ts`) are left for files. */
const atOnce = Math.max(1, Math.min(availableParallelism() - 1, Number(process.env['UV_THREADPOOL_SIZE'] ?? 4) - 2));
let running = 0;
let givesWay = false;

/** Where the cores aren't enough, background threads wait for the one that answers everybody. Only Linux can tell them apart. */
async function giveWay() {
  if (givesWay) return;
  givesWay = true;
  const tasks = '/proc/self/task';
  for (const thread of await readdir(tasks).catch(() => []))
    if ((await readFile(`${tasks}/${thread}/comm`, 'utf8')).startsWith('libuv-worker')) setPriority(Number(thread), lowPriority);
}
const lowPriority = 10;
type Job = () => Promise<Buffer>;
const turns = new FairQueue<string>();
/** Those who wait, by where they come from. */
const waiting = new Map<string, { accounts: FairQueue<Job>; count: number }>();
const hashed = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

function derive(password: string, salt: Buffer, work: number, from: string, email: string): Promise<Buffer> {
  return new Promise((resolve) => {
    let same = waiting.get(from);
    if (!same) waiting.set(from, (same = { accounts: new FairQueue(), count: 0 }));
    same.count++;
    same.accounts.add(email, () => {
      // Unicode normalization: keyboards type some letters differently.
      const key = hashed(password.normalize('NFKC'), salt, 32, { N: 2 ** work, r: 8, p: 3, maxmem: 256 * 2 ** work * 8 });
      resolve(key);
      return key;
    });
    turns.add(from, from);
    void startNext();
  });
}

async function startNext() {
  const next = running < atOnce && turns.next();
  if (!next) return;
  const same = waiting.get(next.who)!;
  const { who, job } = same.accounts.next()!;
  running++;
  const began = performance.now();
  void giveWay().catch((error: unknown) => console.warn(error));
  await job().catch(() => {});
  const took = performance.now() - began;
  turns.charge(next.who, took);
  same.accounts.charge(who, took);
  if (--same.count === 0) waiting.delete(next.who);
  running--;
  void startNext();
}
