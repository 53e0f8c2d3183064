/*
 * Shows the automations it is given as rows and turns a press into an answer for whoever opened
 * the modal. A press asks whether to add or remove, and the modal then closes with the automation
 * as data and the choice as role. It writes nothing itself, so the opener has to carry out the
 * change.
 */
import { Component, inject, input } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonList } from '@ionic/angular/ion-list';
import type { AutoprocessorRecord } from '#domain/automations';
import { ListRowComponent } from '../../kit/list-row.component';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { Overlays } from '../../platform/overlays/overlays.service';

/** Lets staff choose an automation. Closes with it, and with what is to become of it for a member as the role: "add" or "remove". */
@Component({
  selector: 'app-automations-modal',
  imports: [IonContent, IonList, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Automations" />
    <ion-content>
      <div class="page form">
        <ion-list>
          @for (automation of autoprocessors(); track automation.id) {
            <app-list-row
              opens
              [heading]="quoted(automation)"
              [line]="automation.triggerTypes.join(', ') + ' trigger (' + automation.processTemplates.length + ')'"
              (press)="runautoprocessor(automation)"
            />
          }
        </ion-list>
      </div>
    </ion-content>
  `,
})
export class AutomationsModal {
  private readonly overlays = inject(Overlays);

  readonly autoprocessors = input.required<readonly AutoprocessorRecord[]>();

  /**
   * Serves the row heading as well as the question. A missing name gives an empty pair of quotes
   * instead of the word "undefined".
   */
  protected readonly quoted = ({ name }: AutoprocessorRecord) => `"${name ?? ''}"`;

  protected async runautoprocessor(automation: AutoprocessorRecord) {
    const { role } = await this.overlays.ask({
      header: 'Automation',
      message: `Add/remove ${this.quoted(automation)} automation to this user?`,
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
        { text: 'Remove', role: 'remove' },
      ],
    });
    // Cancel, like any other role, leaves the list open for another pick.
    if (role === 'add' || role === 'remove') await this.overlays.closeModal(automation, role);
  }
}
