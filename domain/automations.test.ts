import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  type AutoprocessorRecord,
  followerInPlaceOf,
  newAutoprocessor,
  newProcessTemplate,
  startsItself,
  whyNeverStarts,
} from './automations.ts';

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

test('an automation that starts itself, or never can, is known', () => {
  const move = (grouperOperation: 'add' | 'remove', grouperUserGroupId = 'a') =>
    newProcessTemplate({ type: 'grouper', grouperOperation, grouperUserGroupId });
  const joining = { triggerTypes: ['segment'], segmentOperator: 'add' } as const;
  const cases: [what: string, rule: Partial<AutoprocessorRecord>, itself: boolean, never: boolean][] = [
    ['a usual one', { triggerTypes: ['order'], triggerFilterIds: ['tea'] }, false, false],
    ['one by hand', { triggerTypes: ['manual'], triggerFilterIds: ['tea'] }, false, false],
    ['without a trigger', {}, false, false],
    ['it follows itself', { followerAutoprocessId: 'it' }, true, false],
    ['it follows what follows it', { followerAutoprocessId: 'next' }, true, false],
    ['filters of another kind', { triggerTypes: ['order'], triggerFilterIds: ['a'] }, false, true],
    ['one of two triggers fits', { triggerTypes: ['order', 'new_user'], triggerFilterIds: ['a'] }, false, false],
    ['no segment change', { triggerTypes: ['segment'] }, false, true],
    ['joins once more', { ...joining, processTemplates: [move('remove'), move('add')] } as never, true, false],
    [
      'moves elsewhere',
      { ...joining, triggerFilterIds: ['a'], processTemplates: [move('remove'), move('add', 'b')] } as never,
      false,
      false,
    ],
  ];
  for (const [what, own, itself, never] of cases) {
    const rule = newAutoprocessor({ id: 'it', ...own });
    const rules = [rule, { id: 'next', followerAutoprocessId: 'it' }];
    const offered = (asset: string) => (asset === 'order' ? ['tea'] : ['a']);
    assert.deepEqual([startsItself(rule, rules), !!whyNeverStarts(rule, offered)], [itself, never], what);
  }
});
