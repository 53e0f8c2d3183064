/*
 * Answers a question with a point, which is always confirmed on a map. The position of the device
 * and the earlier answer serve as places for the map to start, and neither is written as an answer
 * by itself. Both ways meet in one method that opens the map and passes on what was picked.
 */
import { Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { isOn, settingOf } from '#domain/forms/fields';
import { pointOf } from '#domain/geohash';
import type { Point } from '#domain/locations';
import { LocationService } from '../../core/location.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { pickLocation } from '../../kit/pick-location';
import { Overlays } from '../../platform/overlays/overlays.service';
import { devicePosition } from '../../platform/phone/position';
import { Question } from './question';

/** A point: where the device is, or chosen on a map. */
@Component({
  selector: 'app-location-answer',
  imports: [IonButton, IonIcon],
  template: `
    @if (question.item().value) {
      <ion-button fill="clear" color="medium" aria-label="Remove" (click)="question.answer(null)">
        <ion-icon slot="icon-only" name="close-circle" aria-hidden="true" />
      </ion-button>
    }
    <ion-button fill="outline" (click)="inputLocation()">
      <ion-icon slot="start" name="map" aria-hidden="true" />
      {{ question.item().value ? 'Change' : 'Choose' }}
    </ion-button>
  `,
})
export class LocationAnswerComponent {
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly locations = inject(LocationService);
  protected readonly question = inject(Question);

  /**
   * With "omit_gps" on, the map opens without asking. Otherwise the role of the pressed button
   * decides, and cancelling matches neither case below.
   */
  protected async inputLocation() {
    if (isOn(this.question.item(), 'omit_gps')) return this.launchLocationWithMap();
    const { role } = await this.overlays.ask({
      header: 'Location',
      message: 'Choose location?',
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'GPS', role: 'gps' },
        { text: 'Choose', role: 'choose' },
      ],
    });
    if (role === 'gps') await this.launchLocationWithGps();
    if (role === 'choose') await this.launchLocationWithMap();
  }

  /**
   * A position that was found starts the map at zoom 10. Without one the user is told why and
   * still gets the map, so the question can be answered when the device gives no position.
   */
  private async launchLocationWithGps() {
    const position = await this.overlays.busy(() => devicePosition());
    if (position) return this.pick(position, 10);
    await this.feedback.presentToastWithOptions('Failed to fetch GPS location. Ensure you have granted this app permission.');
    await this.launchLocationWithMap();
  }

  /**
   * Starts at the point already answered, or else at the middle that the location service gives.
   * The zoom setting is text: "12" becomes 12, while a missing or unreadable one becomes NaN and
   * then undefined. "0" ends as undefined too, because 0 is falsy.
   */
  private launchLocationWithMap() {
    const { value } = this.question.item();
    return this.pick(
      pointOf(value) ?? this.locations.middle(),
      parseInt(settingOf(this.question.item(), 'default_zoom') ?? '', 10) || undefined,
    );
  }

  /**
   * Leaving the map without a point keeps the earlier answer.
   */
  private async pick(start: Point, zoom?: number) {
    const picked = await pickLocation(this.overlays, start, zoom);
    if (picked) this.question.answer(picked);
  }
}
