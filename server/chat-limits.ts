import { encode } from '#domain/encoding';
import { type Limit, Limits } from './rate-limit.ts';
import type { Clock } from './business.ts';
import { refuse } from './documents/guards.ts';

const longest = 10_000;

/** Rate limit for chat messages: more than people can type, far less than a script sends. */
export function chatLimits(clock: Clock, atOnce: Limit) {
  const written = new Limits(clock);
  let latest = 0;
  return {
    expectShort(content: unknown) {
      if (encode(content ?? null).length > longest) refuse('This message is too long. Send it in parts.');
    },
    expectFew(uid: string) {
      if (!written.take(uid, atOnce)) refuse('You have sent many messages at once. Wait a minute.');
    },
    /** Gives each message a different time, so that their order is kept. */
    timeOf(now: Date): Date {
      latest = Math.max(now.getTime(), latest + 1);
      return new Date(latest);
    },
  };
}
