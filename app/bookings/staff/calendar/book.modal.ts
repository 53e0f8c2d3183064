/*
 * Lets staff pick one item of a bookable and hands it back to whoever opened the modal. The choice
 * lives in a writable signal that the opener passes in, so it outlasts the modal. The list, the
 * checkmark and the button read it by way of `chosen`, and a press on an item writes to it.
 */
import { Component, type WritableSignal, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { type BookableItem, type BookableRecord, itemsOf } from '#domain/bookables';
import { ModalHeaderComponent } from '../../../kit/modal-header.component';
import { Overlays } from '../../../platform/overlays/overlays.service';

/** What a customer gets at the time that staff have pressed. Answers with the role "book". */
@Component({
  selector: 'app-book',
  imports: [IonButton, IonContent, IonFooter, IonIcon, IonItem, IonLabel, IonList, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Book" />
    <ion-content>
      <div class="page">
        <h2 class="section">{{ bookable().name }}</h2>
        <ion-list>
          @for (item of returnItems(); track item.id) {
            <ion-item button [detail]="false" [attr.aria-current]="item === chosen()" (click)="toggleSelectedBookableItem(item)">
              <ion-label>{{ item.name }}</ion-label>
              @if (item === chosen()) {
                <ion-icon slot="end" name="checkmark" aria-hidden="true" />
              }
            </ion-item>
          }
        </ion-list>
      </div>
    </ion-content>
    <ion-footer>
      <div class="foot">
        <ion-button expand="block" [disabled]="!chosen()" (click)="overlays.closeModal(chosen(), 'book')">Book now</ion-button>
      </div>
    </ion-footer>
  `,
})
export class BookModal {
  protected readonly overlays = inject(Overlays);

  readonly bookable = input.required<BookableRecord>();
  /** Stays chosen for the next time. */
  readonly selectedBookableItem = input.required<WritableSignal<BookableItem | null>>();

  protected readonly returnItems = computed(() => itemsOf(this.bookable()));
  /**
   * Looked up by id among the items of this bookable, so a choice kept from another bookable
   * counts as none and leaves the button disabled. What the modal answers with is thereby an item
   * of the present record, not the kept copy.
   */
  protected readonly chosen = computed(() => this.returnItems().find(({ id }) => id === this.selectedBookableItem()()?.id));

  protected toggleSelectedBookableItem(item: BookableItem) {
    // Comparing objects is enough here, as both come from `returnItems`. A second press on the
    // chosen item clears the choice.
    this.selectedBookableItem().set(item === this.chosen() ? null : item);
  }
}
