/*
 * Serves the page on which staff arrange counters in collections, by providing the counter
 * collections to the shared editor page, which does the rest.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { counterCollections } from './counter-collections';

@Component({
  selector: 'counter-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(counterCollections)],
  template: `<app-collection-editor-page />`,
})
export class CounterManager {}
