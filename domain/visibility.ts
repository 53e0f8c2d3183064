/** Visibility rules (access by group, location, platform): menu entries, pages and the records of nearly every feature have these lists. */
export interface VisibilityRule {
  platforms?: readonly string[] | null;
  authStates?: readonly string[] | null;
  /** Active locations at which the item shows. */
  availableAt?: readonly string[] | null;
  /** One membership is enough. */
  requiredGroups?: readonly string[] | null;
  /** One membership is enough to hide the item: several features may restrict it independently. */
  restrictedGroups?: readonly string[] | null;
  /** Shown in place of a collection that the viewer may not see, with the address linked beside it. */
  restrictedMessage?: string | null;
  restrictedRoute?: string | null;
  /** Shown in place of a collection without items. */
  noneMessage?: string | null;
  noneRoute?: string | null;
}

/** How a new record begins: shown to everybody. */
export const openToAll = () => ({
  requiredGroups: [] as string[],
  restrictedGroups: [] as string[],
  platforms: [] as string[],
  authStates: [] as string[],
  availableAt: [] as string[],
  restrictedMessage: null as string | null,
  restrictedRoute: null as string | null,
  noneMessage: null as string | null,
  noneRoute: null as string | null,
});

export interface Viewer {
  /** Every name that describes the device: "ios" and "mobile" and "ipad" can all hold at once. */
  platforms: readonly string[];
  signedIn: boolean;
  locationId: string | null;
  /** The ids of the viewer's memberships. */
  groups: readonly string[];
}

export interface VisibilityOptions {
  /** The group "all" counts as held by everyone, guests included. Otherwise it takes a membership of that id. */
  allIsEveryone?: boolean;
}

/** An absent or empty list asks for nothing; all the others must pass. */
export function isVisible(rule: VisibilityRule, viewer: Viewer, options: VisibilityOptions = {}): boolean {
  const passes = (list: readonly string[] | null | undefined, test: (entry: string) => boolean) => !list?.length || list.some(test);
  return (
    passes(rule.platforms, (platform) => viewer.platforms.includes(platform)) &&
    passes(rule.authStates, (state) => state === (viewer.signedIn ? 'authenticated' : 'unauthenticated')) &&
    passes(rule.availableAt, (id) => id === viewer.locationId) &&
    isOpenToGroups(rule, viewer.groups, options)
  );
}

/** The two group lists alone, for what looks at nothing else: header bars and form fields. */
export function isOpenToGroups(
  rule: Pick<VisibilityRule, 'requiredGroups' | 'restrictedGroups'>,
  groups: readonly string[],
  { allIsEveryone = false }: VisibilityOptions = {},
): boolean {
  const isMember = (id: string) => (allIsEveryone ? isInGroup(id, groups) : groups.includes(id));
  return (!rule.requiredGroups?.length || rule.requiredGroups.some(isMember)) && !rule.restrictedGroups?.some(isMember);
}

/** "Only show segment" alone, with what others read. */
export type SegmentRule = Pick<VisibilityRule, 'requiredGroups' | 'restrictedMessage' | 'restrictedRoute'>;

/** Whom a collection is for, as far as what is in it takes that over. "all" keeps nobody out. */
export const segmentsOf = ({ requiredGroups, restrictedMessage, restrictedRoute }: SegmentRule): SegmentRule => ({
  requiredGroups: requiredGroups?.includes('all') ? [] : requiredGroups,
  restrictedMessage,
  restrictedRoute,
});

/** "all" is in no list of groups; it stands for everyone, signed in or not. */
export const isInGroup = (id: string, groups: readonly string[]) => id === 'all' || groups.includes(id);
