/*
 * Shows the shared list of collections, set up for subscribables by the configuration it provides;
 * the page has no logic of its own.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { subscribableCollections } from './subscribable-collections';

@Component({
  selector: 'app-subscribable-group-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(subscribableCollections)],
  template: `<app-collection-list-page />`,
})
export class SubscribableGroupManagerPage {}
