import { copiesOf } from '#domain/copies';
import { posMode } from '#domain/pos';
import { type Data, type Write, newId } from '#domain/documents';
import { type RewardLogRecord, claimCost, earnedBy, rewardLogsPath, rulesFor } from '#domain/rewards';
import { fullName } from '#domain/user-records';
import { afterAccountDeleted } from '../accounts/after-account-deleted.ts';
import { Limits } from '../accounts/limits.ts';
import { tooMany } from '../accounts/routes.ts';
import { type Business, CallError } from '../business.ts';
import type { Sold } from '../sales/guard-copies.ts';
import { joining } from '../segments/joining.ts';
import { type EarningAct, actsOf, groupOfPress, earningKinds } from './earning-records.ts';
import { type Award, awarding, programsOf } from './stamps.ts';

const idIn = (value: unknown): string => {
  if (typeof value === 'string' && value && !value.includes('/')) return value;
  throw new CallError(400, 'What was it done with?');
};

const ids = (list: unknown): string[] => (Array.isArray(list) ? list.filter((id) => typeof id === 'string' && id) : []);

/** For each member and page, or kind of record of their own: more than thumbs do, far less than a script. */
const atOnce = { most: 10, minutes: 1 / 6 };

/**
 * Members write no balances, and join no closed groups. Their app tells what they have just stored or pressed, and they get
 * what that earns: once each time it was stored, and for each press.
 */
