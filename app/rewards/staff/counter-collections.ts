/*
 * Describes counters and their groups to the shared collection pages: how a new group is made,
 * what its tabs hold and which words are used. It is plain configuration.
 */
import { features } from '#domain/collections';
import { type RewardProgramGroupRecord, type RewardProgramRecord, newRewardProgramGroup, programInPlaceOf } from '#domain/rewards';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

/**
 * The feature's own settings are spread first, so a key below wins over one of the same name.
 */
export const counterCollections: CollectionPages<RewardProgramGroupRecord, RewardProgramRecord> = {
  ...features.counters,
  newCollection: newRewardProgramGroup,
  changeType: 'rewardProgramGroups',
  saved: 'Saved collection',
  itemType: 'reward_program',
  // Without a target there is nothing to carry over, hence the empty object.
  keeps: (program, target) => (target ? programInPlaceOf(program, target) : {}),
  tabs: [
    { value: 'group', label: 'Details', rows: aboutRows<RewardProgramGroupRecord>({}) },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ],
  help: collectionHelp('counter', 'counters'),
};
