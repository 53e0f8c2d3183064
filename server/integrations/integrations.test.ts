/*
 * Tests the settings for mail and text messages from both sides: what members can read about them,
 * and what leaves when staff ask for a test message. The first test changes the settings and reads
 * one flag after each change. The second goes from missing settings through refused keys to
 * working ones, with the outside services played by a helper that records the bodies it gets. Its
 * steps build on each other, so their order matters.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type Sending, emailPath, sendingPath, twilioPath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { testBusiness } from '../../tests/business.ts';
import { playMessageServices } from '../../tests/outside-services.ts';

test('the app learns whether mails leave, through a mail server or the service', async () => {
  for (const smtpUrl of [null, 'smtp://localhost:1']) {
    await using business = await testBusiness({ smtpUrl });
    const { business: settings } = business.connect(await business.member('manager'));
    // A manager writes and a member reads, as the flag has to reach people without a role.
    const { business: own } = business.connect(await business.member());
    const mails = async () => (await own.doc<Sending>(sendingPath).get())?.email;
    assert.equal(await mails(), !!smtpUrl);
    await settings.doc(emailPath).set({ senderEmail: 'hi@studio.example' });
    assert.equal(await mails(), !!smtpUrl, 'a sender alone sends nothing');
    // Merging keeps the sender from before, so now address and key are both there.
    await settings.doc(emailPath).merge({ apiKey: 'SG.good' });
    assert.equal(await mails(), true);
    await settings.doc(emailPath).delete();
    assert.equal(await mails(), !!smtpUrl);
  }
});

test('a test message goes to whoever asks, with the settings that are stored, and a refusal comes with its reason', async () => {
  const sent = playMessageServices();
  await using business = await testBusiness();
  const [sam, anna] = [await business.member('staff'), await business.member()];
  const settings = business.connect(sam).business;
  const ask = async (type: string, templateId: string | null = null) => {
    const { status, body } = await business.call('stripeExpressApp/test/notifications', { type, templateId }, sam);
    // Refusals carry a message, successes the address or number that was written to.
    return [status, body.message ?? body.to];
  };
  assert.equal((await business.call('stripeExpressApp/test/notifications', { type: 'email' }, anna)).status, 403);
  assert.deepEqual(await ask('email'), [503, 'There is no mail service yet that could send this.']);
  // The missing number is reported before the missing service. Once there is a number, the same
  // call gives 503.
  assert.deepEqual(await ask('text'), [400, 'There is no phone number on your profile.']);
  await business.documents.write([
    { type: 'set', path: `${locationsPath}/berlin`, data: { address: { internationalCallingPrefix: '49' } } },
    { type: 'merge', path: `users/${sam.uid}`, data: { phone: '0170 123', activeLocation: 'berlin' } },
  ]);
  assert.equal((await ask('text'))[0], 503);

  await settings.doc(emailPath).set({ senderEmail: 'hi@studio.example', subjectPrefix: 'Studio:', apiKey: 'SG.bad' });
  await settings.doc(twilioPath).set({ accountSid: 'AC1', authToken: 'bad', fromNumber: '+1', messagePrefix: 'Studio:' });
  assert.deepEqual([await ask('email'), await ask('text')], Array(2).fill([502, 'The key is not valid.']));
  // A line break inside a key is refused, while the blanks around the keys further down are
  // removed.
  await settings.doc(emailPath).merge({ apiKey: 'SG.\nbad' });
  assert.match((await ask('email'))[1], /characters in it that no key has/);
  await settings.doc(emailPath).merge({ apiKey: 'SG.offline' });
  assert.match((await ask('email'))[1], /can't be reached/);

  await settings.doc(emailPath).merge({ apiKey: ' SG.good\n' });
  await settings.doc(twilioPath).merge({ authToken: ' token ' });
  // Asked one after the other, so that the bodies in `sent` have this order. The number `0170 123`
  // loses its first 0 and its space, and gets the 49 of the active location in front.
  assert.deepEqual(
    [await ask('email'), await ask('email', 'd-1'), await ask('text')],
    [
      [200, sam.email],
      [200, sam.email],
      [200, '+49170123'],
    ],
  );
  // The first recorded body is already the plain mail, so the refused attempts above have left
  // nothing in the list.
  const [plain, template] = sent.slice(0, 2).map((body) => JSON.parse(body));
  assert.deepEqual([plain.personalizations[0].to, plain.subject], [[{ email: sam.email }], 'Studio: Test']);
  // With a template the mail has no content of its own.
  assert.deepEqual([template.template_id, template.content], ['d-1', undefined]);
  // Text messages are sent as form fields, mails as JSON.
  const text = new URLSearchParams(sent[2]);
  assert.deepEqual([text.get('To'), text.get('Body')], ['+49170123', 'Studio: This is a test message from Studio.']);
});
