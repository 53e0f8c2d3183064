/*
 * Checks the path of a notification from what staff enter to what a member's list shows: what is
 * still missing, how its time is stored, and who may read it. Records come from `newNotification`,
 * with only the fields that matter to a case replaced.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type NotificationRecord, addressed, isShownTo, missingIn, newNotification, timed } from './notifications.ts';

const hello: Partial<NotificationRecord> = { title: 'Hello', description: 'We are open again.' };

/**
 * Days of 0 count as entered, while the topic "all" counts as no location chosen. A topic left
 * over from another kind doesn't help a segment, which needs `groupId`. An unknown kind has no
 * entry in `audiences` and gets the fallback message.
 */
const audiences: [what: string, fields: Partial<NotificationRecord>, missing: string | null][] = [
  ['everybody', {}, null],
  ['no title', { title: ' ' }, 'Enter a title.'],
  ['no body', { description: null }, 'Enter a body.'],
  ['no location', { type: 'location' }, 'Choose a location.'],
  ['a location', { type: 'location', topic: 'north' }, null],
  ['a location that another kind had', { type: 'userGroup', topic: 'north' }, 'Choose a segment.'],
  ['no days', { type: 'lastActive' }, 'Enter the number of days.'],
  ['today', { type: 'lastPurchase', days: 0 }, null],
  ['carts', { type: 'cart' }, null],
  ['no counter', { type: 'reward' }, 'Choose a reward program.'],
  ['no page', { type: 'content' }, 'Choose a content item.'],
  ['an unknown kind', { type: 'friends' as 'all' }, 'Choose an audience.'],
];

for (const [what, fields, missing] of audiences) {
  test(`can it be sent: ${what}`, () => assert.equal(missingIn(newNotification({ ...hello, ...fields })), missing));
}

test('a time is stored in UTC, without leading zeros', () => {
  const time = new Date('2026-07-04T09:00:00+02:00');
  assert.deepEqual(timed(time), { status: 'scheduled', scheduledTime: time, hhmmutc: '7:0' });
  assert.deepEqual(timed(null), { status: 'sent', scheduledTime: null, hhmmutc: null });
});

test('lists show what went to everybody, to a location and to a segment', () => {
  // Each record holds both a location and a group, as if staff had tried several audiences.
  // `addressed` is spread last, so it clears what the chosen kind doesn't use; otherwise a
  // location's news would also reach the group "gold".
  const shown = (fields: Partial<NotificationRecord>, activeLocation: string | null, ...groups: string[]) => {
    const entered = newNotification({ topic: 'north', groupId: 'gold', status: 'sent', ...fields });
    return isShownTo({ ...entered, ...addressed(entered) }, { activeLocation, groups });
  };
  assert.equal(shown({}, null), true, 'a guest sees what went to everybody, whatever was chosen before');
  assert.equal(shown({ status: 'scheduled' }, 'north', 'gold'), false, 'what is planned');
  assert.equal(shown({ type: 'location' }, 'north'), true);
  assert.equal(shown({ type: 'location' }, 'south', 'gold'), false);
  assert.equal(shown({ type: 'userGroup' }, 'south', 'gold'), true);
  assert.equal(shown({ type: 'userGroup' }, 'north'), false);
  assert.equal(shown({ type: 'cart' }, 'north', 'gold'), false);
  // The status is tested before `hasReceived`, so even a recipient doesn't see one that is only
  // scheduled.
  const planned = newNotification({ type: 'cart', status: 'scheduled' });
  assert.equal(isShownTo(planned, { activeLocation: null, groups: [], hasReceived: true }), false);
});
