import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import type { WebSocket } from 'ws';

/** Whole pages and lists are worth it on a phone's line, the many small messages are not. */
const worthPacking = 16 * 1024;

const pack = promisify(deflateRaw);
/** What goes to many is packed once. */
const packed = new WeakMap<Buffer, Promise<Buffer>>();

/** What is sent to one client, in its order. */
export class Outgoing {
  /** Whether this client can read packed messages. */
  unpacks = false;
  private readonly socket: WebSocket;
  /** Bytes that wait until the message before them is packed. */
  private held = 0;
  private last = Promise.resolve();

  constructor(socket: WebSocket) {
    this.socket = socket;
  }

  /** Bytes that haven't left yet. */
  get waiting() {
    return this.held + this.socket.bufferedAmount;
  }

  send(message: string | Buffer) {
    const large = this.unpacks && message.length > worthPacking;
    if (!large && this.held === 0) return this.socket.send(message, { binary: false });
    const ready = large ? packOnce(message) : message;
    this.held += message.length;
    this.last = this.last
      .then(async () => {
        const next = await ready;
        this.held -= message.length;
        this.socket.send(next, { binary: large });
      })
      .catch(() => this.socket.terminate());
  }
}

function packOnce(message: string | Buffer): Promise<Buffer> {
  const bytes = Buffer.isBuffer(message) ? message : Buffer.from(message);
  let packing = packed.get(bytes);
  if (!packing) packed.set(bytes, (packing = pack(bytes, { level: 3 })));
  return packing;
}
