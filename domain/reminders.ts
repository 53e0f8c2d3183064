/** Reminders and recurring notes, also the steps of automations. */

import type { Data } from './documents.ts';
import { type CustomerNoteRecord, newNote } from './notes.ts';
import { type Schedule, isSchedule } from './schedule.ts';
import { textOf } from './encoding.ts';

/** The ways on which a reminder does something, as automations name them in `adaptivePriorities`. Each has a flag in the record. */
export const channels = ['push', 'email', 'sms', 'task', 'webhook', 'grouper'] as const;
export type Channel = (typeof channels)[number];

/** Rate limit for text messages that members write to themselves. */
export const ownTextsADay = 3;

/** So many reminders and recurring notes a member may have waiting: each is work for the backend. */
export const mostWaiting = 100;
const longestNote = 20_000;

/**
 * `users/{uid}/reminders/{id}`: what happens for this member at a time, or again and again. With a `noteTemplate` it is a recurring
 * note, which leaves a note each time. Readers count on `time`, `recurrance` and `completions`, so every record has them.
 */
export interface ReminderRecord extends Schedule, Record<Channel, boolean> {
  uid: string;
  /** Takes the first of its priorities that reaches the member, and keeps which one that was. */
  adaptive: boolean;
  adaptiveModeRun: Channel | null;
  adaptivePriorities: Channel[];
  /** Of a rule's last step: the rule that the member gets then. */
  autoProcessFollowerId: string | null;
  grouperOperation: 'add' | 'remove' | null;
  grouperUserGroupId: string | null;
  webhookId: string | null;
  taskText: string | null;
  taskDueHours: number;
  templateId: string | null;
  title: string | null;
  message: string | null;
  /** What a tap on the push message opens. */
  route: string;
  html: string | null;
  dynamicData: unknown[];
  addedBy: 'staff' | 'user' | 'automation';
  /** The rule whose step this is, with the trigger and the record that started it. */
  automation: string | null;
  automationTrigger: string | null;
  automationSource: string | null;
  /** Which of the rule's steps it is. */
  listMark?: string;
  /** The step is dropped after this time: a reminder is useless once the booking has begun. */
  notAfter: Date | null;
  runOccurances: number | null;
  ranOccurances: number;
  archived: boolean;
  completions: Date[];
  location: string | null;
  locationTimezone: string | null;
  noteTemplate: CustomerNoteRecord | null;
  /** Kept by the backend: whether the member has nothing of it. Then it is hidden from them. */
  staffOnly: boolean;
  /** Kept by the backend: its last run or, before the first, when its schedule was made. */
  since?: Date;
  /** Kept by the backend: whether the member has written what it says. */
  ownWords?: boolean;
  /** Kept by the backend: whether the last message to the member had no way to go. */
  reachedNobody?: boolean;
  /** Kept by the backend: it is put away until this is back. Then it goes on. */
  endedWith?: EndedWith | null;
}

/** A deleted automation or notebook. */
export interface EndedWith {
  path: string;
  /** As the automation had them: an event about one of these calls off what is put away, too. */
  clearerAssetIds: string[];
}

export const remindersPath = (uid: string) => `users/${uid}/reminders`;

export const newReminder = (own: Partial<ReminderRecord> = {}): ReminderRecord => ({
  uid: '',
  adaptive: false,
  adaptiveModeRun: null,
  adaptivePriorities: [],
  autoProcessFollowerId: null,
  grouper: false,
  grouperOperation: null,
  grouperUserGroupId: null,
  webhook: false,
  webhookId: null,
  task: false,
  taskText: null,
  taskDueHours: 0,
  push: true,
  email: false,
  templateId: null,
  sms: false,
  title: null,
  message: null,
  route: '/myreminders',
  html: null,
  dynamicData: [],
  addedBy: 'user',
  automation: null,
  automationTrigger: null,
  automationSource: null,
  notAfter: null,
  type: 'single',
  time: null,
  recurrance: { daily: false, weekly: null, monthly: null, time: null },
  hhmmutc: null,
  local: null,
  runOccurances: null,
  ranOccurances: 0,
  archived: false,
  completions: [],
  location: null,
  locationTimezone: null,
  noteTemplate: null,
  staffOnly: false,
  ...own,
});

/** Those that tell the member something. */
export const toMember: readonly Channel[] = ['push', 'email', 'sms'];

/** Members don't see reminders that only make tasks, call webhooks or change segments. */
export const isStaffOnly = ({ noteTemplate, adaptive, adaptivePriorities, ...flags }: ReminderRecord) =>
  !noteTemplate && !toMember.some((channel) => (adaptive ? adaptivePriorities.includes(channel) : flags[channel]));

/** What members choose when they make one. Everything else is as in a new record. */
const chosen = new Set<string>([
  ...['id', 'uid', 'push', 'email', 'sms', 'title', 'message', 'noteTemplate', 'location', 'locationTimezone', 'runOccurances'],
  ...['type', 'time', 'recurrance', 'hhmmutc', 'local'],
]);

const differing = (one: Data, other: Data) =>
  [...new Set([...Object.keys(one), ...Object.keys(other)])].filter((field) => textOf(one[field]) !== textOf(other[field]));

const areTexts = (...values: unknown[]) => values.every((value) => value == null || typeof value === 'string');

/** The backend makes notes of it, as if the member had written them. */
const isOwnNote = (note: Partial<CustomerNoteRecord>) =>
  !!note.title &&
  note.addedBy === 'customer' &&
  areTexts(note.title, note.note, note.collection) &&
  Object.keys(note).every((field) => field in newNote()) &&
  textOf(note).length < longestNote;

/** Whether a member may make this one for themselves. What their script leaves out is as in a new record. */
export function mayMake(uid: string, made: Data): boolean {
  const record = newReminder(made);
  const { title, message, noteTemplate, runOccurances } = record;
  return (
    made['uid'] === uid &&
    isSchedule(record) &&
    areTexts(title, message) &&
    (noteTemplate === null || isOwnNote(noteTemplate)) &&
    (runOccurances === null || (Number.isInteger(runOccurances) && runOccurances > 0)) &&
    differing(newReminder(), record).every((field) => chosen.has(field))
  );
}

/** Whether only texts differ, which members may change later. */
export function onlyTextsDiffer(before: Data, after: Data): boolean {
  const [was, is] = [before['noteTemplate'], after['noteTemplate']];
  return (
    differing(before, after).every((field) => ['title', 'message', 'noteTemplate'].includes(field)) &&
    areTexts(after['title'], after['message']) &&
    (was && is ? isOwnNote(is) && differing(was, is).every((field) => ['title', 'note'].includes(field)) : textOf(was) === textOf(is))
  );
}
