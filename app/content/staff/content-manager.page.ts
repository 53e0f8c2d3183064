/*
 * Shows the shared collection editor and provides it with the page collections, so this component
 * keeps no state of its own.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { pageCollections } from './page-collections';

@Component({
  selector: 'content-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(pageCollections)],
  template: `<app-collection-editor-page />`,
})
export class ContentManager {}
