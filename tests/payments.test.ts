/*
 * Takes one member through a series of card payments on a small page built for the purpose, and
 * checks both the line shown for each attempt and the sums recorded in the database. The attempts
 * build on each other: a card saved in the middle pays later, and the list of results only grows,
 * so the steps cannot be reordered. Network faults are staged by intercepting requests in the
 * browser.
 */
import assert from 'node:assert/strict';
import type { Route } from 'playwright-core';
import { journey } from './browser.ts';
import { buildPage } from './page-of-ours.ts';
import type { OpenBusiness } from './person.ts';

/** What the card provider has taken, in cents. */
const taken = ({ db }: OpenBusiness) =>
  db
    .prepare("SELECT record ->> 'amount' AS amount FROM local_cards WHERE kind = 'intent' AND record ->> 'status' = 'succeeded'")
    .all()
    .map(({ amount }) => amount);

// The arguments are evaluated first, so the page is built before the journey is registered.
journey(
  'a member pays by card, thinks better of it, is refused, and saves a card for next time',
  async ({ business, person }) => {
    const anna = await person('member');
    const results = anna.page.getByRole('listitem');
    // Waits for the given result, counted from 1, and returns its text. `last(2)` reads index 1,
    // so an earlier line cannot pass for the new one.
    const last = async (count: number) => {
      await results.nth(count - 1).waitFor();
      return results.nth(count - 1).innerText();
    };

    await anna.tap('Buy a pass');
    await anna.tap('Refused');
    await anna.tap('Pay $12.50');
    await anna.see('Your card was declined.');
    await anna.expectProblem(/402/);
    await anna.tap('Close');
    // A declined card does not end the attempt; only closing the sheet does, and that counts as
    // cancelled.
    assert.equal(await last(1), 'cancelled: no payment');
    assert.deepEqual(taken(business), []);

    await anna.tap('Buy a pass');
    await anna.tap('Works');
    await anna.tap('Pay $12.50');
    assert.match(await last(2), /^completed: pi_/);
    assert.deepEqual(taken(business), [1250]);

    await anna.tap('Keep a card');
    await anna.tap('Close');
    assert.equal(await last(3), 'cancelled: no payment');
    await anna.tap('Keep a card');
    await anna.tap('Mastercard');
    await anna.tap('Save card');
    assert.equal(await last(4), 'completed: no payment');

    await anna.tap('Buy a pass');
    await anna.see('MasterCard ending in 4444');
    await anna.tap('Pay $12.50');
    assert.match(await last(5), /^completed: pi_/);
    // Saving a card leaves a succeeded entry of 0 between the two payments of 1250 cents.
    assert.deepEqual(taken(business), [1250, 0, 1250]);

    // The request reaches the server and is carried out, then the browser is told that the
    // connection broke.
    const lose = async (route: Route) => {
      await route.fetch();
      await route.abort('connectionreset');
    };
    // Limited to one request, so anything that asks again gets through.
    await anna.page.route('**/localCards/confirm', lose, { times: 1 });
    await anna.tap('Buy a pass');
    await anna.tap('Pay $12.50');
    await anna.see('No connection.');
    await anna.tap('Close');
    assert.match(await last(6), /^completed: pi_/, 'the card has paid, and only the answer was lost');
    for (const _ of ['console', 'network']) await anna.expectProblem(/CONNECTION_RESET/);

    await anna.page.route('**/localCards/intent', (route) => route.fulfill({ status: 404, json: { message: 'It has closed.' } }));
    await anna.tap('Buy a pass');
    assert.equal(await last(7), 'failed: It has closed.');
    await anna.expectProblem(/404.*intent/);

    await anna.page.route('**/intents/create', (route) => route.fulfill({ status: 503, json: { message: 'Please try again.' } }));
    await anna.tap('Buy a pass');
    assert.equal(await last(8), 'failed: Please try again.');
    await anna.expectProblem(/503.*create/);
    // Eight attempts gave eight lines, so none was reported twice.
    assert.equal(await results.count(), 8);
  },
  { appDir: await buildPage('tests/payments/pay.page.ts') },
);
