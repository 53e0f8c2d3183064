/*
 * Shows the shared collection list page and provides it with the settings for counters, so the
 * class itself stays empty.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { counterCollections } from './counter-collections';

@Component({
  selector: 'counter-collection-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(counterCollections)],
  template: `<app-collection-list-page />`,
})
export class CounterCollectionManager {}
