/** Fair scheduling and backpressure for incoming messages: a client that sends a lot waits for those who send little. */

import type { WebSocket } from 'ws';
import { isFree, queue, timed } from '../turns.ts';

/** How many characters of a client may wait here before its socket is paused. */
const mostHeld = 256 * 1024;
/** Writing to disk takes time, too: estimated as this many characters a millisecond. */
const diskSpeed = 20_000;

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
  private goOn() {
    if (this.isBehind()) return this.queue();
    const text = this.held.shift();
    if (text === undefined) return;
    this.size -= text.length;
    if (this.socket.isPaused && this.size <= mostHeld) this.socket.resume();
    this.handOver(text);
    if (this.held.length > 0) this.queue();
  }

  private take(text: string) {
    const goesOn = this.held.length === 0 && isFree(this.who()) && !this.isBehind();
    // The first message says who is signed in, which the limits of all others depend on.
    if (goesOn || !this.greeted) {
      this.greeted = true;
      return this.handOver(text);
    }
    this.held.push(text);
    this.size += text.length;
    if (this.size > mostHeld) this.socket.pause();
    if (this.held.length === 1) this.queue();
  }

  private handOver(text: string) {
    timed(this.who(), () => this.receive(text), text.length / diskSpeed);
  }

  private queue() {
    if (this.held.length === 0) return;
    if (this.isBehind()) return void setTimeout(() => this.queue(), 20);
    queue(this.who(), () => this.goOn());
  }
}
