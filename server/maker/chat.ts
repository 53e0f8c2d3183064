/*
 * Stores the chat between staff and the maker under one path and carries its messages out by mail.
 * A guard stamps each new message with time and sender, and a reaction mails those from a
 * signed-in person to the support address. The command goes the other way: it stores the answer
 * and notifies whoever asked last.
 */
import { newId } from '#domain/documents';
import { type PlatformMessageRecord, makerChat, makerChatPage } from '#domain/maker';
import { fullName } from '#domain/user-records';
import { type Business, CallError } from '../business.ts';
import { messageTo } from '../messages/member-message.ts';

/** Staff's support chat with the maker: questions go out by mail, `npm run answer` sends the answer. */
export function addChat(business: Business) {
  const { commands, documents, maker, outbox, settings } = business;
  const chat = makerChat(settings.tuvoId);

  maker.guard(`${chat}/{id}`, ({ before, after, caller, time, correct }) => {
    if (!after) return;
    // The same message sent again.
    if (before) return correct(before);
    // Without a caller this spreads to nothing below, so an answer from the command keeps its
    // name, Support.
    const sender = caller && { userUid: caller.uid, name: fullName(documents.read(`users/${caller.uid}`) ?? {}) };
    correct({ sentAt: time, uid: settings.tuvoId, ...sender });
  });

  maker.react('maker-chat', `${chat}/{id}`, async ({ before, after }) => {
    // Answers have no userUid, so they aren't mailed back to support.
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
    // Looks through the latest 100 messages for one written by a person. If there is none, the
    // answer is stored and nobody is notified.
    const asked = latest.find(({ userUid }) => userUid);
    const message = { type: 'text', content, name: 'Support', profileImage: null, storeLid: null, userUid: null };
    await maker.write([{ type: 'set', path: `${chat}/${newId()}`, data: message }]);
    const news = asked && messageTo(business, asked['userUid'], content, makerChatPage);
    if (news) await outbox.send(news);
  }

  commands.add('answer', async ({ text }) => {
    if (typeof text !== 'string' || !text.trim()) throw new CallError(400, 'There is no text to send.');
    await answer(text);
  });
}
