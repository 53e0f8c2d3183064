/*
 * Describes the two lists inside a staff task, its subtasks and its notes, as data for an editor:
 * how a new element starts, what its row says and which fields can be changed. A subtask carries
 * copies of its assignee's name and photo, which assignedTo looks up from the uid.
 */
import { dateText, dayjs } from '#domain/dates';
import { type WithElementId, newElementId } from '#domain/element-ids';
import type { StaffSubtask, StaffTaskRecord } from '#domain/staff-tasks';
import { type UserRecord, nameOf } from '#domain/user-records';
import type { ElementKind } from '../../kit/field-rows';
import type { StaffChoice } from '../staff-choice';

export const dayText = (time: Date | string) => dateText(new Date(time), null, 'day');

/** Who a task or subtask is given to. It keeps their name and photo, for lists that show many. */
export function assignedTo(uid: string | null, people: readonly UserRecord[]) {
  const person = people.find((one) => one.uid === uid);
  // A uid that nobody in the list has gives null in all three fields, the same as nobody chosen.
  return { assignedToUid: person?.uid ?? null, assignedToName: person ? nameOf(person) : null, assignedToProfile: person?.photo || null };
}

type Subtask = StaffSubtask & WithElementId;

/** The checklist of a task. A tick is made in the list itself. */
export const subtaskKind = ({ people, peopleChoices }: StaffChoice, tick: (subtask: Subtask) => void): ElementKind<Subtask> => ({
  name: 'Subtask',
  // A function and not a fixed object, so that no two new subtasks share an id, a date or the
  // trackedTime array.
  fresh: () => ({
    description: null,
    date: new Date(),
    complete: false,
    assignedToUid: null,
    assignedToName: null,
    assignedToProfile: null,
    trackedTime: [],
    ...newElementId(),
  }),
  title: ({ description }) => description,
  // Missing parts drop out before the join, so a subtask with a name and no date shows the name
  // without a dot.
  note: ({ date, assignedToName }) => [date && dayText(date), assignedToName].filter(Boolean).join(' · '),
  image: ({ assignedToProfile }) => assignedToProfile,
  rows: [
    { label: 'Description', key: 'description', control: 'text' },
    { label: 'Date', key: 'date', control: 'date', asText: true, ...withinAYear() },
    {
      label: 'Assign to team member',
      key: 'assignedToUid',
      control: 'choice',
      choices: peopleChoices,
      // Calls people only when this runs, so name and photo come from the list as it is then, not
      // as it was when the kind was made.
      also: ({ assignedToUid }) => assignedTo(assignedToUid, people()),
    },
    { label: 'Complete', key: 'complete', control: 'toggle' },
  ],
  actions: [
    { label: 'Complete', icon: 'ellipse-outline', when: ({ complete }) => !complete, run: tick },
    { label: 'Not complete any more', icon: 'checkmark-circle', when: ({ complete }) => complete, run: tick },
  ],
});

export const noteKind: ElementKind<StaffTaskRecord['notes'][number] & WithElementId> = {
  name: 'Note',
  fresh: () => ({ description: '', ...newElementId() }),
  title: ({ description }) => description,
  rows: [{ label: 'Description', key: 'description', control: 'text' }],
};

/** What pickers of a date offer. */
export function withinAYear() {
  const from = new Date();
  // From 29 February this gives 28 February, because dayjs keeps to the last day of a shorter
  // month.
  const to = dayjs(from).add(1, 'year').toDate();
  return { from: () => from, to: () => to };
}
