import { Injectable, type WritableSignal, inject } from '@angular/core';
import { type Copied, type RecordOf, copiesOf } from '#domain/copies';
import type { OrderRecord } from '#domain/orders';
import { toldName } from '#domain/user-records';
import { DATABASE } from '../platform/hosts';
import { PosTransaction } from './sale';
import { stopping } from './stop';
import { soldName } from './texts';

/** What a sale goes by. It may have been sold under a later id: see `nextId`. */
export const firstId = (saleId: string) => saleId.split('-')[0]!;

type Kind = Exclude<Copied, 'subscriptionPayments'>;

/** Finds what is stored by now, whichever tab has sold it: the answer can have been lost, or never came here. */
@Injectable()
export class SoldBefore {
  private readonly pos = inject(PosTransaction);
  private readonly database = inject(DATABASE);

  /** For staff to read, by the ids of the lines. */
  readonly told = new Map<string, string>();

  /** Takes it out of the transaction. Returns the ids of the lines, and of the orders that have them. */
  async takeOut(saleIds: readonly string[], more: readonly string[]): Promise<Set<string>> {
    const { pos } = this;
    const ids = (lines: readonly { id: string }[]) => lines.map(({ id }) => id);
    const [orders, bookings, subscriptions, forms] = await Promise.all([
      pos.hasPaidLines() || more.length ? this.ordersOf(saleIds) : [],
      this.find('bookings', [...ids(pos.bookingCart()), ...more]),
      this.find('subscriptions', ids(pos.subscribableCart())),
      this.find('formSubmissions', ids(pos.formCart())),
    ]).catch(stopping('Nobody knows yet what is sold already. Please check the connection, and press the button again.'));

    const tell = (line: Parameters<typeof soldName>[0] & { id: string | null }, buyer: Parameters<typeof toldName>[0]) =>
      this.told.set(line.id!, [soldName(line), toldName(buyer)].filter(Boolean).join(', '));
    for (const order of orders) for (const line of order.cart) tell(line, order);
    for (const record of [...bookings, ...subscriptions]) tell(record, record);
    for (const form of forms) tell(form, null);

    const isLeft = ({ id }: { id: string }) => !this.told.has(id);
    const takeFrom = <L extends { id: string }>(lines: WritableSignal<readonly L[]>) => {
      if (!lines().every(isLeft)) lines.update((all) => all.filter(isLeft));
    };
    takeFrom(pos.cart);
    takeFrom(pos.bookingCart);
    takeFrom(pos.subscribableCart);
    takeFrom(pos.formCart);
    return new Set([...this.told.keys(), ...orders.map(({ id }) => id)]);
  }

  /** Archived ones are left with the customer alone. */
  private async find<K extends Kind>(kind: K, ids: readonly string[]): Promise<RecordOf<K>[]> {
    const uid = this.pos.returnUserProperty('uid');
    const read = (path: string | null) => (path ? this.database.doc<RecordOf<K>>(path).get() : null);
    const found = await Promise.all(
      [...new Set(ids)].map(async (id) => {
        const { business, member } = copiesOf(kind, { id, uid });
        const [stored, own] = await Promise.all([read(business), read(member)]);
        return stored ?? own ?? [];
      }),
    );
    return found.flat() as RecordOf<K>[];
  }

  private async ordersOf(saleIds: readonly string[]): Promise<OrderRecord[]> {
    const uid = this.pos.returnUserProperty('uid');
    const places = ['orders', ...(uid ? [`users/${uid}/orders`] : [])];
    const asked = [...new Set(saleIds.map(firstId))].flatMap((id) =>
      places.map((place) => this.database.collection<OrderRecord>(place).where('id', '>=', id).where('id', '<=', `${id}-~`).get()),
    );
    return (await Promise.all(asked)).flat();
  }
}
