/** Nobody there takes messages, now or tomorrow: an address without a mailbox, a number without a phone. */
export class NoSuchAddress extends Error {}

/** Nobody can send this message: its address is none, or it is too long. That says nothing about others. */
export class Unsendable extends Error {}

/** It was sent whole, and no answer came: it may have arrived. */
export class Unanswered extends Error {}

/** It may be about this message or its address alone, and pass. Any other error holds up everything that goes the same way. */
export class NotThisOne extends Error {}

export const isUnreached = ({ name, message }: Error) => name === 'TimeoutError' || message === 'fetch failed';

/** What ends a connection that was there already. */
const cutOff = ['UND_ERR_SOCKET', 'UND_ERR_HEADERS_TIMEOUT', 'ECONNRESET', 'EPIPE'];

/** Whether a small request has left before `fetch` failed. Whoever can't be connected to is given up long before the time is over. */
export function isSentWhole({ name, cause }: Error): boolean {
  const { code = '', message = '' } = (cause ?? {}) as { code?: string; message?: string };
  return name === 'TimeoutError' || (cutOff.includes(code) && !/before secure TLS/.test(message));
}

/** What a service said, without the address that it was about: staff read it for many. */
export const reasonIn = (error: Error): string =>
  (isUnreached(error) ? "The service can't be reached." : error.message)
    .replace(/[<(]?[^\s<>()"']+@[^\s<>()"',;:]+[>)]?/g, 'the address')
    .replace(/\s+/g, ' ')
    .slice(0, 200);

/** Whether it never came to a mail: the mail server can't be reached, or doesn't know the business. */
export const isAtDoor = (error: Error & { command?: string }) =>
  !(error instanceof Unanswered) && !/^(MAIL|RCPT|DATA)/.test(error.command ?? '');
