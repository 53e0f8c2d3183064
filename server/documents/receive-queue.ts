/** Fair scheduling and backpressure for incoming messages: a client that sends a lot waits for those who send little. */

import type { WebSocket } from 'ws';
import { FairQueue } from '../fair-queue.ts';

/** How many characters of a client may wait here before its socket is paused. */
const mostHeld = 256 * 1024;
/** After this many milliseconds of client messages, the rest of the process gets its turn. */
const longestRound = 10;
/** A message that took longer than this many milliseconds makes its sender pause for as long, while others are active. */
const longWork = 10;
const othersStay = 500;
/** Writing to disk takes time, too: estimated as this many characters a millisecond. */
const diskSpeed = 20_000;

/** Clients with waiting messages. */
const turns = new FairQueue<ReceiveQueue>();
let waiting = 0;
/** Milliseconds used in this round. */
let spent = 0;
let roundIsSet = false;
const rests = new Map<string, number>();
let lastWho = '';
/** When the last message came from somebody else than the one before it: then more than one person is active. */
let changedAt = -Infinity;

function account(who: string, took: number, cost: number) {
  spent += took;
  if (who !== lastWho) changedAt = performance.now();
  lastWho = who;
  turns.charge(who, cost);
  if (cost > longWork) rests.set(who, performance.now() + cost);
  setRound();
}

function setRound() {
  if (!roundIsSet) setImmediate(goRound);
  roundIsSet = true;
}

function goRound() {
  roundIsSet = false;
  spent = 0;
  while (spent < longestRound) {
    const next = turns.next();
    if (!next) {
      if (rests.size > 1000) for (const who of rests.keys()) isResting(who);
      return;
    }
    waiting--;
    next.job.goOn();
  }
}

function isResting(who: string): boolean {
  const until = rests.get(who);
  if (until === undefined) return false;
  const now = performance.now();
  if (until < now) rests.delete(who);
  return until > now && now - changedAt < othersStay;
}

/** The waiting messages of one client, handed over in order. */
export class ReceiveQueue {
  private readonly socket: WebSocket;
  private readonly who: () => string;
  private readonly isBehind: () => boolean;
  private readonly receive: (text: string) => void;
  private held: string[] = [];
  private size = 0;
  private greeted = false;

  /** `isBehind`: the client hasn't read its earlier answers yet. */
  constructor(socket: WebSocket, who: () => string, isBehind: () => boolean, receive: (text: string) => void) {
    this.socket = socket;
    this.who = who;
    this.isBehind = isBehind;
    this.receive = receive;
    socket.on('message', (message: Buffer) => this.take(message.toString()));
  }

  /** Drops all messages that haven't been handed over. */
  close() {
    this.socket.removeAllListeners('message');
    this.held = [];
  }

  /** Called when it is this client's turn. */
  goOn() {
    if (this.mustWait()) return this.queue();
    const text = this.held.shift();
    if (text === undefined) return;
    this.size -= text.length;
    if (this.socket.isPaused && this.size <= mostHeld) this.socket.resume();
    this.handOver(text);
    if (this.held.length > 0) this.queue();
  }

  private take(text: string) {
    const isFree = this.held.length === 0 && waiting === 0 && spent < longestRound && !this.mustWait();
    // The first message says who is signed in, which the limits of all others depend on.
    if (isFree || !this.greeted) {
      this.greeted = true;
      return this.handOver(text);
    }
    this.held.push(text);
    this.size += text.length;
    if (this.size > mostHeld) this.socket.pause();
    if (this.held.length === 1) this.queue();
  }

  private handOver(text: string) {
    const who = this.who();
    const began = performance.now();
    this.receive(text);
    const took = performance.now() - began;
    account(who, took, took + text.length / diskSpeed);
  }

  private queue() {
    if (this.held.length === 0) return;
    if (this.mustWait()) return void setTimeout(() => this.queue(), 20);
    waiting++;
    turns.add(this.who(), this);
    setRound();
  }

  private mustWait() {
    return isResting(this.who()) || this.isBehind();
  }
}
