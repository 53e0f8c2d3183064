/*
 * Tries out chat rooms, messages, reactions and their counts on a test business. Clients connected
 * as certain people write and ask, while the business's own documents show what was really stored.
 * Each test gets its own people and gives them up at its end through `await using`. Counts are
 * written by a reaction after the engagement itself, so tests wait for documents.settled() before
 * they compare them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as pause } from 'node:timers/promises';
import { arrayRemove, arrayUnion, type Data } from '#domain/documents';
import { roomOfTwo } from '#domain/rooms';
import { testBusiness } from '../../tests/business.ts';

/**
 * assert.rejects compares just the properties given here, so the wording of a refusal can change
 * without breaking a test.
 */
const denied = { code: 'denied' };
/**
 * The time that clients send. It lies in 1970, so it can't be mistaken for one that the backend
 * has set.
 */
const long = new Date(0);

/** Three members and one of the staff, and what they do. */
async function people() {
  const business = await testBusiness();
  const { documents } = business;
  const [anna, ben, cleo, sam] = [
    await business.member(),
    await business.member(),
    await business.member(),
    await business.member('staff'),
  ];
  // Anna alone gets a name and a photo. The lower case matters, as a later test expects "Anna
  // Bell"; Ben stays without a name and appears as "Member".
  const names = { firstName: 'anna', lastName: 'bell', photo: '/anna.jpg' };
  await documents.write([
    { type: 'merge', path: `users/${anna.uid}`, data: names },
    { type: 'set', path: 'interactorConfigs/chat', data: {} },
  ]);
  const [asAnna, asBen, asCleo, asSam] = [anna, ben, cleo, sam].map((person) => business.connect(person).business);
  // The uid that is sent is separate from the connection, so a test can write in the name of
  // somebody else. `more` comes last and can replace any field.
  const post = (by: typeof asAnna, { uid }: typeof anna, interactorId: string, id: string, more: Data = {}) =>
    by!.doc(`interactions/${id}`).set({ id: null, interactorId, senderUid: uid, text: id, time: long, ...more });
  // Reaction, comment and share are null unless given, and null counts as neither a reaction nor a
  // comment in the summary.
  const say = (by: typeof asAnna, { uid }: typeof anna, subjectId: string, id: string, more: Data) =>
    by!.doc(`engagements/${id}`).set({ subjectId, uid, reactionId: null, comment: null, share: null, createdAt: long, ...more });
  const count = (subject: string) => documents.read(`engagementSummary/${subject}`);
  return { ...business, anna, ben, cleo, sam, asAnna: asAnna!, asBen: asBen!, asCleo: asCleo!, asSam: asSam!, post, say, count };
}

