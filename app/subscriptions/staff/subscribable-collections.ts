import { features } from '#domain/collections';
import { type SubscribableGroupRecord, type SubscribableRecord, newSubscribableCollection } from '#domain/subscriptions';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';

export const subscribableCollections: CollectionPages<SubscribableGroupRecord, SubscribableRecord> = {
  ...features.subscribables,
  listRoute: '/subscribablegroups/manager',
  managerRoute: '/subscribables/manager',
  newCollection: newSubscribableCollection,
  changeType: 'subscribableGroups',
  saved: 'Saved collection',
  itemType: 'subscribable',
  struck: ({ archived }) => archived,
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows<SubscribableGroupRecord>({}) },
    { value: 'restrict', label: 'Restrict', restrict: ['platforms', 'availableAt', 'requiredGroups', 'restrictedGroups'] },
  ],
  help: collectionHelp('subscribable', 'subscribables', { toAdd: 'subscribable', home: 'subscribables' }),
};
