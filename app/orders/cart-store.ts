import { cartPath, choiceOf, withMore } from '#domain/cart';
import type { DiscountCode } from '#domain/discounts';
import type { CartLineRecord } from '#domain/orders';
import { linePrice } from '#domain/orders';
import type { Database } from '../platform/documents/database';

/** Writes the carts of members. */
export class CartStore {
  private readonly database: Database;
  /** Where each choice went. Who adds it again in a hurry does so before it has come back. */
  private readonly added = new Map<string, string>();

  constructor(database: Database) {
    this.database = database;
  }

  /** `known` are the lines that have arrived, if they have. */
  async add(uid: string, line: CartLineRecord, known?: readonly CartLineRecord[] | null): Promise<void> {
    const path = cartPath(uid);
    const lines = known ?? (await this.database.collection<CartLineRecord>(path).get());
    const choice = choiceOf(line.product);
    const key = `${path} ${choice}`;
    const id = lines.find(({ product }) => choiceOf(product) === choice)?.id ?? this.added.get(key) ?? line.id ?? this.database.newId();
    this.added.set(key, id);
    await this.database.transaction(async (transaction) => {
      const now = await transaction.get<CartLineRecord>(`${path}/${id}`);
      // A guest's line has an id by itself, and may have arrived before, though the answer was lost
      if (now && id === line.id) return;
      if (now) transaction.update(`${path}/${id}`, withMore(now, line));
      else transaction.set(`${path}/${id}`, { ...line, id });
    });
  }

  setQuantity = (uid: string, line: CartLineRecord, quantity: number) => this.change(uid, line, { quantity });
  setCode = (uid: string, line: CartLineRecord, discountActive: DiscountCode | null) => this.change(uid, line, { discountActive });

  /** The price follows. */
  private change(uid: string, { id }: CartLineRecord, changes: Partial<CartLineRecord>): Promise<void> {
    const path = `${cartPath(uid)}/${id}`;
    return this.database.transaction(async (transaction) => {
      const now = await transaction.get<CartLineRecord>(path);
      if (now) transaction.update(path, { ...changes, ...linePrice({ ...now, ...changes }) });
    });
  }
}
