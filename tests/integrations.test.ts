import assert from 'node:assert/strict';
import {
  analyticsPath,
  emailPath,
  openAiPath,
  stripeHooks,
  stripeHooksPath,
  stripePublishablePath,
  stripeSecretPath,
  twilioPath,
} from '#domain/integrations';
import { webhooksPath } from '#domain/webhooks';
import { journey } from './browser.ts';
import { invoiceEvent, playCardService, playMessageServices } from './outside-services.ts';
import type { OpenBusiness } from './person.ts';

/**
 * Oldest first, so the expected lists below follow the order in which things were saved.
 */
const history = ({ business }: OpenBusiness) =>
  business.documents.query({ collection: 'trackedChanges', where: [], order: [{ field: 'date', direction: 'asc' }] });

journey('staff connect mail and text messages, and try both out', async ({ business, person }) => {
  const sent = playMessageServices();
  const staff = await person('staff', { at: '#/setupEmail' });
  // The staff member is signed in with this account, so the test mail and the test text message
  // are expected at its address and phone number.
  const [{ id: uid, email }] = business.documents.query({
    collection: 'users',
    where: [{ field: 'email', op: '==', value: 'member1@example.com' }],
    order: [],
  }) as [{ id: string; email: string }];
  await business.documents.write([{ type: 'merge', path: `users/${uid}`, data: { phone: '0412 345 678' } }]);

  await staff.fill('Sender email', 'hello@studio.example');
  await staff.fill('Subject prefix', 'Studio:');
  // A key is stored without being tried, so even a bad one is accepted here. It shows up when a
  // test is sent.
  await staff.fill('API key', 'SG.bad');
  await staff.tap('Save');
  await staff.see('Thanks for adding an email sender to your app.');
  await staff.tap('OK');
  await staff.fill('API key', ' SG.good ');
  // The good key is typed but not saved yet. The test goes out with the stored SG.bad and fails.
  await staff.tap('Send a test');
  await staff.see('Test error');
  await staff.see(/The key is not valid\./);
  await staff.expectProblem(/502/);
  await staff.tap('OK');
  await staff.tap('Save');
  await staff.see('Sender added');
  await staff.tap('OK');
  // After saving, the field is empty again although the store has the key, without the spaces
  // typed around it.
  assert.equal(await (await staff.field('API key')).inputValue(), '');
  assert.equal(business.documents.read(emailPath)?.['apiKey'], 'SG.good');
  await staff.tap('Send a test');
  await staff.see('Test successful');
  await staff.tap('OK');
  // `sent` collects request bodies, and `pop` takes the latest. Mail goes out as JSON, whereas the
  // text message below is form encoded and needs `URLSearchParams`.
  const mail = JSON.parse(sent.pop()!);
  assert.deepEqual([mail.personalizations[0].to[0].email, mail.subject], [email, 'Studio: Test']);

  await staff.open('#/setupTwilio');
  // The phone number was stored as 0412 345 678; the page shows it in international form, without
  // spaces.
  await staff.see(/"\+61412345678"/);
  await staff.fill('Account SID', 'AC1');
  await staff.fill('Account auth token', 'token');
  await staff.fill('Sender number', '+12345678901');
  await staff.fill('Message prefix', 'Studio:');
  await staff.tap('Save');
  await staff.see('Saved Twilio configuration');
  await staff.tap('OK');
  await staff.tap('Send a test');
  await staff.see('Test successful');
  const text = new URLSearchParams(sent.pop());
  assert.deepEqual([text.get('To'), text.get('Body')?.startsWith('Studio: This is a test')], ['+61412345678', true]);

  const changes = history(business);
  // Three saves make three entries, and sending tests adds none. The second mail entry has an old
  // state because the good key replaced the bad one.
  assert.deepEqual(
    changes.map(({ type, operation, path, old }) => [type, operation, path, old === null]),
    [
      ['integration-sendgrid', 'set', emailPath, true],
      ['integration-sendgrid', 'set', emailPath, false],
      ['integration-twilio', 'set', twilioPath, true],
    ],
  );
  // Neither the secrets nor the names of their fields may turn up in the history, in the old state
  // or the new one.
  assert.doesNotMatch(JSON.stringify(changes), /SG\.|"token"|apiKey|authToken|•/);
});

