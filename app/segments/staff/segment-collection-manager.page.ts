/*
 * Shows the shared list page for collections, set up for segments: the provider built from
 * segmentCollections tells the generic component what it is listing.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { segmentCollections } from './segment-collections';

@Component({
  selector: 'segment-collection-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(segmentCollections)],
  template: `<app-collection-list-page />`,
})
export class SegmentCollectionManagerPage {}
