/** Segments: groups of people, and what staff show only to them. */

import { type CollectionKind, features, kindsOf } from './collections.ts';
import { type DiscountCode, newDiscountCode } from './discounts.ts';
import { type Role, roleIds } from './roles.ts';
import { shippingMethodsPath } from './shipping.ts';
import { type VisibilityRule, isOpenToGroups, openToAll } from './visibility.ts';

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

/**
 * Whether people in these groups can join a segment by themselves. Where it names itself in "Only show segment", its members alone see it
 * in lists, and whoever has its link can join.
 */
export function isJoinable(
  id: string,
  { allowSelfAdd, requiredGroups, restrictedGroups }: Partial<SegmentRecord>,
  groups: readonly string[],
) {
  const required = requiredGroups?.includes(id) ? [] : requiredGroups;
  const others = groups.filter((one) => one !== id);
  return !!allowSelfAdd && isOpenToGroups({ requiredGroups: required, restrictedGroups }, others, { allIsEveryone: true });
}

/** The roles stand beside the segments, in a collection of their own. */
export const team = 'team';

/** Those in none of these collections: an import makes such, and a deleted collection leaves some. */
export const looseSegments = <T extends Pick<SegmentRecord, 'collection'>>(
  segments: readonly T[],
  collections: readonly { id: string | null }[],
) => segments.filter(({ collection }) => collection !== team && !collections.some(({ id }) => id === collection));

const segmentOf = (role: Role) => newSegment({ id: role, name: role, collection: team, publiclyVisible: false });
export const roleSegments = roleIds.map(segmentOf);
/** `users/{uid}/groups/{role}` */
export const newRoleMembership = (role: Role) => ({ ...segmentOf(role), id: role, type: 'group' });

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
export interface RestrictableKind extends Pick<CollectionKind, 'path' | 'discount'> {
  name: string;
}

const { pages, notebooks, sequences, bookables, forms, subscribables, products, ...newer } = features;

type Restrictable = Pick<CollectionKind, 'path' | 'restrictable' | 'discount'>;

/** In the order in which staff see them. */
export const restrictableKinds: readonly RestrictableKind[] = [
  ...[pages, notebooks].flatMap(kindsOf),
  { path: shippingMethodsPath, restrictable: 'Shipping method' },
  ...[sequences, bookables, forms, subscribables].flatMap(kindsOf),
  ...[products.items, products.collections],
  ...Object.values(newer).flatMap(kindsOf),
].flatMap(({ restrictable: name, path, discount }: Restrictable) => (name ? { name, path, discount } : []));

/** One thing of these kinds, as far as segments are concerned. */
export interface Asset {
  id: string;
  title: string;
  type: RestrictableKind;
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