journey('staff connect statistics, and store the AI key once', async ({ business, person }) => {
  const staff = await person('staff', { width: 1280, at: '#/setupOpenai' });
  await staff.fill('API key', ' sk-1 ');
  await staff.tap('Save');
  await staff.see('Saved API key');
  await staff.seeNoMore('Saved API key');
  await staff.fill('API key', 'sk-2');
  // The AI key can be set once. The second save is refused, and the first key stays, stored
  // without its spaces.
  await staff.tap('Save');
  await staff.see('The API key already exists. You cannot update it.');
  assert.equal(business.documents.read(openAiPath)?.['apiKey'], 'sk-1');

  await staff.open('#/setupAnalytics');
  await staff.see(/Please ensure you correctly enter your tracking ID/);
  // Requests to Google get an empty script, so the test doesn't depend on the network. The route
  // has to be there before the tracking ID is saved.
  await staff.page.route(/google/, (route) => route.fulfill({ contentType: 'text/javascript', body: '' }));
  await staff.fill('Tracking ID', 'UA-12345678-1');
  await staff.tap('Save');
  await staff.see('Tracking added');
  await staff.isAt('#/controls');
  assert.equal(business.documents.read(analyticsPath)?.['trackingId'], 'UA-12345678-1');
});

journey('staff connect their card service once, and hear of what it charges', async ({ business, person }) => {
  const asked = playCardService('sk_test_good');
  const staff = await person('staff', { at: '#/setupStripe' });
  await staff.page.route(/stripe\.(com|network)/, (route) => route.fulfill({ contentType: 'text/javascript', body: '' }));
  await staff.see(/Real keys end the test mode/);
  // The two keys are in each other's fields here, which has to keep Save disabled.
  await staff.fill('Stripe publishable', 'sk_test_good');
  await staff.fill('Stripe secret', 'pk_test_good');
  await staff.seeDisabled('Save');
  await staff.fill('Stripe secret', ' sk_test_good ');
  // With the secret right, the publishable key alone decides. Both keys pasted together are
  // refused, and so is a key with a label before it; spaces around a key, as typed next, are
  // accepted.
  for (const pasted of ['pk_test_goodsk_test_good', 'Key: pk_test_good']) {
    await staff.fill('Stripe publishable', pasted);
    await staff.seeDisabled('Save');
  }
  await staff.fill('Stripe publishable', ' pk_test_good ');
  await staff.tap('Save');
  await staff.see('Keys added');
  await staff.tap('OK');
  // Once a hook is enabled, its button leads to the payments, so the setup page is opened again
  // for the next hook.
  for (const { title } of stripeHooks) {
    await staff.tap(`Enable ${title}`);
    await staff.tap(`${title} is enabled. Open the payments`);
    await staff.isAt('#/subscriptions/subscription-payment-manager');
    await staff.open('#/setupStripe');
  }
  // One request per hook is all that was asked of the service; saving the keys left nothing in
  // this list.
  assert.deepEqual(
    asked.map(({ path }) => path),
    ['webhook_endpoints', 'webhook_endpoints'],
  );

  const [{ id: uid }] = business.documents.query({
    collection: 'users',
    where: [{ field: 'email', op: '==', value: 'member1@example.com' }],
    order: [],
  }) as [{ id: string }];
  // The event below names its customer as cus_1, and this field ties that customer to a user.
  await business.documents.write([{ type: 'merge', path: `users/${uid}`, data: { stripeCustomerId: 'cus_1' } }]);
  // Takes the second hook, the one for failed payments, so the order of `stripeHooks` matters
  // here.
  const [, failed] = stripeHooks;
  // Enabling the hook stored this secret. The event has to be signed with it to be accepted.
  const { secret } = business.documents.query({
    collection: stripeHooksPath,
    where: [{ field: 'url', op: '==', value: failed!.url }],
    order: [],
  })[0]!;
  const { payload, signedWith } = invoiceEvent('evt_1', 'failed', { customer: 'cus_1', subscription: 'sub_1' }, new Date());
  const headers = { 'content-type': 'application/json', 'stripe-signature': signedWith(secret) };
  // Stripe may deliver an event more than once. The same one arrives twice here, and must lead to
  // a single payment.
  for (let times = 0; times < 2; times++)
    await fetch(`${business.url}/functions/stripeExpressApp${failed!.url}`, { method: 'POST', headers, body: payload });
  const payments = business.documents.query({ collection: 'subscriptionPayments', where: [], order: [] });
  assert.deepEqual(
    payments.map(({ status }) => status),
    ['failed'],
  );

  assert.equal(business.documents.read(stripeSecretPath)?.['secretKey'], 'sk_test_good');
  const changes = history(business);
  // The publishable key may stand in the history as it is, while of the secret key there is just
  // the note that it was redacted.
  assert.deepEqual(
    changes.map(({ type, new: now }) => [type, now]),
    [
      ['integration-stripe-publishable', { publishableKey: 'pk_test_good' }],
      ['integration-stripe-secret', { redacted: 'true' }],
    ],
  );
});

