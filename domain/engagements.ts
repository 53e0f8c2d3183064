/** Reactions and comments on chat messages. An "engager" is a set of reaction buttons. */

import { type UserRecord, toldName } from './user-records.ts';

/** One reaction button. Its id stays when it is renamed. */
export interface EngagerReaction {
  id: string;
  name: string | null;
  emoji: string | null;
}

/** `engagers/{id}`: a set of reaction buttons. */
export const newEngager = (newId: () => string) => ({
  id: null as string | null,
  name: null as string | null,
  reactions: [
    { id: newId(), name: 'Like', emoji: '\u{1F44D}' },
    { id: newId(), name: 'Dislike', emoji: '\u{1F44E}' },
    { id: newId(), name: 'Haha', emoji: '\u{1F601}' },
  ] as EngagerReaction[],
  comments: false,
  ratings: false,
  ratingsTotalNumber: null as number | null,
  ratingsIcon: null as string | null,
  ratingsColor: null as string | null,
  share: false,
});

export type EngagerRecord = ReturnType<typeof newEngager>;

/** `engagements/{id}`: a reaction or a comment of one member. */
export interface EngagementRecord {
  id: string | null;
  /** The message that it belongs to. */
  subjectId: string;
  reactionId: string | null;
  comment: string | null;
  share: boolean | null;
  createdAt: Date;
  uid: string;
  displayName: string;
  profileImage: string | null;
  edit?: boolean;
}

export const engagementsPath = 'engagements';
export const engagersPath = 'engagers';

type Member = Pick<UserRecord, 'uid' | 'firstName' | 'lastName' | 'typedNames' | 'photo'>;

/** The backend corrects the name, the picture and the time. */
export const newEngagement = (
  { uid, photo, ...names }: Member,
  subjectId: string,
  said: Pick<EngagementRecord, 'reactionId' | 'comment' | 'share'>,
): EngagementRecord => ({
  id: null,
  subjectId,
  ...said,
  createdAt: new Date(),
  uid,
  displayName: toldName(names) || 'Member',
  profileImage: photo ?? null,
});

/** `engagementSummary/{subjectId}`: counted by the backend. */
export interface EngagementSummaryRecord {
  reactionUids?: Record<string, string[]>;
  reactionNumbers?: Record<string, number>;
  comments?: number;
}
