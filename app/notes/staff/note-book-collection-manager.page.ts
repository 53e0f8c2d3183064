/*
 * Shows the shared list page for notebook collections; what it lists and says comes from
 * notebookCollections, handed over through the component's providers.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { notebookCollections } from './notebook-collections';

@Component({
  selector: 'note-books-collection-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(notebookCollections)],
  template: `<app-collection-list-page />`,
})
export class NoteBookCollectionManager {}