journey('other keys for card payments take a manager and the password', async ({ business, person }) => {
  playCardService('sk_test_good');
  await business.documents.write([
    { type: 'set', path: stripePublishablePath, data: { publishableKey: 'pk_test_good' } },
    { type: 'set', path: stripeSecretPath, data: { secretKey: 'sk_test_good' } },
  ]);
  // Staff go first: they are refused, so the manager still finds the old keys to replace.
  for (const who of ['staff', 'manager'] as const) {
    const someone = await person(who);
    await someone.page.route(/stripe\.(com|network)/, (route) => route.fulfill({ contentType: 'text/javascript', body: '' }));
    await someone.open('#/wizard');
    await someone.tap('Payment');
    await someone.see(/Other keys take the place/);
    await someone.fill('Publishable', 'pk_test_rolled');
    await someone.fill('Secret', 'sk_test_rolled');
    await someone.tap('Submit');
    if (who === 'staff') {
      await someone.see(/Only managers may replace/);
      await someone.expectProblem(/Only managers may replace/);
    } else {
      await someone.fill('Password', 'secret');
      await someone.tap('Continue');
      // The password is right, but the card service still knows just sk_test_good, so the new key
      // is turned down and nothing is stored.
      await someone.see(/doesn’t know this secret key/);
      await someone.expectProblem(/doesn’t know this secret key/);
      await someone.expectProblem(/400 \(/);
      await someone.expectProblem(/403 \(/);
      await someone.tap('OK');
      // From here on the service knows the new key. The same input goes through, though the
      // password is asked for again.
      playCardService('sk_test_rolled');
      await someone.tap('Submit');
      await someone.fill('Password', 'secret');
      await someone.tap('Continue');
      await someone.page.getByRole('heading', { name: 'Install starter template' }).waitFor();
    }
    // One more 403 is due: the refusal for staff, or the manager's second Submit before the
    // password was given.
    await someone.expectProblem(/403 \(/);
    assert.equal(business.documents.read(stripeSecretPath)?.['secretKey'], who === 'staff' ? 'sk_test_good' : 'sk_test_rolled');
    await someone.open('#/setupStripe');
    if (who === 'staff') await someone.see(/Managers can replace the keys/);
  }
});

journey('staff make an entry for another system, and change its password without reading the old one', async ({ business, person }) => {
  const sam = await person('staff', { at: '#/controls/integrations/webhooks/add' });
  const stored = () => business.documents.query({ collection: webhooksPath, where: [], order: [] })[0];
  const shown = async () => (await sam.field('Password')).inputValue();
  await sam.tap('Webhook (send)');
  await sam.tap('Endpoint (receive)');
  await sam.fill('Name', 'Till');
  await sam.fill('Password', 'first');
  await sam.tap('Add');
  await sam.see('Added webhook');
  // The first round checks the entry as it was added, the second after a change. In both, the
  // password is stored while its field reads empty.
  for (const password of ['first', 'second']) {
    if (password === 'second') {
      await sam.fill('Password', password);
      await sam.tap('Save');
      await sam.see('Saved webhook');
    }
    await sam.page.getByPlaceholder('Stored. Type a new one to replace it').waitFor();
    assert.deepEqual([await shown(), stored()?.['password']], ['', password]);
  }
  await sam.tap('Back');
  await sam.see('Endpoints');

  // No history has a key
  await sam.tap('Till');
  await sam.tap('Delete');
  // The page has a Delete button as well, so the click is limited to the alert.
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Delete' }).click();
  await sam.tap('History');
  await sam.tap('Webhook: Till');
  await sam.tap('Revert');
  await sam.page.locator('ion-alert').getByRole('button', { name: 'Revert' }).click();
  await sam.see('The endpoint needs its password again');
  // Null, not undefined: the entry is back, but without a password. Were it still missing, this
  // strict comparison would fail.
  assert.equal(stored()?.['password'], null);
});
