import assert from 'node:assert/strict';
import { autoprocessorsPath, newAutoprocessor, newProcessTemplate, type TriggerType } from '#domain/automations';
import { type Owned, copiesOf } from '#domain/copies';
import type { Data } from '#domain/documents';
import type { Invoice } from '#domain/invoice';
import { fromCents, sum } from '#domain/money';
import { balancesPath } from '#domain/rewards';
import { remindersPath } from '#domain/reminders';
import { type Revenue, paymentMethodTable } from '#domain/revenue';
import { type HookAsset, newWebhook, webhooksPath } from '#domain/webhooks';
import type { Person, testBusiness } from '../business.ts';
import { allDone, sent } from '../wait-for-jobs.ts';
import type { Sold } from '../../server/sales/guard-copies.ts';

type TestBusiness = Awaited<ReturnType<typeof testBusiness>>;

const set = (path: string, data: Data) => ({ type: 'set', path, data }) as const;

/** Other systems hear of these, and members get a push at so many minutes from what triggers it. */
export const listeners = (hooks: HookAsset[], pushes: [title: string, trigger: TriggerType, minutes: number][]) => [
  // an address in the own network, which nobody calls: what they hear stays in the outbox
  ...hooks.map((asset) => set(`${webhooksPath}/${asset}`, { ...newWebhook(), id: asset, asset, url: 'http://127.0.0.1/' })),
  ...pushes.map(([title, trigger, minsFromTrigger]) =>
    set(
      `${autoprocessorsPath}/${title}`,
      newAutoprocessor({
        triggerTypes: [trigger],
        processTemplates: [newProcessTemplate({ type: 'push', title, message: title, minsFromTrigger })],
      }),
    ),
  ),
];

/** What hangs on somebody and on what they buy, each part asked by itself. */
export function following(business: TestBusiness, person: Person) {
  const { documents } = business;
  let heard = 0;
  /** What the card service has of this member in the end. */
  async function charged(): Promise<number[]> {
    const { body } = await business.call('stripeExpressApp/charges/getUser/staff', { uid: person.uid }, await business.owner());
    return (body.data as Data[]).map((charge) => fromCents(charge['amount'] - charge['amount_refunded']));
  }

  return {
    /** What has gone out since the last time: what the member reads, and what other systems hear, with the new status. */
    async news() {
      await allDone(business);
      const all = sent(business);
      const fresh = all.slice(heard);
      heard = all.length;
      return {
        told: fresh.flatMap((message) =>
          message.kind !== 'webhook' && [person.uid, person.email].includes(message.to) ? message.text.split('\n')[0]! : [],
        ),
        hooks: fresh.flatMap((message) => {
          if (message.kind !== 'webhook') return [];
          const { status_old: from, status_new: to } = JSON.parse(message.text);
          return [[message.to, ...(to ? [[from, to].filter(Boolean).join(' > ')] : [])].join(': ')];
        }),
      };
    },
    points(): Record<string, number> {
      const { id: _, ...balances } = documents.read(balancesPath(person.uid)) ?? {};
      return balances;
    },
    reminders: () =>
      documents
        .query({ collection: remindersPath(person.uid), where: [{ field: 'archived', op: '==', value: false }], order: [] })
        .map(({ title, time }) => `${title} ${time.toISOString().slice(5, 16)}`)
        .sort(),
    charged,
    /**
     * What the invoice, the report and the card service say has come in with each of these and was not given back. Staff's copy,
     * archived or not, and the member's are the same.
     */
    async cameIn<T>(kind: Sold, records: readonly Owned[], invoiceOf: (record: T) => Invoice, revenueOf: (record: T) => Revenue) {
      const stored = records.map((record): T => {
        const { business: current, archive, member } = copiesOf(kind, record);
        const staffs = documents.read(current) ?? documents.read(archive!);
        assert.deepEqual(staffs, documents.read(member!));
        return staffs as T;
      });
      const invoices = stored.map(invoiceOf);
      for (const { rows, total } of invoices) assert.equal(sum(rows.map(({ amount }) => amount)), total, 'the rows add up');
      const kept = invoices.map(({ total, refunded }) => sum([total, -refunded]));
      const [total, byCard] = paymentMethodTable(stored, [], revenueOf);
      assert.deepEqual(
        [total, byCard].map((row) => row!.sums[0]!.net),
        [sum(kept), sum(kept)],
      );
      assert.deepEqual((await charged()).sort(), kept.toSorted());
      return kept;
    },
  };
}
