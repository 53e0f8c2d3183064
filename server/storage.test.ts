/*
 * Checks the storage quota, first through a running business with member and staff connections,
 * then on a bare SQLite database that is opened twice. The steps of the first test build on one
 * another: what is stored by then decides what still fits.
 */
import assert from 'node:assert/strict';
import { DatabaseSync } from 'node:sqlite';
import { test } from 'node:test';
import { TestClock, put, testBusiness } from '../tests/business.ts';
import { openDocuments } from './documents/documents.ts';
import { Storage } from './storage.ts';

test('a member fills neither the database nor the disk, and gets back what is deleted', async () => {
  await using business = await testBusiness({ memberStorage: 100_000 });
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  const [asAnna, asBen, asSam] = [anna, ben, sam].map((person) => business.connect(person).business);
  const text = 'x'.repeat(30_000);
  const full = { code: 'denied', message: /no room left.*0 MB/ };
  const upload = async (bytes: number, person = anna) =>
    (
      await fetch(`${business.url}/files?path=users/${person.uid}/film`, {
        method: 'POST',
        body: new Uint8Array(bytes),
        headers: { authorization: `Bearer ${person.token}` },
      })
    ).status;

  const order = (n: number) => asAnna.doc(`users/${anna.uid}/drafts/o${n}`);
  // With 200 bytes on top of the content of each, three records come to a little over 90,000 of
  // 100,000. Neither a fourth nor a first one of twice the length fits.
  for (const n of [1, 2, 3]) await order(n).set({ uid: anna.uid, text });
  await assert.rejects(order(4).set({ uid: anna.uid, text }), full);
  await assert.rejects(order(1).update({ text: text.repeat(2) }), full);
  assert.equal(await upload(60_000), 200, 'files have room of their own');
  assert.equal(await upload(60_000), 413, 'what is replaced stays until the new file is there');
  // The old film's 60,000 and these 30,000 make 90,000, which fits even while both are there.
  assert.equal(await upload(30_000), 200);
  await asBen.doc(`users/${ben.uid}/drafts/b`).set({ uid: ben.uid, text });

  // Staff write for the business, also in what a member has made.
  await order(1).update({ text: '' });
  await asSam.doc(`users/${anna.uid}/drafts/o1`).update({ status: 'paid', text });
  await asSam.doc('pages/large').set({ text: text.repeat(5) });
  await assert.rejects(order(1).update({ note: text }), full);
  // What staff delete is taken off the sum of the member it counted for, not of whoever deletes
  // it. That leaves the third draft, so the fourth fits.
  for (const n of [1, 2]) await asSam.doc(`users/${anna.uid}/drafts/o${n}`).delete();
  await order(4).set({ uid: anna.uid, text });
});

test('a business from before, whose new records counted themselves, counts them once', async () => {
  const db = new DatabaseSync(':memory:');
  const open = () => {
    const storage = new Storage(db, 1000);
    return { storage, ...openDocuments(db, new TestClock(), storage) };
  };
  open();
  db.exec(`CREATE TRIGGER documents_added AFTER INSERT ON documents WHEN new.payer IS NOT NULL
    BEGIN INSERT INTO storage (uid, bytes) SELECT new.payer, octet_length(new.data) + 200 WHERE new.payer IS NOT NULL
      ON CONFLICT DO UPDATE SET bytes = bytes + excluded.bytes; END`);
  const { documents, storage } = open();
  await documents.write([put('users/anna/drafts/a', { text: 'x'.repeat(400) })], undefined, { uid: 'anna', roles: [] });
  // The row takes about 611 bytes: 411 of JSON and 200 on top. 300 more make 911 of 1000, 400 more
  // make 1011. Counted twice, it would leave no room for 300 either.
  assert.deepEqual([storage.hasRoom('anna', 300), storage.hasRoom('anna', 400)], [true, false]);
});
