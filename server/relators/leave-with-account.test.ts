/*
 * Deletes two accounts one after the other and looks at which records and pictures are left.
 * Records are tied by `parent` and by lists of people, so the first deletion has to tell apart
 * what is shared, what was hers alone and what lies below either.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newPermission, newRelator } from '#domain/relators';
import { put, testBusiness } from '../../tests/business.ts';

test('who deletes their account leaves what others share whole, and nothing that nobody has', async () => {
  await using business = await testBusiness();
  const { accounts, documents, files } = business;
  const [anna, ben] = [await business.member(), await business.member()];
  const picture = async (name: string) =>
    (await files.save({ path: `users/${anna.uid}/media/${name}`, type: 'image/png', bytes: new Uint8Array([1]) })).url;
  const [shown, below, alone, face] = [await picture('shown'), await picture('below'), await picture('alone'), await picture('face')];

  const family = (id: string) => `relators/family/implementations/${id}`;
  const task = (id: string) => `relators/task/implementations/${id}`;
  const under = (parent: string) => ({ parent, parentRelator: 'family', parentForm: 'link' });
  // `keeps` and `earlier` name only Anna, so Ben has a share in a record just through `sees`.
  const levels = (...people: (typeof anna)[]) => ({ sees: people.map(({ uid }) => uid), keeps: [anna.uid], earlier: [anna.uid] });
  // The names tell the cases: "under-both" lists Anna alone but hangs below a shared record and
  // stays, while "left-under-hers" lists nobody and goes with its parent. "bens-under-hers"
  // outlives its parent, because Ben sees it.
  await documents.write([
    ...['family', 'task'].map((id) => put(`relators/${id}`, { ...newRelator(), permissions: ['sees', 'keeps'].map(newPermission) })),
    put(family('both'), { ...levels(anna, ben), photo: shown, colours: ['red', 'a/b'] }),
    put(`${family('both')}/idea/one`, { photos: [{ url: below }] }),
    put(family('hers'), { ...levels(anna), photo: alone }),
    put(`${family('hers')}/idea/one`, { text: 'Private' }),
    put(task('under-both'), { ...levels(anna), ...under('both') }),
    put(task('under-hers'), { ...levels(anna), ...under('hers') }),
    put(task('left-under-hers'), { sees: [], keeps: [], ...under('hers') }),
    put(task('bens-under-hers'), { sees: [ben.uid], keeps: [], ...under('hers') }),
    put('interactions/a', { senderUid: anna.uid, senderProfileImage: face }),
  ]);

  await accounts.delete(anna.uid);
  await documents.settled();
  const left = documents.query({ collection: 'implementations', group: true, where: [], order: [] });
  assert.deepEqual(left.map(({ id }) => id).toSorted(), ['bens-under-hers', 'both', 'under-both']);
  assert.ok(!JSON.stringify(left).includes(anna.uid));
  assert.deepEqual(documents.read(family('both'))!['sees'], [ben.uid]);
  assert.equal(documents.read(`${family('hers')}/idea/one`), null);
  const isThere = async (url: string) => (await fetch(url)).ok;
  // The first two pictures are still used by the shared record and by the idea below it. The
  // others were used only in her own record and as her face.
  assert.deepEqual(await Promise.all([shown, below, alone, face].map(isThere)), [true, true, false, false]);

  // With Ben gone too, nobody is left for the three remaining records.
  await accounts.delete(ben.uid);
  await documents.settled();
  assert.deepEqual(documents.query({ collection: 'implementations', group: true, where: [], order: [] }), []);
});
