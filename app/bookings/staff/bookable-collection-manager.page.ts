/*
 * Shows the shared list page for collections of bookables; the provider on this component hands
 * that page its settings, and nothing else happens here.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { bookableCollections } from './bookable-collections';

@Component({
  selector: 'bookable-collection-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(bookableCollections)],
  template: `<app-collection-list-page />`,
})
export class BookableCollectionManager {}