export function addRewards(business: Business) {
  const { clock, documents, functions } = business;
  const done = new Limits(clock);

  const rulesOf = (deeds: readonly EarningAct[]) => {
    const programs = programsOf(documents);
    return deeds.flatMap((deed) => rulesFor(programs, 'earner', deed).map((rule) => ({ deed, rule })));
  };
  const messagesOf = (deeds: readonly EarningAct[]) =>
    rulesOf(deeds).flatMap(({ rule: { ui, uiMessage } }) => (ui && uiMessage ? [{ ui, uiMessage }] : []));

  const awardsFor = (deeds: readonly EarningAct[]): Award[] =>
    [
      ...rulesOf(deeds).map(({ deed, rule }) => ({ programId: rule.rewardProgramId, stamps: earnedBy(rule, deed.times, deed.answers) })),
      ...deeds.flatMap(({ gives = [] }) =>
        gives.flatMap(({ programs, stamps }) => (stamps > 0 ? ids(programs).map((programId) => ({ programId, stamps })) : [])),
      ),
    ].filter(({ stamps }) => stamps >= 0 && stamps <= Number.MAX_SAFE_INTEGER);

  const notePath = (uid: string, kindName: string, id: string) => `users/${uid}/earned/${kindName}-${id}`;

  /** Once each time that the record was stored. */
  const earnOnce = async (uid: string, kindName: string, record: Data, ranked: boolean, limit?: () => void) => {
    const kind = earningKinds[kindName]!;
    const noted = notePath(uid, kindName, record['id']);
    const time = record[kind.renewed ?? ''];
    const data: Data = { time: time instanceof Date ? time.getTime() : null };
    if (kind.undone?.(record)) return { messages: [] };
    const deeds = actsOf(kind, record, documents);
    // the counter's sales have earned by the time at which staff hear of it
    if (documents.read(noted)?.['time'] === data['time']) return { messages: record['mode'] === posMode ? messagesOf(deeds) : [] };
    limit?.();
    const groups = joining(documents, uid, kind.groups?.(record, documents) ?? []);
    const awards = awardsFor(deeds);
    const note: Write = { type: 'set', path: noted, data: { ...data, awards, ranked } };
    await documents.write([note, ...groups, ...awarding(business, uid, awards, ranked)]);
    return { messages: messagesOf(deeds) };
  };

  // nobody collects points with what they call off again
  for (const [kindName, { undone, spent }] of Object.entries(earningKinds)) {
    if (!undone) continue;
    const { business: path, archive } = copiesOf(kindName as Sold, { id: '{id}' });
    for (const pattern of [path, archive!]) {
      documents.react(`what undone ${pattern} have earned`, pattern, async ({ params, before, after }) => {
        const uid: unknown = after?.['uid'];
        if (!before || !after || undone(before) || !undone(after) || typeof uid !== 'string' || !documents.read(`users/${uid}`)) return;
        const noted = notePath(uid, kindName, params['id']!);
        const { awards = [], ranked = false } = documents.read(noted) ?? {};
        const programs = programsOf(documents);
        const back: Award[] = [
          ...(awards as Award[]).map(({ programId, stamps }) => ({ programId, stamps: -stamps })),
          ...(spent?.(after) ?? []).flatMap(({ programId, cost }) => {
            const program = programs.find(({ id }) => id === programId);
            return program ? [{ programId, stamps: claimCost(program, cost) }] : [];
          }),
        ];
        if (back.length)
          await documents.write([{ type: 'merge', path: noted, data: { awards: [] } }, ...awarding(business, uid, back, ranked)]);
      });
    }
  }

  // also if the counter's connection breaks right after the sale
  for (const kind of ['orders', 'bookings', 'forms']) {
    documents.react(`what the counter's ${kind} earn`, earningKinds[kind]!.path('{uid}', '{id}'), async ({ params, before, after }) => {
      const uid: unknown = params['uid'] ?? after?.['uid'];
      if (!before && after?.['mode'] === posMode && typeof uid === 'string') await earnOnce(uid, kind, after, false);
    });
  }

  const logEntry = (uid: string, what: Pick<RewardLogRecord, 'program' | 'amount' | 'message'>, editorUid: string): Write => {
    const { firstName, lastName, email } = documents.read(`users/${editorUid}`) ?? {};
    const editorName = `${fullName({ firstName, lastName })} (${email})`.trim();
    const data = { ...what, id: newId(), time: clock.now(), editorUid, editorName } satisfies RewardLogRecord;
    return { type: 'set', path: `${rewardLogsPath(uid)}/${data.id}`, data };
  };

  functions.add(
    {
      path: 'stripeExpressApp/rewards/stored',
      who: 'member',
      run({ caller, body }) {
        const uid = body['uid'] ? idIn(body['uid']) : caller!.uid;
        const id = idIn(body['id']);
        const kind = Object.hasOwn(earningKinds, body['kind']) ? earningKinds[body['kind']]! : null;
        const path = kind?.path(uid, id) ?? '';
        const record = kind && documents.read(path);
        const isTheirs = path.startsWith(`users/${uid}/`) || record?.['uid'] === uid;
        if (!kind || !record || !isTheirs) throw new CallError(404, 'There is no such record.');

        const isOfMember = path.startsWith('users/') && record['mode'] !== posMode;
        const limit = () => {
          if (isOfMember && !done.take(`${uid} ${body['kind']}`, atOnce)) throw tooMany();
        };
        return earnOnce(uid, body['kind'], record, uid === caller!.uid, limit);
      },
    },
    {
      path: 'stripeExpressApp/rewards/pressed',
      who: 'member',
      async run({ caller, body }) {
        const [uid, page, element] = [caller!.uid, String(body['page']), String(body['element'])];
        if (!done.take(`${uid} ${page}`, atOnce)) throw tooMany();
        const groups = joining(documents, uid, [groupOfPress(documents, page, element)]);
        const deeds = [{ assetType: 'content', assetId: page, subAssetId: element }];
        await documents.write([...groups, ...awarding(business, uid, awardsFor(deeds), true)]);
        return { messages: messagesOf(deeds) };
      },
    },
    {
      path: 'stripeExpressApp/rewards/add',
      who: 'staff',
      async run({ caller, body }) {
        const [uid, stamps] = [idIn(body['uid']), body['stamps']];
        if (!Number.isFinite(stamps)) throw new CallError(400, 'How many are they?');
        const programs = ids(body['programs']);
        const awards = programs.map((programId) => ({ programId, stamps }));
        const message = typeof body['message'] === 'string' && body['message'];
        const logs = message ? programs.map((program) => logEntry(uid, { program, amount: stamps, message }, caller!.uid)) : [];
        await documents.write([...awarding(business, uid, awards, uid === caller!.uid), ...logs]);
      },
    },
  );

  afterAccountDeleted(business, 'leaderboards without a deleted person', async (uid) => {
    const entries = documents.paths({ collection: 'leaderboard', group: true, where: [{ field: 'uid', op: '==', value: uid }], order: [] });
    await documents.write(entries.map((path) => ({ type: 'delete', path })));
  });
}
