/**
 * Staff's tasks about a member (`users/{uid}/staffTasks/{id}`). The board of all tasks filters by these fields, so every record needs all
 * of them.
 */
export const newStaffTask = () => ({
  id: null as string | null,
  name: null as string | null,
  description: null as string | null,
  dueTime: null as Date | null,
  hhmmutc: null as string | null,
  complete: false,
  archived: false,
  assignedToUid: null as string | null,
  assignedToName: null as string | null,
  assignedToProfile: null as string | null,
  userName: null as string | null,
  userImage: null as string | null,
  /** 1 is the most urgent, 4 the least. */
  priority: 4,
  subtasks: [] as StaffSubtask[],
  notes: [] as { description: string }[],
  teamId: null as string | null,
});

export type StaffTaskRecord = ReturnType<typeof newStaffTask>;

export interface StaffSubtask {
  description: string | null;
  date: Date | string | null;
  complete: boolean;
  assignedToUid: string | null;
  assignedToName: string | null;
  assignedToProfile: string | null;
  trackedTime: [];
}
