import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import type { WebSocket } from 'ws';

/** Whole pages and lists are worth it on a phone's line, the many small messages are not. */
const worthPacking = 16 * 1024;

/** What may wait for one client that reads slowly, and for all of them. Who has more than that waiting is cut off. */
const mostUnread = 64 * 1024 * 1024;
const mostUnreadByAll = 4 * mostUnread;
const lookEvery = 100;

const pack = promisify(deflateRaw);
/** What goes to many is packed once. */
const packed = new WeakMap<Buffer, Promise<Buffer>>();

const clients = new Set<SendQueue>();
let looked = 0;

/** Somebody can open many clients, each of which keeps below its own limit. */
function makeRoom() {
  const now = performance.now();
  if (now - looked < lookEvery) return;
  looked = now;
  let sum = 0;
  for (const { waiting } of clients) sum += waiting;
  if (sum <= mostUnreadByAll) return;
  for (const client of [...clients].sort((a, b) => b.waiting - a.waiting)) {
    if (sum <= mostUnreadByAll) return;
    sum -= client.waiting;
    client.cutOff();
  }
}

/** What is sent to one client, in its order. */
export class SendQueue {
  /** Whether this client can read packed messages. */
  unpacks = false;
  private readonly socket: WebSocket;
  /** Bytes that wait until the message before them is packed. */
  private held = 0;
  private last = Promise.resolve();

  constructor(socket: WebSocket) {
    this.socket = socket;
    clients.add(this);
    socket.on('close', () => clients.delete(this));
  }

  /** Bytes that haven't left yet. */
  get waiting() {
    return this.held + this.socket.bufferedAmount;
  }

  send(message: string | Buffer) {
    makeRoom();
    if (this.waiting > mostUnread) return this.cutOff();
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

  cutOff() {
    clients.delete(this);
    this.socket.terminate();
  }
}

function packOnce(message: string | Buffer): Promise<Buffer> {
  const bytes = Buffer.isBuffer(message) ? message : Buffer.from(message);
  let packing = packed.get(bytes);
  if (!packing) packed.set(bytes, (packing = pack(bytes, { level: 3 })));
  return packing;
}
