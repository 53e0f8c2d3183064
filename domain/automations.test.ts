import assert from 'node:assert/strict';
import { test } from 'node:test';
import { followerInPlaceOf } from './automations.ts';

test('an automation that another one is merged into is followed by itself only where staff have chosen that', () => {
  type Chain = Record<string, string | null>;
  const cases: [what: string, followers: Chain, merged: string | null, deleted?: string | null][] = [
    ['what follows the other one comes along', { welcome: 'tips', news: 'care' }, 'tips'],
    ['one that follows the other one keeps what follows it', { welcome: 'news', news: 'care' }, 'care'],
    ['also with others between them', { welcome: 'tips', tips: 'care', care: 'news', news: null }, null],
    ['two that follow each other end where one is left', { welcome: 'news', news: 'welcome' }, 'welcome', null],
    ['the other one has followed itself', { welcome: 'welcome', news: 'tips' }, 'welcome'],
    ['it has followed itself', { welcome: 'news', news: 'news' }, 'news'],
    ['others that go round lead nowhere', { welcome: 'tips', tips: 'care', care: 'tips' }, 'tips'],
  ];
  for (const [what, followers, merged, deleted = merged] of cases) {
    const rules = Object.entries(followers).map(([id, followerAutoprocessId]) => ({ id, followerAutoprocessId }));
    const [rule, target] = ['welcome', 'news'].map((id) => ({ id, followerAutoprocessId: followers[id] ?? null }));
    const after = (gone: string | null) => followerInPlaceOf(rule!, target!, gone, rules);
    assert.deepEqual([after(null), after('welcome')], [merged, deleted], what);
  }
});
