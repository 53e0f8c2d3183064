/** Chat rooms: checks messages, reactions and who is present. */

import { setImmediate } from 'node:timers/promises';
import { type Data, type QuerySpec, arrayRemove } from '#domain/documents';
import type { EngagementSummaryRecord } from '#domain/engagements';
import { peopleOfRoom } from '#domain/rooms';
import { encode, isMap } from '#domain/encoding';
import { toldName } from '#domain/user-records';
import type { Business, Change, Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { chatLimits } from '../chat-limits.ts';

/** Rate limit for reactions. */
const atOnce = { most: 100, minutes: 1 };

/**
 * Told when an engagement's message can't be found, and when a new message would take an id that
 * engagements still refer to.
 */
const wasDeleted = 'This message was deleted.';

/** What a message consists of. Pictures and the like are addresses. */
const content = ['title', 'text', 'image', 'video', 'audio'];

/** Fields that can't be changed later. */
const settled = {
  message: ['interactorId', 'senderUid', 'senderName', 'senderProfileImage', 'time'],
  answer: ['subjectId', 'uid', 'displayName', 'profileImage', 'createdAt', 'reactionId', 'share'],
};

/** Sets author, time and counts, so that members can't fake them. */
export async function addInteractors({ clock, documents }: Business) {
  // Both guards call the same expectFew with nothing but the uid, so new messages and new
  // reactions of a person share one allowance. Edits return earlier and don't use it up.
  const { expectShort, expectFew, timeOf } = chatLimits(clock, atOnce);

  documents.guard('interactions/{id}', ({ params, before, after, time, caller, correct, write }) => {
    const id = params['id']!;
    // Comes before the check for a caller, so the summary also goes when the backend itself
    // deletes a message.
    if (!after) return write({ type: 'delete', path: `engagementSummary/${id}` });
    // Writes without a person behind them, such as the backend's own, keep the fields they came
    // with.
    if (!caller?.uid) return;
    expectShort(content.map((field) => after[field]));
    if (before) return correct(fieldsOf(before, settled.message));
    // Its comments, maybe from a private room, would become visible in another one.
    if (documents.query({ ...saidTo(id), limit: 1 }).length > 0) refuse(wasDeleted);
    expectFew(caller.uid);
    const { name, photo } = personBehind(documents, caller.uid);
    correct({ senderName: name, senderProfileImage: photo, time: timeOf(time) });
  });

  documents.guard('engagements/{id}', ({ before, after, time, caller, correct }) => {
    if (!after || !caller?.uid) return;
    expectShort([after['comment'], after['reactionId']]);
    // As the subject is settled, a member's edit can't move an engagement to another message,
    // whose count would then change while the old one stayed behind.
    if (before) return correct(fieldsOf(before, settled.answer));
    if (!find(documents, 'interactions', after['subjectId'])) refuse(wasDeleted);
    expectFew(caller.uid);
    const { name, photo } = personBehind(documents, caller.uid);
    correct({ displayName: name, profileImage: photo, createdAt: timeOf(time) });
  });

  /** For simultaneous reactions to a message, only the last one counts them all. */
  const latest = new Map<string, Change>();
  documents.react('engagement-count', 'engagements/{id}', async (change) => {
    // A deleted engagement has no `after`, and its message needs a new count as well.
    const subject: string = (change.after ?? change.before)!['subjectId'];
    latest.set(subject, change);
    // Lets other changes that are already waiting enter themselves first. If A, B and C concern
    // one message, A and B then find C in the map and stop, and C counts for all three.
    await setImmediate();
    if (latest.get(subject) !== change) return;
    latest.delete(subject);
    // Without this, a late count would bring back the summary that was removed with its message.
    if (!documents.read(`interactions/${subject}`)) return;
    await documents.write([{ type: 'set', path: `engagementSummary/${subject}`, data: summaryOf(documents.query(saidTo(subject))) }]);
  });

  // The room may have been deleted in the meantime. The write has no caller, so the room's guard
  // leaves it alone, and arrayRemove spares the marks of other people.
  const stopTyping = async (path: string, uid: string) => {
    if (documents.read(path)) await documents.write([{ type: 'update', path, changes: [['typing', arrayRemove(uid)]] }]);
  };

  // Each person can change only their own entries in the lists.
  documents.guard('interactorStatus/{room}', ({ path, params, before, after, time, caller, correct }) => {
    const uid = caller?.uid;
    if (!after || !uid) return;
    expectShort(after['name']);
    // Participants and typing hold plain uids, lastSeen holds maps with a uid.
    const isOwn = (entry: unknown) => (isMap(entry) ? entry['uid'] : entry) === uid;
    // Takes over the caller's own entry from the sent list and everything else from the stored
    // one. With [a, b] stored and [b, c] sent, c gets [a, b, c], while a, who is missing from the
    // sent list, gets [b].
    const withOwn = (field: string, own: unknown) => {
      const [stored, sent] = [listIn(before, field), listIn(after, field)];
      const is = sent.find(isOwn);
      // Entries can be maps, so their encoded forms are compared. An unchanged entry leaves the
      // list as it is; otherwise any write to the room would renew the caller's lastSeen time.
      if (encode(stored.find(isOwn)) === encode(is)) return stored;
      return [...stored.filter((entry) => !isOwn(entry)), ...(is ? [own] : [])];
    };
    // Also decides below whether leaving has a mark to remove.
    const typing = withOwn('typing', uid);
    correct({
      participants: before ? withOwn('participants', uid) : (peopleOfRoom(params['room']!) ?? [uid]),
      typing,
      lastSeen: withOwn('lastSeen', { uid, time }),
      // All others open the room with it
      interactorConfig: (find(documents, 'interactorConfigs', after['interactorConfig']) ? after : before)?.['interactorConfig'] ?? null,
    });
    // When the process ends, the next start cleans up.
    caller.onceGone?.(path, typing.includes(uid) ? () => void stopTyping(path, uid).catch(() => {}) : null);
  });

  // At the start nobody is connected.
  const typing = documents.query({ collection: 'interactorStatus', where: [{ field: 'typing', op: '!=', value: [] }], order: [] });
  await documents.write(typing.map(({ id }) => ({ type: 'update', path: `interactorStatus/${id}`, changes: [['typing', []]] })));
}

/**
 * Clients may send anything here, so a missing record or a value that isn't a list counts as
 * empty.
 */
const listIn = (record: Data | null, field: string): unknown[] => (Array.isArray(record?.[field]) ? record[field] : []);

const fieldsOf = (record: Data, fields: string[]): Data => Object.fromEntries(fields.map((field) => [field, record[field]]));

const saidTo = (subject: string): QuerySpec => ({
  collection: 'engagements',
  where: [{ field: 'subjectId', op: '==', value: subject }],
  order: [],
});

function personBehind(documents: Documents, uid: string) {
  const person = documents.read(`users/${uid}`);
  return { name: toldName(person) || 'Member', photo: person?.['photo'] ?? null };
}

/** Counts from scratch each time. */
function summaryOf(said: Data[]) {
  // Engagements without a reaction form a group under null, which is dropped here.
  const reactions = [...Map.groupBy(said, ({ reactionId }) => reactionId)].filter(([id]) => typeof id === 'string');
  return {
    reactionUids: Object.fromEntries(reactions.map(([id, of]) => [id, [...new Set(of.map(({ uid }) => uid))]])),
    reactionNumbers: Object.fromEntries(reactions.map(([id, of]) => [id, of.length])),
    comments: said.filter(({ comment }) => typeof comment === 'string').length,
  } satisfies EngagementSummaryRecord;
}
