/*
 * Plays a bad hour for each pair of outside service and kind of failure, 5 × 4 = 20 rounds in one
 * business. `openStudio` sets up the people and the pretended services, and adds helpers to turn a
 * service bad, buy a place, let time pass and collect what was heard. A round sells two places,
 * calls the date off while the service is bad, lets it recover, and then compares messages and
 * refunds. The rounds share the clock and the services, so `heard()` has to be emptied before a
 * round's own messages are counted.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { bookablesPath } from '#domain/bookables';
import { newId } from '#domain/documents';
import { stripePublishablePath, stripeSecretPath, twilioPath } from '#domain/integrations';
import { mattersPath } from '#domain/matters';
import { newReminder, remindersPath } from '#domain/reminders';
import { newWebhook, webhooksPath } from '#domain/webhooks';
import { type Person, put } from '../../tests/business.ts';
import { cardService } from '../../tests/card-service.ts';
import { mailServer, playMessageServices, playPhonePush, waitAtMost, weather, webhookReceiver } from '../../tests/outside-services.ts';
import { studio } from '../../tests/studio.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

const badDays = ['slow', 'fails', 'loses answers', 'off'] as const;
/** As the mail server calls them. */
const mailDays = { slow: 'silent', fails: 'refuses', 'loses answers': 'loses answers', off: 'down', fine: 'right' } as const;
const services = ['cards', 'mails', 'texts', 'phones', 'webhook'] as const;
const startTime = new Date('2030-03-01T18:00Z');

/** Anna hears by push, Ben by mail, and another system by webhook. Both pay by card. */
async function openStudio(context: TestContext) {
  for (const print of ['log', 'error'] as const) context.mock.method(console, print, () => {});
  waitAtMost(context, 1000);
  const [mails, receiver, phones, texts] = [await mailServer(), await webhookReceiver(), playPhonePush(), weather()];
  const business = await studio({ smtpUrl: mails.url, androidPushKey: phones.key, privateWebhooks: true });
  const { clock, documents } = business;
  const cards = cardService({ now: clock.now });
  const sentTexts = playMessageServices({ texts, now: clock.now });
  // One date for each round, with the round's name as its id, such as `cards slow`, so that rounds
  // don't share a date.
  const days = services.flatMap((service) => badDays.map((bad) => `${service} ${bad}`));
  const items = days.map((id) => ({ id, name: id, price: 20, capacity: 10, startTime, endTime: startTime }));
  await documents.write([
    put(stripePublishablePath, { publishableKey: 'pk_test_good' }),
    put(stripeSecretPath, { secretKey: 'sk_test_good' }),
    put(twilioPath, { accountSid: 'AC1', authToken: 'token', fromNumber: '+1' }),
    put(`${webhooksPath}/till`, { ...newWebhook(), asset: 'booking_cancelled', url: receiver.url }),
    { type: 'merge', path: `${bookablesPath}/yoga`, data: { inappPayment: 'optional', recurringOptions: { bookableItems: items } } },
  ]);
  const [anna, ben, sam] = [await business.member(), await business.member(), await business.member('staff')];
  await documents.write([
    { type: 'merge', path: `users/${ben.uid}`, data: { phone: '+61400000001' } },
    { type: 'set', path: `users/${anna.uid}/pushTokens/phone`, data: { token: 'phone', platforms: ['android', 'mobile'] } },
  ]);

  /** What has arrived since the last time. Receivers know by its id what comes twice, but nothing comes more often. */
  function heard() {
    // Lines by message id. The same id twice counts as one message in the result; more than twice
    // fails.
    const all = new Map<string, string[]>();
    // Keeps the words up to the first line break or `. yoga`, so `Booking cancelled. yoga - mon`
    // becomes `Booking cancelled`.
    const hear = (id: unknown, line: string) => all.set(String(id), [...(all.get(String(id)) ?? []), line.split(/\n|\. yoga/)[0]!]);
    // `splice(0)` takes the mails out, so that the next call starts with none.
    for (const mail of mails.mails.splice(0)) {
      const [, to, id, text] = /^To: (.*?)\n.*^Message-ID: (.*?)\n.*?^Content-Type: text\/plain.*?\n\n(.*?)\n/ms.exec(mail)!;
      hear(id, `${to === anna.email ? 'anna' : 'ben'}: ${text}`);
    }
    for (const { notification, android } of phones.sent.splice(0)) hear(android.notification.tag, `anna: ${notification.body}`);
    for (const { headers, body } of receiver.calls.splice(0)) hear(headers['webhook-id'], `till: ${body['email']}`);
    // Texts are told apart by their place in the list, not by an id, so a text that is sent twice
    // shows up as two lines.
    for (const [i, text] of sentTexts.splice(0).entries()) hear(i, `ben: ${new URLSearchParams(text).get('Body')}`);
    assert.ok(
      [...all.values()].every(({ length }) => length <= 2),
      JSON.stringify([...all.values()]),
    );
    return [...all.values()].map(([line]) => line).sort();
  }

  // They are played in this process, so nobody has to wait until they are slow
  const impatient = setInterval(() => [cards, texts, phones].forEach(({ hangUp }) => hangUp()), 20);
  // Kept before `Object.assign` puts another dispose method in its place. Looked up on `business`
  // later, that method would call itself.
  const close = { [Symbol.asyncDispose]: business[Symbol.asyncDispose] };
  return Object.assign(business, {
    people: [anna, ben, sam],
    cards,
    heard,
    turn: {
      cards: cards.turn,
      mails: (next) => mails.turn(mailDays[next]),
      texts: texts.turn,
      phones: phones.turn,
      webhook: receiver.turn,
    } as Record<(typeof services)[number], (next: (typeof badDays)[number] | 'fine') => unknown>,
    // Keeps the order of a purchase: an intent over 2000 cents for the price of 20, the payment at
    // the card service, the report that it was made, and then the booking that refers to it.
    async buy(person: Person, bookableItemId: string) {
      const { body } = await business.call('stripe/intents/create', { uid: person.uid, amount: 2000 }, person);
      const { id: paymentIntentId } = body.paymentIntent;
      cards.pay(paymentIntentId);
      await business.call('stripe/intents/made', { paymentIntentId }, person);
      return business.store(person, business.booking(person, { bookableItemId, paid: true, paymentMethod: 'stripe', paymentIntentId }));
    },
    async pass(minutes: number, step: number) {
      for (let passed = 0; passed < minutes; passed += step) {
        clock.move({ minutes: step });
        // The jobs of this moment are finished before the clock goes on, so that repeated attempts
        // get their turn at each step.
        await allDone(business);
      }
    },
    async [Symbol.asyncDispose]() {
      clearInterval(impatient);
      // The business closes before the two servers it talks to.
      for (const one of [close, mails, receiver]) await one[Symbol.asyncDispose]();
    },
  });
}

