/** Gives money back to cards, each refund once, whatever the card service does meanwhile. */

import { type Data, type Write, newId } from '#domain/documents';
import { fromCents, sum } from '#domain/money';
import type { Refundable } from '#domain/refunds';
import { nameOf } from '#domain/user-records';
import { type Business, CallError } from '../business.ts';
import { changeCopies } from '../documents/change-copies.ts';
import { saleEntry } from './sale-history.ts';
import { priceText } from '../locations/location-of.ts';
import { type Cards, atOnce } from './cards.ts';
import { saleIn } from './find-sale.ts';
import { givePromised, isForRecord, paymentOf, refundNote, refundPath } from './payment-ledger.ts';
import { CardProviderError, isRefusal } from './provider.ts';
import { stillToGive } from './refunds-at-provider.ts';

/** `cardRefunds/{id}`: stays until the money is back, or staff have given it back otherwise. */
export interface OpenRefund extends Data {
  payment?: string;
  /** In place of a payment, for older sales. */
  charge?: string;
  /** In cents. Without it, everything that is left goes back. */
  amount?: number;
  /** Finds it among the payment's refunds, where it carries this name. */
  name: string;
  /** Since when the card service may have been asked for it. */
  begunAt: Date;
  /** The idempotency key, the name at first, and when it was used. The service repeats an error for it, so each is used once. */
  key?: string;
  askedAt?: Date | null;
  /** What staff refund. Its record says so once the money is back. */
  sale?: { kind: Refundable; id: string; uid: string | null };
  /** Who on the staff does so. */
  by?: string;
  /** What the same sale was to give back by itself meanwhile, in cents. */
  promised?: number | null;
  /** Staff have given it back otherwise, and nobody knows yet whether the card service has done so, too. */
  byHand?: boolean;
}

export type CardRefunds = ReturnType<typeof cardRefunds>;

const kind = 'unfinished refund';
const minute = 60_000;
/** By then the card service has done what it was asked for, or never will. */
const longestRefund = 5 * minute;
/** It forgets them after a day. */
const keysLast = 12 * 60 * minute;

const byCard = { id: 'card', label: 'Give it back by card' };
const otherwise = { id: 'given', label: 'I gave it back otherwise', sure: 'Then it never goes back by card.' };

const reasons: Record<string, string> = {
  charge_disputed: 'The payment is disputed, so the bank decides about it.',
  resource_missing: 'It was paid into another account of the card service.',
};

/** Why money can't go back, as staff read it. */
export const whyNotBack = ({ raw }: CardProviderError): string => reasons[raw.code ?? ''] ?? `The card service says: ${raw.message}`;

