/*
 * Shows the shared editor page for one notebook collection, set up by the same notebookCollections
 * object that the list page is given.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { notebookCollections } from './notebook-collections';

@Component({
  selector: 'note-books-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(notebookCollections)],
  template: `<app-collection-editor-page />`,
})
export class NoteCollectionManager {}