test('what two people say to each other is theirs, and everything else is open to all members', async () => {
  await using its = await people();
  const { anna, ben, cleo, asAnna, asBen, asCleo, asSam, post, say, documents } = its;
  const closed = roomOfTwo(ben.uid, anna.uid);
  // All three ids contain a comma, but just the first is made of two members' ids. The other two
  // resemble it and must stay open to members.
  for (const [room, message] of [
    [closed, 'secret'],
    ['yoga,monday', 'open'],
    [`${anna.uid},monday`, 'odd'],
  ] as const) {
    await asAnna.doc(`interactorStatus/${room}`).set({ name: room, participants: [anna.uid, ben.uid], typing: [], lastSeen: [] });
    await post(asAnna, anna, room, message);
    await say(asBen, ben, message, `like-${message}`, { reactionId: 'like', share: false });
    await say(asBen, ben, message, `comment-${message}`, { comment: 'Yes' });
  }
  await documents.settled();

  /** What somebody gets of a room, in every way of asking for it. */
  const seenBy = async (database: typeof asCleo, room: string, message: string) => {
    // The keys are what seenBy returns, in this order, so the expected lists below have to follow
    // it.
    const ways: Record<string, () => Promise<unknown>> = {
      state: () => database.doc(`interactorStatus/${room}`).get(),
      'list of states': () => database.collection('interactorStatus').where('participants', 'array-contains', anna.uid).get(),
      message: () => database.doc(`interactions/${message}`).get(),
      messages: () => database.collection('interactions').where('interactorId', '==', room).get(),
      'messages anywhere': () => database.collectionGroup('interactions').where('interactorId', '==', room).get(),
      reaction: () => database.doc(`engagements/like-${message}`).get(),
      comment: () => database.doc(`engagements/comment-${message}`).get(),
      engagements: () => database.collection('engagements').where('subjectId', '==', message).get(),
      'engagements anywhere': () => database.collectionGroup('engagements').where('subjectId', '==', message).get(),
      counts: () => database.doc(`engagementSummary/${message}`).get(),
      'all counts': () => database.collection('engagementSummary').get(),
      'counts anywhere': () => database.collectionGroup('engagementSummary').where('id', '==', message).get(),
    };
    const seen: string[] = [];
    for (const [way, ask] of Object.entries(ways)) {
      // A refusal turns into undefined, as assert.equal returns nothing, while an error with
      // another code fails the test and names the way. An empty list counts as unseen too, so it
      // looks the same as a refusal.
      const answer = await ask().catch((error) => assert.equal(error.code, 'denied', way));
      if (Array.isArray(answer) ? answer.length > 0 : answer) seen.push(way);
    }
    return seen;
  };
  // 'list of states' is missing because it asks for Anna's rooms, which she alone gets to see
  // here. 'all counts' is in no expected list: asking for the counts of every message at once
  // gives nobody here anything.
  const byMembers = ['state', 'message', 'messages', 'messages anywhere', 'reaction', 'comment', 'engagements', 'engagements anywhere'];
  const all = [...byMembers, 'counts', 'counts anywhere'];
  assert.deepEqual(await seenBy(asBen, closed, 'secret'), all);
  assert.deepEqual(await seenBy(asAnna, closed, 'secret'), [all[0], 'list of states', ...all.slice(1)]);
  assert.deepEqual(await seenBy(asCleo, closed, 'secret'), []);
  // A connection without a person gets nothing, not even from a room that is open to members.
  assert.deepEqual(await seenBy(its.connect().business, 'yoga,monday', 'open'), []);
  for (const [room, message] of [
    ['yoga,monday', 'open'],
    [`${anna.uid},monday`, 'odd'],
  ] as const) {
    assert.deepEqual(await seenBy(asCleo, room, message), all);
  }

  // The attempts are functions, so that each one starts only when the loop gets to it and its
  // rejection is awaited there.
  const attempts: [string, () => Promise<unknown>][] = [
    ['speak', () => post(asCleo, cleo, closed, 'in')],
    ['speak as another', () => post(asCleo, anna, 'everybody', 'as')],
    ['speak in no room', () => asCleo.doc('interactions/none').set({ senderUid: cleo.uid, participants: [cleo.uid] })],
    ['react', () => say(asCleo, cleo, 'secret', 'in', { reactionId: 'like' })],
    ['react as another', () => say(asCleo, anna, 'open', 'as', { reactionId: 'like' })],
    ['react to nothing', () => say(asCleo, cleo, 'gone', 'in', { reactionId: 'like' })],
    ['join', () => asCleo.doc(`interactorStatus/${closed}`).merge({ participants: arrayUnion(cleo.uid) })],
    ['join as staff', () => asSam.doc(`interactorStatus/${closed}`).merge({ participants: arrayUnion(its.sam.uid) })],
    ['delete a message', () => asCleo.doc('interactions/open').delete()],
    ['change a message', () => asSam.doc('interactions/open').update({ text: 'Something else' })],
    ['delete a comment', () => asCleo.doc('engagements/comment-open').delete()],
    ['change a comment', () => asSam.doc('engagements/comment-open').update({ comment: 'No' })],
    ['count', () => asAnna.doc('engagementSummary/open').set({ comments: 100 })],
    ['close a room', () => asAnna.doc('interactorStatus/yoga,monday').delete()],
  ];
  for (const [what, attempt] of attempts) await assert.rejects(attempt, denied, what);

  // Access to the room must not depend on both accounts still being there.
  await its.business.accounts.delete(ben.uid);
  assert.deepEqual(await seenBy(asCleo, closed, 'secret'), [], 'also when one of them is gone');

  // Whoever deletes a message can't take what was said to it elsewhere.
  await asAnna.doc('interactions/secret').delete();
  // The message is gone, but engagements with its id as subjectId are still stored, and as long as
  // they are, the id can't be used for a new message.
  await assert.rejects(post(asAnna, anna, 'everybody', 'secret'), denied);
  // The guard deletes the summary together with the message, and the counting skips messages that
  // no longer exist.
  assert.equal(documents.read('engagementSummary/secret'), null);
  // Staff may delete what they were not allowed to change above; a refusal would reject here and
  // fail the test.
  for (const path of ['interactions/open', 'engagements/comment-odd']) await asSam.doc(path).delete();
});

