/*
 * Keeps one point that the map shows as both its centre and its marker. The point starts from the
 * lat and lng inputs, each pick the map reports replaces it, and the Set button closes the modal
 * with whatever it holds then.
 */
import { Component, computed, inject, input, linkedSignal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Point } from '#domain/locations';
import { MapComponent } from '../platform/maps/map.component';
import { Overlays } from '../platform/overlays/overlays.service';
import { ModalHeaderComponent } from './modal-header.component';

/** A point on a map: to choose, when it closes with it under the role "set", or with the mode "view" to look at. */
@Component({
  selector: 'modal-location-picker',
  imports: [IonButton, IonContent, IonIcon, MapComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Location">
      @if (mode() !== 'view') {
        <ion-button end strong (click)="overlays.closeModal(subjectLocation(), 'set')">
          <ion-icon slot="start" name="add-circle" aria-hidden="true" />
          Set
        </ion-button>
      }
    </app-modal-header>
    <ion-content [scrollY]="false">
      <app-map
        [centre]="subjectLocation()"
        [zoom]="zoom() || 2"
        [markers]="[subjectLocation()]"
        [pick]="mode() !== 'view'"
        (picked)="subjectLocation.set($event)"
      />
    </ion-content>
  `,
  styles: `
    app-map {
      height: 100%;
    }
  `,
})
export class ModalLocationPickerModal {
  protected readonly overlays = inject(Overlays);
  readonly lat = input(0);
  readonly lng = input(0);
  readonly zoom = input(2);
  /**
   * Undefined means choosing: the map takes picks and the header has its button.
   */
  readonly mode = input<'view'>();

  /**
   * Null or NaN counts as 0, so lat 52 with a null lng gives { lat: 52, lng: 0 }.
   */
  private readonly given = computed<Point>(() => ({ lat: this.lat() || 0, lng: this.lng() || 0 }));
  /**
   * Writable, unlike a computed, yet a later change of lat or lng discards the pick and starts
   * over from the given point.
   */
  protected readonly subjectLocation = linkedSignal(() => this.given());
}
