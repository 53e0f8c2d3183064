/** Fair turns on the one thread that serves everybody: whoever asks for a lot, over the socket or over HTTP, waits for those who ask for little. */

import { AsyncLocalStorage } from 'node:async_hooks';
import { isStaff } from '#domain/roles';
import type { Caller } from './business.ts';
import { FairQueue } from './fair-queue.ts';

/** After this many milliseconds of people's work, the rest of the process gets its turn. */
const longestRound = 5;
/**
 * Work that took longer than this many milliseconds makes its sender pause for as long, while others are active. Whoever goes on like that
 * gets only a small share of the time, as each such piece is a wait for everybody.
 */
const longWork = 10;
const longWorkAtFirst = 250;
const shareOfLongWork = 0.01;
const longestRest = 5000;
const othersStay = 500;
/** After this many milliseconds it is looked again whether those who pause may go on. */
const nextLook = 5;

const turns = new FairQueue<() => void>(longestRound);
let waiting = 0;
/** Milliseconds used in this round. */
let spent = 0;
let roundIsSet = false;
let lookIsSet = false;
const rests = new Map<string, number>();
/** How much long work somebody has caused lately, and when that was counted. It is forgotten at the rate of their share. */
const owed = new Map<string, { much: number; at: number }>();
let lastWho = '';
/** When the last work was for somebody else than the one before it: then more than one person is active. */
let changedAt = -Infinity;

/** Staff's lists and imports are long, too. */
const staffMark = 'staff ';

/** In whose name work is done: a guest's in that of their address. */
export function askerOf(caller: Caller | null, address: string): string {
  if (!caller) return address;
  return isStaff(caller.roles) ? staffMark + caller.uid : caller.uid;
}

/** Runs what somebody asked for in their turn. Only the time until it first waits for something is counted. */
export function inTurn<T>(who: string, work: () => T | Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const run = () => {
      try {
        resolve(timed(who, work));
      } catch (error) {
        reject(error);
      }
    };
    if (isFree(who)) run();
    else queue(who, run);
  });
}

/** Runs it now, and counts its time. `more`: milliseconds that it will cost besides. */
export function timed<T>(who: string, work: () => T, more = 0): T {
  const began = performance.now();
  try {
    return work();
  } finally {
    const took = performance.now() - began;
    account(who, took, took + more);
  }
}

/** Whether this person's work can be done at once, as nobody else waits. */
export const isFree = (who: string) => waiting === 0 && spent < longestRound && !isResting(who);

export function queue(who: string, job: () => void) {
  waiting++;
  turns.add(who, job);
  setRound();
}

function account(who: string, took: number, cost: number) {
  spent += took;
  if (who !== lastWho) changedAt = performance.now();
  lastWho = who;
  charge(who, cost);
  setRound();
}

/** Counts milliseconds that were spent for somebody outside of their turns. */
export function charge(who: string, cost: number) {
  turns.charge(who, cost);
  if (cost > longWork) rests.set(who, performance.now() + restAfter(who, cost));
}

function restAfter(who: string, cost: number): number {
  if (who.startsWith(staffMark)) return cost;
  const now = performance.now();
  const before = owed.get(who);
  const much = cost + (before ? Math.max(0, before.much - (now - before.at) * shareOfLongWork) : 0);
  owed.delete(who);
  owed.set(who, { much, at: now });
  if (owed.size > 10_000) owed.delete(owed.keys().next().value!);
  // A single piece can be so long that the longest pause would leave more than their share
  return Math.min(Math.max(longestRest, cost / shareOfLongWork), Math.max(cost, (much - longWorkAtFirst) / shareOfLongWork));
}

/** What people ask for isn't done in the async context of whatever ran before: their writes would count as those of a reaction. */
const byItself = AsyncLocalStorage.snapshot();

/** Lets those who wait have their turn as soon as what runs now has ended. */
export function setRound() {
  if (!roundIsSet) setImmediate(byItself, goRound);
  roundIsSet = true;
}

function goRound() {
  roundIsSet = false;
  spent = 0;
  while (spent < longestRound) {
    const next = turns.next((who) => !isResting(who));
    if (!next) {
      if (rests.size > 1000) for (const who of rests.keys()) isResting(who);
      if (waiting > 0) lookLater();
      return;
    }
    waiting--;
    next.job();
  }
}

function lookLater() {
  if (lookIsSet) return;
  lookIsSet = true;
  setTimeout(() => {
    lookIsSet = false;
    setRound();
  }, nextLook);
}

function isResting(who: string): boolean {
  const until = rests.get(who);
  if (until === undefined) return false;
  const now = performance.now();
  if (until < now) rests.delete(who);
  return until > now && now - changedAt < othersStay;
}
