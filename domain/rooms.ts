/** Rooms are open to every member, but for those between two people, whose id holds both. */
export function isOpenTo(room: string, uid: string): boolean {
  const people = room.split(',');
  return people.length === 1 || people.includes(uid);
}
