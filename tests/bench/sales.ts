/** Bookings and orders with all that is checked, counted and done about them: the backend in this process, and people in others. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { cartPath, newLine } from '#domain/cart';
import { checkoutSettingsPath } from '#domain/checkout';
import { locationsPath } from '#domain/locations';
import { type CartLineRecord, type SoldProduct, lineTax, newOrder } from '#domain/orders';
import { newProduct } from '#domain/products';
import { setCopies } from '../../app/core/update-copies.ts';
import { createDatabase } from '../../app/platform/documents/client.ts';
import type { BusinessAccounts } from '../../server/accounts/accounts.ts';
import { systemClock } from '../../server/clock.ts';
import { firstLocation } from '../../server/seed/documents.ts';
import { type Person, put, testBusiness } from '../business.ts';
import { figure, readsByOthers } from './figure.ts';
import { importThousand, listed } from './list.ts';

const imported = 100_000;
const atOnce = 50;
const each = 200;
const taxRate = 10;
const mat = { ...newProduct(), id: 'mat', title: 'Yoga mat', basePrice: 20, price: 20, gst: 'inclusive' } as unknown as SoldProduct;

const work = { importBookings, read, order };
const [, , part, url = '', people = '[]'] = process.argv;
if (part) await work[part as keyof typeof work](url, JSON.parse(people) as Person[]);
else await serve();

async function serve() {
  const dataDir = mkdtempSync(join(tmpdir(), 'bench-'));
  {
    await using business = await testBusiness({ dataDir }, systemClock);
    const { accounts, db, documents } = business;
    const inAnother = (part: keyof typeof work, ...people: Person[]) =>
      fork(import.meta.filename, [part, business.url, JSON.stringify(people)], { execArgv: [] });

    const owner = await business.owner();
    const reader = inAnother('read', await business.member());
    await once(reader, 'message');
    await once(inAnother('importBookings', owner), 'exit');
    reader.send('end');
    await once(reader, 'exit');
    await documents.settled();
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    const number = (sql: string) => Number(Object.values(db.prepare(sql).get()!)[0]);
    const file = (number('PRAGMA page_count') - number('PRAGMA freelist_count')) * number('PRAGMA page_size');
    figure(
      '… the file, for each 100 bytes of records',
      (100 * file) / number('SELECT sum(octet_length(data)) FROM documents'),
      'bytes',
      120,
    );

    const began = performance.now();
    const book = async (writer: number) => {
      for (let n = 0; n < each; n++) await documents.write([put(`bookings/w${writer}-${n}`, listed(n))]);
    };
    await Promise.all(Array.from({ length: atOnce }, (_, writer) => book(writer)));
    figure(
      `Bookings written inside the backend, ${atOnce} at once`,
      (atOnce * each) / ((performance.now() - began) / 1000),
      'a second',
      7000,
    );

    await documents.write([
      put('products/mat', mat),
      { type: 'merge', path: `${locationsPath}/${firstLocation}`, data: { taxRate } },
      { type: 'merge', path: checkoutSettingsPath, data: { orderStatus: [{ name: 'new' }], allowedUnpaidOrderingGroups: ['all'] } },
    ]);
    const members: Person[] = [];
    for (let n = 0; n < atOnce; n++) {
      // Without a password, which takes longer to make than all the rest
      const email = `somebody${n}@example.com`;
      const uid = await accounts.create({ email });
      members.push({ uid, email, password: '', token: (await (accounts as BusinessAccounts).sessions.start(uid)).token });
      await documents.write(Array.from({ length: each }, (_, n) => put(`${cartPath(uid)}/line${n}`, newLine(mat, 1))));
    }
    await business.paidBefore(...members);
    await documents.settled();
    await once(inAnother('order', ...members), 'exit');
  }
  rmSync(dataDir, { recursive: true });
}

async function importBookings(url: string, [owner]: Person[]) {
  const { business } = createDatabase({ url, token: () => owner!.token });
  const began = performance.now();
  for (let start = 0; start < imported; start += 1000) await importThousand(business, start);
  figure('An import of bookings by staff', imported / ((performance.now() - began) / 1000), 'a second');
  process.exit();
}

/** A member who opens something again and again, until this process is told to end. */
async function read(url: string, [person]: Person[]) {
  const { business } = createDatabase({ url, token: () => person!.token });
  const open = () => business.doc('theme/theme').get();
  await open();
  const waits: number[] = [];
  process.on('message', () => {
    readsByOthers('while staff import', waits, 50, 100);
    process.exit();
  });
  (process as unknown as ChildProcess).send('ready');
  for (;;) {
    const began = performance.now();
    await open();
    waits.push(performance.now() - began);
    await new Promise((resolve) => setTimeout(resolve, 2));
  }
}

/** Members who order what is in their carts, both copies in one write, as the app does. */
async function order(url: string, members: Person[]) {
  const buyers = await Promise.all(
    members.map(async ({ uid, email, token }) => {
      const { business: database } = createDatabase({ url, token: () => token });
      return { uid, email, database, lines: await database.collection<CartLineRecord>(cartPath(uid)).get() };
    }),
  );
  const began = performance.now();
  const buy = async ({ uid, email, database, lines }: (typeof buyers)[number]) => {
    for (const line of lines) {
      const batch = database.batch();
      const record = newOrder({
        id: database.newId(),
        uid,
        email,
        location: firstLocation,
        time: new Date(),
        notes: null,
        status: 'new',
        cart: [{ ...line, tax: lineTax(line, taxRate) }],
        price: 20,
        taxIncluded: 1.82,
        paid: false,
        paymentType: null,
        shippingRequired: false,
        shippingPrice: 0,
        shippingMethod: null,
        shippingAddress: null,
        discountCode: null,
        inappFeesApplied: 0,
      });
      setCopies(batch, 'orders', record);
      await batch.commit();
    }
  };
  await Promise.all(buyers.map(buy));
  figure(`Orders by members, ${atOnce} at once`, (members.length * each) / ((performance.now() - began) / 1000), 'a second', 1500);
  process.exit();
}
