import assert from 'node:assert/strict';
import { test } from 'node:test';
import { testBusiness } from '../../tests/business.ts';

test('a message stays out of rooms where its sender may not write, whoever moves it', async () => {
  await using business = await testBusiness();
  const [anna, ben, mia, sam] = await Promise.all([business.member(), business.member(), business.member(), business.member('staff')]);
  const asAnna = business.connect(anna).business;
  const message = asAnna.doc('interactions/m');
  await message.set({ interactorId: 'everybody', senderUid: anna.uid, text: 'Hello' });
  const foreign = { interactorId: `${ben.uid},${mia.uid}` };
  const refused = { code: 'denied', message: 'Its sender may not write in that conversation.' };
  await assert.rejects(message.update(foreign), refused);
  await assert.rejects(business.connect(sam).business.doc('interactions/m').update(foreign), refused);
  await message.update({ interactorId: `${anna.uid},${mia.uid}` });
  await message.update({ text: 'Hello, Mia' });
});
