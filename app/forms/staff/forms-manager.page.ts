/*
 * Hosts the generic collection editor for forms, which gets its configuration through this
 * component's own providers and not through inputs.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { formCollections } from './form-collections';

@Component({
  selector: 'forms-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(formCollections)],
  template: `<app-collection-editor-page />`,
})
export class FormsManager {}
