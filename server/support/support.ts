/*
 * Keeps the support inbox, the unread counts and the notifications in step with the chat messages
 * that are written. A guard on each message corrects its fields and changes the request or badge
 * along with it, and a reaction then tells staff at once or schedules a push and a mail for the
 * member. The `told` field of an answer links these jobs: whichever sends it first marks it, and
 * the other leaves it out. Which answers are unread isn't stored with them but follows from the
 * count in the member's badge document. Two more guards remove or move requests when an account or
 * a location is deleted.
 */
import { type Condition, type Data, type Write, increment } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { staffChat, supportPath, supportRequestsPath } from '#domain/support';
import { toldName } from '#domain/user-records';
import type { Business, Message } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { chatLimits } from '../chat-limits.ts';
import { allowsPush, showsPush } from '../messages/member-message.ts';
import { wordingOf } from '../messages/wording.ts';
import { locationOf } from '../locations/location-of.ts';
import { tellStaff } from '../statuses/tell-staff.ts';

/** An answer read within this time needs no push message. */
const timeToRead = 3000;
/** A mail has all that staff write in one go. */
const timeToWrite = 60_000;
const route = '/support';
const day = 24 * 60 * 60 * 1000;

/**
 * One request for each member and location, so further questions update it: 'u1' and 'city' give
 * 'u1-city', and without a location it is just 'u1'.
 */
const requestPath = (uid: string, location: string | null) => `${supportRequestsPath}/${[uid, location].filter(Boolean).join('-')}`;

const wordsOf = ({ messageType, messageContent }: Data): string =>
  messageType === 'image' ? 'Image' : typeof messageContent === 'string' ? messageContent : 'Appointment';

/**
 * The `u` flag counts whole code points, so no emoji is cut in two, and `s` goes on past line
 * breaks. As it also matches empty text, the result is never null.
 */
const previewOf = (message: Data): string => /^.{0,200}/su.exec(wordsOf(message))![0];

