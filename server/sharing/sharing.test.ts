import assert from 'node:assert/strict';
import { test } from 'node:test';
import { appLinksPath, linkTaken, newAppLink } from '#domain/app-links';
import { testBusiness } from '../../tests/business.ts';

test('a short link belongs to whoever takes it first', async () => {
  await using business = await testBusiness();
  const people = [await business.member('staff'), await business.member('staff')];
  const [one, other] = people.map((person) => business.connect(person).maker.collection(appLinksPath));
  const link = (linkId: string, uid = 'this-app') => newAppLink(uid, { linkId });

  const claims = await Promise.allSettled([one!.add(link('yoga')), other!.add(link('yoga', 'other-app'))]);
  const refused = claims.flatMap((claim) => (claim.status === 'rejected' ? [claim.reason.message] : []));
  assert.deepEqual(refused, [linkTaken]);

  const second = await one!.add(link('Yoga'));
  await assert.rejects(second.update({ linkId: 'yoga' }), { message: linkTaken });
  await second.update({ description: 'Come in' });
  const taken = await one!.get();
  assert.deepEqual(taken.map(({ linkId }) => linkId).sort(), ['Yoga', 'yoga']);

  await Promise.all(taken.map(({ id }) => one!.doc(String(id)).delete()));
  await other!.add(link('yoga'));
});
