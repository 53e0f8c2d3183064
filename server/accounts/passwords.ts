import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto';

/** Under this many characters a password is refused. The sign-up form says so too. */
export const shortestPassword = 6;

/** How much work one hash is, as a power of two. Stored with each hash, so that it can grow. */
export interface HashCost {
  work: number;
}

export async function hashPassword(password: string, { work }: HashCost): Promise<string> {
  const salt = randomBytes(16);
  const hash = await derive(password, salt, work);
  return `${work}.${salt.toString('base64url')}.${hash.toString('base64url')}`;
}

export async function passwordFits(password: string, stored: string): Promise<boolean> {
  const [work, salt, hash] = stored.split('.');
  const expected = Buffer.from(hash, 'base64url');
  return timingSafeEqual(await derive(password, Buffer.from(salt, 'base64url'), Number(work)), expected);
}

/** Runs on Node's own threads, so that nobody else waits for it. */
function derive(password: string, salt: Buffer, work: number): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const options = { N: 2 ** work, r: 8, p: 3, maxmem: 256 * 2 ** work * 8 };
    // The same letters can be typed as different characters on different keyboards.
    scrypt(password.normalize('NFKC'), salt, 32, options, (error, key) => (error ? reject(error) : resolve(key)));
  });
}
