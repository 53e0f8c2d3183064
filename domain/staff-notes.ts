/** Staff's notes about a member (`users/{uid}/staffNotes/{id}`), for example on a call. */
export const newStaffNote = () => ({
  id: null as string | null,
  content: null as string | null,
  time: new Date(),
  /** Where it comes from, if nobody typed it in the notes. */
  source: null as string | null,
});

export type StaffNoteRecord = ReturnType<typeof newStaffNote>;
