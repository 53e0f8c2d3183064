/** Backpressure: what waits to be sent to a client, compressed if it is large. */

import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { deflateRaw } from 'node:zlib';
import type { WebSocket } from 'ws';
import { partOfMemory } from '../memory.ts';

/** Messages above this length are compressed. */
const worthPacking = 16 * 1024;

/** How many bytes may wait for one client that reads slowly, and for all together. Above that, clients are disconnected. */
const mostUnread = 64 * 1024 * 1024;
const mostUnreadByAll = Math.max(mostUnread, partOfMemory(1 / 16, 4 * mostUnread));
const lookEvery = 100;

const pack = promisify(deflateRaw);
/** A message to many clients is compressed once. */
const packed = new WeakMap<Buffer, Promise<Buffer | null>>();
/** Bytes a millisecond, on a slow machine. */
const packSpeed = 20_000;
/** Above so many bytes that are being compressed, messages are sent as they are: each stays in memory until its turn. */
const mostPacking = partOfMemory(1 / 32, 64 * 1024 * 1024);
let nowPacking = 0;

const clients = new Set<SendQueue>();
let looked = 0;
let sentSince = 0;

/** Disconnects the slowest clients when too much is waiting for all together. */
function makeRoom(more: number) {
  const now = performance.now();
  sentSince += more;
  if (now - looked < lookEvery && sentSince < mostUnreadByAll / 8) return;
  [looked, sentSince] = [now, 0];
  let sum = 0;
  for (const { waiting } of clients) sum += waiting;
  if (sum <= mostUnreadByAll) return;
  for (const client of [...clients].sort((a, b) => b.waiting - a.waiting)) {
    if (sum <= mostUnreadByAll) return;
    sum -= client.waiting;
    client.cutOff();
  }
}

/** Sends messages to one client in order. */
export class SendQueue {
  /** Whether this client can decompress. */
  unpacks = false;
  private readonly socket: WebSocket;
  /** Bytes that wait for an earlier message to be compressed. */
  private held = 0;
  private last = Promise.resolve();

  constructor(socket: WebSocket) {
    this.socket = socket;
    clients.add(this);
    socket.on('close', () => clients.delete(this));
  }

  /** Bytes that haven't been sent yet. */
  get waiting() {
    return this.held + this.socket.bufferedAmount;
  }

  send(message: string | Buffer) {
    makeRoom(message.length);
    if (this.waiting > mostUnread) return this.cutOff();
    const large = this.unpacks && message.length > worthPacking;
    if (!large && this.held === 0) return this.socket.send(message, { binary: false });
    const ready = large ? packOnce(message) : null;
    this.held += message.length;
    this.last = this.last
      .then(async () => {
        const small = await ready;
        this.held -= message.length;
        this.socket.send(small ?? message, { binary: small !== null });
      })
      .catch(() => this.socket.terminate());
  }

  cutOff() {
    clients.delete(this);
    this.socket.terminate();
  }
}

/** Null when that takes too long: the threads that compress also hash passwords and store files, for others. */
function packOnce(message: string | Buffer): Promise<Buffer | null> {
  const bytes = Buffer.isBuffer(message) ? message : Buffer.from(message);
  let packing = packed.get(bytes);
  if (!packing) {
    const patience = 20 + bytes.length / packSpeed;
    packing = nowPacking > mostPacking ? Promise.resolve(null) : Promise.race([packNow(bytes), pause(patience, null, { ref: false })]);
    packed.set(bytes, packing);
  }
  return packing;
}

function packNow(bytes: Buffer): Promise<Buffer> {
  nowPacking += bytes.length;
  return pack(bytes, { level: 3 }).finally(() => (nowPacking -= bytes.length));
}
