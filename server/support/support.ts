import { type Data, type Write, increment } from '#domain/documents';
import { locationsPath } from '#domain/locations';
import { staffChat, supportPath, supportRequestsPath } from '#domain/support';
import { toldName } from '#domain/user-records';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { chatLimits } from '../chat-limits.ts';
import { messageTo } from '../messages/member-message.ts';
import { locationOf } from '../locations/location-of.ts';
import { tellStaff } from '../statuses/tell-staff.ts';

/** An answer read within this time needs no push message. */
const timeToRead = 3000;

const requestPath = (uid: string, location: string | null) => `${supportRequestsPath}/${[uid, location].filter(Boolean).join('-')}`;

/** A short preview of a message. */
const wordsOf = ({ messageType, messageContent }: Data): string =>
  messageType === 'image' ? 'Image' : typeof messageContent === 'string' ? /^.{0,200}/su.exec(messageContent)![0] : 'Appointment';

/** The support chat: tells staff about questions and members about answers. */
export function addSupport(business: Business) {
  const { clock, documents, outbox, jobs, settings } = business;
  const { expectShort, expectFew, timeOf } = chatLimits(clock, { most: 30, minutes: 1 });

  const requests = (field: 'uid' | 'activeLocation', value: string) =>
    documents.query({ collection: supportRequestsPath, where: [{ field, op: '==', value }], order: [] });

  const fromMember = (uid: string, member: Data, message: Data, sentAt: Date): Write => {
    const activeLocation = locationOf(documents, { location: message['customerActiveLocation'], uid });
    const { firstName = null, lastName = null, typedNames = null, email = null, photo = null } = member;
    const last = { lastMessageContent: wordsOf(message), lastMessageFrom: uid, lastMessageAt: sentAt };
    const data = { uid, firstName, lastName, typedNames, email, photo, activeLocation, ...last, unseenNoBadge: increment(1) };
    return { type: 'merge', path: requestPath(uid, activeLocation), data };
  };

  const fromStaff = (uid: string): Write[] => [
    { type: 'merge', path: `users/${uid}/badges/badges`, data: { newSupportMessages: increment(1) } },
    ...requests('uid', uid).map(({ id }): Write => ({
      type: 'update',
      path: `${supportRequestsPath}/${id}`,
      changes: [['unseenNoBadge', 0]],
    })),
  ];

  documents.guard(`${supportPath('{uid}')}/{id}`, ({ params, before, after, trusted, time, correct, write }) => {
    if (!after) return;
    if (!trusted) expectShort(after['messageContent']);
    if (before) return correct({ uid: before['uid'], sentAt: before['sentAt'] });
    const uid = params['uid']!;
    const member = documents.read(`users/${uid}`);
    if (!member) refuse('This account is no longer there.');
    if (!trusted) expectFew(uid);
    const sentAt = timeOf(time);
    const more = after['staff'] ? fromStaff(uid) : [fromMember(uid, member, after, sentAt)];
    const opensRequest = !after['staff'] && !documents.read(more[0]!.path);
    correct({ sentAt, customerUid: uid, opensRequest, ...(!trusted && { uid }) });
    write(...more);
  });

  const unreadBy = (uid: string): number => documents.read(`users/${uid}/badges/badges`)?.['newSupportMessages'] ?? 0;

  documents.react('support-news', `${supportPath('{uid}')}/{id}`, async ({ path, params, before, after, time }) => {
    if (before || !after) return;
    const uid = params['uid']!;
    const text = wordsOf(after);
    if (after['staff']) {
      const data = { uid, text, isFirst: unreadBy(uid) <= 1 };
      await jobs.schedule({ kind: 'support-answer', key: path, at: new Date(time.getTime() + timeToRead), data });
    } else {
      const title = toldName(after) || 'New message';
      const location = locationOf(documents, { location: after['customerActiveLocation'], uid });
      await tellStaff(business, location, { title, text, data: { route: staffChat(uid) } });
    }
  });

  jobs.handle('support-answer', async ({ uid, text, isFirst }) => {
    if (!unreadBy(uid)) return;
    const route = '/support';
    // Where no device allows notifications, one e-mail is enough for all that they haven't read
    const message = isFirst ? messageTo(business, uid, text, route) : null;
    await outbox.send(message ?? { kind: 'push', to: uid, title: settings.appName, text, data: { route } });
  });

  documents.guard('users/{uid}', ({ params, after, write }) => {
    if (after) return;
    write(...requests('uid', params['uid']!).map(({ id }): Write => ({ type: 'delete', path: `${supportRequestsPath}/${id}` })));
  });

  // Open requests move away from a deleted location.
  documents.guard(`${locationsPath}/{id}`, ({ params, after, write }) => {
    if (after) return;
    for (const { id, ...request } of requests('activeLocation', params['id']!)) {
      const activeLocation = locationOf(documents, { uid: request['uid'] });
      const path = requestPath(request['uid'], activeLocation);
      const there = documents.read(path);
      const last = there && there['lastMessageAt'] > request['lastMessageAt'] ? there : request;
      const unseenNoBadge = request['unseenNoBadge'] + (there?.['unseenNoBadge'] ?? 0);
      write(
        { type: 'delete', path: `${supportRequestsPath}/${id}` },
        { type: 'set', path, data: { ...last, activeLocation, unseenNoBadge } },
      );
    }
  });
}
