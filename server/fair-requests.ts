/** Fairness between those who send requests: nobody takes more than a few at a time, and each takes turns with everybody else. */

import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { IncomingMessage } from 'node:http';
import type { Readable } from 'node:stream';
import { CallError, type Caller } from './business.ts';
import { addressRange } from './rate-limit.ts';
import { askerOf, inTurn } from './turns.ts';

/** How many requests of one person are answered at the same time. Guests share an address, as everybody in a studio does. */
const mostOfPerson = 8;
const mostOfGuests = 50;
/** A body ends after so many milliseconds without progress, and that of a guest also after so many in all. */
const longestSilence = 10_000;
const longestOfGuest = 30_000;

/** For the routes that are added after this. `callerOf` tells who is signed in. */
export function takeTurns(http: FastifyInstance, callerOf: (request: FastifyRequest) => Caller | null) {
  const askers = new WeakMap<FastifyRequest, string>();
  fewAtOnce(http, (request) => {
    const caller = callerOf(request);
    const who = askerOf(caller, addressRange(request.ip));
    askers.set(request, who);
    return [who, caller ? mostOfPerson : mostOfGuests];
  });
  http.addHook('onRequest', async (request) => {
    const { headers } = request;
    const isGuest = askers.get(request) === addressRange(request.ip);
    if (headers['content-length'] || headers['transfer-encoding']) endSlowBody(request.raw, isGuest);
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

/** Limits concurrent requests, so that whoever sends many only slows down themselves. Sending the answer doesn't count. */
export function fewAtOnce(http: FastifyInstance, askerOf: (request: FastifyRequest) => [who: string, most: number]) {
  const askers = new Map<string, { busy: number; waiting: (() => void)[] }>();
  const leaving = new WeakMap<FastifyRequest, () => void>();
  http.addHook('onRequest', async (request, reply) => {
    const [who, most] = askerOf(request);
    let asker = askers.get(who);
    if (!asker) askers.set(who, (asker = { busy: 0, waiting: [] }));
    const { waiting } = asker;
    if (asker.busy < most) asker.busy++;
    else await new Promise<void>((resolve) => waiting.push(resolve));
    const leave = () => {
      if (!leaving.delete(request)) return;
      const next = waiting.shift();
      if (next) next();
      else if (--asker.busy === 0) askers.delete(who);
    };
    leaving.set(request, leave);
    // Also those who don't wait for the answer
    if (reply.raw.destroyed) leave();
    else reply.raw.once('close', leave);
  });
  http.addHook('onSend', async (request) => leaving.get(request)?.());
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
  for await (const part of arriving(body, take)) parts.push(part);
  return Buffer.concat(parts).toString();
}

export const tooLarge = () => new CallError(413, 'This is too large to be sent.');
