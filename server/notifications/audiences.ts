import type { AudienceKind, NotificationRecord } from '#domain/notifications';
import type { Business } from '../business.ts';
import { findPeople } from '../segments/people.ts';

/** Finds the recipients of a notification, by the same queries as the reports. An emptied number counts as its placeholder. */
export function findAudiences(business: Business): Record<AudienceKind, (notification: NotificationRecord) => Promise<string[]>> {
  const people = findPeople(business);
  return {
    all: () => people.everybody(),
    location: ({ topic }) => people.at(topic),
    userGroup: ({ groupId }) => people.inGroup(groupId),
    lastPurchase: ({ days }) => people.lastPurchaseBefore(days!),
    lastActive: ({ days }) => people.lastActiveBefore(days!),
    cart: () => people.withCart(),
    reward: ({ rewardId, rewardLowerLimit, rewardUpperLimit }) =>
      people.withBalance(rewardId, rewardLowerLimit ?? 0, rewardUpperLimit ?? 10),
    content: ({ contentId, contentTime, contentAfterDate }) => people.engagedWith(contentId, contentTime ?? 0, contentAfterDate),
  };
}
