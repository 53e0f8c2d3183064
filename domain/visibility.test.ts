/*
 * Runs a table of visibility rules against a signed-in member and a guest, and compares each
 * outcome with the expected one. The rows vary one list at a time before they combine several, so
 * a failing row points to the list at fault. A last test calls the group check directly, without
 * the other lists.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isOpenToGroups, isVisible, type Viewer, type VisibilityOptions, type VisibilityRule } from './visibility.ts';

const member: Viewer = { platforms: ['ios', 'mobile'], signedIn: true, locationId: 'north', groups: ['a'] };
/**
 * Having no location, the guest fails every rule that names one.
 */
const guest: Viewer = { platforms: ['desktop'], signedIn: false, locationId: null, groups: [] };
const everyone: VisibilityOptions = { allIsEveryone: true };

/**
 * Name, rule, viewer, expected outcome, options. Without options, "all" is an ordinary id that the
 * viewer must hold, so the same rule refuses the member and, under the option, admits the guest.
 */
const cases: [string, VisibilityRule, Viewer, boolean, VisibilityOptions?][] = [
  ['nothing asked', { platforms: [], authStates: null, availableAt: [], requiredGroups: [], restrictedGroups: [] }, guest, true],
  ['one of the platforms', { platforms: ['android', 'mobile'] }, member, true],
  ['another platform', { platforms: ['ios'] }, guest, false],
  ['both states', { authStates: ['authenticated', 'unauthenticated'] }, guest, true],
  ['members only', { authStates: ['authenticated'] }, guest, false],
  ['guests only', { authStates: ['unauthenticated'] }, member, false],
  ['another location', { availableAt: ['south'] }, member, false],
  ['no location yet', { availableAt: ['south'] }, guest, false],
  ['one of the required groups', { requiredGroups: ['b', 'a'] }, member, true],
  ['none of the required groups', { requiredGroups: ['b'] }, member, false],
  ['one of the restricted groups', { restrictedGroups: ['a', 'b'] }, member, false],
  ['none of the restricted groups', { restrictedGroups: ['b', 'c'] }, member, true],
  ['required and restricted at once', { requiredGroups: ['a'], restrictedGroups: ['a'] }, member, false],
  ['one list fails, the others pass', { platforms: ['ios'], authStates: ['authenticated'], availableAt: ['south'] }, member, false],
  ['"all" without a membership of that id', { requiredGroups: ['all'] }, member, false],
  ['"all" with one', { requiredGroups: ['all'] }, { ...member, groups: ['all'] }, true],
  ['"all" as everyone', { requiredGroups: ['all'] }, guest, true, everyone],
  ['"all" hides from everyone', { restrictedGroups: ['all'] }, guest, false, everyone],
];

// Each row becomes a test of its own, so one failure doesn't keep the later rows from running.
for (const [name, rule, viewer, visible, options] of cases) {
  test(`visibility: ${name}`, () => assert.equal(isVisible(rule, viewer, options), visible));
}

test('the group lists alone leave the other lists unread', () => {
  // As a whole this rule would refuse the member, who has no "android" and is signed in; group "a"
  // alone lets them through.
  const rule = { platforms: ['android'], authStates: ['unauthenticated'], requiredGroups: ['a'] };
  assert.equal(isOpenToGroups(rule, member.groups), true);
});
