/*
 * Tests what a live list shows while its query changes and after it fails. The first test runs
 * pairs of queries against the documents of a test business, the second a hand-made source that
 * fails at once. Both call live inside an injector built here and poll its signals, since effects
 * run later than the change that causes them.
 */
import '@angular/compiler';
import {
  createEnvironmentInjector,
  createPlatformFactory,
  platformCore,
  provideZonelessChangeDetection,
  runInInjectionContext,
  signal,
  ɵINJECTOR_SCOPE as scope,
  type EnvironmentInjector,
} from '@angular/core';
import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { DocumentError } from '#domain/documents';
import { testBusiness } from '../../tests/business.ts';
import type { Query } from '../platform/documents/database.ts';
import { live } from './live.ts';

/** Where signals and effects run as they do in the app. */
const platform = createPlatformFactory(platformCore, 'test', [])([]).injector as EnvironmentInjector;
/**
 * The root scope makes this injector the one that provides services marked for root.
 */
const app = createEnvironmentInjector([{ provide: scope, useValue: 'root' }, provideZonelessChangeDetection()], platform);

test('a list goes on while it is the same, and never shows what belongs to another', async () => {
  await using business = await testBusiness();
  // The same content goes to all three paths, so the cases differ by query and not by data.
  const product = { collection: 'mats', title: 'mat', price: 1, status: 'new', buyers: ['anna'] };
  const paths = ['products/a', 'products/b', 'users/anna/cart/a'];
  await business.documents.write(paths.map((path) => ({ type: 'set', path, data: product })));
  const database = business.connect(await business.member('staff')).business;
  const products = database.collection('products');

  // What is shown from the moment of the change until the new query has answered
  const cases: [change: string, before: Query, after: Query, meanwhile: 'goes on' | 'keeps its rows' | 'is empty'][] = [
    ['the same again', products.limit(9), products.limit(9), 'goes on'],
    ['a larger limit', products.limit(1), products.limit(2), 'keeps its rows'],
    ['another order', products, products.orderBy('price', 'desc'), 'keeps its rows'],
    ['another status', products.where('status', '==', 'new'), products.where('status', '==', 'old'), 'keeps its rows'],
    ['a search that goes on', products.where('title', '>=', 'm'), products.where('title', '>=', 'ma'), 'keeps its rows'],
    ['another collection', products.where('collection', '==', 'mats'), products.where('collection', '==', 'towels'), 'is empty'],
    ['one of many people', products, products.where('buyers', 'array-contains', 'anna'), 'is empty'],
    ['another person', database.collection('users/anna/cart'), database.collection('users/ben/cart'), 'is empty'],
  ];
  for (const [change, before, after, meanwhile] of cases) {
    const changed = signal(false);
    let starts = 0;
    // Wraps the query in a new object at each call, with key and subject unchanged. So "the same
    // again" can't pass by object identity.
    const counted = ({ key, subject, follow }: Query): Pick<Query, 'key' | 'subject' | 'follow'> => ({
      key,
      subject,
      // Counts the start, then returns what follow returns, so that stopping still works.
      follow: (...to) => (starts++, follow(...to)),
    });
    const rows = runInInjectionContext(app, () => live(() => counted(changed() ? after : before), []));
    const answered = async () => {
      // Pauses at least once, which gives effects their turn even where loading is false already.
      do await pause(1);
      while (rows.loading());
      return rows();
    };
    const first = await answered();
    // Without rows at first, keeping them and being empty would look the same.
    assert.ok(first.length, change);
    changed.set(true);
    // Read right after the change, with no await between, before the new query can answer. For "a
    // larger limit" that is true and the one old row, for "another person" true and [], for "the
    // same again" false and the old rows.
    assert.deepEqual([rows.loading(), rows()], [meanwhile !== 'goes on', meanwhile === 'is empty' ? [] : first], change);
    assert.deepEqual(await answered(), await after.get(), change);
    // An unchanged query must not be followed anew, so it stays at 1 start; the others need a
    // second.
    assert.equal(starts, meanwhile === 'goes on' ? 1 : 2, change);
  }
});

test('what may not be seen any more is gone from the screen, and a lost connection hides nothing', async () => {
  for (const [code, left] of [
    ['denied', []],
    ['offline', ['mat']],
  ] as const) {
    // Gives one row and then the error, both before follow returns.
    const source = {
      follow(next: (rows: string[]) => void, failed?: (error: Error) => void) {
        next(['mat']);
        failed!(new DocumentError(code, ''));
        return () => undefined;
      },
    };
    const rows = runInInjectionContext(app, () => live(() => source, []));
    // Before the error arrives rows() can still be the initial [], which the denied case would
    // take for its result.
    while (!rows.error()) await pause(1);
    assert.deepEqual(rows(), left, code);
  }
});

// The effects of the lists made in the loops belong to this injector and end with it.
after(() => app.destroy());
