import type { AudienceKind, NotificationRecord } from '#domain/notifications';
import type { Business } from '../business.ts';
import { findPeople } from '../segments/people.ts';

/** Whom a message reaches. Reports that ask the same question find the same people. An emptied limit counts as the hint in its field. */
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
