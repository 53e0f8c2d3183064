/*
 * Lays the form-specific settings over the shared feature entry for forms, giving the plain object
 * from which the generic collection pages are configured.
 */
import { features } from '#domain/collections';
import { type FormCollectionRecord, type FormRecord, newFormCollection } from '#domain/forms/form';
import { collectionHelp } from '../../kit/collections/collection-help';
import { type CollectionPages, aboutRows } from '../../kit/collections/collection-pages';
import { restrictLines } from '../../kit/restrict-tab.component';

/**
 * The spread stands first, so the keys below win over keys of the same name in it. The restrict
 * tab takes the shared lines without 'authStates'.
 */
export const formCollections: CollectionPages<FormCollectionRecord, FormRecord> = {
  ...features.forms,
  queryParams: { type: 'submittable' },
  newCollection: newFormCollection,
  changeType: 'formCollections',
  saved: 'Saved collection',
  itemType: 'form',
  capitalizesItems: true,
  tabs: [
    { value: 'details', label: 'Details', rows: aboutRows({}) },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines.filter((line) => line !== 'authStates') },
  ],
  help: collectionHelp('form', 'forms'),
};
