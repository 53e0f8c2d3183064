import { type Business, CallError, type Clock } from './business.ts';

/** How often something may be tried within a time. */
export interface Limit {
  most: number;
  minutes: number;
}

/** No address is longer, but what somebody sends instead of one may be. */
const longestKey = 320;

export const tooMany = () => new CallError(429, 'There were too many tries. Please wait a few minutes, then try again.');

/** Counts tries by a key, such as an address and what was tried from it. A restart forgives everybody. */
export class Limits {
  private readonly clock: Clock;
  private readonly tries = new Map<string, number[]>();

  constructor(clock: Clock) {
    this.clock = clock;
  }

  /** Counts a try before its outcome is known, so that many at once count too. False when there were too many. */
  take(wholeKey: string, { most, minutes }: Limit): boolean {
    const key = wholeKey.slice(0, longestKey);
    const now = this.clock.now().getTime();
    const recent = (this.tries.get(key) ?? []).filter((time) => time > now - minutes * 60_000);
    if (recent.length >= most) return false;
    // Set anew, so that the first key is the one that was quiet for longest.
    this.tries.delete(key);
    this.tries.set(key, [...recent, now]);
    if (this.tries.size > 100_000) this.tries.delete(this.tries.keys().next().value!);
    return true;
  }

  /** All of these or none: a try that isn't made counts nowhere. */
  takeAll(counts: readonly (readonly [key: string, limit: Limit])[]): boolean {
    const missing = counts.findIndex(([key, limit]) => !this.take(key, limit));
    for (const [key] of counts.slice(0, Math.max(0, missing))) this.giveBack(key);
    return missing < 0;
  }

  /** What has these two ends may be tried again from the start. */
  forgive(start: string, end: string) {
    for (const key of this.tries.keys()) if (key.startsWith(start) && key.endsWith(end)) this.tries.delete(key);
  }

  /** The last try was a good one. */
  giveBack(key: string) {
    this.tries.get(key.slice(0, longestKey))?.pop();
  }
}

const ofBusiness = new WeakMap<Business['documents'], Limits>();

/** For what is counted at several places together. */
export function sharedLimits({ clock, documents }: Pick<Business, 'clock' | 'documents'>): Limits {
  const limits = ofBusiness.get(documents) ?? new Limits(clock);
  ofBusiness.set(documents, limits);
  return limits;
}

/** Who holds one of the long addresses holds as many as there are in its first half. */
export function addressRange(address: string): string {
  if (!address.includes(':') || address.includes('.')) return address;
  const [start = '', end = ''] = address.split('::');
  const [before, after] = [start, end].map((part) => (part ? part.split(':') : []));
  const zeros = Array<string>(Math.max(0, 8 - before.length - after.length)).fill('0');
  return [...before, ...zeros, ...after].slice(0, 4).join(':');
}
