/*
 * Shows rows in a modal over the `FieldTree` that the opener passes. There is no copy of the form
 * here, so an edit reaches the opener's form at once and closing the modal has nothing to hand
 * back. The templates go to the rows, and what `topOf` yields from them is drawn within the
 * header.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, input } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import { IonContent } from '@ionic/angular/ion-content';
import type { Data } from '#domain/documents';
import type { FieldRow } from './field-rows';
import { FieldRowsComponent, RowDirective, topOf } from './field-rows.component';
import { ModalHeaderComponent } from './modal-header.component';

/** Further rows over the same form. */
@Component({
  selector: 'app-rows-modal',
  imports: [FieldRowsComponent, IonContent, ModalHeaderComponent, NgTemplateOutlet],
  template: `
    <app-modal-header done [heading]="heading()"><ng-container *ngTemplateOutlet="top()" /></app-modal-header>
    <ion-content>
      <div class="page form"><app-field-rows [rows]="rows()" [form]="form()" [templates]="templates()" /></div>
    </ion-content>
  `,
})
export class RowsModal<T extends Data> {
  readonly heading = input.required<string>();
  readonly rows = input.required<readonly FieldRow<T>[]>();
  readonly form = input.required<FieldTree<T>>();
  readonly templates = input<readonly RowDirective[]>([]);
  /**
   * Gets the signal and not its value, since the opener's input hasn't arrived when fields are
   * initialized.
   */
  protected readonly top = topOf(this.templates);
}
