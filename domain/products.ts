/** Products, their options and their inventory. */

import type { CodeBlock } from './code-blocks.ts';
import { newId } from './documents.ts';
import { amountIn, exact, sum } from './money.ts';
import type { AdaptiveShippingRow } from './shipping.ts';
import { type Viewer, type VisibilityRule, isVisible, openToAll } from './visibility.ts';

export const productsPath = 'products';
export const productOptionsPath = 'productOptions/productOptions/productOptions';

/** One band of counts of a tracker. */
export interface InventoryLevel {
  lowerLimit: number | null;
  upperLimit: number | null;
  title: string | null;
  description: string | null;
}

/** Counts what a location has of a product, or of it with these options. */
export interface InventoryTracker {
  id: string;
  name: string;
  type: 'product' | 'option';
  options: string[];
  /** Changes by intakes and sales alone. */
  number: number;
  location: string;
  allowNegative: boolean;
  displayInventoryLevel: boolean;
  inventoryLevels: InventoryLevel[];
}

export const newTracker = (id: string, location: string): InventoryTracker => ({
  id,
  name: '',
  type: 'product',
  options: [],
  number: 0,
  location,
  allowNegative: false,
  displayInventoryLevel: false,
  inventoryLevels: [],
});

/** `products/{id}/inventory/{id}`: one intake, or one correction. */
export interface StockLogRecord {
  type: 'stock' | 'adjustment';
  number: number | null;
  trackerIds: string[];
  date: Date;
  name: string;
  uid: string;
}

/** A new product. Every stored one has all lists and numbers: old apps and staff's scripts rely on them. */
export const newProduct = () => ({
  id: '',
  collectionName: null as string | null,
  collection: null as string | null,
  title: '',
  /** What is only on display can't be bought. */
  type: 'physical' as 'physical' | 'display',
  description: '',
  options: [] as string[],
  filteringTags: [] as string[],
  imageUrls: [] as string[],
  gst: 'inclusive' as 'inclusive' | 'notApplicable',
  /** The same as `basePrice`, but for a copy in a cart: there it holds the options that were chosen. */
  price: 0 as number | null,
  basePrice: 0 as number | null,
  preMarkdownPrice: null as number | null,
  showMarkdownAsPercentage: false,
  requireOptionChoice: false,
  rewardPrograms: [] as string[],
  rewardStamps: 0 as number | null,
  rewardCost: null as number | null,
  rewardPercentageDiscount: 100 as number | null,
  /** At these locations. */
  currentlyUnavailable: [] as string[],
  adaptiveShipping: [] as AdaptiveShippingRow[],
  inventoryTrackers: [] as InventoryTracker[],
  /** Who buys it joins these. */
  addToGroup: [] as string[],
  icon: null as string | null,
  index: 100,
  activeDiscountCode: null,
  discountApplied: 0,
  eligibleRewardRedemption: null,
  rewardRedemptionActive: false,
  rewardClaimable: false,
  mandatoryCategorySelect: false,
  disallowMultiInCategorySelect: false,
  allowQuantitySelect: true,
  detailMarkdown: [] as CodeBlock[],
  onPurchaseRoute: null as string | null,
  onAddToCartRoute: null as string | null,
  addToOrderCta: null as string | null,
  onPurchaseAlertHeading: null,
  onPurchaseAlertMessage: null,
  availableAt: [] as string[],
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  platforms: [] as string[],
  authStates: [] as string[],
  restrictedMessage: null as string | null,
  restrictedRoute: null as string | null,
  iapIdAppstore: null,
  iapIdPlaystore: null,
  iapType: '',
  instantPurchase: false,
  /** In the copy of a cart line: what the member wants to say about it. */
  orderNotes: null as string | null,
});

export type ProductRecord = ReturnType<typeof newProduct>;

/** `productOptions/productOptions/productOptions/{id}`: one choice, which many products may offer. */
export const newProductOption = () => ({
  id: '',
  name: '',
  /** True in the copy of a cart line. */
  active: false,
  price: 0 as number | null,
  category: '',
  categoryGroup: '',
  filterable: false,
});

export type ProductOptionRecord = ReturnType<typeof newProductOption>;

/** `collections/collections/collections/{id}` */
export const newProductCollection = () => ({
  id: newId(),
  index: 100,
  name: null as string | null,
  description: null as string | null,
  icon: null as string | null,
  /** Offered only between these two, by the clock of the location. */
  timeRestrict: false,
  startTime: '00:01',
  endTime: '23:59',
  photo: null as string | null,
  ...openToAll(),
});

