/*
 * Shows the shared collection list page, which gets `pageCollections` from the provider on this
 * component, so the page needs no logic of its own.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { pageCollections } from './page-collections';

@Component({
  selector: 'content-containers-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(pageCollections)],
  template: `<app-collection-list-page />`,
})
export class ContentContainersManager {}
