import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newSegment, segmentsPath } from '#domain/segments';
import { testBusiness } from '../../tests/business.ts';

const put = (path: string, data: object) => ({ type: 'set', path, data: { ...data, id: path.split('/').at(-1) } }) as const;

test('staff find people by their groups and by what they have done', async () => {
  await using business = await testBusiness();
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const daysAgo = (days: number) => new Date(business.clock.now().getTime() - days * 24 * 60 * 60 * 1000);
  await business.documents.write([
    put(`${segmentsPath}/early`, newSegment()),
    put(`users/${anna.uid}/groups/early`, {}),
    { type: 'set', path: `users/${ben.uid}/groups/open`, data: { id: 'early' } },
    { type: 'merge', path: `users/${anna.uid}`, data: { lastActive: daysAgo(50) } },
    { type: 'merge', path: `users/${ben.uid}`, data: { lastActive: daysAgo(5) } },
    put(`users/${anna.uid}/contentEngagement/hello`, { time: 61, date: daysAgo(3) }),
    put(`users/${ben.uid}/contentEngagement/hello`, { time: 60, date: daysAgo(1) }),
    put(`users/${anna.uid}/rewards/rewards`, { visits: 10 }),
    put(`users/${ben.uid}/rewards/rewards`, { visits: 11 }),
    put(`users/${ben.uid}/cart/mat`, {}),
    put(`users/${ben.uid}/cart/towel`, {}),
  ]);

  const searches: [name: string, body: object, found: string[]][] = [
    ['get', { gid: 'early' }, [anna.uid]],
    ['get', { gid: null }, []],
    ['getByLastActive', { days: 49 }, [anna.uid]],
    ['getByLastActive', { days: 51 }, []],
    ['getByEngagement', { id: 'hello', time: 60, date: null }, [anna.uid]],
    ['getByEngagement', { id: 'hello', time: 0, date: daysAgo(2) }, [ben.uid]],
    ['getByReward', { id: 'visits', lowerLimit: 0, upperLimit: 10 }, [anna.uid]],
    ['getByReward', { id: 'visits', lowerLimit: 11, upperLimit: 11 }, [ben.uid]],
    ['getByReward', { id: null, lowerLimit: 0, upperLimit: 10 }, []],
    ['getByCart', {}, [ben.uid]],
  ];
  for (const [name, body, found] of searches) {
    const path = `stripeExpressApp/users/${name}`;
    assert.deepEqual((await business.call(path, body, sam)).body, found, `${name} ${JSON.stringify(body)}`);
    assert.equal((await business.call(path, body, anna)).status, 403, name);
  }
});