export type ProductCollectionRecord = ReturnType<typeof newProductCollection>;

/**
 * The price of one piece with these options. The only rule for it: lists, the till, carts and orders use it. Negative options (rebates)
 * never make it less than 0.
 */
export function priceWith(product: { basePrice?: unknown; price?: unknown }, options: readonly { price?: unknown }[]): number {
  const base = amountIn(product.basePrice ?? product.price);
  const price = sum([base, ...options.map(({ price }) => amountIn(price))]);
  return base < 0 ? price : Math.max(0, price);
}

type ChoiceRules = Partial<Pick<ProductRecord, 'mandatoryCategorySelect' | 'disallowMultiInCategorySelect'>>;

/** Why these options can't be chosen together, or null. */
export function choiceProblem(
  rules: ChoiceRules,
  offered: readonly Partial<ProductOptionRecord>[],
  chosen: ReadonlySet<unknown>,
): string | null {
  for (const category of new Set(offered.map((option) => option.category))) {
    const count = offered.filter((option) => option.category === category && chosen.has(option.id)).length;
    if (rules.mandatoryCategorySelect && !count) return `Please select from ${category || 'the options'}.`;
    if (rules.disallowMultiInCategorySelect && count > 1) return `Please select only one from ${category || 'the options'}.`;
  }
  return null;
}

/** How much less it costs than before, in whole percent. */
export function markdownPercent(product: Partial<Pick<ProductRecord, 'preMarkdownPrice' | 'basePrice' | 'price'>>): number {
  const before = amountIn(product.preMarkdownPrice);
  return before && Math.ceil(exact(((before - priceWith(product, [])) / before) * 100));
}

interface Priced {
  type?: unknown;
  basePrice?: unknown;
  price?: unknown;
  options?: unknown;
}

/** Staff have emptied its price, and no option has one. What is free costs 0. */
export const hasNoPrice = ({ basePrice, price, options }: Priced): boolean =>
  basePrice === null && !amountIn(price) && !(Array.isArray(options) && options.length);

/** Some products are only to be looked at. */
export const isOnlyShown = (product: Priced): boolean => product.type === 'display' || hasNoPrice(product);

type Offered = VisibilityRule & Priced & { currentlyUnavailable?: unknown };

export const isSwitchedOff = ({ currentlyUnavailable }: Offered, locationId: string | null): boolean =>
  Array.isArray(currentlyUnavailable) && currentlyUnavailable.includes(locationId);

/** Whether this person may buy it at this location. Stock is checked by `Stock`. */
export const isForSale = (product: Offered, viewer: Viewer): boolean =>
  !isOnlyShown(product) && !isSwitchedOff(product, viewer.locationId) && isVisible(product, viewer, { allIsEveryone: true });

interface Tracked {
  id: string;
  inventoryTrackers?: unknown;
}

const textOfChoice = (options: readonly string[]) => [...options].sort().join();

/** The stock of one location during one sale, whose lines share it. */
export class Stock {
  private readonly taken = new Map<string, number>();
  private readonly locationId: string | null;
  private readonly exactly: boolean;

  /** `exactly`: only trackers of the very same choice count, as they did for older orders. */
  constructor(locationId: string | null, { exactly = false } = {}) {
    this.locationId = locationId;
    this.exactly = exactly;
  }

  isShort(product: Tracked, options: readonly string[], quantity: number): boolean {
    return this.available(product, options) < quantity;
  }

  /** How many can be had: without end where nothing counts them. */
  available(product: Tracked, options: readonly string[]): number {
    // a product as a whole is never oversold
    const limits = this.counting(product, options).filter(({ type, allowNegative }) => !(type === 'option' && allowNegative));
    return Math.min(...limits.map((tracker) => exact(this.left(product, tracker))));
  }

  take(product: Tracked, options: readonly string[], quantity: number): void {
    for (const { id } of this.counting(product, options)) {
      const key = `${product.id}/${id}`;
      this.taken.set(key, (this.taken.get(key) ?? 0) + quantity);
    }
  }

  /** The product's trackers, less what was taken. */
  trackers(product: Tracked): InventoryTracker[] {
    return trackersOf(product).map((tracker) => ({ ...tracker, number: this.left(product, tracker) }));
  }