export function cardRefunds({ clock, documents, jobs, matters }: Business, { provider }: Cards) {
  const running = new Set<string>();
  const dashboard = matters.kind('refund', answered);
  const read = (id: string) => documents.read(refundPath(id)) as OpenRefund | null;
  const change = (id: string, data: Partial<OpenRefund>): Write => ({ type: 'merge', path: refundPath(id), data });
  const over = (id: string): Write[] => [{ type: 'delete', path: refundPath(id) }, dashboard.settled(id)];
  const isWithin = (span: number, time: Date) => Math.abs(clock.now().getTime() - time.getTime()) < span;
  const tryAt = (id: string, at: Date) => () => void jobs.schedule({ kind, key: id, at, data: { id } });

  /** Stores it together with `writes`, and keeps at it until it is done. */
  async function begin(id: string, refund: OpenRefund, writes: Write[] = [], at = clock.now()) {
    const known = documents.read(refundPath(id));
    // Those of version 6.1 have a key only.
    const { key: name, begunAt } = known ?? {};
    const data = known ? { ...refund, name, begunAt, askedAt: begunAt } : refund;
    await documents.write([...writes, ...(known?.['name'] ? [] : [change(id, data)])], tryAt(id, at));
  }

  async function alone(id: string, work: (refund: OpenRefund) => Promise<void>) {
    if (running.has(id)) throw new CallError(409, 'Somebody else is refunding this right now.');
    const refund = read(id);
    if (!refund) return;
    running.add(id);
    try {
      await work(refund);
    } finally {
      running.delete(id);
    }
  }

  /** Tries it once. Staff who wait for the answer are told when it is refused; otherwise their dashboard says so. */
  const make = (id: string, isAwaited = false) =>
    alone(id, async (refund) => {
      let made: { payment: string | null } | null;
      try {
        made = await ask(id, refund);
      } catch (error) {
        if (isRefusal(error)) {
          await refused(id, error, isAwaited);
          if (isAwaited) throw error;
          return;
        }
        if (!(error instanceof CardProviderError)) console.error(error);
        throw await unanswered(id, read(id)!);
      }
      if (made) await settle(id, made.payment);
      else await documents.write(over(id));
    });

  const look = ({ payment, charge, name }: OpenRefund) =>
    provider(payment ?? charge).findRefund({ ...(charge ? { charge } : { payment }), name });

  /** Null if it isn't to be made any more. */
  async function ask(id: string, refund: OpenRefund) {
    const { payment, charge, amount, name, key = name, begunAt, askedAt, byHand } = refund;
    const made = askedAt || !isWithin(keysLast, begunAt) ? await look(refund) : null;
    if (made) return made;
    if (askedAt && isWithin(longestRefund, askedAt)) throw new CardProviderError(503, { message: 'The card service may still be at it.' });
    if (byHand) return null;
    const ledger = paymentOf(documents, payment);
    // staff who refund a sale have heard what is back. Only what had to wait may have been given back elsewhere since
    const mayBeBack = ledger && (refund.sale ? askedAt : isForRecord(ledger, refund));
    const paid = mayBeBack ? await provider(payment).charged(payment!) : null;
    const left = paid ? stillToGive(documents, refund, paid) : amount;
    const next = askedAt ? newId() : key;
    // together, so that the next one counts with it
    await documents.write([change(id, { amount: left, key: next, askedAt: left === 0 ? null : clock.now() })]);
    if (left === 0) return { payment: payment! };
    return { payment: await provider(payment ?? charge).refund({ ...(charge ? { charge } : { payment }), amount: left, key: next, name }) };
  }

  /** What the records say once `cents` of it are back. What was promised meanwhile follows, as far as it is more. */
  function noted(id: string, payment: string | null | undefined, cents: number): Write[] {
    const refund = read(id)!;
    const { sale, by } = refund;
    if (!sale) return [];
    const more = givePromised(documents, `${sale.kind}/${sale.id}`, payment, refund, cents);
    const record = saleIn(documents, sale);
    const refundedAmount = sum([record?.refundedAmount ?? 0, fromCents(cents + more.cents)]);
    return [
      ...(record ? changeCopies(documents, sale.kind, record, { refundedAmount }) : []),
      ...refundNote(documents, payment ?? null, cents),
      ...(record && by && cents
        ? [saleEntry(documents, sale.kind, record, { by, at: clock.now(), operation: 'refund' }, fromCents(cents))]
        : []),
      ...more.writes,
    ];
  }

  async function settle(id: string, payment: string | null) {
    const refund = read(id)!;
    if (refund.byHand) return documents.write([...over(id), wentTwice(id, refund)]);
    try {
      await documents.write([...noted(id, payment, refund.amount ?? 0), ...over(id)]);
    } catch (error) {
      console.error(error);
      const reason = error instanceof Error ? error.message : '';
      throw new CallError(503, `${priceOf(refund)} went back to the card, but that couldn't be recorded. ${reason}`);
    }
  }

  const saleOf = ({ sale, payment }: OpenRefund): Data => (sale && saleIn(documents, sale)) ?? paymentOf(documents, payment) ?? {};

  const priceOf = (refund: OpenRefund) =>
    priceText(documents, fromCents(refund.amount ?? paymentOf(documents, refund.payment)?.amount ?? 0), saleOf(refund));

  function told(refund: OpenRefund, heading: (price: string, name: string) => string) {
    const sale = saleOf(refund);
    const person = sale['uid'] ? documents.read(`users/${sale['uid']}`) : null;
    return { heading: heading(priceOf(refund), nameOf(person ?? sale)), route: person && `/controls/users/${sale['uid']}` };
  }

  const wentTwice = (id: string, refund: OpenRefund) =>
    dashboard.raised({
      about: id,
      ...told(refund, (price, name) => `${price} went back to ${name} by card after all`),
      line: 'You have given it back otherwise, too.',
      answers: [{ id: 'seen', label: 'I have seen it' }],
    });

  async function unanswered(id: string, refund: OpenRefund) {
    if (!refund.byHand) {
      await dashboard.raise({
        about: id,
        ...told(refund, (price, name) => `${price} wait to go back to ${name}`),
        line: "The card service doesn't answer, and is asked again by itself. Before you hand over cash, say so here.",
        answers: [otherwise],
      });
    }
    const what = `${priceOf(refund)} may have gone back to the card, or will as soon as the card service answers.`;
    return new CallError(503, `${what} Please hand over no cash: your dashboard says how it goes on.`);
  }

  /** For good, that is. What was promised meanwhile goes back after all, and staff decide about the rest. */
  async function refused(id: string, error: CardProviderError, isAwaited: boolean) {
    const refund = read(id)!;
    const { promised, sale, byHand } = refund;
    const isBack = error.raw.code === 'charge_already_refunded' && !sale;
    const rest = promised ? { ...refund, amount: Math.max(0, refund.amount! - promised) } : refund;
    const others = noted(id, refund.payment, 0);
    if (isAwaited || isBack || byHand || rest.amount === 0) return documents.write([...others, ...over(id)]);
    await decide(id, { ...rest, promised: null, key: newId(), begunAt: clock.now(), askedAt: null }, whyNotBack(error), others);
  }

  /** Staff say whether it is made. */
  async function decide(id: string, refund: OpenRefund, line: string, writes: Write[] = []) {
    const matter = { about: id, ...told(refund, (price, name) => `${price} have not gone back to ${name}`), line };
    await documents.write([...writes, change(id, refund), dashboard.raised({ ...matter, answers: [byCard, otherwise] })]);
  }

  async function answered(answer: string, id: string) {
    if (!read(id)) return dashboard.settle(id);
    if (answer === byCard.id) return documents.write([dashboard.settled(id)], tryAt(id, clock.now()));
    await alone(id, async (refund) => {
      const { id: _, sale: _sale, promised: _promised, ...left } = refund;
      const { payment, amount = 0, askedAt } = left;
      const made = askedAt ? await look(refund).catch(() => null) : null;
      if (made) {
        await settle(id, made.payment);
        throw new CallError(409, 'It has gone back to the card meanwhile.');
      }
      const writes = [...noted(id, payment, amount), ...over(id)];
      if (!askedAt) return documents.write(writes);
      // Its answer may have been lost
      await begin(`given-${newId()}`, { ...left, byHand: true }, writes, new Date(askedAt.getTime() + longestRefund));
    });
  }

  jobs.handle(
    kind,
    async ({ id, body, which }) => {
      if (id) return make(id);
      // Version 6.1 kept here what was to be refunded.
      const { kind, id: saleId, uid, amount } = body;
      const its = `${kind}-${saleId}`;
      if (read(its)) await begin(its, { ...which, amount, sale: { kind, id: saleId, uid }, name: '', begunAt: clock.now() });
    },
    atOnce,
  );

  return { begin, make, decide, read };
}
