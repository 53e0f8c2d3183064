/*
 * Checks the group catalogue against one small fixture: how its lists are joined, which groups a
 * person sees and which new names are refused. The fixture uses one name in two of its lists, so
 * that the order of the checks shows in the message.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { allGroups, checkGroupName, visibleGroups } from './groups.ts';

const group = (id: string, name = id, publiclyVisible = false) => ({ id, name, publiclyVisible });
const sources = {
  groups: [group('g1', 'early birds', true), group('g2', 'gold'), group('g3', 'vip')],
  subscribables: [group('s1', 'gold')],
  notificationtopics: [group('n1', 'news')],
};

test('the catalogue joins its sources and ends with the roles', () => {
  assert.deepEqual(
    allGroups(sources).map(({ id }) => id),
    ['g1', 'g2', 'g3', 's1', 'n1', 'staff', 'manager', 'director', 'developer'],
  );
});

test('people know of public groups and their own', () => {
  // The 'staff' membership adds nothing, as only the list passed in is filtered.
  assert.deepEqual(
    visibleGroups(sources.groups, ['g3', 'staff']).map(({ id }) => id),
    ['g1', 'g3'],
  );
});

test('a new group needs a name of its own', () => {
  // 'gold' is the name of both g2 and s1, and the message names the subscribables because they are
  // searched first. 'Gold' passes, as the comparison is exact.
  const cases: [string | null, RegExp | null][] = [
    ['gold', /^name unavailable: a group named 'gold' already exists in your subscribables$/],
    ['vip', /in your custom user groups$/],
    ['news', /in your custom notification groups$/],
    ['staff', /^name unavailable: the name 'staff' is a reserved group name\.$/],
    ['', /^group name cannot be empty\.$/],
    [null, /^group name cannot be empty\.$/],
    ['Gold', null],
  ];
  for (const [name, problem] of cases) {
    const { available, error } = checkGroupName(name, sources);
    assert.equal(available, !problem, `${name}`);
    if (problem) assert.match(error!, problem);
    else assert.equal(error, null);
  }
});
