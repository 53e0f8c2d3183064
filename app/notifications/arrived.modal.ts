/*
 * Lists the messages it is given, in the order of the input, each with its title, text and time. A
 * press on a row closes the modal with the whole message as its data and the role 'open'.
 * ArrivingService awaits that data: with a message it forgets and follows this one, without any it
 * forgets them all. Nothing is deleted or marked as read in here.
 */
import { Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import { dateWriter } from '../core/dates';
import { ListRowComponent } from '../kit/list-row.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { Overlays } from '../platform/overlays/overlays.service';
import type { Arrived } from './arriving.service';

/** What came while the app was closed. Closes with the message that somebody wants to follow. */
@Component({
  selector: 'arrived-modal',
  imports: [IonContent, IonList, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header done heading="Messages" />
    <ion-content>
      <div class="page">
        <ion-list>
          @for (message of messages(); track message.id) {
            <app-list-row [opens]="!!message.data?.['route']" [heading]="message.title" (press)="overlays.closeModal(message, 'open')">
              <p class="text">{{ message.text }}</p>
              <p>{{ date(message.time) }}</p>
            </app-list-row>
          }
        </ion-list>
      </div>
    </ion-content>
  `,
  styles: `
    .text {
      white-space: pre-line;
    }
  `,
})
export class ArrivedModal {
  /**
   * Rows are tracked by id, so two messages mustn't share one. ArrivingService hands them over
   * with the oldest first.
   */
  readonly messages = input.required<readonly Arrived[]>();
  protected readonly date = dateWriter();
  protected readonly overlays = inject(Overlays);
}
