/*
 * Lets somebody try out dates on the wheels before one counts. Each pick stays in this modal, and
 * only Done hands it to whoever opened it.
 */
import { Component, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { dateText } from '#domain/forms/answers';
import { settingOf } from '#domain/forms/fields';
import type { FormField } from '#domain/forms/form';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';
import { DateWheelsComponent } from './date-wheels.component';

/** Closes with a day or time under the role "save". */
@Component({
  selector: 'app-date-modal',
  imports: [DateWheelsComponent, IonButton, ModalHeaderComponent],
  template: `
    <app-modal-header class="worded" [heading]="item().name ?? ''">
      <ion-button end strong (click)="overlays.closeModal(picked(), 'save')">Done</ion-button>
    </app-modal-header>
    <app-date-wheels [item]="item()" [value]="picked()" (pick)="picked.set($event)" />
  `,
})
export class DateModal {
  protected readonly overlays = inject(Overlays);
  readonly item = input.required<FormField>();
  /**
   * Starts from the answer, then the field's own setting, then today; empty text falls through as
   * well. Done without a turn of the wheels saves this starting value. A new item sets it anew.
   */
  protected readonly picked = linkedSignal(() => (this.item().value as string) || settingOf(this.item(), 'value') || dateText(new Date()));
}
