import { choiceOf, chosenOptions } from '#domain/cart';
import { features } from '#domain/collections';
import { amountIn } from '#domain/money';
import { type CartLineRecord, type SoldProduct, linePrice } from '#domain/orders';
import { priceWith, productOptionsPath } from '#domain/products';
import { isOpenToGroups } from '#domain/visibility';
import type { Documents } from '../business.ts';
import { buyer } from '../checkout/buyers.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import type { CodeJudge } from './codes.ts';

/** What members put into their cart costs what staff have set. It keeps that price when they change the product afterwards. */
export function guardCarts(documents: Documents, judgeCode: CodeJudge) {
  documents.guard('users/{uid}/cart/{id}', ({ params, before, after, trusted, time, correct }) => {
    if (trusted || !after) return;
    const [line, last] = [after as CartLineRecord, before as CartLineRecord | null];
    if (typeof line.quantity !== 'number' || !(line.quantity > 0 && line.quantity < 1e6)) refuse('How many do you want?');
    const person = buyer(documents, params['uid']!);
    const isSame = last && choiceOf(last.product) === choiceOf(line.product);
    const product = isSame
      ? { ...last.product, orderNotes: line.product['orderNotes'] ?? null }
      : sold(documents, line.product, person.groups);

    const code = line.discountActive;
    const place = { kind: 'product', id: product.id } as const;
    const applies = code && !judgeCode(code, place, person, time);
    // codes and rewards that people choose at the checkout are judged with the order
    const priced = { product, quantity: line.quantity, discountActive: applies ? code : null, rewardActive: null };
    correct({ ...priced, ...linePrice(priced) });
  });
}

/** The product as it is sold now, with the options that somebody has chosen. */
function sold(documents: Documents, copy: SoldProduct, groups: readonly string[]): SoldProduct {
  const id = String(copy?.id);
  const product = find(documents, features.products.items.path, id);
  if (!product || product['type'] === 'display' || !isOpenToGroups(product, groups, { allIsEveryone: true })) {
    refuse('This product is not for sale any more.');
  }
  const wanted = new Set(chosenOptions(copy).map((option) => option['id']));
  const options = ((product['options'] ?? []) as string[]).flatMap((option) => {
    const stored = wanted.has(option) && documents.read(`${productOptionsPath}/${option}`);
    return stored ? [{ ...stored, active: true, price: amountIn(stored['price']) }] : [];
  });
  return { ...product, id, title: product['title'], price: priceWith(product, options), options, orderNotes: copy['orderNotes'] ?? null };
}
