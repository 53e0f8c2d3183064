/*
 * Checks that `profileLinks` treats its viewer as signed in, whatever `signedIn` says, and keeps
 * the order of the links.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { profileLinks } from './profile.ts';
import type { VisibilityRule } from './visibility.ts';

test('a profile shows the links that are meant for its member', () => {
  // The sign-in may still be on its way when the profile opens
  const viewer = { platforms: ['ios', 'mobile'], signedIn: false, locationId: 'north', groups: ['yoga'] };
  // Each key is both the title of a link and the reason why it shows.
  const shown: Record<string, VisibilityRule> = {
    plain: {},
    'for guests and members': { authStates: ['unauthenticated', 'authenticated'] },
    'for everybody': { requiredGroups: ['all'] },
    'at this location': { availableAt: ['north'], restrictedGroups: ['staff'] },
  };
  const hidden: Record<string, VisibilityRule> = {
    'for guests': { authStates: ['unauthenticated'] },
    'for nobody': { restrictedGroups: ['all'] },
    'not for yoga': { restrictedGroups: ['staff', 'yoga'] },
    elsewhere: { availableAt: ['south'] },
  };
  // The hidden links come first, so a filter that cut by place would fail. The titles left must
  // equal the keys of `shown`, in their order.
  const customPages = Object.entries({ ...hidden, ...shown }).map(([title, rule]) => ({ title, ...rule }));
  assert.deepEqual(
    profileLinks({ customPages }, viewer).map(({ title }) => title),
    Object.keys(shown),
  );
  // Without settings there are no links, and no error.
  assert.deepEqual(profileLinks(null, viewer), []);
});
