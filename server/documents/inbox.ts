import type { WebSocket } from 'ws';
import type { Outgoing } from './outgoing.ts';

/** What waits for a slow client at most, before it is sent less. */
export const mostWaiting = 4 * 1024 * 1024;
/** After so many milliseconds of work for one client it is somebody else's turn. */
const longestTurn = 20;

/** Hands over a client's messages in their order, and makes a client wait that asks for more than its share. */
export class Inbox {
  private readonly socket: WebSocket;
  private readonly outgoing: Outgoing;
  private readonly receive: (text: string) => void;
  /** What has arrived while the client waits: a socket doesn't pause in the middle of what it has read. */
  private held: string[] = [];
  private waits = false;
  private turnBegan: number | null = null;

  constructor(socket: WebSocket, outgoing: Outgoing, receive: (text: string) => void) {
    this.socket = socket;
    this.outgoing = outgoing;
    this.receive = receive;
    socket.on('message', (message: Buffer) => this.take(message.toString()));
  }

  /** Nothing that is still on its way is heard. */
  close() {
    this.socket.removeAllListeners('message');
    this.held = [];
  }

  private take(text: string) {
    if (this.waits) return void this.held.push(text);
    if (this.turnBegan === null) {
      this.turnBegan = performance.now();
      setImmediate(() => (this.turnBegan = null));
    }
    this.receive(text);
    if (this.asksTooFast() || performance.now() - this.turnBegan > longestTurn) {
      this.waits = true;
      this.socket.pause();
      setImmediate(() => this.goOn());
    }
  }

  private goOn() {
    if (this.asksTooFast()) return void setTimeout(() => this.goOn(), 20);
    this.waits = false;
    this.socket.resume();
    const held = this.held;
    this.held = [];
    for (const text of held) this.take(text);
  }

  private asksTooFast() {
    return this.socket.readyState === this.socket.OPEN && this.outgoing.waiting > mostWaiting;
  }
}