test('who said it, when and where comes from the backend, and stays', async () => {
  await using its = await people();
  const { anna, ben, asAnna, asBen, post, say, documents, clock } = its;
  // Messages and engagements use different names for author and picture. This has both pairs, so
  // it fits either kind.
  const forged = { senderName: 'Sam Staff', senderProfileImage: '/sam.jpg', displayName: 'sam staff', profileImage: '/sam.jpg' };
  // The test clock stands still between the writes, yet their times must differ and keep their
  // order: the first message gets this time, the second one a millisecond more, the comment two.
  const now = clock.now().getTime();
  await post(asAnna, anna, 'everybody', 'first', forged);
  await post(asBen, ben, 'everybody', 'second', forged);
  await say(asAnna, anna, 'first', 'comment', { comment: 'Hello', ...forged });
  // Runs before and after the edits with the same expectations, so whatever an edit changed in
  // these fields would show. The partial comparison ignores other fields such as the text, which
  // is why that is compared separately at the end.
  const check = () => {
    const message = { interactorId: 'everybody', senderUid: anna.uid, senderName: 'Anna Bell', senderProfileImage: '/anna.jpg' };
    assert.partialDeepStrictEqual(documents.read('interactions/first'), { ...message, time: new Date(now) });
    assert.partialDeepStrictEqual(documents.read('interactions/second'), {
      senderName: 'Member',
      senderProfileImage: null,
      time: new Date(now + 1),
    });
    const said = { subjectId: 'first', uid: anna.uid, displayName: 'Anna Bell', profileImage: '/anna.jpg', reactionId: null };
    assert.partialDeepStrictEqual(documents.read('engagements/comment'), { ...said, createdAt: new Date(now + 2) });
  };
  check();
  // A time set anew by an edit would now be a day off and fail the second check.
  clock.move({ days: 1 });
  // The edit isn't refused as a whole. The forged fields and the other room fall back to what was
  // stored, and the new text gets through.
  await asAnna.doc('interactions/first').update({ ...forged, interactorId: roomOfTwo(anna.uid, ben.uid), time: long, text: 'Hi' });
  // The comment was made without a reaction, and the `like` sent here must not be added later.
  await asAnna.doc('engagements/comment').merge({ ...forged, subjectId: 'second', reactionId: 'like', createdAt: long, comment: 'Hi' });
  check();
  assert.deepEqual([documents.read('interactions/first')!['text'], documents.read('engagements/comment')!['comment']], ['Hi', 'Hi']);
});

test('counts are what is stored, whatever was counted before', async () => {
  await using its = await people();
  const { anna, ben, asAnna, asBen, post, say, count, documents } = its;
  await post(asAnna, anna, 'everybody', 'm');
  await post(asAnna, anna, 'everybody', 'other');
  await say(asAnna, anna, 'm', 'a', { reactionId: 'like' });
  await documents.settled();
  // Puts in wrong counts once the first real count is done. Adding to them would lead to more than
  // 40 likes instead of the 3 expected below.
  await documents.write([{ type: 'set', path: 'engagementSummary/m', data: { reactionNumbers: { like: 40 }, comments: 40 } }]);
  await say(asBen, ben, 'm', 'b', { reactionId: 'like' });
  // A second like by Ben under another id: the number of likes becomes 3, but he is listed once
  // among those who like it.
  await say(asBen, ben, 'm', 'b2', { reactionId: 'like' });
  // Assigning this key to a plain object would set its prototype and lose the reaction, so it
  // shows whether the summary stores it as an ordinary key.
  await say(asBen, ben, 'm', 'c', { reactionId: '__proto__' });
  await say(asBen, ben, 'm', 'd', { comment: 'Yes' });
  // Belongs to another message and must not appear in the counts of `m`; at the end it is the one
  // like that remains.
  await say(asBen, ben, 'other', 'e', { reactionId: 'like' });
  await documents.settled();
  const { reactionUids, reactionNumbers, comments } = count('m')!;
  // Compared as entries, because `__proto__` written in an object literal would set the prototype
  // rather than a key.
  assert.deepEqual(Object.entries(reactionUids), [
    ['like', [anna.uid, ben.uid]],
    ['__proto__', [ben.uid]],
  ]);
  assert.deepEqual([Object.entries(reactionNumbers), comments], [[['like', 3], ['__proto__', 1]], 1]); // prettier-ignore

  await asBen.batch().delete('engagements/b').delete('engagements/b2').delete('engagements/c').delete('engagements/d').commit();
  // With the last engagement gone, the summary has to stay as a record with empty maps and a zero,
  // rather than keep its last counts.
  await asAnna.doc('engagements/a').delete();
  await documents.settled();
  assert.deepEqual(count('m'), { id: 'm', reactionUids: {}, reactionNumbers: {}, comments: 0 });
  assert.deepEqual(count('other')!['reactionNumbers'], { like: 1 });
});

