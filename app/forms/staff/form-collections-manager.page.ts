/*
 * Shows the shared collection list page for form collections, by providing what collectionPages()
 * makes of formCollections to the component in its template.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { formCollections } from './form-collections';

@Component({
  selector: 'form-collections-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(formCollections)],
  template: `<app-collection-list-page />`,
})
export class FormCollectionsManager {}
