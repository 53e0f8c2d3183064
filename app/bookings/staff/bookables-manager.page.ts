/*
 * Shows the shared editor page for one collection of bookables, with the same settings that the
 * list page gets, through its own provider.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { bookableCollections } from './bookable-collections';

@Component({
  selector: 'bookables-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(bookableCollections)],
  template: `<app-collection-editor-page />`,
})
export class BookablesManager {}