test('a room has whoever came first, and everybody tells about themselves only', async () => {
  await using its = await people();
  const { anna, ben, cleo, asAnna, asBen, asCleo, documents, clock } = its;
  const state = () => documents.read('interactorStatus/r')!;
  const fresh = { name: 'Chat', typing: [], lastSeen: [], interactorConfig: 'chat' };
  // Anna claims all three people for the new room, but may enter only herself.
  const both = [anna, ben, cleo].map(({ uid }) => uid);
  // Whoever is second finds the room there and is added to its list instead of replacing it. Which
  // of the two that is isn't certain, hence the sorting below.
  await Promise.all([
    asAnna.doc('interactorStatus/r').set({ ...fresh, participants: both }),
    asBen.doc('interactorStatus/r').set({ ...fresh, participants: [ben.uid] }),
  ]);
  assert.deepEqual(state()['participants'].toSorted(), [anna.uid, ben.uid].sort(), 'two who come at once meet in one room');

  // Somebody's screen may be behind.
  const old = { participants: [cleo.uid], typing: [anna.uid, cleo.uid], lastSeen: [{ uid: cleo.uid, time: long }, { uid: anna.uid, time: long }] }; // prettier-ignore
  await asCleo.doc('interactorStatus/r').merge(old);
  // Ben leaves with the empty list, without removing Anna or Cleo. His typing mark goes behind
  // Cleo's, the new name is accepted, and the room keeps `chat` because there is no config called
  // `none`.
  await asBen.doc('interactorStatus/r').update({ participants: [], typing: [ben.uid], name: 'Friends', interactorConfig: 'none' });
  assert.deepEqual(state(), {
    ...fresh,
    id: 'r',
    name: 'Friends',
    participants: state()['participants'].filter((uid: string) => uid !== ben.uid),
    typing: [cleo.uid, ben.uid],
    lastSeen: [{ uid: cleo.uid, time: clock.now() }],
  });
  // The comparison above takes the participants from the state itself, so it shows no more than
  // that Ben is gone. This one says who is left.
  assert.deepEqual(state()['participants'].toSorted(), [anna.uid, cleo.uid].sort());

  const roomsOf = (by: typeof asAnna, { uid }: typeof anna) =>
    by.collection('interactorStatus').where('participants', 'array-contains', uid).get();
  // The old time that Anna sends is replaced by the current one. Now the room stores two entries,
  // hers and Cleo's.
  await asAnna.doc('interactorStatus/r').update({ lastSeen: [{ uid: anna.uid, time: long }] });
  for (const [by, person] of [
    [asAnna, anna],
    [asCleo, cleo],
  ] as const)
    // prettier-ignore
    assert.deepEqual(
      (await roomsOf(by, person)).map(({ lastSeen }) => lastSeen),
      [[{ uid: person.uid, time: clock.now() }]],
      'a list tells everybody when they were there, and nobody else',
    );
  // Asking for the rooms of another person is refused outright instead of giving an empty list.
  await assert.rejects(roomsOf(asBen, anna), denied);

  // The id of a room for two names both people, so Anna takes part from the start although Cleo
  // opens it and sends only herself.
  const two = roomOfTwo(cleo.uid, anna.uid);
  await asCleo.doc(`interactorStatus/${two}`).set({ ...fresh, participants: [cleo.uid] });
  assert.deepEqual((await asAnna.doc(`interactorStatus/${two}`).get())!['participants'], two.split(','));
});

test('a typing mark ends with the connection, and with the person on it', async () => {
  await using its = await people();
  const { anna, ben, asBen, documents } = its;
  const room = 'interactorStatus/r';
  // Marks disappear some time after a connection ends, with no promise to wait for, so this looks
  // again every few milliseconds for up to five seconds. The assertion after the loop then fails
  // with the actual list.
  const until = async (typing: string[]) => {
    for (const end = Date.now() + 5000; Date.now() < end; await pause(5)) if (`${documents.read(room)!['typing']}` === `${typing}`) return;
    assert.deepEqual(documents.read(room)!['typing'], typing);
  };
  const marks = { name: null, participants: [], typing: [ben.uid], lastSeen: [] };
  // Ben's connection stays open throughout, so his mark has to outlast both times that Anna's is
  // removed.
  await asBen.doc(room).set(marks);
  let token: string | null = anna.token;
  // Anna is connected twice. The phone reads its token through a getter, so setting the variable
  // to null later takes it away from this connection, while the desktop keeps its own.
  const [phone, desktop] = [its.connect({ ...anna, get token() { return token!; } }), its.connect(anna)]; // prettier-ignore
  await phone.business.doc(room).update({ typing: arrayUnion(anna.uid) });
  // A write from the second connection that doesn't touch the typing list must leave the mark from
  // the phone in place.
  await desktop.business.doc(room).update({ interactorConfig: 'chat' });
  await until([ben.uid, anna.uid]);
  token = null;
  // The person leaves the phone while the connection isn't closed. The mark has to go although
  // Anna is still connected on the desktop.
  phone.accountChanged(null);
  await until([ben.uid]);

  await desktop.business.doc(room).update({ typing: arrayUnion(anna.uid) });
  desktop.close();
  await until([ben.uid]);
  await asBen.doc(room).update({ typing: arrayRemove(ben.uid) });
  await until([]);
});
