/*
 * Opens the data folder of an early business with the present code, twice in a row, and checks it
 * as its member and its staff would see it. The first start has to bring the old data up to date,
 * and the second has to find it complete without doing anything double. The folder is unpacked to
 * a temporary place, so the archive stays as it is.
 */
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { whoIs } from '#domain/people-search';
import { testBusiness } from '../tests/business.ts';
import { runDueJobs } from '../tests/wait-for-jobs.ts';

/** The folder of a business that opened with one of the first versions. Anna has a class, an order, a picture and a mail there. */
const early = join(import.meta.dirname, '../tests/old-data/data.tar.gz');

test('an update keeps all that a business has, and brings what was added since', async () => {
  const dataDir = mkdtempSync(join(tmpdir(), 'early-'));
  try {
    execFileSync('tar', ['xzf', early, '-C', dataDir]);
    for (const start of ['first', 'second']) {
      // Closed at the end of each round, before the next one opens the same folder.
      await using business = await testBusiness({ dataDir });
      const { documents } = business;
      const anna = await business.signIn({ email: 'anna@example.com', password: 'anna-secret' });
      const { business: hers } = business.connect(anna);
      const [booking, order, record] = await Promise.all(
        [`bookings/early-booking`, `orders/early-order`, `users/${anna.uid}`].map((path) => hers.doc(path).get()),
      );
      assert.deepEqual([booking!['status'], booking!['bookableItem'].startTime], ['confirmed', new Date('2027-02-01T08:00:00Z')], start);
      assert.deepEqual([order!['total'], order!['products'][0].product.title, record!['firstName']], [40, 'Mat', 'anna']);
      // The address is a new one, as the business has another port
      assert.ok(documents.paths({ collection: 'users', where: whoIs({ firstName: 'Anna' }), order: [] }).length, 'Staff find her');
      assert.ok(record!['photo'].startsWith(business.url), record!['photo']);
      assert.equal(await (await fetch(record!['photo'])).text(), 'Anna was here');
      await runDueJobs(business);
      for (const [list, order] of Object.entries({ bookings: 'startTime', orders: 'time' })) {
        const found = await hers.collection(`users/${anna.uid}/${list}`).orderBy(order, 'desc').get();
        // Exactly one in both rounds: an update that ran again must not add a second entry.
        assert.equal(found.length, 1, `${start}: ${list}`);
      }
      assert.match(await (await fetch(`${business.url}/outbox/messages`)).text(), /Hello Anna/);
      assert.equal(documents.read('theme/theme')!['homepage'], '/products', 'What staff have chosen stays');
      for (const later of ['theme/palette', 'subscribables/subscribables']) assert.ok(documents.read(later), later);
      await business.owner();
      assert.equal(!!record!['validatedEmail'], start === 'second', 'Staff read that her address is confirmed');
      // Confirms the address in the account and removes the note that this step was done. The
      // second start therefore does it again, and `validatedEmail`, which was still unset in the
      // first round, is there in the second.
      business.db.exec("UPDATE accounts SET email_verified = 1; DELETE FROM seeded WHERE name = 'people:confirmed addresses'");
    }
  } finally {
    rmSync(dataDir, { recursive: true, force: true });
  }
});
