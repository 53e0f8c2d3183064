/*
 * Follows members through the life of a subscription: choosing a plan, paying, changing, owing,
 * replacing a card and cancelling. `sellGold` puts a subscribable on sale with the plans Gold for
 * $19.50 and Silver for $9. People act in the browser, and the asserts compare what they read with
 * the stored subscriptions and, in some journeys, with the charges. Trouble is brought in by
 * answering a single request differently, holding messages back, saying no to the bank or moving
 * the clock, and it has to be in place before the step it concerns.
 */
import assert from 'node:assert/strict';
import type { Data } from '#domain/documents';
import { subscribablesPath } from '#domain/subscriptions';
import { journey } from './browser.ts';
import { until } from './person.ts';
import { sellGold } from './subscription-fixture.ts';

journey('a member subscribes with a card they add, changes the plan, reads the invoice and cancels', async ({ business, person }) => {
  // The option brings a shipping address into the journey, which is chosen before paying and ends
  // up in the stored record.
  const { gold, silver } = await sellGold(business, { subscriptionRequresDelivery: true });
  const anna = await person('member', { at: '#/subscribables' });
  await anna.tap('Gold');
  await anna.tap('Silver.');
  await anna.tap('Subscribe'); // with nothing to pay with yet
  await anna.tap('Works');
  await anna.tap('Save card');
  await anna.see('visa 4242');
  // The choice made before adding the card is still there, so this tap takes it back, and
  // subscribing then asks for a plan.
  await anna.tap('Silver.');
  await anna.tap('Subscribe');
  await anna.see('Please choose a plan first.');

  // Limited to one use, so the reload meets the failure and "Try again" gets the real list.
  await anna.page.route('**/methods/list', (route) => route.fulfill({ status: 503, json: { message: 'Try later.' } }), { times: 1 });
  await anna.page.reload();
  await anna.see("Your cards can't be shown. Try later.");
  await anna.tap('Try again');
  await anna.see('visa 4242');
  for (const problem of [/503.*methods/, /status: 503/]) await anna.expectProblem(problem);
  // The reload has dropped the earlier choice, so one tap is enough to choose.
  await anna.tap('Gold.');

  await anna.tap('Select shipping address');
  await anna.tap('Add address');
  await anna.fill('Address', '12 Long Road');
  await anna.fill('City', 'Perth');
  await anna.fill('Postcode', '6000');
  await anna.tap('Add');
  await anna.tap('12 Long Road, Perth');
  await anna.tap('Select');
  await anna.see('Selected shipping address');

  const refuse = { status: 402, json: { message: 'Your card was declined.' } };
  // Answered in the browser, so the backend never sees this attempt and nothing is charged for it.
  await anna.page.route('**/stripe/subscribe', (route) => route.fulfill(refuse), { times: 1 });
  await anna.tap('Subscribe');
  await anna.tap('Pay $19.50');
  await anna.see('Your card was declined.');
  for (const problem of [/402.*subscribe/, /declined/]) await anna.expectProblem(problem);
  // Neither plan nor address is chosen again: a refused card must not cost the member what they
  // have entered.
  await anna.tap('Subscribe');
  await anna.tap('Pay $19.50');
  await anna.see('Thank you for your subscription.');

  const all = (collection: string) => business.documents.query({ collection, where: [], order: [] });
  const [record] = all('subscriptions');
  const { uid } = record!;
  const copies = () => [...all('subscriptions'), ...all(`users/${uid}/subscriptions`)];
  // Looks for the given fields in two records, the one of the business and the one of the member.
  // Fields that aren't named are free.
  const isStored = (what: object) => assert.partialDeepStrictEqual(copies(), [what, what]);
  isStored({ planId: gold, status: 'active', subscribableTitle: 'Gold', shippingAddress: { city: 'Perth' } });

  await anna.open('#/subscriptions');
  await anna.tap('Gold');
  await anna.tap('Change to Silver');
  // The page behind has a button that starts with the same word, so the click is confined to the
  // dialog.
  await anna.page.getByRole('alertdialog').getByRole('button', { name: 'Change' }).click();
  await anna.see('Change complete');
  isStored({ planId: silver });
  await anna.tap('OK');
  // The offer turns round once the page knows of the new plan.
  await anna.page.getByRole('button', { name: 'Change to Gold' }).waitFor();

  // The invoice of the first payment keeps its amount, although the plan is Silver by now.
  await anna.tap('$19.50');
  await anna.see('Invoice time');
  await anna.tap('Close');

  await anna.tap('Unsubscribe');
  await anna.see('Access ends now, and nothing comes back.');
  await anna.fill('mind telling us why? ...', 'Moving away');
  await anna.page.getByRole('alertdialog').getByRole('button', { name: 'Unsubscribe' }).click();
  await anna.see('Sorry to see you go.');
  await anna.tap('OK');
  await anna.isAt('#/subscriptions');
  await anna.see('None');
  // Cancelling doesn't delete: both copies stay with status and reason, and the invoice can still
  // be opened afterwards.
  isStored({ status: 'cancelled', reasonWhyCancelled: 'Moving away' });
  await anna.tap('$19.50');
  await anna.see('Invoice time');
});

