/*
 * Shows the kit's editor page for a collection, set up by the provider here with the same
 * `sequenceCollections` as the list page.
 */
import { Component } from '@angular/core';
import { CollectionEditorPage } from '../../kit/collections/collection-editor-page.component';
import { collectionPages } from '../../kit/collections/collection-pages';
import { sequenceCollections } from './sequence-collections';

@Component({
  selector: 'sequences-manager',
  imports: [CollectionEditorPage],
  providers: [collectionPages(sequenceCollections)],
  template: `<app-collection-editor-page />`,
})
export class SequencesManager {}
