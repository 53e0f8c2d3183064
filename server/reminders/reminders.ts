/*
 * Checks what people store as reminders and, when one is due, turns it into messages, a note and
 * the writes that follow from it. The guard sets the fields that the server answers for: `since`,
 * from which the next time is counted, `staffOnly` and `ownWords`. The job finds the due time from
 * `since` and stores a new one with its run, so that one run leads to the next until `archived` is
 * set. Messages go out beside the writes, and nothing waits for them.
 */
import { dateText, dayAlone } from '#domain/dates';
import { type Data, type Write, newId } from '#domain/documents';
import { type NoteCollectionRecord, newNote, notebooksPath, notesPath } from '#domain/notes';
import { isLate } from '#domain/notifications';
import { type ReminderRecord, isStaffOnly, mayMake, mostWaiting, newReminder, onlyTextsDiffer, remindersPath } from '#domain/reminders';
import { isSchedule, nextTime, renewed } from '#domain/schedule';
import { knownZone, shownAt } from '#domain/time-zones';
import { textOf } from '#domain/encoding';
import { asCorrected, endOf, follow } from '../automations/rules.ts';
import type { Business, Documents } from '../business.ts';
import { find } from '../documents/find.ts';
import { refuse } from '../documents/guards.ts';
import { runOnTime } from '../jobs/on-time.ts';
import { newsReaders } from '../notifications/news-readers.ts';
import { refuseClosed } from '../notes/notes.ts';
import { createChannels } from './channels.ts';

const pattern = `${remindersPath('{uid}')}/{id}`;

const scheduleIn = ({ type, time, recurrance, local, archived }: Data) => textOf([type, time, recurrance, local, archived]);
const wordsIn = ({ title, message }: Data) => textOf([title, message]);

/**
 * `ran` has the present run in it: a `single` one is over at 1, and one with `runOccurances` 3 at
 * its third run. A repeating one without that number doesn't end by count.
 */
const isOver = ({ type, runOccurances }: ReminderRecord, ran: number) =>
  type === 'single' ? ran > 0 : typeof runOccurances === 'number' && ran >= runOccurances;

/** Reminders and recurring notes, whoever has made them. */
export async function addReminders(business: Business) {
  const { documents } = business;
  const remind = await createChannels(business);
  const { withWayOut } = newsReaders(business);

  documents.guard(pattern, ({ before, after, params, caller, trusted, time, correct }) => {
    if (!after) return;
    if (!trusted && !(before ? onlyTextsDiffer(before, after) : mayMake(params['uid']!, after))) {
      refuse('You can only set reminders for yourself, and change what they say.');
    }
    // Only a changed schedule counts from now; editing the text doesn't.
    const isNewlyTimed = before && textOf(before['since']) === textOf(after['since']) && scheduleIn(before) !== scheduleIn(after);
    if (!trusted && !before) {
      refuseClosed(documents, params['uid']!, after['noteTemplate']?.collection);
      const waiting = documents.paths({
        collection: remindersPath(params['uid']!),
        where: [{ field: 'archived', op: '==', value: false }],
        order: [],
      });
      if (waiting.length > mostWaiting) refuse(`You have ${mostWaiting} reminders already. Please delete one first.`);
    }
    const whole = newReminder(after);
    // Defaults go in when it is made, and just where a field is undefined; null counts as an
    // answer.
    const missing = before ? {} : Object.fromEntries(Object.entries(whole).filter(([field]) => after[field] === undefined));
    correct({ ...missing, staffOnly: isStaffOnly(whole) });
    // A run stores its own `since`, perhaps with `archived`, which is part of the schedule. As
    // `since` differs then, it isn't newly timed, and the run's value stays.
    if (!before || isNewlyTimed) correct({ since: time });
    // `limitTexts` goes by this: what somebody untrusted has worded isn't texted to who has never
    // paid. A write without a caller leaves it as it was.
    if (caller && (!before || wordsIn(before) !== wordsIn(after))) correct({ ownWords: !trusted });
  });

  runOnTime(business, {
    pattern,
    due: (record) => (record['archived'] || !isSchedule(record) ? null : nextTime(record as ReminderRecord, record['since'])),
    happen(record, now, path) {
      const endedWith = endOf(documents, record as ReminderRecord);
      if (endedWith) return { writes: [{ type: 'merge', path, data: { archived: true, endedWith } }] };
      // The path tells the owner, not the record.
      const reminder = asCorrected(documents, { ...record, uid: path.split('/')[1]! } as ReminderRecord);
      // Lateness drops the message alone: the run still counts, moves `since`, and writes the note
      // and what follows.
      const isTooLate = !!reminder.notAfter && now >= reminder.notAfter;
      const nothing = { writes: [], messages: [], adaptiveModeRun: null, reachedNobody: false };
      const { writes, messages, ...how } = isTooLate ? nothing : remind(saidFor(reminder, now), now);
      const ranOccurances = (reminder.ranOccurances || 0) + 1;
      // The order matters: what `renewed` returns is spread last, and so can replace the count,
      // `archived` or `since`.
      const run = { ranOccurances, archived: isOver(reminder, ranOccurances), since: now, ...how, ...renewed(reminder, now) };
      const more = [...noteOf(documents, reminder, now), ...follow(documents, reminder, path, now)];
      return {
        writes: [...writes, ...more, { type: 'merge', path, data: run }],
        alongside() {
          for (const message of messages) void business.outbox.send(reminder.automation ? withWayOut(message) : message);
        },
      };
    },
  });
}

/** One that comes late, since the business was closed at its time, tells when that was. */
function saidFor(reminder: ReminderRecord, now: Date): ReminderRecord {
  let due = nextTime(reminder, reminder.since!);
  // Goes on to the last time that has passed, so one message stands for all that were missed. With
  // a daily one at 9:00, closed from Monday until Wednesday at 10:00, `due` ends as Wednesday
  // 9:00, and lateness is measured from there.
  for (let next = due; reminder.type === 'recurring' && next && next <= now; next = nextTime(reminder, next)) due = next;
  if (!due || !isLate(due, now)) return reminder;
  const when = dateText(due, reminder.local?.zone ?? reminder.locationTimezone, undefined, now);
  return { ...reminder, message: [reminder.message, `This was for ${when}.`].filter(Boolean).join('\n') };
}

function noteOf(documents: Documents, { uid, noteTemplate, local, locationTimezone }: ReminderRecord, now: Date): Write[] {
  if (!noteTemplate) return [];
  const id = newId();
  const notebook = find(documents, notebooksPath, noteTemplate.collection) as NoteCollectionRecord | null;
  const today = shownAt(now, knownZone(local?.zone ?? locationTimezone));
  const fresh = {
    id,
    addedAt: now,
    date: noteTemplate.date || notebook?.showDate ? dayAlone(today.toISOString().slice(0, 10)) : null,
    index: now.getTime(),
    complete: false,
    completedAt: null,
    reviews: 0,
    archived: false,
    archivedAt: null,
  };
  // `fresh` comes last, so that a template stored as complete or archived still makes an open note
  // with an id of its own.
  return [{ type: 'set', path: `${notesPath(uid)}/${id}`, data: newNote({ ...noteTemplate, ...fresh }) }];
}
