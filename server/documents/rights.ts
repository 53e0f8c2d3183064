/** Permissions: what each right in the access table means (authorization, roles, row-level security). */

import type { Condition, Data } from '#domain/documents';
import { isOtherApp } from '#domain/library/apps';
import { type NotificationRecord, isShownTo, receivedPath } from '#domain/notifications';
import { isOpenTo } from '#domain/rooms';
import { isManager, isRole, isStaff } from '#domain/roles';
import type { Caller } from '../business.ts';

/** The question that a right answers: may this caller do this with this document? */
export interface Situation {
  caller: Caller | null;
  /** Values of the placeholders in the row's path. For a query, the document's own id is unknown. */
  params: Record<string, string | undefined>;
  /** The record before and after a change. For a query: one record with the values that all results have. */
  records: Data[];
  read(path: string): Data | null;
  /** The groups that the caller was in when they asked. */
  groups(): readonly string[];
}

export interface Right {
  /** Ends the sentence "Only … may read this". */
  says: string;
  holds(situation: Situation): boolean;
  /** The right depends on the content of the record, so a change of the record can change it. */
  byRecord?: boolean;
  /** Whoever searches through all collections of a name has to ask for it themselves: what is found doesn't tell where more is. */
  byQuery?: boolean;
  /** A condition that limits a query to what this right covers. */
  narrow?(uid: string): Condition;
  /** There is no such condition: each result is checked. */
  picks?: boolean;
  /** Only these fields are visible. */
  fields?: readonly string[];
  /** The part of a record that this person may see, or null for nothing. Queries match against that part only. */
  part?(situation: Situation): Data | null;
  /** For a `part`: a text that is the same for all who see the same, and changes when they see something else. */
  asOf?(situation: Situation): string;
  /** Fields that are empty in a `part`. To a search it is as if it hadn't got them: also what isn't there tells something. */
  empties?: readonly string[];
  /** A `part` that searches through all collections of a name give, too. */
  inGroups?: boolean;
}

export type Row = [path: string, read: Right | Right[], create: Right | Right[], change: Right | Right[], remove: Right | Right[]];

/** A field that nobody reads back, in all records or in those `of` a kind. */
export interface Secret {
  field: string;
  of?(record: Data): boolean;
}

const isSelf = ({ caller, params }: Situation) => caller !== null && params['uid'] === caller.uid;
const callerIsStaff = ({ caller }: Situation) => caller !== null && isStaff(caller.roles);
const callerIsManager = ({ caller }: Situation) => caller !== null && isManager(caller.roles);

export const everyone: Right = { says: 'everybody', holds: () => true };
export const nobody: Right = { says: 'the system', holds: () => false };
export const member: Right = { says: 'members', holds: ({ caller }) => caller !== null };
export const staff: Right = { says: 'staff', holds: callerIsStaff };
export const manager: Right = { says: 'managers', holds: callerIsManager };

/** The document is below the person's own `users/{uid}`. */
export const self: Right = { says: 'the person it belongs to', holds: isSelf };

/** The record's `uid` is the person, before and after the change. */
export const owner = named('uid');
export const sender = named('senderUid');

function named(field: string): Right {
  return {
    says: 'the person it belongs to',
    byRecord: true,
    holds: ({ caller, records }) => caller !== null && records.every((record) => record[field] === caller.uid),
    narrow: (uid) => ({ field, op: '==', value: uid }),
  };
}

/** Members see only these fields. */
export const only = (...fields: string[]): Right => ({ ...member, fields });

/** The app of another installation, in whose name its staff use the library. */
export const otherApp: Right = { says: 'apps with a key', holds: ({ caller }) => isOtherApp(caller?.uid) };

/** The same for what it has offered itself. Who that was doesn't change (`server/maker/apps.ts`), so the record before tells it. */
export const offerer: Right = {
  says: 'the app that has offered it',
  holds: (situation) =>
    otherApp.holds(situation) && situation.records.slice(0, 1).every(({ appOriginId }) => appOriginId === situation.caller!.uid),
};

