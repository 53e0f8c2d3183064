/*
 * Shows the shared editor for a single collection, set up for subscribables by the configuration
 * it provides; the page has no logic of its own.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { subscribableCollections } from './subscribable-collections';

@Component({
  selector: 'app-subscribables-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(subscribableCollections)],
  template: `<app-collection-editor-page />`,
})
export class SubscribablesManagerPage {}
