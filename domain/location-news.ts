/** Who of the staff hears of what is new at a location: whoever holds its membership. */

import type { MembershipRecord } from './user-records.ts';

const prefix = 'staff-';

export const newsGroup = (location: string): string => prefix + location;

/** Null for any other group. */
export const locationOfNews = (group: string): string | null => (group.startsWith(prefix) ? group.slice(prefix.length) : null);

export function newsMembership(location: string): MembershipRecord {
  const id = newsGroup(location);
  return { id, name: id, index: 100, type: 'notifications' };
}
