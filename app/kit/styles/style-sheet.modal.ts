/*
 * Shows the controls of one style in a modal, with buttons to reset and to save in its header. It
 * stores nothing itself: the fields write into the form that was handed in, and closing with the
 * role "clear" or "save" tells the opener what to do with it. Each change of the form flows
 * through the controls into the rows, so rows that depend on a value come and go while staff edit.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { FieldTree } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { Overlays } from '../../platform/overlays/overlays.service';
import { FieldRowsComponent } from '../field-rows.component';
import { ModalHeaderComponent } from '../modal-header.component';
import type { StyleSelector } from './style-selectors';

/** The controls of one style. What is set here counts once it is saved. */
@Component({
  selector: 'app-style-sheet',
  imports: [FieldRowsComponent, IonButton, IonIcon, ModalHeaderComponent],
  template: `
    <app-modal-header [heading]="heading()">
      <ng-container end>
        @if (locked() !== undefined) {
          <ion-button aria-label="All the same" [attr.aria-pressed]="locked()" (click)="form()['lockValues']!().value.set(!locked())">
            <ion-icon slot="icon-only" [name]="locked() ? 'lock-closed' : 'lock-open'" aria-hidden="true" />
          </ion-button>
        }
        <ion-button [attr.aria-label]="'Reset ' + heading()" (click)="overlays.closeModal(null, 'clear')">
          <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
        </ion-button>
        <ion-button [attr.aria-label]="'Save ' + heading()" (click)="overlays.closeModal(null, 'save')">
          <ion-icon slot="icon-only" name="save" aria-hidden="true" />
        </ion-button>
      </ng-container>
    </app-modal-header>
    <div><app-field-rows [rows]="rows()" [form]="form()" /></div>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
    }
    div {
      overflow-y: auto;
      padding-bottom: calc(var(--space-12) + var(--ion-safe-area-bottom, 0px));
    }
  `,
})
export class StyleSheetModal {
  protected readonly overlays = inject(Overlays);

  readonly heading = input.required<string>();
  readonly selector = input.required<StyleSelector>();
  /**
   * Belongs to the opener, which reads the result from it, as the modal closes with null for data.
   */
  readonly form = input.required<FieldTree<Data>>();

  private readonly controls = computed(() => this.form()().value());
  /**
   * Undefined for a style whose controls have no lockValues, and then the lock button isn't drawn.
   * False still draws it, as an open lock.
   */
  protected readonly locked = computed(() => this.controls()['lockValues'] as boolean | undefined);
  /**
   * Computed from the values, so that a toggle such as "Custom" exchanges the rows at once.
   */
  protected readonly rows = computed(() => this.selector().rows(this.controls()));
}
