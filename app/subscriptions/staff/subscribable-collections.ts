/*
 * Configures the shared collection pages for subscribables: their texts, tabs, and what happens to
 * one that is copied or moved. Both staff pages for collections are provided with this one object,
 * so a change here reaches both.
 */
import { features } from '#domain/collections';
import { type SubscribableGroupRecord, type SubscribableRecord, newSubscribableCollection, plansInPlaceOf } from '#domain/subscriptions';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { providerPlans } from './provider-plans';

export const subscribableCollections: CollectionPages<SubscribableGroupRecord, SubscribableRecord> = {
  ...features.subscribables,
  newCollection: newSubscribableCollection,
  changeType: 'subscribableGroups',
  saved: 'Saved collection',
  itemType: 'subscribable',
  keeps: (subscribable, target) => (target ? { plans: plansInPlaceOf(subscribable, target) } : {}),
  made() {
    // Uses inject(), so it has to run here, while made() is called in an injection context, and
    // not inside the async function. A move keeps the existing provider ids; a copy gets its own
    // product and plans.
    const provider = providerPlans();
    return async (subscribable, _target, moves) => (moves ? {} : provider.forCopy(subscribable));
  },
  struck: ({ archived }) => archived,
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows<SubscribableGroupRecord>({}) },
    { value: 'restrict', label: 'Restrict', restrict: ['platforms', 'availableAt', 'requiredGroups', 'restrictedGroups'] },
  ],
  help: collectionHelp('subscribable', 'subscribables', { toAdd: 'subscribable', home: 'subscribables' }),
};
