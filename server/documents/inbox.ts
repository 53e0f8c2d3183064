import type { WebSocket } from 'ws';
import { Turns } from '../turns.ts';

/** What a client may have waiting here, before it has to keep the rest to itself. */
const mostHeld = 256 * 1024;
/** After so many milliseconds of work for clients, everything else in this process has its turn. */
const longestRound = 20;

/** Everybody's work that had to wait. */
const turns = new Turns<() => void>();
let waiting = 0;
/** In this round. */
let spent = 0;
let isSet = false;

function work(who: string, job: () => void) {
  const began = performance.now();
  job();
  const took = performance.now() - began;
  spent += took;
  turns.charge(who, took);
  setRound();
}

function wait(who: string, job: () => void) {
  waiting++;
  turns.add(who, job);
  setRound();
}

function setRound() {
  if (!isSet) setImmediate(goRound);
  isSet = true;
}

function goRound() {
  isSet = false;
  spent = 0;
  while (spent < longestRound) {
    const next = turns.next();
    if (!next) return;
    waiting--;
    work(next.who, next.job);
  }
}

/** Hands over a client's messages in their order. Who asks for a lot waits for those who ask for less. */
export class Inbox {
  private readonly socket: WebSocket;
  private readonly isBehind: () => boolean;
  private readonly who: () => string;
  private readonly receive: (text: string) => void;
  private held: string[] = [];
  private size = 0;
  private greeted = false;

  /** `isBehind` tells that the client has to wait for earlier answers first. */
  constructor(socket: WebSocket, who: () => string, isBehind: () => boolean, receive: (text: string) => void) {
    this.socket = socket;
    this.isBehind = isBehind;
    this.who = who;
    this.receive = receive;
    socket.on('message', (message: Buffer) => this.take(message.toString()));
  }

  /** Nothing that is still on its way is heard. */
  close() {
    this.socket.removeAllListeners('message');
    this.held = [];
  }

  private take(text: string) {
    const isFree = this.held.length === 0 && waiting === 0 && spent < longestRound && !this.mustWait();
    // The first message tells who is here, and with it how large the next one may be.
    if (isFree || !this.greeted) {
      this.greeted = true;
      return work(this.who(), () => this.receive(text));
    }
    this.held.push(text);
    this.size += text.length;
    if (this.size > mostHeld) this.socket.pause();
    if (this.held.length === 1) this.queue();
  }

  private queue() {
    if (this.mustWait()) return void setTimeout(() => this.queue(), 20);
    wait(this.who(), () => this.next());
  }

  private next() {
    const text = this.held.shift();
    if (text === undefined) return;
    this.size -= text.length;
    if (this.socket.isPaused && this.size <= mostHeld) this.socket.resume();
    this.receive(text);
    if (this.held.length > 0) this.queue();
  }

  private mustWait() {
    return this.socket.readyState === this.socket.OPEN && this.isBehind();
  }
}
