/*
 * Shows the shared editor page for a single collection, set up for segments by the provider built
 * from segmentCollections, as the list page is.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { segmentCollections } from './segment-collections';

@Component({
  selector: 'segment-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(segmentCollections)],
  template: `<app-collection-editor-page />`,
})
export class SegmentManager {}
