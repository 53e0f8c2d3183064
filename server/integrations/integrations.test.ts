import assert from 'node:assert/strict';
import { test, type TestContext } from 'node:test';
import { emailPath, twilioPath } from '#domain/integrations';
import { locationsPath } from '#domain/locations';
import { testBusiness } from '../../tests/business.ts';

/** The mail and the SMS service. Each takes one key. */
function services(context: TestContext) {
  const sent: { url: string; body: string }[] = [];
  const { fetch } = globalThis;
  context.mock.method(globalThis, 'fetch', async (url: string, request?: RequestInit) => {
    if (!/sendgrid|twilio/.test(url)) return fetch(url, request);
    const login = new Headers(request?.headers).get('authorization')!;
    if (!['Bearer SG.good', `Basic ${btoa('AC1:good')}`].includes(login)) {
      const message = 'The key is not valid.';
      return Response.json(url.includes('sendgrid') ? { errors: [{ message }] } : { message }, { status: 401 });
    }
    sent.push({ url, body: String(request?.body) });
    return new Response('{}', { status: 202 });
  });
  return sent;
}

test('a test message goes to whoever asks, with the settings that are stored, and a refusal comes with its reason', async (context) => {
  const sent = services(context);
  await using business = await testBusiness();
  const [sam, anna] = [await business.member('staff'), await business.member()];
  const settings = business.connect(sam).business;
  const ask = async (type: string, templateId: string | null = null) => {
    const { status, body } = await business.call('stripeExpressApp/test/notifications', { type, templateId }, sam);
    return [status, body.message ?? body.to];
  };
  assert.equal((await business.call('stripeExpressApp/test/notifications', { type: 'email' }, anna)).status, 403);
  assert.deepEqual(await ask('email'), [503, 'There is no mail service yet that could send this.']);
  assert.deepEqual(await ask('text'), [400, 'There is no phone number on your profile.']);
  await business.documents.write([
    { type: 'set', path: `${locationsPath}/berlin`, data: { address: { internationalCallingPrefix: '49' } } },
    { type: 'merge', path: `users/${sam.uid}`, data: { phone: '0170 123', activeLocation: 'berlin' } },
  ]);
  assert.equal((await ask('text'))[0], 503);

  await settings.doc(emailPath).set({ senderEmail: 'hi@studio.example', subjectPrefix: 'Studio:', apiKey: 'SG.bad' });
  await settings.doc(twilioPath).set({ accountSid: 'AC1', authToken: 'bad', fromNumber: '+1', messagePrefix: 'Studio:' });
  assert.deepEqual([await ask('email'), await ask('text')], Array(2).fill([502, 'The key is not valid.']));
  await settings.doc(emailPath).merge({ apiKey: 'SG.\nbad' });
  assert.match((await ask('email'))[1], /characters in it that no key has/);

  await settings.doc(emailPath).merge({ apiKey: ' SG.good\n' });
  await settings.doc(twilioPath).merge({ authToken: ' good ' });
  assert.deepEqual(
    [await ask('email'), await ask('email', 'd-1'), await ask('text')],
    [
      [200, sam.email],
      [200, sam.email],
      [200, '+49170123'],
    ],
  );
  const [plain, template] = sent.map(({ body }) => (body.startsWith('{') ? JSON.parse(body) : null));
  assert.deepEqual([plain.personalizations[0].to, plain.subject], [[{ email: sam.email }], 'Studio: Test']);
  assert.deepEqual([template.template_id, template.content], ['d-1', undefined]);
  const text = new URLSearchParams(sent[2]!.body);
  assert.deepEqual([text.get('To'), text.get('Body')], ['+49170123', 'Studio: This is a test message from Studio.']);
});
