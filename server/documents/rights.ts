import type { Condition, Data } from '#domain/documents';
import { type NotificationRecord, isShownTo } from '#domain/notifications';
import { isOpenTo } from '#domain/rooms';
import { roleIds, isManager, isStaff } from '#domain/roles';
import type { Caller } from '../business.ts';

/** Somebody wants to do something with a document. */
export interface Situation {
  caller: Caller | null;
  /** The parts of the path that the row leaves open. Of a query's documents, the last one isn't known. */
  params: Record<string, string | undefined>;
  /** The record before and after a change, or what a query says about every record that it finds. */
  records: Data[];
  read(path: string): Data | null;
}

export interface Right {
  /** Ends the sentence "Only … may read this". */
  says: string;
  holds(situation: Situation): boolean;
  /** Depends on what the record holds, so it can change with it. */
  byRecord?: boolean;
  /** Makes a query find only what this right covers. */
  narrow?(uid: string): Condition;
  /** No condition says what this right covers, so each record that a query finds is looked at. */
  picks?: boolean;
  /** Gives these fields only. */
  fields?: readonly string[];
  /** What somebody may see of the one record, where that isn't the same of all; null for nothing. They find what this part of it matches. */
  part?(situation: Situation): Data | null;
  /** Another text once that has changed by more than the record itself. */
  asOf?(situation: Situation): string;
}

export type Row = [path: string, read: Right | Right[], create: Right | Right[], change: Right | Right[], remove: Right | Right[]];

const isSelf = ({ caller, params }: Situation) => caller !== null && params['uid'] === caller.uid;
const callerIsStaff = ({ caller }: Situation) => caller !== null && isStaff(caller.roles);
const callerIsManager = ({ caller }: Situation) => caller !== null && isManager(caller.roles);
const isRole = (group: string | undefined) => roleIds.some((role) => role === group);

export const everyone: Right = { says: 'everybody', holds: () => true };
export const nobody: Right = { says: 'the system', holds: () => false };
export const member: Right = { says: 'members', holds: ({ caller }) => caller !== null };
export const staff: Right = { says: 'staff', holds: callerIsStaff };
export const manager: Right = { says: 'managers', holds: callerIsManager };

/** The document lies under the person's own `users/{uid}`. */
export const self: Right = { says: 'the person it belongs to', holds: isSelf };

/** The record names the person it belongs to, and goes on doing so. */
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

/** Members see nothing but these fields. */
export const only = (...fields: string[]): Right => ({ ...member, fields });

/** Nobody speaks as staff who isn't. */
export const selfAsMember: Right = {
  says: 'staff',
  holds: (situation) => isSelf(situation) && situation.records.every((record) => !record['staff']),
};

/** Some of what lies under a member's record concerns staff alone. Who asks for a list says that they want the rest. */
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

/** A room between two people is theirs. */
const inRooms = (roomsOf: (situation: Situation) => unknown[]): Right => ({
  says: 'the people in this room',
  byRecord: true,
  holds: (situation) => {
    const { caller } = situation;
    return caller !== null && roomsOf(situation).every((room) => typeof room === 'string' && isOpenTo(room, caller.uid));
  },
});

const stateOfRoom = inRooms(({ params }) => [params['room']]);
/** Who asks for all rooms gets those that they take part in. */
export const inRoom: Right = {
  ...stateOfRoom,
  holds: (situation) =>
    situation.params['room']
      ? stateOfRoom.holds(situation)
      : situation.records.every((record) => isAmong(record['participants'], situation)),
};
const isAmong = (people: unknown, { caller }: Situation) => caller !== null && Array.isArray(people) && people.includes(caller.uid);

export const hearsMessage = inRooms(({ records }) => records.map((record) => record['interactorId']));
export const posts: Right = { ...hearsMessage, holds: (situation) => sender.holds(situation) && hearsMessage.holds(situation) };

/** What is said to a message is for those who may read it. It stays in its room, so they stay the same. */
const roomOf = (message: unknown, { read }: Situation): unknown => read(`interactions/${String(message)}`)?.['interactorId'];
export const hearsSubject: Right = { ...inRooms((situation) => [roomOf(situation.params['subject'], situation)]), byRecord: false };
export const hearsAnswer = inRooms((situation) => situation.records.map((record) => roomOf(record['subjectId'], situation)));
/** A guard says it when the message was deleted. */
const isGone = ({ records, read }: Situation) => !records.some((record) => read(`interactions/${String(record['subjectId'])}`));
export const answers: Right = {
  ...hearsAnswer,
  holds: (situation) => owner.holds(situation) && (isGone(situation) || hearsAnswer.holds(situation)),
};

/** What has gone to everybody, also to guests, or to a location or segment of theirs. */
export const addressee: Right = {
  says: 'those whom it was sent to',
  byRecord: true,
  picks: true,
  holds({ caller, records, read }) {
    const own = caller && `users/${caller.uid}`;
    const activeLocation = own && read(own)?.['activeLocation'];
    return records.every((record) => {
      const group = record['groupId'];
      const groups = own && group && read(`${own}/groups/${group}`) ? [group] : [];
      return isShownTo(record as NotificationRecord, { activeLocation, groups });
    });
  },
};