/** The person's own record, as long as it isn't marked as written by staff. */
export const selfAsMember: Right = {
  says: 'staff',
  holds: (situation) => isSelf(situation) && situation.records.every((record) => !record['staff']),
};

/** The person's own records except those marked `staffOnly`. A query has to ask for `staffOnly == false`. */
export const selfUnlessStaffs: Right = {
  says: 'staff',
  byRecord: true,
  holds: (situation) => isSelf(situation) && situation.records.every((record) => record['staffOnly'] === false),
};

/** Members join groups by themselves, if a guard finds them open. Roles are given by those who run the business, and "staff-…" groups are for staff. */
export const joins: Right = {
  says: 'managers',
  holds(situation) {
    const { group } = situation.params;
    if (isRole(group)) return callerIsManager(situation);
    return callerIsStaff(situation) || (isSelf(situation) && !group?.startsWith('staff-'));
  },
};

/** Everybody may leave, also a role of their own. */
export const leaves: Right = {
  says: 'managers',
  holds: (situation) => isSelf(situation) || (isRole(situation.params['group']) ? callerIsManager(situation) : callerIsStaff(situation)),
};

/** Rooms between two people are private. The others are open to whoever knows their address, so no search may tell it. */
const inRooms = (roomsOf: (situation: Situation) => unknown[]): Right => ({
  says: 'the people in this room',
  byRecord: true,
  byQuery: true,
  holds: (situation) => {
    const { caller } = situation;
    return caller !== null && roomsOf(situation).every((room) => typeof room === 'string' && isOpenTo(room, caller.uid));
  },
});

export const inRoom = inRooms(({ params }) => [params['room']]);

/** A query for all rooms has to ask for those in which the person takes part. It tells them when they were there themselves, too. */
export const ownRooms = (...fields: string[]): Right => ({
  says: inRoom.says,
  holds: ({ caller, params, records }) =>
    caller !== null && !params['room'] && records.every(({ participants }) => [participants].flat().includes(caller.uid)),
  asOf: ({ caller }) => caller!.uid,
  part: ({ caller, records: [record = {}] }) => ({
    ...Object.fromEntries(Object.entries(record).filter(([key]) => fields.includes(key))),
    lastSeen: [record['lastSeen'] ?? []].flat().filter((seen) => seen?.uid === caller!.uid),
  }),
});

export const hearsMessage = inRooms(({ records }) => records.map((record) => record['interactorId']));
export const posts: Right = { ...hearsMessage, holds: (situation) => sender.holds(situation) && hearsMessage.holds(situation) };

/** Reactions and comments are visible to whoever can read the message. */
const roomOf = (message: unknown, { read }: Situation): unknown => read(`interactions/${String(message)}`)?.['interactorId'];
export const hearsSubject: Right = { ...inRooms((situation) => [roomOf(situation.params['subject'], situation)]), byRecord: false };
export const hearsAnswer = inRooms((situation) => situation.records.map((record) => roomOf(record['subjectId'], situation)));
/** If the message was deleted, a guard refuses with a better text. */
const isGone = ({ records, read }: Situation) => !records.some((record) => read(`interactions/${String(record['subjectId'])}`));
export const answers: Right = {
  ...hearsAnswer,
  holds: (situation) => owner.holds(situation) && (isGone(situation) || hearsAnswer.holds(situation)),
};

/** News sent to everybody, to this person's location or segment, or to them alone. */
export const addressee: Right = {
  says: 'those whom it was sent to',
  byRecord: true,
  picks: true,
  holds({ caller, params, records, read }) {
    const own = caller && `users/${caller.uid}`;
    const activeLocation = own && read(own)?.['activeLocation'];
    const hasReceived = !!caller && !!params['id'] && !!read(`${receivedPath(caller.uid)}/${params['id']}`);
    return records.every((record) => {
      const group = record['groupId'];
      const groups = own && group && read(`${own}/groups/${group}`) ? [group] : [];
      return isShownTo(record as NotificationRecord, { activeLocation, groups, hasReceived });
    });
  },
};