test('a class is called off while one service after the other has a bad hour: all money is back, and everybody hears it once', async (context) => {
  await using business = await openStudio(context);
  const { buy, call, cards, clock, documents, heard, pass, people, signIn, turn } = business;
  for (const service of services) {
    for (const bad of badDays) {
      const day = `${service} ${bad}`;
      // Hours have passed
      const [anna, ben, sam] = (await Promise.all(people.map(signIn))) as [Person, Person, Person];
      const sold = [await buy(anna, day), await buy(ben, day)];
      await allDone(business);
      // Throws away what was said about the purchase.
      heard();

      await turn[service](bad);
      // Calling off has to succeed whatever state the service is in; what depends on the service
      // is caught up on later.
      assert.equal((await call('stripeExpressApp/bookings/callOff', { bookableId: 'yoga', dates: [day] }, sam)).status, 200);
      const text = newReminder({ uid: ben.uid, title: 'Stay at home', push: false, sms: true, type: 'single', time: clock.now() });
      await documents.write([put(`${remindersPath(ben.uid)}/${newId()}`, text)]);
      await allDone(business);
      // 54 minutes in steps of 18 while the service is bad, then 180 in steps of 30 while it is
      // well again.
      await pass(54, 18);
      await turn[service]('fine');
      await pass(180, 30);

      // Nobody can tell whether her phone has shown it, so she has a mail, too
      const isUnsure = service === 'phones' && ['slow', 'loses answers'].includes(bad);
      const toBoth = ['Booking cancelled', 'Booking refunded $20'];
      const annas = toBoth.flatMap((said) => Array<string>(isUnsure ? 2 : 1).fill(`anna: ${said}`));
      // Listed in the order in which `heard()` sorts. A push and the mail that follows it have
      // different ids, so they make two lines.
      const others = [...toBoth.map((said) => `ben: ${said}`), 'ben: Stay at home', `till: ${anna.email}`, `till: ${ben.email}`];
      assert.deepEqual(heard(), [...annas, ...others], day);
      // The same refund seen in three places: 2000 cents at the card service, and 20 in both
      // copies of the booking.
      const back = sold.map(({ id, uid, paymentIntentId }) => {
        const { amount_refunded } = cards.all('charges').find(({ payment_intent }) => payment_intent === paymentIntentId)!;
        return [
          amount_refunded,
          documents.read(`bookings/${id}`)!['refundedAmount'],
          documents.read(`users/${uid}/bookings/${id}`)!['refundedAmount'],
        ];
      });
      assert.deepEqual(back, [[2000, 20, 20], [2000, 20, 20]], day); // prettier-ignore
      const left = ['cardRefunds', mattersPath].flatMap((collection) => documents.query({ collection, where: [], order: [] }));
      // Recovery has to be complete: both collections are empty before the next round begins.
      assert.deepEqual(left, [], day);
    }
  }
  // Two sales in each of 20 rounds make 40 refunds. One more would mean that a repeated attempt
  // had paid twice.
  assert.equal(cards.all('refunds').length, 2 * services.length * badDays.length);
});
