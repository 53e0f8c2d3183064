import type { VisibilityRule } from './visibility.ts';

/** `groups/groups/groups/{id}`: people whom staff keep together. Its own rule says who sees it in the list of segments. */
export interface SegmentRecord extends VisibilityRule {
  id: string | null;
  name: string | null;
  description: string | null;
  icon: string | null;
  /** The icon for those who belong to it. */
  iconMember: string | null;
  index: number;
  publiclyVisible: boolean;
  allowSelfAdd: boolean;
  showRequestJoin: boolean;
  collection: string | null;
  /** Whether these people are a team of staff. */
  appTeam: boolean;
  userGroup: boolean;
}

export const newSegment = (own: Partial<SegmentRecord> = {}): SegmentRecord => ({
  name: null,
  description: null,
  icon: null,
  iconMember: null,
  id: null,
  index: 0,
  publiclyVisible: true,
  allowSelfAdd: false,
  showRequestJoin: false,
  collection: null,
  availableAt: [],
  platforms: [],
  authStates: [],
  requiredGroups: [],
  restrictedGroups: [],
  restrictedMessage: null,
  restrictedRoute: null,
  appTeam: false,
  userGroup: false,
  ...own,
});
