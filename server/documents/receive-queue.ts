import type { WebSocket } from 'ws';
import { FairQueue } from '../fair-queue.ts';

/** What a client may have waiting here, before it has to keep the rest to itself. */
const mostHeld = 256 * 1024;
/** After so many milliseconds of work for clients, everything else in this process has its turn. */
const longestRound = 10;
/** Whose message took longer than this rests for as long, so that a half of the time is for the others, if there are any. */
const longWork = 10;
const othersStay = 500;
/** What is written goes to the disk a little later, for which everybody waits, too: so many characters in a millisecond. */
const diskSpeed = 20_000;

/** Those whose messages had to wait. */
const turns = new FairQueue<ReceiveQueue>();
let waiting = 0;
/** In this round. */
let spent = 0;
let roundIsSet = false;
const rests = new Map<string, number>();
let lastWho = '';
/** When somebody else asked for something than just before. */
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

/** Hands over a client's messages in their order. Who asks for a lot waits for those who ask for less. */
export class ReceiveQueue {
  private readonly socket: WebSocket;
  private readonly who: () => string;
  private readonly isBehind: () => boolean;
  private readonly receive: (text: string) => void;
  private held: string[] = [];
  private size = 0;
  private greeted = false;

  /** `isBehind` tells that the client has to wait for earlier answers first. */
  constructor(socket: WebSocket, who: () => string, isBehind: () => boolean, receive: (text: string) => void) {
    this.socket = socket;
    this.who = who;
    this.isBehind = isBehind;
    this.receive = receive;
    socket.on('message', (message: Buffer) => this.take(message.toString()));
  }

  /** Nothing that is still on its way is heard. */
  close() {
    this.socket.removeAllListeners('message');
    this.held = [];
  }

  /** The client's turn has come, unless another one of the same person has just used it up. */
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
    // The first message tells who is here, and with it how large the next one may be.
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