journey('a guest signs in to subscribe; nobody is asked to subscribe twice, however late their subscriptions arrive', async (start) => {
  const { business } = start;
  const { record, gold } = await sellGold(business);
  const { uid, email, password } = await business.member();
  const guest = await start.person('guest', { at: '#/subscriptions/subscribe/gold' });
  await guest.tap('Gold.');
  await guest.tap('Subscribe');
  await guest.isAt('#/sign');
  await guest.tap('Sign in');
  await guest.fill('Email', email);
  await guest.fill('Password', password);
  await guest.page.keyboard.press('Enter');
  // Signing in leads back to the page where it was asked for, not to the member's home.
  await guest.isAt('#/subscriptions/subscribe/gold');
  await guest.see('Add card');

  // Holds what the app wanted to send about the member's own subscriptions, each as a function
  // that sends it later.
  const held: (() => void)[] = [];
  // Applies to sockets opened from now on, so the one in use goes on undisturbed until the reload.
  // With a handler for the app's messages nothing is passed on by itself, hence the `send` for the
  // others; what the backend says still gets through.
  await guest.page.routeWebSocket(/documents$/, (app) => {
    const backend = app.connectToServer();
    app.onMessage((message) => {
      if (String(message).includes(`users/${uid}/subscriptions`)) held.push(() => backend.send(message));
      else backend.send(message);
    });
  });
  const subscription = { uid, planId: gold, status: 'active', subscribableId: 'gold', subscribable: record };
  await business.documents.write([{ type: 'set', path: `users/${uid}/subscriptions/own`, data: subscription }]);
  await guest.see('You are already subscribed to');
  await guest.page.reload();
  await guest.page.getByLabel('Loading').filter({ visible: true }).waitFor();
  // Until the app has asked for the subscriptions there is nothing held, and the check below would
  // prove little.
  while (!held.length) await guest.page.waitForTimeout(50);
  // Gives a button that comes too early half a second to show itself.
  await guest.page.waitForTimeout(500);
  assert.equal(await guest.page.getByRole('button', { name: 'Subscribe' }).count(), 0);
  // Sent in the order in which they came, after which the page can know of the subscription.
  for (const send of held) send();
  await guest.tap('You are already subscribed to');
  await guest.isAt('#/subscriptions');
  await guest.see('Gold');
});

