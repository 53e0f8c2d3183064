/*
 * Sets up what gives members stamps and groups on the server: three calls, the follow-up of sent
 * forms and the clean-up of leaderboards. Each call checks its input and works out what is due;
 * stamps and groups then reach the database as writes, either through `give` or in one
 * `documents.write`. One `Limits` counter and one `give` are shared with the code that follows
 * sent forms, so both ways of earning are slowed down together. The calls for members answer with
 * the messages to show, the one for staff with whether it was a repeat.
 */
import { posMode } from '#domain/pos';
import { type Write, newId } from '#domain/documents';
import { type RewardLogRecord, rewardLogsPath } from '#domain/rewards';
import { isStaff } from '#domain/roles';
import { toldName } from '#domain/user-records';
import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import { Limits, tooMany } from '../rate-limit.ts';
import { type Business, CallError } from '../business.ts';
import { groupsOf } from '../documents/groups-of.ts';
import { joining } from '../segments/joining.ts';
import { earnedPath } from '../segments/opened.ts';
import { earningKinds, isOpenFor, pressOn } from './earning-records.ts';
import { awardsFor, followEarnings, messagesOf } from './earnings.ts';
import { followSentForms } from './sent-forms.ts';
import { awarding } from './stamps.ts';
import { noteWhatIsTaken } from './taken.ts';

/**
 * The value becomes one segment of a document path, so a slash would lead to another document and
 * an empty string to a collection. Both end in a 400, as does what isn't a string.
 */
const idIn = (value: unknown): string => {
  if (typeof value === 'string' && value && !value.includes('/')) return value;
  throw new CallError(400, 'What was it done with?');
};

const ids = (list: unknown): string[] => (Array.isArray(list) ? list.filter((id) => typeof id === 'string' && id) : []);

/** For each member and element of a page, or kind of record of their own: more than thumbs do, far less than a script. */
const atOnce = { most: 10, minutes: 1 / 6 };

/**
 * Members write no balances, and join no closed groups. Their app tells what they have just stored or pressed, and they get
 * what that earns: once each time it was stored, and for each press.
 */
export function addRewards(business: Business) {
  const { clock, documents, functions } = business;
  // Keys start with the uid. A form told through "stored" counts under "uid forms", the same key
  // that `followSentForms` uses, so both draw on the same ten.
  const done = new Limits(clock);

  noteWhatIsTaken(business);
  const give = followEarnings(business);
  const slowDown = (key: string) => {
    if (!done.take(key, atOnce)) throw tooMany();
  };
  followSentForms(business, give, slowDown);

  // Only builds the write. The caller stores it together with the stamps, so that the log and the
  // balances tell the same.
  const logEntry = (uid: string, what: Pick<RewardLogRecord, 'program' | 'amount' | 'message'>, editorUid: string): Write => {
    const editor = documents.read(`users/${editorUid}`);
    const editorName = `${toldName(editor)} (${editor?.['email']})`.trim();
    const data = { ...what, id: newId(), time: clock.now(), editorUid, editorName } satisfies RewardLogRecord;
    return { type: 'set', path: `${rewardLogsPath(uid)}/${data.id}`, data };
  };

  functions.add(
    {
      path: 'stripeExpressApp/rewards/stored',
      who: 'member',
      async run({ caller, body }) {
        const uid = body['uid'] ? idIn(body['uid']) : caller!.uid;
        const id = idIn(body['id']);
        // `Object.hasOwn` keeps out names that every object inherits: "toString" gives null here
        // and not a function.
        const kind = Object.hasOwn(earningKinds, body['kind']) ? earningKinds[body['kind']]! : null;
        const path = kind?.path(uid, id) ?? '';
        const record = kind && documents.read(path);
        // A record belongs to somebody by lying below their own path, or by naming them in `uid`
        // where it lies in a shared collection.
        const isTheirs = path.startsWith(`users/${uid}/`) || record?.['uid'] === uid;
        if (!kind || !record || !isTheirs) throw new CallError(404, 'There is no such record.');

        const isOwn = uid === caller!.uid && !isStaff(caller!.roles);
        const isOfMember = path.startsWith('users/') && record['mode'] !== posMode;
        // Handed to `give` and not run here. False means that nothing is earned, while too many
        // tries throw.
        const may = () => {
          if (isOwn && !isOpenFor(documents, groupsOf(documents, uid), body['kind'], record)) return false;
          if (isOfMember) slowDown(`${uid} ${body['kind']}`);
          return true;
        };
        return { messages: await give(uid, body['kind'], record, may) };
      },
    },
    {
      path: 'stripeExpressApp/rewards/pressed',
      who: 'member',
      async run({ caller, body }) {
        const [uid, page, element] = [caller!.uid, String(body['page']), String(body['element'])];
        const { segment, asGuest } = body;
        const { earns, joins, place } = pressOn(documents, groupsOf(documents, uid), { page, element, segment, asGuest });
        // The key holds the place, so fourteen elements pressed at once all pass, but an eleventh
        // press on one of them within ten seconds doesn't.
        slowDown(`${uid} ${page} ${place}`);
        const groups = joining(documents, uid, [joins]);
        const acts = earns ? [{ assetType: 'content', assetId: page, subAssetId: element }] : [];
        await documents.write([...groups, ...awarding(business, uid, awardsFor(documents, acts))]);
        // Groups are read again after the write, so `isIn` includes the one just joined.
        return { messages: messagesOf(documents, acts), isIn: groupsOf(documents, uid).includes(String(segment)) };
      },
    },
    {
      path: 'stripeExpressApp/rewards/add',
      who: 'staff',
      async run({ caller, body }) {
        const [uid, stamps] = [idIn(body['uid']), body['stamps']];
        // Strings, NaN and infinity are refused without converting them. Negative numbers pass: -3
        // lowers the balances by three.
        if (!Number.isFinite(stamps)) throw new CallError(400, 'How many are they?');
        // apps of earlier versions name no try
        const tried = body['id'] ? `${earnedPath(uid)}/added-${idIn(body['id'])}` : null;
        if (tried && documents.read(tried)) return { isRepeated: true };
        const programs = ids(body['programs']);
        // A program named twice counts twice, as `sumsOf` adds them up: two stamps for ["a", "a"]
        // make four.
        const awards = programs.map((programId) => ({ programId, stamps }));
        const message = typeof body['message'] === 'string' && body['message'];
        const logs = message ? programs.map((program) => logEntry(uid, { program, amount: stamps, message }, caller!.uid)) : [];
        // Goes into the same write as the stamps, so that a repeated try finds it and stops above.
        // It has no `due`, so the reaction to sent forms passes over it.
        const note: Write[] = tried ? [{ type: 'set', path: tried, data: { time: clock.now() } }] : [];
        await documents.write([...note, ...awarding(business, uid, awards), ...logs]);
        return { isRepeated: false };
      },
    },
  );

  afterAccountDeleted(business, 'leaderboards without a deleted person', async (uid) => {
    // Searches the leaderboards of all programs at once, by the `uid` that `awarding` puts into
    // each entry.
    const entries = documents.paths({ collection: 'leaderboard', group: true, where: [{ field: 'uid', op: '==', value: uid }], order: [] });
    await documents.write(entries.map((path) => ({ type: 'delete', path })));
  });
}
