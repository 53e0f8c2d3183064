/** Fairness between those who send requests: nobody takes more than a few at a time, and each takes turns with everybody else. */

import type { FastifyInstance, FastifyReply, FastifyRequest } from 'fastify';
import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Readable } from 'node:stream';
import { isStaff } from '#domain/roles';
import { CallError, type Caller } from './business.ts';
import { addressRange } from './rate-limit.ts';
import { askerOf, inTurn } from './turns.ts';

/** How many requests of one person are answered at the same time. Guests share an address, as everybody in a studio does. */
const mostOfPerson = 8;
const mostOfGuests = 50;
/** A body ends after so many milliseconds without progress, and that of a guest also after so many in all. */
const longestSilence = 10_000;
const longestOfGuest = 30_000;
/** In bytes. Smaller bodies take a place once they have arrived, so that nobody holds one by sending slowly. */
export const smallBody = 16 * 1024;
/** How many bytes of bodies may be in memory from one address. Each counts as a small one at least, for what else a request takes. */
const mostUnderWay = 32 * 1024 * 1024;

interface Asking {
  /** Who is signed in. */
  callerOf(request: FastifyRequest): Caller | null;
  /** How many bytes of a body are read into memory at most; without it, bodies go to disk. */
  largestBody?(request: FastifyRequest): number;
  /** Tells guests apart who share an address: in whose name they ask, and between whom they share the places there. */
  guestOf?(request: FastifyRequest): { who: string; place: string };
}

/** For the routes that are added after this. */
export function takeTurns(http: FastifyInstance, { callerOf, largestBody = () => Infinity, guestOf }: Asking) {
  const askers = new WeakMap<FastifyRequest, string>();
  const underWay = new UnderWay();
  const isSmall = (request: FastifyRequest) => largestBody(request) <= smallBody;
  const askerFor = (request: FastifyRequest): Asker => {
    const caller = callerOf(request);
    const guest = caller ? undefined : guestOf?.(request);
    const who = guest?.who ?? askerOf(caller, addressRange(request.ip));
    askers.set(request, who);
    // Whoever sends large bodies slowly holds up nobody who sends a small one
    return [`${who} ${isSmall(request) ? (guest?.place ?? '') : 'large'}`, caller ? mostOfPerson : mostOfGuests];
  };
  fewAtOnce(http, askerFor, isSmall);
  http.addHook('onRequest', async (request, reply) => {
    const { headers, ip, raw } = request;
    if (!headers['content-length'] && !headers['transfer-encoding']) return;
    const caller = callerOf(request);
    endSlowBody(raw, !caller);
    const most = largestBody(request);
    if (most === Infinity || (caller && isStaff(caller.roles))) return;
    underWay.add(addressRange(ip), reply.raw, Math.min(most, Number(headers['content-length'] ?? most)));
    raw.once('end', () => underWay.hasArrived(addressRange(ip), reply.raw));
  });
  http.addHook('onRoute', (route) => {
    const { handler } = route;
    route.handler = function (request, reply) {
      return inTurn(askers.get(request) ?? '', () => {
        // Whoever has gone meanwhile would only make others wait
        if (reply.raw.destroyed) return reply.hijack();
        return handler.call(this, request, reply);
      });
    };
  });
}

function endSlowBody(raw: IncomingMessage, ofGuest: boolean) {
  raw.setTimeout(longestSilence);
  const timer = ofGuest ? setTimeout(() => raw.destroy(), longestOfGuest).unref() : undefined;
  raw.once('end', () => raw.setTimeout(0));
  for (const event of ['end', 'close']) raw.once(event, () => clearTimeout(timer));
}

/** What is in memory of requests from each address. When it is too much, the one that has been on its way for longest ends. */
class UnderWay {
  private readonly addresses = new Map<string, { bytes: number; requests: Map<ServerResponse, number> }>();

