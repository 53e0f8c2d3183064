import { isDeepStrictEqual } from 'node:util';
import { type Copied, copiesOf } from '#domain/copies';
import type { Condition, Data, Write } from '#domain/documents';
import { lastSegment } from '#domain/paths';
import { posMode } from '#domain/pos';
import { type RewardMessage, claimCost, earnedBy, programsPath, rulesFor } from '#domain/rewards';
import type { Business, Change, Documents } from '../business.ts';
import { successorOf } from '../merging/successor.ts';
import { joining, leaving } from '../segments/joining.ts';
import { earnedPath, stillOpen } from '../segments/opened.ts';
import { type EarningAct, actsOf, dueFrom, earningKinds } from './earning-records.ts';
import { type Award, awarding, programsOf, sumsOf } from './stamps.ts';
import { takenFrom, takenSince } from './taken.ts';

/** What a record has given by now. */
interface Earned {
  /** Present once there were stamps: for which storing of the record, null where that makes no difference. */
  time?: number | null;
  awards?: Award[];
  /** How much staff had taken from the person by then, as `takenSince` counts it. */
  since?: number;
  /** What wasn't taken back, since staff had taken it. If it is earned again, it doesn't come again. */
  gone?: Award[];
  /** The same for its groups. What was given before they were noted has a `time` only. */
  opened?: number | null;
  /** Without those in which the person was anyway. */
  groups?: string[];
  /** When its member stored it, for what the backend gives without being asked. */
  due?: number;
  /** What there is to say about what came by itself, until the app asks. */
  untold?: RewardMessage[] | null;
}

const ids = (list: unknown): string[] => (Array.isArray(list) ? list.filter((id) => typeof id === 'string' && id) : []);

/** A sale is stored within the hour in which it was made. One that comes back from the archive is older, and has earned. */
export const freshFor = 2 * 60 * 60 * 1000;

const rulesOf = (documents: Documents, acts: readonly EarningAct[]) => {
  const programs = programsOf(documents);
  return acts.flatMap((act) => rulesFor(programs, 'earner', act).map((rule) => ({ act, rule })));
};

export const messagesOf = (documents: Documents, acts: readonly EarningAct[]): RewardMessage[] =>
  rulesOf(documents, acts).flatMap(({ rule: { ui, uiMessage } }) => (ui && uiMessage ? [{ ui, uiMessage }] : []));

export const awardsFor = (documents: Documents, acts: readonly EarningAct[]): Award[] =>
  [
    ...rulesOf(documents, acts).map(({ act, rule }) => ({
      programId: rule.rewardProgramId,
      stamps: earnedBy(rule, act.times, act.answers),
    })),
    ...acts.flatMap(({ gives = [] }) =>
      gives.flatMap(({ programs, stamps }) => (stamps > 0 ? ids(programs).map((programId) => ({ programId, stamps })) : [])),
    ),
  ].filter(({ stamps }) => stamps >= 0 && stamps <= Number.MAX_SAFE_INTEGER);

const without = (awards: readonly Award[]): Award[] => awards.map(({ programId, stamps }) => ({ programId, stamps: -stamps }));

function noteOf(documents: Pick<Documents, 'read'>, uid: string, kindName: string, record: Data) {
  const id = `${kindName}-${record['id']}`;
  const path = `${earnedPath(uid)}/${id}`;
  return { id, path, note: (documents.read(path) ?? {}) as Earned };
}

/** What takes back all that has come with a record, or its stamps alone. Of one that is undone, the points that paid for it return. */
export function takingBack(business: Pick<Business, 'clock' | 'documents'>, uid: string, kindName: string, record: Data, all: boolean) {
  const { documents } = business;
  const { id, path, note } = noteOf(documents, uid, kindName, record);
  const { awards = [], groups = [], opened, since, gone = [] } = note;
  const { taken, writes } = takenSince(documents, uid, sumsOf(documents, awards), since);
  const back: Award[] = [...without(awards), ...taken];
  if (earningKinds[kindName]!.undone?.(record)) {
    const programs = programsOf(documents);
    for (const { programId, cost } of earningKinds[kindName]!.spent?.(record) ?? []) {
      const program = programs.find(({ id }) => id === successorOf(documents, programsPath, programId));
      if (program) back.push({ programId, stamps: claimCost(program, cost) });
    }
  }
  const stays = all ? stillOpen(documents, uid, groups, id) : groups;
  const lost = groups.filter((group) => !stays.includes(group));
  const left: Earned = { ...(!all && { opened, groups }), gone: [...gone, ...taken] };
  return [{ type: 'set', path, data: left } satisfies Write, ...writes, ...leaving(documents, uid, lost), ...awarding(business, uid, back)];
}

