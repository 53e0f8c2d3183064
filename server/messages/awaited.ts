import { setTimeout as pause } from 'node:timers/promises';

/** For so long somebody waits to hear whether the mail server answers. */
const patience = 5000;

/** What stands in the outbox, under a name, has time: given up too early, it would go out twice. Somebody waits for anything else. */
export const timeFor = (name: string | undefined) => AbortSignal.timeout(name ? 5 * 60_000 : 25_000);

/** What the mail server says, or false when it hasn't said anything yet. */
export const inTime = <T>(answer: Promise<T>): Promise<T | false> =>
  Promise.race([answer, pause(patience, false as const, { ref: false })]);

/** Mails for which somebody waits in front of the app, until one try is over. */
export function createAwaited() {
  const mails = new Map<string, { since: number; answer: PromiseWithResolvers<'taken' | 'refused'> }>();
  let lastTook = 0;

  return {
    expect: (to: string) => void mails.set(to, { since: performance.now(), answer: Promise.withResolvers() }),

    hear(to: string, isTaken: boolean) {
      const mail = mails.get(to);
      if (!mail) return;
      lastTook = performance.now() - mail.since;
      mail.answer.resolve(isTaken ? 'taken' : 'refused');
      // It may be refused before whoever waits has come to ask
      setTimeout(() => mails.get(to) === mail && mails.delete(to), patience).unref();
    },

    /** Where there was none to send it takes as long as the last one did, so that nobody learns who has an account (timing attack). */
    answerTo: (to: string) => inTime(mails.get(to)?.answer.promise ?? pause(lastTook, 'taken' as const, { ref: false })),
  };
}
