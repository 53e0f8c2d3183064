/*
 * Shows the general collection list page for product collections; the provider on the component
 * hands it their settings, so the page itself needs no inputs.
 */
import { Component } from '@angular/core';
import { CollectionListPage } from '../../kit/collections/collection-list-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { productCollections } from './product-collections';

@Component({
  selector: 'product-collection-manager',
  imports: [CollectionListPage],
  providers: [collectionPages(productCollections)],
  template: `<app-collection-list-page />`,
})
export class ProductCollectionManager {}
