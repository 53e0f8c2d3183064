/*
 * Hosts the shared collection editor page and provides it with `productCollections` through the
 * component's own injector; it holds no logic or state itself.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { productCollections } from './product-collections';

@Component({
  selector: 'product-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(productCollections)],
  template: `<app-collection-editor-page />`,
})
export class ProductManager {}