/** Gives what comes with a record, stamps and groups alike, once it is due, and takes it back when nothing comes of it. */
export function followEarnings(business: Business) {
  const { clock, documents, jobs } = business;

  /** Stamps come once, however often the record is changed. `may` is asked before anything is given. Gives what there is to say about it. */
  async function give(uid: string, kindName: string, record: Data, may?: () => boolean, isAsked = true): Promise<RewardMessage[]> {
    const kind = earningKinds[kindName]!;
    const due = dueFrom(kind, record);
    const isDue = (from: Date | null) => !!from && from <= clock.now();
    if (!isDue(due.opens)) return [];
    const { id, path, note } = noteOf(documents, uid, kindName, record);
    const stored = record[kind.renewed ?? ''];
    const time = stored instanceof Date ? stored.getTime() : null;
    const earns = isDue(due.earns);
    const acts = earns ? actsOf(kind, record, documents) : [];
    const hasEarned = note.time !== undefined;
    const hasOpened = [note.time, note.opened].includes(time);
    // the backend may have been faster than the app that asks
    if (hasOpened && (hasEarned || !earns)) {
      if (kind.waits || record['mode'] === posMode) return messagesOf(documents, acts);
      if (!isAsked || !note.untold) return [];
      await documents.write([{ type: 'merge', path, data: { untold: null } }]);
      return note.untold;
    }
    if (may?.() === false) return [];

    const writes: Write[] = [];
    const data: Earned = {};
    if (!hasOpened) {
      const wanted = ids(kind.groups?.(record, documents));
      const joined = joining(documents, uid, wanted);
      const groups = [...joined.map(({ path }) => lastSegment(path)), ...stillOpen(documents, uid, wanted, id)];
      writes.push(...joined);
      Object.assign(data, { opened: time, groups: [...new Set(groups)] });
    }
    if (earns && !hasEarned) {
      const now = clock.now();
      const earlier = (condition: Condition) => documents.query({ collection: earnedPath(uid), where: [condition], order: [] });
      if (acts.length && kind.counts && !kind.counts(record, earlier, now, documents)) acts.length = 0;
      const awards = [...awardsFor(documents, acts), ...without(note.gone ?? [])];
      const since = takenFrom(documents, uid).length;
      Object.assign(data, { time, awards, since, ...(acts.length && kind.mark?.(record, now, documents)) });
      writes.push(...awarding(business, uid, awards));
    }
    const messages = hasEarned ? [] : messagesOf(documents, acts);
    if (!isAsked && messages.length) data.untold = messages;
    await documents.write([{ type: 'merge', path, data }, ...writes]);
    return messages;
  }

  const takeBack = (uid: string, kindName: string, record: Data, all: boolean) =>
    documents.write(takingBack(business, uid, kindName, record, all));

  // As earlier versions have stored it
  const becomesDue = 'unpaid booking begins';
  const find = (kindName: Copied, id: string) => {
    const { business: path, archive } = copiesOf(kindName, { id });
    return documents.read(path) ?? documents.read(archive!);
  };
  const follow = async (kindName: Copied, record: Data) => {
    const id = record['id'];
    const { opens, earns } = dueFrom(earningKinds[kindName]!, record);
    const now = clock.now();
    const [at] = [opens, earns].filter((from) => from !== null && from > now);
    if (at) await jobs.schedule({ kind: becomesDue, key: id, at, data: { kindName, id } });
    await give(record['uid'], kindName, record);
  };
  jobs.handle(becomesDue, async ({ kindName, id }) => {
    const record = find(kindName, id);
    if (record && documents.read(`users/${record['uid']}`)) await follow(kindName, record);
  });

  for (const kindName of ['orders', 'bookings'] as const) {
    const kind = earningKinds[kindName]!;
    const { business: path, archive } = copiesOf(kindName, { id: '{id}' });
    for (const pattern of [path, archive!]) {
      const stateOf = (record: Data) => {
        const { opens, earns } = dueFrom(kind, record);
        return { undone: kind.undone!(record), opens: opens?.getTime(), earns: earns?.getTime() };
      };
      const concerns = ({ before, after, time }: Change) => {
        if (!after) return false;
        if (before) return !isDeepStrictEqual(stateOf(before), stateOf(after));
        if (!dueFrom(kind, after).opens) return false;
        const madeAt = kind.waits!.madeAt(after);
        const isNew = madeAt instanceof Date && time.getTime() - madeAt.getTime() < freshFor;
        return pattern === path && isNew && after['mode'] !== posMode;
      };
      const settle = async ({ before, after }: Change) => {
        const uid: unknown = after?.['uid'];
        if (!after || typeof uid !== 'string' || !documents.read(`users/${uid}`)) return;
        if (!before) return follow(kindName, after);
        const [was, now] = [stateOf(before), stateOf(after)];
        const loses = (what: 'opens' | 'earns') => {
          const [before, after] = [was[what], now[what]];
          if (before === undefined || after === undefined) return before !== after && after === undefined;
          // what is only moved stays given
          return before === 0 && after > clock.now().getTime();
        };
        if ((!was.undone && now.undone) || loses('opens')) await takeBack(uid, kindName, after, true);
        else if (loses('earns')) await takeBack(uid, kindName, after, false);
        if (was.opens !== now.opens || was.earns !== now.earns) await follow(kindName, after);
      };
      documents.react(`what undone ${pattern} have earned`, pattern, settle, concerns);
    }
  }

  // also if the till's connection breaks right after the sale
  for (const kindName of ['orders', 'bookings', 'forms']) {
    documents.react(
      `what the till's ${kindName} earn`,
      earningKinds[kindName]!.path('{uid}', '{id}'),
      async ({ params, after }) => {
        const uid: unknown = params['uid'] ?? after!['uid'];
        if (typeof uid === 'string') await give(uid, kindName, after!);
      },
      ({ before, after }) => !before && after?.['mode'] === posMode,
    );
  }

  return give;
}

export type Give = ReturnType<typeof followEarnings>;