/** The support chat: tells staff about questions and members about answers. */
export function addSupport(business: Business) {
  const { accounts, clock, documents, outbox, jobs, settings } = business;
  const { expectShort, expectFew, timeOf } = chatLimits(clock, { most: 30, minutes: 1 });

  const requests = (field: 'uid' | 'activeLocation', value: string) =>
    documents.query({ collection: supportRequestsPath, where: [{ field, op: '==', value }], order: [] });

  // A merge, so the same write opens a request or updates it, adding 1 to what is unseen. A name
  // that the member has removed since is overwritten with null.
  const fromMember = (uid: string, member: Data, message: Data, sentAt: Date): Write => {
    const activeLocation = locationOf(documents, { location: message['customerActiveLocation'], uid });
    const { firstName = null, lastName = null, typedNames = null, email = null, photo = null } = member;
    const last = { lastMessageContent: previewOf(message), lastMessageFrom: uid, lastMessageAt: sentAt };
    const data = { uid, firstName, lastName, typedNames, email, photo, activeLocation, ...last, unseenNoBadge: increment(1) };
    return { type: 'merge', path: requestPath(uid, activeLocation), data };
  };

  const countUnread = (uid: string, by: number): Write => ({
    type: 'merge',
    path: `users/${uid}/badges/badges`,
    data: { newSupportMessages: increment(by) },
  });

  // One answer settles the member's requests at all locations. They stay in the inbox with nothing
  // unseen.
  const fromStaff = (uid: string): Write[] => [
    countUnread(uid, 1),
    ...requests('uid', uid).map(({ id }): Write => ({
      type: 'update',
      path: `${supportRequestsPath}/${id}`,
      changes: [['unseenNoBadge', 0]],
    })),
  ];

  /** The newest answers of staff are those that the member hasn't read. */
  const newestAnswers = (uid: string, more: Condition[] = []) => {
    // Members write this count themselves when they read, so a missing, negative or broken value
    // is brought to a whole number from 0 up: -2 gives 0, 2.7 gives 2.
    const limit = Math.floor(Math.max(0, Number(documents.read(`users/${uid}/badges/badges`)?.['newSupportMessages']) || 0));
    const where: Condition[] = [{ field: 'staff', op: '==', value: true }, ...more];
    const found = limit
      ? documents.query({ collection: supportPath(uid), where, order: [{ field: 'sentAt', direction: 'desc' }], limit })
      : [];
    // With a condition for newer answers, this tells whether an older one was read: if 3 are
    // unread and 3 newer ones are found, those are the unread ones. With a count of 0 it is true
    // as well.
    return { found, isAll: found.length === limit };
  };

  /** Whether staff hear of it also by mail. */
  const asksAnew = (request: Data | null, sentAt: Date) =>
    !request || (!request['unseenNoBadge'] && sentAt.getTime() - Number(request['lastMessageAt']) > day);

  documents.guard(`${supportPath('{uid}')}/{id}`, ({ params, before, after, caller, trusted, time, correct, write }) => {
    const uid = params['uid']!;
    const member = documents.read(`users/${uid}`);
    if (!after) {
      const isUnread = member && before!['staff'] && !newestAnswers(uid, [{ field: 'sentAt', op: '>', value: before!['sentAt'] }]).isAll;
      if (isUnread) write(countUnread(uid, -1));
      return;
    }
    // Comes before the count of messages, so one that is too long uses up none of the thirty. It
    // holds for edits, too.
    if (!trusted) expectShort(after['messageContent']);
    if (before) {
      const { sentAt, messageType, messageContent, told } = before;
      // Staff may have answered it as it was
      const said = caller && !before['staff'] && { messageType, messageContent };
      // `told` is put back only for callers, as `tell` has to be able to set it through this same
      // guard.
      return correct({ uid: before['uid'], sentAt, ...said, ...(caller && told !== undefined && { told }) });
    }
    if (!member) refuse('This account is no longer there.');
    if (!trusted) expectFew(uid);
    const sentAt = timeOf(time);
    const more = after['staff'] ? fromStaff(uid) : [fromMember(uid, member, after, sentAt)];
    // Has to be the request as it was before this message. Once `more` is written there is always
    // one, with something unseen, and no question would ask anew.
    const request = after['staff'] ? null : documents.read(more[0]!.path);
    const kept = after['staff'] ? { opensRequest: false, told: false } : { opensRequest: !request, asksAnew: asksAnew(request, sentAt) };
    // Whoever isn't trusted writes under the uid of the chat's member, whatever they sent. Staff
    // keep their own.
    correct({ sentAt, customerUid: uid, ...kept, ...(!trusted && { uid }) });
    write(...more);
  });

  documents.react('support-news', `${supportPath('{uid}')}/{id}`, async ({ params, before, after, path }) => {
    // Edits tell nobody, among them the one by which `tell` marks an answer.
    if (before || !after) return;
    const uid = params['uid']!;
    if (after['staff']) {
      const later = (time: number) => new Date(clock.now().getTime() + time);
      await jobs.schedule({ kind: 'support-push', key: path, at: later(timeToRead), data: { uid, id: params['id'] } });
      // The key is the member, not the message as for the push, so that answers written in one go
      // share a mail.
      await jobs.schedule({ kind: 'support-answer', key: uid, at: later(timeToWrite), data: { uid } });
    } else {
      const title = toldName(after) || 'New message';
      const location = locationOf(documents, { location: after['customerActiveLocation'], uid });
      const news = { title, text: previewOf(after), data: { route: staffChat(uid) } };
      // The guard noted `asksAnew` on the message, as the request has been updated by now and no
      // longer shows it.
      await tellStaff(business, location, news, { by: uid, mails: !!after['asksAnew'] });
    }
  });

  /**
   * What staff have answered since the member was here, and no message has told them yet. Earlier versions didn't note that, and most of
   * theirs has come.
   */
  const untold = (uid: string) =>
    newestAnswers(uid)
      .found.filter(({ told }) => told === false)
      .reverse();

  /** In one transaction, so that nobody gets an answer twice. */
  const tell = (uid: string, answers: readonly Data[], message: Message) =>
    documents.write(
      answers.map(({ id }) => ({ type: 'update', path: `${supportPath(uid)}/${id}`, changes: [['told', true]] })),
      () => void outbox.send(message),
    );

  // Null for a member without an email address. The mail job then marks nothing as told.
  const mailOf = (uid: string, answers: readonly Data[]): Message | null => {
    const to = accounts.byId(uid)?.email;
    const description = answers.map(wordsOf).join('\n\n');
    return to ? ({ ...wordingOf(business, { title: null, description, imageUrl: null, route }).email, to } as Message) : null;
  };

  jobs.handle('support-push', async ({ uid, id }) => {
    // Looks the answer up again when the job runs: one that was read, deleted or told in the
    // meantime isn't found, and a corrected one has its new text.
    const answers = untold(uid).filter((one) => one.id === id);
    if (!answers.length || !showsPush(business, uid)) return;
    const push = { kind: 'push', to: uid, title: settings.appName, text: wordsOf(answers[0]!), data: { route } } as const;
    const otherwise = mailOf(uid, answers);
    if (allowsPush(business, uid)) await tell(uid, answers, otherwise ? { ...push, otherwise } : push);
    // The open app shows it, and may be closed already
    else await outbox.send(push);
  });

  jobs.handle('support-answer', async ({ uid }) => {
    const answers = untold(uid);
    const mail = answers.length ? mailOf(uid, answers) : null;
    if (mail) await tell(uid, answers, mail);
  });

  documents.guard('users/{uid}', ({ params, after, write }) => {
    if (after) return;
    write(...requests('uid', params['uid']!).map(({ id }): Write => ({ type: 'delete', path: `${supportRequestsPath}/${id}` })));
  });

  // Open requests move away from a deleted location.
  documents.guard(`${locationsPath}/{id}`, ({ params, after, write }) => {
    if (after) return;
    // `id` is taken out, so that it isn't stored with the data under the new path.
    for (const { id, ...request } of requests('activeLocation', params['id']!)) {
      const activeLocation = locationOf(documents, { uid: request['uid'] });
      const path = requestPath(request['uid'], activeLocation);
      const there = documents.read(path);
      // The member may already have a request at the new location. The later question wins, and
      // the unseen counts are added, as 2 and 1 to 3.
      const last = there && there['lastMessageAt'] > request['lastMessageAt'] ? there : request;
      const unseenNoBadge = request['unseenNoBadge'] + (there?.['unseenNoBadge'] ?? 0);
      write(
        { type: 'delete', path: `${supportRequestsPath}/${id}` },
        { type: 'set', path, data: { ...last, activeLocation, unseenNoBadge } },
      );
    }
  });
}