journey('a member whose bank asks first subscribes, reads what another plan costs now, and pays what the bank held back', async (start) => {
  const { business } = start;
  const { documents } = business;
  const { record, silver } = await sellGold(business);
  // Makes a change of plan charge the difference at once: from $9 to $19.50 that is the $10.50
  // read further down.
  const plans = record.plans!.map((plan) => ({ ...plan, prorationBehaviour: 'always_invoice' }));
  await documents.write([{ type: 'merge', path: `${subscribablesPath}/gold`, data: { plans } }]);
  const records = () => documents.query({ collection: 'subscriptions', where: [], order: [] });
  // Asks as the owner and keeps the paid charges, so attempts that the bank stopped don't count.
  // Amounts are in cents.
  const charged = async () =>
    (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data
      .filter(({ paid }: Data) => paid)
      .map(({ amount }: Data) => amount);

  const anna = await start.person('member', { at: '#/subscriptions/subscribe/gold' });
  await anna.tap('Add card');
  await anna.tap('Asks first');
  await anna.tap('Save card');
  await anna.tap("Yes, it's me");
  await anna.see('visa 3184');
  await anna.tap('Silver.');
  await anna.tap('Subscribe');
  await anna.tap('Pay $9');
  await anna.tap("No, it's not");
  await anna.see('We are unable to authenticate your payment method.');
  for (const problem of [/402.*confirm/, /authenticate/]) await anna.expectProblem(problem);
  // Saying no at the bank leaves neither a subscription nor a payment behind.
  assert.deepEqual([records(), await charged()], [[], []]);
  // The plan is still chosen after the failed attempt, so subscribing goes straight on to the
  // payment.
  await anna.tap('Subscribe');
  await anna.tap('Pay $9');
  await anna.tap("Yes, it's me");
  await anna.see('Thank you for your subscription.');
  assert.partialDeepStrictEqual(records(), [{ planId: silver, status: 'active' }]);
  assert.deepEqual(await charged(), [900]);

  await anna.open('#/subscriptions/unsubscribe/gold');
  await anna.tap('Change to Gold');
  await anna.see('$10.50 is charged now.');
  await anna.tap('Change');
  await anna.see('The plan stays as it was.');
  for (const problem of [/402.*edit/, /status: 402/]) await anna.expectProblem(problem);
  await anna.tap('OK');
  // The charge for the change did not go through, so the record stays on Silver and the 900 cents
  // from the start remain the paid amount.
  assert.partialDeepStrictEqual([records(), await charged()], [[{ planId: silver }], [900]]);

  // The next payment is due while nobody is there to answer the bank
  business.clock.moveTo(new Date(Date.now() + 32 * 24 * 60 * 60 * 1000));
  // The first payment and the renewal. The clock has moved, but the renewal is worked off in its
  // own time.
  await until(() => documents.query({ collection: 'subscriptionPayments', where: [], order: [] }).length === 2);
  // A device that thinks it is still last month would come with the session of then
  await anna.page.clock.install({ time: business.clock.now() });
  await anna.page.reload();
  await anna.see('$9 could not be charged');
  await anna.tap('Pay now');
  await anna.tap('Pay $9');
  await anna.tap("Yes, it's me");
  await anna.see('This is paid');
  await anna.seeNoMore('could not be charged');
  // The renewal counts as paid after the member has answered the bank: $9 at the start and $9 now.
  assert.deepEqual(await charged(), [900, 900]);
});

journey('a member whose card was refused reads so, has a new one pay, and removes the old one; staff see who owes what', async (start) => {
  const { business } = start;
  const { documents } = business;
  await sellGold(business);
  const anna = await start.person('member', { at: '#/subscriptions/subscribe/gold' });
  await anna.tap('Add card');
  await anna.tap('Asks first');
  await anna.tap('Save card');
  await anna.tap("Yes, it's me");
  await anna.see('visa 3184');
  await anna.tap('Silver.');
  await anna.tap('Subscribe');
  await anna.tap('Pay $9');
  await anna.tap("Yes, it's me");
  await anna.see('Thank you for your subscription.');

  // No month is longer than 31 days, so 32 days on, a monthly renewal is due in any case.
  const renewal = Date.now() + 32 * 24 * 60 * 60 * 1000;
  business.clock.moveTo(new Date(renewal));
  await until(() => documents.query({ collection: 'subscriptionPayments', where: [], order: [] }).length === 2);
  await documents.settled();
  business.clock.moveTo(new Date(renewal + 10 * 60 * 1000));
  // The payment being there is not enough for the staff's list; it needs the mark on the
  // subscription, so that is waited for before the manager looks.
  await until(() => !!documents.query({ collection: 'subscriptions', where: [], order: [] })[0]!['unpaid']);
  const sam = await start.person('manager', { at: '#/subscriptions/manager' });
  await sam.tap('Unpaid');
  await sam.see('Unpaid since');

  await anna.page.clock.install({ time: business.clock.now() });
  // Going straight to an address that differs just in its fragment would not load the app anew,
  // and it would go on with what it knew before the clock moved.
  await anna.page.goto('about:blank');
  await anna.page.goto(`${business.url}/#/subscriptions/unsubscribe/gold`);
  await anna.see('$9 could not be charged');
  await anna.see('Visa 3184');
  await anna.open('#/profile');
  await anna.tap('Cards');
  // A locator is looked up each time it is used, so the same one serves both attempts to remove
  // the card.
  const remove = anna.page.getByRole('alertdialog').getByRole('button', { name: 'Remove' });
  await anna.tap('Remove Visa 3184');
  await remove.click();
  // A card that a subscription depends on is refused with 409, so another has to take over first.
  await anna.see('This card pays for “Gold”.');
  await anna.expectProblem(/409.*remove/);
  await anna.tap('OK');
  await anna.tap('Add');
  await anna.tap('Mastercard');
  // The button under the dialog has the same name; the last one in the page is that of the dialog.
  await anna.page.getByRole('button', { name: 'Add', exact: true }).last().click();
  await anna.see('Your other card could not pay $9 for “Gold”.');
  // Pays the $9 owed and makes the new card the one for the subscription, which is why the old one
  // can be removed next.
  await anna.tap('Pay now');
  await anna.see('This card pays from now on.');
  await anna.tap('Remove Visa 3184');
  await remove.click();
  await anna.seeNoMore('visa 3184');
  // The manager's page has stayed open all the while, and the entry leaves its list without a
  // reload.
  await sam.seeNoMore('Unpaid since');
  await anna.tap('Close');
  await anna.open('#/subscriptions/unsubscribe/gold');
  await anna.see('Mastercard 4444');
  await anna.seeNoMore('could not be charged');
});

journey('who reloads in the middle of subscribing pays once, and is a member once', async ({ business, person }) => {
  const { silver } = await sellGold(business);
  const records = () => business.documents.query({ collection: 'subscriptions', where: [], order: [] });
  // Takes all charges, paid or not, so a second attempt at the card would show as well.
  const charged = async () =>
    (await business.call('stripeExpressApp/charges/getAll', {}, await business.owner())).body.data.map(({ amount }: Data) => amount);
  const anna = await person('member', { at: '#/subscriptions/subscribe/gold' });
  await anna.losesAnswersTo('subscribableTitle');
  await anna.tap('Add card');
  await anna.tap('Works');
  await anna.tap('Save card');
  await anna.see('visa 4242');

  // The card has paid, and the page never hears of it
  await anna.page.route('**/stripe/subscribe', async (route) => void (await route.fetch()), { times: 1 });
  await anna.tap('Silver.');
  await anna.tap('Subscribe');
  await anna.tap('Pay $9');
  // The page gets no answer, so there is nothing to see in it; the charge itself tells when the
  // card has paid.
  while (!(await charged()).length) await anna.page.waitForTimeout(50);
  await anna.page.reload();
  // The money is taken but no subscription is stored yet, which is the gap that the reload falls
  // into.
  assert.deepEqual(records(), []);
  // Goes the whole way again as a member would, and the payment already made has to serve for it.
  await anna.tap('Silver.');
  await anna.tap('Subscribe');
  await anna.tap('Pay $9');

  // Nor does it hear that the record is stored
  await until(() => records().length === 1);
  await anna.page.reload();
  await anna.see('You are already subscribed to');
  // Without `exact` a label with "subscribed" in it would count too.
  assert.equal(await anna.page.getByRole('button', { name: 'Subscribe', exact: true }).count(), 0);
  // After two runs through the payment, one active Silver record and a single charge of 900 cents
  // are what is looked for.
  assert.partialDeepStrictEqual([records(), await charged()], [[{ planId: silver, status: 'active' }], [900]]);
});
