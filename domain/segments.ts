import { type CollectionKind, features } from './collections.ts';
import { type DiscountCode, newDiscountCode } from './discounts.ts';
import { type VisibilityRule, openToAll } from './visibility.ts';

export const segmentsPath = features.segments.items.path;

/** `groups/groups/groups/{id}`: people whom staff keep together. Its own rule says who sees it in the list of segments. */
export interface SegmentRecord extends VisibilityRule {
  id: string | null;
  name: string | null;
  description: string | null;
  icon: string | null;
  /** The icon for those who belong to it. */
  iconMember: string | null;
  index: number;
  publiclyVisible: boolean;
  allowSelfAdd: boolean;
  showRequestJoin: boolean;
  collection: string | null;
  /** Whether these people are a team of staff. */
  appTeam: boolean;
  userGroup: boolean;
}

export const newSegment = (own: Partial<SegmentRecord> = {}): SegmentRecord => ({
  name: null,
  description: null,
  icon: null,
  iconMember: null,
  id: null,
  index: 0,
  publiclyVisible: true,
  allowSelfAdd: false,
  showRequestJoin: false,
  collection: null,
  availableAt: [],
  platforms: [],
  authStates: [],
  requiredGroups: [],
  restrictedGroups: [],
  restrictedMessage: null,
  restrictedRoute: null,
  appTeam: false,
  userGroup: false,
  ...own,
});

/** `groups/groups/collections/{id}` */
export const newSegmentCollection = () => ({
  id: null as string | null,
  name: null as string | null,
  index: 999,
  /** Who joins one of its segments leaves the others. */
  singleSegmentOnly: false,
  ...openToAll(),
});

export type SegmentCollectionRecord = ReturnType<typeof newSegmentCollection>;

/** A kind of thing that staff can show to some segments only, or hide from them. */
export interface AssetType extends Pick<CollectionKind, 'path'> {
  name: string;
  /** The field of a discount code that limits it to one of these, and what it can then be used for. */
  discount?: { only: 'onlyProduct' | 'onlyBookable'; use: DiscountCode['restrictedUse'] };
}

const { bookables, counters, forms, notebooks, pages, products, sequences, subscribables } = features;

export const assetTypes: readonly AssetType[] = [
  { name: 'Content Collections', path: pages.collections.path },
  { name: 'Content', path: pages.items.path },
  { name: 'Notebook Collection', path: notebooks.collections.path },
  { name: 'Notebooks', path: notebooks.items.path },
  { name: 'Shipping Method', path: 'shipping/shipping/shippingMethods' },
  { name: 'Sequence Collection', path: sequences.collections.path },
  { name: 'Sequence', path: sequences.items.path },
  { name: 'Bookable Collection', path: bookables.collections.path },
  { name: 'Bookable', path: bookables.items.path, discount: { only: 'onlyBookable', use: 'bookings' } },
  { name: 'Form Collection', path: forms.collections.path },
  { name: 'Form', path: forms.items.path },
  { name: 'Subscribable Collection', path: subscribables.collections.path },
  { name: 'Subscribable', path: subscribables.items.path },
  { name: 'Product', path: products.items.path, discount: { only: 'onlyProduct', use: 'purchases' } },
  { name: 'Product Collections', path: products.collections.path },
  { name: 'Counter Collections', path: counters.collections.path },
  { name: 'Counters', path: counters.items.path },
];

/** One thing of these kinds, as far as segments are concerned. */
export interface Asset {
  id: string;
  title: string;
  type: AssetType;
  required: readonly string[];
  restricted: readonly string[];
  /** What the segment's people save on it. */
  codes: readonly DiscountCode[];
}

type Named = Pick<SegmentRecord, 'id' | 'name'>;

/** What a new discount for a segment's people on a product or bookable begins with. */
export const newSegmentDiscount = ({ id, title, type }: Asset, segment: Named): DiscountCode =>
  newDiscountCode({
    percentage: 100,
    name: `${title}_segment_${segment.name}`,
    code: id,
    onlyGroup: segment.id,
    autoApply: true,
    ...(type.discount && { [type.discount.only]: id, restrictedUse: type.discount.use }),
  });

export const isSegmentDiscount = (code: DiscountCode, segment: string, asset: string) =>
  code.onlyGroup === segment && (code.onlyProduct === asset || code.onlyBookable === asset);

const others = (count: number) => `${count} other group${count === 1 ? '' : 's'}`;

/** Who can see an asset, as a segment's editor tells it. */
export function requiredText(required: readonly string[], { id, name }: Named): string {
  if (!required.length) return 'accessible to all users';
  if (!required.includes(id!)) return `not accessible to "${name}" group members, only to ${others(required.length)}.`;
  return `only accessible to "${name}" group members.${required.length > 1 ? ` +${required.length - 1} other groups.` : ''}`;
}

export function restrictedText(restricted: readonly string[], { id, name }: Named): string {
  if (!restricted.length) return 'Accessible to all users.';
  if (restricted.includes(id!)) return `Not accessible to "${name}" group members.`;
  return `Accessible to "${name}" group members, but not to ${others(restricted.length)}.`;
}
