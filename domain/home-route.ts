import type { WithElementId } from './element-ids.ts';

/** The start page: staff's rules for where a person lands. Of several that match, the first counts. */
export interface HomepageRule extends WithElementId {
  route: string | null;
  mode: 'unauthenticated' | 'authenticated' | 'lessThanVersion' | 'greaterThanVersion' | 'equalToVersion' | 'signup' | 'platform';
  location?: string | null;
  group?: string | null;
  platform?: string | null;
  version?: string | null;
}

export const newHomepageRule = (): HomepageRule => ({
  route: null,
  mode: 'unauthenticated',
  location: null,
  group: null,
  platform: null,
  version: null,
});

/** Where everybody who is signed in starts, unless a rule leads elsewhere. */
export const startOfMembers = (theme: { homepage?: string | null } | null | undefined): string => theme?.homepage?.trim() || '/profile';

export interface HomeRouteFacts {
  /** The theme's `startOfMembers`. */
  homepage: string;
  /** The version of this build. */
  version: string;
  platforms: readonly string[];
  /** Both are read from the database, and only when a rule asks for them. */
  readGroupIds: () => Promise<readonly string[]>;
  readActiveLocation: () => Promise<string | null | undefined>;
}

/** The first matching rule that leads anywhere. */
const firstRoute = (rules: readonly HomepageRule[], matches: (rule: HomepageRule) => boolean) =>
  rules.find((rule) => rule.route && matches(rule))?.route;

export async function memberHomeRoute(rules: readonly HomepageRule[], facts: HomeRouteFacts): Promise<string> {
  if (rules.some((rule) => rule.group)) {
    const groupIds = await facts.readGroupIds();
    const route = firstRoute(rules, (rule) => !!rule.group && groupIds.includes(rule.group));
    if (route) return route;
  }
  // If any rule names a location, the later kinds of rules don't count.
  if (rules.some((rule) => rule.location)) {
    const location = await facts.readActiveLocation();
    return (
      firstRoute(rules, (rule) => !!rule.location && rule.location === location) ??
      firstRoute(rules, (rule) => rule.mode === 'authenticated' && !rule.location && !rule.group) ??
      facts.homepage
    );
  }
  const compared = (rule: HomepageRule) => (rule.version ? compareVersions(facts.version, rule.version) : 0);
  return (
    firstRoute(rules, (rule) => rule.mode === 'authenticated' && !rule.group) ??
    firstRoute(rules, (rule) => rule.mode === 'lessThanVersion' && compared(rule) < 0) ??
    firstRoute(rules, (rule) => rule.mode === 'greaterThanVersion' && compared(rule) > 0) ??
    firstRoute(rules, (rule) => rule.mode === 'equalToVersion' && rule.version === facts.version) ??
    platformRoute(rules, facts.platforms) ??
    facts.homepage
  );
}

export function guestHomeRoute(rules: readonly HomepageRule[], platforms: readonly string[]): string {
  return platformRoute(rules, platforms) ?? firstRoute(rules, (rule) => rule.mode === 'unauthenticated') ?? 'sign';
}

const platformRoute = (rules: readonly HomepageRule[], platforms: readonly string[]) =>
  firstRoute(rules, (rule) => !!rule.platform && platforms.includes(rule.platform));

/** Where a new member is taken right after signing up, if staff chose a place. */
export const signupRule = (rules: readonly HomepageRule[]) => rules.find((rule) => rule.mode === 'signup') ?? null;

/** Below 0, 0 or above 0. When every shared part is equal, the text with more parts is the later one: 6.0.0 after 6.0. */
export function compareVersions(a: string, b: string): number {
  const [left, right] = [a, b].map((version) => version.split('.').map(Number));
  for (const [place, part] of left.entries()) {
    if (part > right[place]) return 1;
    if (part < right[place]) return -1;
  }
  return left.length - right.length;
}
