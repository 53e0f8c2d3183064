/*
 * Checks where members and guests land for given lists of homepage rules, and how versions
 * compare. Named rules are built once and mixed per case, together with facts whose two async
 * readers answer from the arguments. Routes such as 'g1' or 'north' repeat the name of their rule,
 * so the result tells which one won.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { compareVersions, guestHomeRoute, memberHomeRoute, type HomepageRule, type HomeRouteFacts } from './home-route.ts';

const rule = (route: string | null, mode: HomepageRule['mode'], more: Partial<HomepageRule> = {}): HomepageRule => ({
  route,
  mode,
  ...more,
});
const facts = (groups: string[] = [], location: string | null = null): HomeRouteFacts => ({
  homepage: 'default',
  version: '6.0.13',
  platforms: ['ios', 'mobile'],
  readGroupIds: async () => groups,
  readActiveLocation: async () => location,
});

const guests = rule('guests', 'unauthenticated');
const members = rule('members', 'authenticated');
const phones = rule('phones', 'platform', { platform: 'ios' });
const g1 = rule('g1', 'authenticated', { group: 'G1' });
const g2 = rule('g2', 'authenticated', { group: 'G2' });
const north = rule('north', 'authenticated', { location: 'north' });
const older = (version: string | null) => rule(`below ${version}`, 'lessThanVersion', { version });

/**
 * Each entry holds a name, the rules in staff's order, the facts and the expected route. The kind
 * of rule counts before its position: with [phones, members] the plain rule wins though it is
 * second. With older('6.0.0') and older('7.0'), build 6.0.13 is not below the first, so the second
 * matches. A rule without a version compares as 0, which is neither below nor above.
 */
const memberCases: [string, HomepageRule[], HomeRouteFacts, string][] = [
  ['no rules', [], facts(), 'default'],
  ['two groups: the first rule', [g1, g2], facts(['G2', 'G1']), 'g1'],
  ['a group before a location', [north, g2], facts(['G2'], 'north'), 'g2'],
  ['the location, though a plain rule stands earlier', [members, north], facts([], 'north'), 'north'],
  ['another location: the plain rule', [north, members], facts([], 'south'), 'members'],
  ['another location: a group rule is for its members alone', [north, g1], facts([], 'south'), 'default'],
  ['a location rule keeps version rules out', [north, older('7.0')], facts([], 'south'), 'default'],
  ['no active location', [north], facts(), 'default'],
  ['a group rule of others is not plain', [g1, phones], facts(), 'phones'],
  ['a plain rule before the device', [phones, members], facts(), 'members'],
  ['the version that is still ahead', [older('6.0.0'), older('7.0')], facts(), 'below 7.0'],
  ['a version rule without a version', [older(null), rule('same', 'equalToVersion')], facts(), 'default'],
  ['a later build', [rule('new', 'greaterThanVersion', { version: '6.0.9' })], facts(), 'new'],
  ['exactly this build', [rule('same', 'equalToVersion', { version: '6.0.13' })], facts(), 'same'],
  ['not quite this build', [rule('same', 'equalToVersion', { version: '6.0.13.1' })], facts(), 'default'],
  ['rules for guests and for new members', [guests, rule('welcome', 'signup')], facts(), 'default'],
  ['a rule that leads nowhere yet', [rule(null, 'authenticated'), members], facts(), 'members'],
];

for (const [name, rules, known, route] of memberCases) {
  test(`a member's home: ${name}`, async () => assert.equal(await memberHomeRoute(rules, known), route));
}

test('a new rule for one location changes nothing for the people of another', async () => {
  const staff = rule('/controls', 'authenticated', { group: 'staff' });
  // Null groups mark a guest, who goes through guestHomeRoute; an empty list is a member without
  // groups.
  const cases: [who: string, rules: HomepageRule[], groups: string[] | null, home: string][] = [
    ['a guest', [staff, guests], null, 'guests'],
    ['a member, as a business begins', [staff], [], 'default'],
    ['a member with a page of their own', [staff, members], [], 'members'],
    ['a member of a group', [staff, g1, members], ['G1'], 'g1'],
    ['a member of another group', [staff, g1, members], ['G2'], 'members'],
    ['staff', [staff, members], ['staff'], '/controls'],
  ];
  for (const [who, rules, groups, home] of cases) {
    const homeBy = async (rules: HomepageRule[]) =>
      groups ? memberHomeRoute(rules, facts(groups, 'south')) : guestHomeRoute(rules, ['desktop']);
    // The north rule is tried at the end and at the front, since its position must not matter to
    // somebody in 'south'. It does switch memberHomeRoute to its location branch, where the plain
    // rule and then the homepage still apply.
    assert.deepEqual([await homeBy(rules), await homeBy([...rules, north]), await homeBy([north, ...rules])], [home, home, home], who);
  }
  assert.equal(await memberHomeRoute([staff, north], facts([], 'north')), 'north');
});

test("a guest's home: the device, then the rule for guests, then the sign page", () => {
  assert.equal(guestHomeRoute([guests, phones], ['ios']), 'phones');
  assert.equal(guestHomeRoute([guests, phones], ['desktop']), 'guests');
  // A rule for members doesn't match a guest, which leaves the fixed 'sign'.
  assert.equal(guestHomeRoute([members], ['desktop']), 'sign');
});

test('nothing is read that no rule asks for', async () => {
  // Rejects when called, so an unneeded read fails the test.
  const unread = () => Promise.reject(new Error('read for nothing'));
  assert.equal(await memberHomeRoute([members], { ...facts(), readGroupIds: unread, readActiveLocation: unread }), 'members');
  // The group rule matches and returns before the location is asked for.
  assert.equal(await memberHomeRoute([g1, north], { ...facts(['G1']), readActiveLocation: unread }), 'g1');
});

test('versions', () => {
  // Parts compare as numbers, so 13 is above 9. In '6.x.1' the x becomes NaN, for which both
  // comparisons are false, and the third part decides: 1 against 0.
  const cases: [string, string, number][] = [
    ['6.0.13', '6.0.9', 1],
    ['4.0', '4.0.1', -1],
    ['6.0', '6.0.0', -1],
    ['4.0.0', '4.0', 1],
    ['5.9', '6.0', -1],
    ['6.0.13', '6.0.13', 0],
    ['6.x.1', '6.0.0', 1],
  ];
  // Only the sign is compared, as equal shared parts return the difference in the number of parts.
  for (const [a, b, sign] of cases) assert.equal(Math.sign(compareVersions(a, b)), sign, `${a} against ${b}`);
});
