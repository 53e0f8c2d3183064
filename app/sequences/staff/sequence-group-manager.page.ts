/*
 * Shows the kit's list page for collections; the provider on this component tells that page,
 * through `sequenceCollections`, that it deals with sequences.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { sequenceCollections } from './sequence-collections';

@Component({
  selector: 'sequence-group-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(sequenceCollections)],
  template: `<app-collection-list-page />`,
})
export class SequenceGroupManager {}
