import { cartPath, choiceOf, chosenOptions, withMore } from '#domain/cart';
import { features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { amountIn, payable } from '#domain/money';
import { type CartLineRecord, type SoldProduct, linePrice, soldCopy } from '#domain/orders';
import { choiceProblem, isOnlyShown, priceWith, productOptionsPath, productsPath } from '#domain/products';
import { textOf } from '#domain/encoding';
import { isOpenToGroups } from '#domain/visibility';
import type { Business, Change, Documents, Guarded } from '../business.ts';
import { buyer } from '../checkout/buyers.ts';
import { changeDataOnce } from '../data-change.ts';
import { asMet } from '../documents/closed-records.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import type { CodeJudge } from './codes.ts';

const mostInCart = 100;

/** Cart validation: computes the price of each line from the stored product. */
export function guardCarts(documents: Documents, judgeCode: CodeJudge) {
  documents.guardFirst('users/{uid}/cart/{id}', ({ params, before, after, trusted, time, correct, write }) => {
    if (trusted || !after) return;
    const [sent, last] = [after as CartLineRecord, before as CartLineRecord | null];
    const person = buyer(documents, params['uid']!);
    const isSame = last?.product && choiceOf(last.product) === choiceOf(sent.product);
    const product = isSame ? last.product : asSold(documents, sent.product);
    if (!product || (!isSame && !isOffered(documents, product, person.groups))) refuse('This product is not for sale any more.');

    // the same choice in two lines would take a discount twice
    const lines = isSame ? [] : (documents.query({ collection: cartPath(params['uid']!), where: [], order: [] }) as CartLineRecord[]);
    // each new line looks through all of them, while everybody waits
    if (!last && lines.length > mostInCart) refuse(`Your cart holds ${mostInCart} things already. Please order them first.`);
    const others = lines.filter((line) => line.id !== sent.id && choiceOf(line.product) === choiceOf(product));
    const line = others.reduce((all, other) => ({ ...all, ...withMore(other, all) }), sent);
    const amounts = [sent, ...others].map(({ quantity }) => quantity);
    if (!amounts.every((quantity) => typeof quantity === 'number' && quantity > 0 && quantity < 1e6)) refuse('How many do you want?');
    const problem = !isSame && choiceProblemOf(documents, sent.product);
    if (problem) refuse(problem);
    const amount = amountProblem({ ...line, product });
    if (amount) refuse(amount);

    const code = line.discountActive;
    const place = { kind: 'product', id: product.id } as const;
    const applies = code && !judgeCode(code, place, person, time);
    // codes and rewards are checked with the order
    const noted = { ...product, orderNotes: line.product.orderNotes ?? null };
    const priced = { product: noted, quantity: line.quantity, discountActive: applies ? code : null, rewardActive: null };
    correct({ ...priced, ...linePrice(priced) });
    takeOut({ write }, params['uid']!, others);
  });
}

/** Takes lines out of somebody's cart. */
export const takeOut = ({ write }: Pick<Guarded, 'write'>, uid: string, lines: readonly Pick<CartLineRecord, 'id'>[]) =>
  write(...lines.map(({ id }) => ({ type: 'delete' as const, path: `${cartPath(uid)}/${id}` })));

const isOffered = (documents: Documents, product: SoldProduct, groups: readonly string[]) =>
  !isOnlyShown(product) && isOpenToGroups(asMet(documents, features.products, product, groups), groups, { allIsEveryone: true });

/** Why these options can't be chosen, as the product is offered now; null if they can. */
export function choiceProblemOf(documents: Pick<Documents, 'read'>, copy: SoldProduct): string | null {
  const product = find(documents, productsPath, copy.id);
  if (!product) return null;
  const ids = (product['options'] ?? []) as string[];
  const isChoice = (id: string) => ids.includes(id) && !!find(documents, productOptionsPath, id);
  const gone = chosenOptions(copy).find(({ id, active }) => id && active !== false && !isChoice(id));
  if (gone) return `"${product['title']}" isn't offered with "${gone.name}" any more.`;
  if (!product['mandatoryCategorySelect'] && !product['disallowMultiInCategorySelect']) return null;
  const offered = ids.flatMap((id) => find(documents, productOptionsPath, id) ?? []);
  return choiceProblem(product, offered, new Set(chosenOptions(copy).map(({ id }) => id)));
}

/** Why this quantity can't be sold, or null. Fractions are allowed if they still cost something. */
export function amountProblem({ product, quantity }: Pick<CartLineRecord, 'product' | 'quantity'>): string | null {
  const isPart = product.allowQuantitySelect === false && !Number.isInteger(quantity);
  const isCrumb = product.price > 0 && payable(product.price * quantity) <= 0;
  return isPart || isCrumb ? `"${product.title}" isn't sold in such small parts.` : null;
}

/** The product as it is stored now, with the options that were chosen. */
function asSold(documents: Documents, copy: SoldProduct): SoldProduct | null {
  const id = String(copy?.id);
  const product = find(documents, productsPath, id);
  if (!product) return null;
  const wanted = new Set(chosenOptions(copy).map((option) => option.id));
  const options = ((product['options'] ?? []) as string[]).flatMap((option) => {
    const stored = wanted.has(option) && documents.read(`${productOptionsPath}/${option}`);
    return stored ? [{ ...stored, active: true, price: amountIn(stored['price']) }] : [];
  });
  const { title } = product;
  return soldCopy({ ...product, id, title, price: priceWith(product, options), options, orderNotes: copy.orderNotes ?? null });
}

/** Up to version 6.1, carts held the blocks of a product's page, too, and what was ordered grew too large with them. */
export async function lightenCarts(business: Business) {
  const { clock, documents, jobs } = business;
  const kind = 'carts without pages of products';
  jobs.handle(kind, async () => {
    for (const path of await documents.seek({ collection: 'cart', group: true, where: [], order: [] })) {
      const product: Data | undefined = documents.read(path)?.['product'];
      if (product?.['detailMarkdown']?.length)
        await documents.write([{ type: 'update', path, changes: [['product', soldCopy(product as SoldProduct)]] }]);
    }
  });
  await changeDataOnce(business, 'sales:carts without pages', () => jobs.schedule({ kind, key: '', at: clock.now() }));
}

/** Updates the prices in all carts when staff change a product or an option. */
export function renewCarts(documents: Documents) {
  const renew = async (productId: string) => {
    const where = [{ field: 'product.id', op: '==' as const, value: productId }];
    for (const path of await documents.seek({ collection: 'cart', group: true, where, order: [] })) {
      const line = documents.read(path) as CartLineRecord | null;
      const product = line && asSold(documents, line.product);
      // if one of the chosen options is gone, the line stays as it is
      if (!product || choiceOf(product) !== choiceOf(line.product)) continue;
      const changes = Object.entries({ product, ...linePrice({ ...line, product }) });
      await documents.write([{ type: 'update', path, changes }]);
    }
  };

  // changes of stock and position don't change the price
  const terms = ({ inventoryTrackers: _, index: __, ...product }: Data) => textOf(product);
  const isRenewed = ({ before, after }: Change) => !!before && !!after && terms(before) !== terms(after);
  documents.react('carts with a changed product', `${productsPath}/{id}`, ({ params }) => renew(params['id']!), isRenewed);
  const renewAll = async ({ params }: Change) => {
    const where = [{ field: 'options', op: 'array-contains' as const, value: params['id'] }];
    for (const { id } of documents.query({ collection: productsPath, where, order: [] })) await renew(id);
  };
  documents.react('carts with a changed option', `${productOptionsPath}/{id}`, renewAll, isRenewed);
}
