/*
 * Pins down the distance formula and the rules built on it. `nearestFirst` gives locations their
 * whole kilometres, and `locationToSet` and `displayManualSelectionButton` read that `distance`,
 * where null means that the position is unknown. The later tests set distances by hand through
 * `at`, so they don't depend on the formula.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { distance, locationToSet, displayManualSelectionButton, nearestFirst, type LocationRecord } from './locations.ts';
import { newLocation } from './new-location.ts';

test('distances are those of the globe', () => {
  // One degree along the equator is a 360th of the circumference: 12742 × π / 360 = 111.19.
  assert.equal(distance(0, 0, 0, 1).toFixed(2), '111.19');
  assert.equal(distance(-33.8688, 151.2093, -33.8688, 151.2093), 0);
  assert.equal(distance(0, 0, 0, 180).toFixed(0), '20015');
  // Rounding could push the value under the root above 1 here, and `asin` would return NaN, which
  // fails this comparison.
  assert.ok(distance(30, 10, -30, -170) > 20000, 'opposite points have a distance');
});

test('the nearest location comes first, and equally near ones keep their order', () => {
  const locations = [
    { id: 'far', lat: 0, lng: 5 },
    { id: 'b', lat: 0, lng: 1 },
    { id: 'a', lat: 0, lng: -1 },
    { id: 'next door', lat: 0, lng: 0.001 },
    { id: 'here', lat: 0, lng: 0 },
  ];
  // Kilometres are rounded up before sorting, so 0.11 becomes 1, and `b` and `a` tie at 112. The
  // stable sort then leaves `b` first, as in the input.
  const sorted = nearestFirst(locations, { lat: 0, lng: 0 }).map(({ id, distance }) => [id, distance]);
  assert.deepEqual(sorted, [
    ['here', 0],
    ['next door', 1],
    ['b', 112],
    ['a', 112],
    ['far', 556],
  ]);
  const unsorted = nearestFirst(locations, null);
  assert.deepEqual(
    unsorted.map(({ id, distance }) => [id, distance]),
    locations.map(({ id }) => [id, null]),
  );
});

/**
 * `more` is spread last, so a case can override the defaults of `newLocation`.
 */
const at = (id: string, distance: number | null, more: Partial<LocationRecord> = {}): LocationRecord => ({
  ...newLocation('UTC'),
  id,
  distance,
  ...more,
});

test('a location becomes the member’s by itself', () => {
  const closest = { autoSet: 'ifGeolocateAndClosest' } as const;
  const only = (km: number) => ({ autoSet: 'ifGeolocateAndOnlyLocationWithinXKms', autoSetIfOnlyWithinXKms: km }) as const;
  // Locations must be listed nearest first, because the rule of the first one alone counts: in the
  // first case `b` has a rule, but `a` is nearer. The radius is exclusive: with 9 km, `b` at 9 is
  // outside and `a` is alone; with 10 both are inside; with 1, `a` itself is outside.
  const cases: [what: string, locations: LocationRecord[], active: string | null, expected: string | null][] = [
    ['never', [at('a', 1), at('b', 9, closest)], 'b', null],
    ['the closest', [at('a', 1, closest), at('b', 9)], 'b', 'a'],
    ['for a member without one', [at('a', 1, closest), at('b', 9)], null, 'a'],
    ['not when it already is', [at('a', 1, closest), at('b', 9)], 'a', null],
    ['not when there is no choice', [at('a', 1, closest)], null, null],
    ['not without a position', [at('a', null, closest), at('b', null)], 'b', null],
    ['the only one near', [at('a', 1, only(9)), at('b', 9)], 'b', 'a'],
    ['two are near', [at('a', 1, only(10)), at('b', 9)], 'b', null],
    ['none is near enough', [at('a', 1, only(1)), at('b', 9)], 'b', null],
    ['within 0 km', [at('a', 0, only(0)), at('b', 9)], 'b', null],
  ];
  for (const [what, locations, active, expected] of cases) assert.equal(locationToSet(locations, active), expected, what);
});

test('a member may choose a location by hand', () => {
  const within = { manualSelect: 'geolocateAndWithinXKms', allowManualSelectOnlyWithinXKms: 5 } as const;
  // The active location is refused before its rule is read. The limit of 5 km is exclusive, so 4
  // passes and 5 doesn't, and an unknown distance never counts as near.
  const cases: [location: LocationRecord, active: string | null, expected: boolean][] = [
    [at('a', null), 'b', true],
    [at('a', null), 'a', false],
    [at('a', null, { manualSelect: 'never' }), 'b', false],
    [at('a', null, { manualSelect: 'geolocateUnavailable' }), 'b', true],
    [at('a', 3, { manualSelect: 'geolocateUnavailable' }), 'b', false],
    [at('a', 4, within), 'b', true],
    [at('a', 5, within), 'b', false],
    [at('a', null, within), 'b', false],
  ];
  for (const [location, active, expected] of cases)
    assert.equal(displayManualSelectionButton(location, active), expected, `${location.manualSelect}, ${location.distance} km`);
});
