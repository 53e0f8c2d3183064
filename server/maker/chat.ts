import { randomBytes, timingSafeEqual } from 'node:crypto';
import { rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { newId } from '#domain/documents';
import { type PlatformMessageRecord, makerChat, makerChatPage } from '#domain/maker';
import { fullName } from '#domain/user-records';
import { type Business, CallError } from '../business.ts';
import { messageTo } from '../messages/member-message.ts';

/** A file in the data folder with the address and secret for `npm run answer`. Whoever can read the folder may answer. */
export const answerFile = 'answer.json';

/** Staff's support chat with the maker: questions go out by mail, `npm run answer` sends the answer. */
export function addChat(business: Business) {
  const { documents, functions, http, maker, outbox, settings } = business;
  const chat = makerChat(settings.tuvoId);

  maker.guard(`${chat}/{id}`, ({ before, after, caller, time, correct }) => {
    if (!after) return;
    // The same message sent again.
    if (before) return correct(before);
    const sender = caller && { userUid: caller.uid, name: fullName(documents.read(`users/${caller.uid}`) ?? {}) };
    correct({ sentAt: time, uid: settings.tuvoId, ...sender });
  });

  maker.react('maker-chat', `${chat}/{id}`, async ({ before, after }) => {
    if (before || !after?.['userUid'] || !settings.supportEmail) return;
    const { name, content } = after as PlatformMessageRecord;
    await outbox.send({
      kind: 'email',
      to: settings.supportEmail,
      subject: `${settings.appName}: ${name || 'Staff'}`,
      text: `${content}\n\nTo answer, run this where the app runs:\nnpm run answer -- "Your answer"`,
    });
  });

  async function answer(content: string) {
    const latest = maker.query({ collection: chat, where: [], order: [{ field: 'sentAt', direction: 'desc' }], limit: 100 });
    const asked = latest.find(({ userUid }) => userUid);
    const message = { type: 'text', content, name: 'Support', profileImage: null, storeLid: null, userUid: null };
    await maker.write([{ type: 'set', path: `${chat}/${newId()}`, data: message }]);
    const news = asked && messageTo(business, asked['userUid'], content, makerChatPage);
    if (news) await outbox.send(news);
  }

  if (!settings.dataDir) return;
  const file = join(settings.dataDir, answerFile);
  const key = randomBytes(32).toString('hex');
  functions.add({
    path: 'app/answer',
    who: 'anyone',
    async run({ body }) {
      const given = Buffer.from(String(body['key']));
      if (given.length !== key.length || !timingSafeEqual(given, Buffer.from(key)))
        throw new CallError(403, 'Only who runs this app may answer.');
      if (typeof body['text'] !== 'string' || !body['text'].trim()) throw new CallError(400, 'There is no text to send.');
      await answer(body['text']);
    },
  });
  http.addHook('onListen', async () => {
    const { port } = http.server.address() as AddressInfo;
    // An older one may be open to others
    rmSync(file, { force: true });
    writeFileSync(file, JSON.stringify({ url: `http://localhost:${port}/functions/app/answer`, key }), { mode: 0o600 });
  });
  http.addHook('onClose', async () => rmSync(file, { force: true }));
}