  add(address: string, answer: ServerResponse, size: number) {
    if (answer.destroyed) return;
    let from = this.addresses.get(address);
    if (!from) this.addresses.set(address, (from = { bytes: 0, requests: new Map() }));
    const bytes = Math.max(size, smallBody);
    from.requests.set(answer, bytes);
    from.bytes += bytes;
    answer.once('close', () => this.forget(address, answer));
    while (from.bytes > mostUnderWay) {
      const [oldest] = from.requests.keys();
      this.forget(address, oldest!);
      oldest!.destroy();
    }
  }

  /** Those who are still sending go first. */
  hasArrived(address: string, answer: ServerResponse) {
    const requests = this.addresses.get(address)?.requests;
    const bytes = requests?.get(answer);
    if (requests?.delete(answer) && bytes) requests.set(answer, bytes);
  }

  private forget(address: string, answer: ServerResponse) {
    const from = this.addresses.get(address);
    const bytes = from?.requests.get(answer);
    if (!from || !bytes) return;
    from.requests.delete(answer);
    from.bytes -= bytes;
    if (from.requests.size === 0) this.addresses.delete(address);
  }
}

type Asker = [who: string, most: number];

/**
 * Limits concurrent requests, so that whoever sends many only slows down themselves. Sending the answer doesn't count, nor does sending the
 * request if it `arrivesFirst`.
 */
export function fewAtOnce(
  http: FastifyInstance,
  askerOf: (request: FastifyRequest) => Asker,
  arrivesFirst: (request: FastifyRequest) => boolean = () => false,
) {
  const askers = new Map<string, { busy: number; waiting: Set<() => void> }>();
  const leaving = new WeakMap<FastifyRequest, () => void>();
  const entered = new WeakSet<FastifyRequest>();
  async function enter(request: FastifyRequest, reply: FastifyReply) {
    if (entered.has(request) || reply.raw.destroyed) return;
    entered.add(request);
    const [who, most] = askerOf(request);
    let asker = askers.get(who);
    if (!asker) askers.set(who, (asker = { busy: 0, waiting: new Set() }));
    const { waiting } = asker;
    if (asker.busy < most) asker.busy++;
    else if (!(await isNext(waiting, reply))) return;
    const leave = () => {
      if (!leaving.delete(request)) return;
      const [next] = waiting;
      if (next) next();
      else if (--asker.busy === 0) askers.delete(who);
    };
    leaving.set(request, leave);
    // Also those who don't wait for the answer
    if (reply.raw.destroyed) leave();
    else reply.raw.once('close', leave);
  }
  http.addHook('onRequest', async (request, reply) => {
    if (!arrivesFirst(request)) await enter(request, reply);
  });
  http.addHook('preValidation', enter);
  http.addHook('onSend', async (request) => leaving.get(request)?.());
}

/** Waits for a place. False for whoever goes before there is one. */
function isNext(waiting: Set<() => void>, { raw }: FastifyReply): Promise<boolean> {
  return new Promise((resolve) => {
    const go = () => {
      waiting.delete(go);
      resolve(true);
    };
    waiting.add(go);
    raw.once('close', () => waiting.delete(go) && resolve(false));
  });
}

/** The parts of a body as they arrive. Calls `take` with the size of each, which can throw to refuse the rest. */
export async function* arriving(body: Readable, take: (bytes: number) => void): AsyncGenerator<Uint8Array> {
  try {
    // Keep the connection open, so that the error message arrives.
    for await (const chunk of body.iterator({ destroyOnReturn: false }) as AsyncIterable<Uint8Array>) {
      take(chunk.length);
      yield chunk;
    }
  } finally {
    // Whoever is still sending only then reads the answer.
    body.resume();
  }
}

/** All of a body as text. */
export async function textOf(body: Readable, most: number): Promise<string> {
  let size = 0;
  const parts: Uint8Array[] = [];
  const take = (bytes: number) => {
    size += bytes;
    if (size > most) throw tooLarge();
  };
  try {
    for await (const part of arriving(body, take)) parts.push(part);
  } catch (error) {
    throw error instanceof CallError ? error : new CallError(400, 'This broke off on its way.');
  }
  return Buffer.concat(parts).toString();
}

export const tooLarge = () => new CallError(413, 'This is too large to be sent.');
