import { type LookupAddress, lookup } from 'node:dns';
import http from 'node:http';
import https from 'node:https';
import { type LookupFunction, isIP } from 'node:net';
import { isInside } from '../own-network.ts';
import { Unanswered } from './failures.ts';

const mostRedirects = 5;

const refusal = () => new Error("The address lies inside the business's own network, where webhooks may not go.");

/** Checks the address that is really connected to, since a name can resolve differently a moment later (DNS rebinding). */
const outsideOnly: LookupFunction = (name, options, done) =>
  lookup(name, { ...options, all: true }, (error, addresses: LookupAddress[]) => {
    const failure = error ?? (addresses.some(({ address }) => isInside(address)) ? refusal() : null);
    if (failure || !addresses[0]) done(failure ?? new Error(`Nobody knows "${name}".`), '', 0);
    else if (options.all) done(null, addresses);
    else done(null, addresses[0].address, addresses[0].family);
  });

/** What is posted. With the same `id`, receivers know a call that comes twice. */
interface Call {
  type: string;
  body: string;
  id?: string;
}

/** Posts to an address that staff have entered, and returns the status code. `everywhere` allows private addresses. */
export async function postWebhook(address: string, call: Call, everywhere: boolean): Promise<number> {
  const signal = AbortSignal.timeout(30_000);
  let [url, method] = [new URL(address), 'POST'];
  for (let redirects = 0; redirects <= mostRedirects; redirects++) {
    if (!/^https?:$/.test(url.protocol)) throw new Error('Webhooks go to addresses that begin with "https://".');
    const host = url.hostname.replace(/^\[|\]$/g, '');
    if (!everywhere && isIP(host) && isInside(host)) throw refusal();
    const { status, location } = await send(url, method, method === 'POST' ? call : null, everywhere, signal);
    if (!location || status < 300 || status > 399) return status;
    url = new URL(location, url);
    // redirects change the method, as in browsers
    if (status < 307) method = 'GET';
  }
  throw new Error('The address leads from one to the next without an end.');
}

function send(url: URL, method: string, call: Call | null, everywhere: boolean, signal: AbortSignal) {
  const headers = call
    ? { 'content-type': call.type, 'content-length': Buffer.byteLength(call.body), ...(call.id && { 'webhook-id': call.id }) }
    : {};
  const options = { method, headers, signal, agent: false as const, ...(!everywhere && { lookup: outsideOnly }) };
  return new Promise<{ status: number; location: string | undefined }>((resolve, reject) => {
    const request = (url.protocol === 'https:' ? https : http).request(url, options, (answer) => {
      // Nobody reads what it says
      answer.destroy();
      resolve({ status: answer.statusCode ?? 0, location: answer.headers.location });
    });
    let isSent = false;
    request.on('finish', () => (isSent = true));
    request.on('error', (error) => reject(isSent ? new Unanswered('The webhook took the call, but didn’t answer.') : error));
    request.end(call?.body);
  });
}