  /** The first tracker of the whole product, and those of exactly this choice. Without any, those of a part of it: "large" with gift wrap. */
  private counting(product: Tracked, options: readonly string[]): InventoryTracker[] {
    const here = trackersOf(product).filter(({ location }) => location === this.locationId);
    const ofOptions = here.filter(({ type }) => type === 'option');
    const choice = textOfChoice(options);
    const same = ofOptions.filter((tracker) => textOfChoice(tracker.options ?? []) === choice);
    const isPart = ({ options: counted }: InventoryTracker) => !!counted?.length && counted.every((id) => options.includes(id));
    return [
      ...here.filter(({ type }) => type === 'product').slice(0, 1),
      ...(same.length || this.exactly ? same : ofOptions.filter(isPart)),
    ];
  }

  private left = (product: Tracked, { id, number }: InventoryTracker) => (number ?? 0) - (this.taken.get(`${product.id}/${id}`) ?? 0);
}

const trackersOf = ({ inventoryTrackers }: Tracked) => (Array.isArray(inventoryTrackers) ? (inventoryTrackers as InventoryTracker[]) : []);

/** One of the whole product may keep options from before. */
const countedBy = ({ type, options }: InventoryTracker) => (type === 'option' ? textOfChoice(options ?? []) : null);

export const countsSame = (one: InventoryTracker) => (other: InventoryTracker) =>
  one.location === other.location && countedBy(one) === countedBy(other);

/**
 * What a new location begins with, if all `others` count the product: the trackers of the first of them, from 0. Whatever is counted there
 * already stays as it is.
 */
export function trackersOfNewLocation(product: Tracked, others: readonly string[], location: string): InventoryTracker[] {
  const at = (id: string) => trackersOf(product).filter((tracker) => tracker.location === id);
  if (at(location).length || !others.every((id) => at(id).length)) return [];
  // That of a whole product is called after its place, if at all
  return at(others[0]!).map((its) => ({ ...its, id: newId(), number: 0, location, name: its.type === 'option' ? its.name : '' }));
}

/**
 * The trackers once one of them counts the same as another by this edit, which then has both numbers: left as two, the one at 0 would stop
 * the sale. Null where each counts something of its own.
 */
export function trackersAsOne(all: readonly InventoryTracker[], was: InventoryTracker, now: InventoryTracker): InventoryTracker[] | null {
  const more = all.find(({ id }) => id === was.id)?.number ?? 0;
  const others = all.filter(({ id }) => id !== was.id);
  const same = countsSame(was)(now) ? null : others.find(countsSame(now));
  return same ? others.map((one) => (one === same ? { ...one, number: exact((one.number ?? 0) + more) } : one)) : null;
}

/**
 * Inventory of a duplicated product: a new one begins at 0, one that is replaced keeps its count. If the original `moves`, its count is
 * added.
 */
export function trackersOfCopy(product: Tracked, target: Tracked | null, moves: boolean): InventoryTracker[] {
  const own = trackersOf(product);
  if (!target) return own.map((tracker) => ({ ...tracker, id: newId(), number: 0 }));
  const kept = trackersOf(target);
  if (!moves) return kept;
  const more = (tracker: InventoryTracker) => own.find(countsSame(tracker))?.number ?? 0;
  return [
    ...kept.map((tracker) => ({ ...tracker, number: (tracker.number ?? 0) + more(tracker) })),
    ...own.filter((tracker) => !kept.some(countsSame(tracker))),
  ];
}

/**
 * When a product comes back from the one that it was merged into, each has a stock of its own again. That one keeps what it `was` counting;
 * what is left besides goes along. Both together never have more than is there `now`.
 */
export function stockAfterParting<T extends Tracked>(back: T, other: T, now: Tracked, was: readonly InventoryTracker[]) {
  const numberOf = (tracker: InventoryTracker | undefined) => tracker?.number ?? 0;
  const goesAlong = (tracker: InventoryTracker) => {
    const its = trackersOf(back).find(countsSame(tracker));
    const own = was.find(({ id }) => id === tracker.id);
    if (!its || !own) return its ? numberOf(tracker) : 0;
    return Math.max(0, Math.min(numberOf(its), exact(numberOf(tracker) - numberOf(own))));
  };
  const shared = (tracker: InventoryTracker) => trackersOf(now).find(countsSame(tracker));
  const withNumbers = (product: T, numberIn: (both: InventoryTracker) => number): T => ({
    ...product,
    inventoryTrackers: trackersOf(product).map((tracker) => {
      const both = shared(tracker);
      return both ? { ...tracker, number: numberIn(both) } : tracker;
    }),
  });
  return {
    back: withNumbers(back, goesAlong),
    other: withNumbers(other, (both) => exact(numberOf(both) - goesAlong(both))),
  };
}
