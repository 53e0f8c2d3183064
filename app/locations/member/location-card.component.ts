/*
 * Draws one location with its opening news, address, hours, contacts and photos. Nearly all of it
 * is derived from the `location` input by computed values. Those that depend on the time also read
 * `everyMinute()`, so the news and the mark on today's row move on while the card stays open. The
 * card doesn't change the member's location itself: it emits `choose` and leaves the rest to its
 * parent.
 */
import { Component, computed, inject, input, output } from '@angular/core';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { dayjs } from '#domain/dates';
import { type LocationRecord, addressText, isPlaced } from '#domain/locations';
import { hourText, openingHoursLine } from '#domain/opening-hours';
import { openingNews, openingState } from '#domain/opening-state';
import { dialled } from '#domain/outside';
import { knownZone } from '#domain/time-zones';
import { everyMinute } from '../../core/clock';
import { unbroken } from '../../core/dates';
import { Overlays } from '../../platform/overlays/overlays.service';
import { openInBrowser } from '../../platform/phone/browser';

/** One location as members see it. */
@Component({
  selector: 'app-location-card',
  host: { class: 'card' },
  imports: [IonIcon, IonItem, IonLabel, IonList],
  template: `
    @let place = location();
    <header>
      <div>
        @if (place.distance !== null && isPlaced(place)) {
          <p>{{ place.distance }}km away</p>
        }
        <h2>{{ place.name }}</h2>
        <p class="news" [class.open]="open()">{{ news() }}</p>
      </div>
      @if (place.photos?.[0]; as photo) {
        <button type="button" aria-label="See the images" (click)="showImages()"><img [src]="photo" alt="" /></button>
      }
    </header>
    <ion-list>
      @if (address()) {
        <ion-item button [detail]="false" (click)="openOutside(onMap())">
          <ion-icon slot="start" name="pin" aria-label="Address" />
          <ion-label class="ion-text-wrap">{{ address() + (place.address.country ? ', ' + place.address.country : '') }}</ion-label>
        </ion-item>
      }
      <ion-item>
        <ion-icon slot="start" name="time" aria-label="Opening hours" />
        <ul>
          @for (day of hours(); track $index) {
            <li [class.today]="day.today">
              <span>{{ day.name }}: </span>
              <span>
                {{ day.hours }}
                @if (day.split) {
                  <small>Break {{ day.split }}</small>
                }
              </span>
            </li>
          }
        </ul>
      </ion-item>
      @if (place.email) {
        <ion-item button [detail]="false" (click)="openOutside('mailto:' + place.email)">
          <ion-icon slot="start" name="mail" aria-hidden="true" />
          <ion-label class="ion-text-wrap">{{ place.email }}</ion-label>
        </ion-item>
      }
      @if (place.phone) {
        <ion-item button [detail]="false" (click)="openOutside('tel:' + dialled())">
          <ion-icon slot="start" name="call" aria-hidden="true" />
          <ion-label>{{ place.phone }}</ion-label>
        </ion-item>
      }
      @if (place.photos?.length) {
        <ion-item button [detail]="false" (click)="showImages()">
          <ion-icon slot="start" name="images" aria-hidden="true" />
          <ion-label>Press to see images</ion-label>
        </ion-item>
      }
      @if (choosable()) {
        <ion-item button detail [class.active]="active()" (click)="choose.emit()">
          <ion-icon slot="start" name="options" aria-hidden="true" />
          <ion-label>{{ active() ? 'This is your active location' : 'Press to change to this location' }}</ion-label>
        </ion-item>
      }
    </ion-list>
  `,
  styleUrl: './location-card.component.css',
})
export class LocationCardComponent {
  private readonly overlays = inject(Overlays);

  readonly location = input.required<LocationRecord>();
  /** Whether it is the member's own. */
  readonly active = input(false);
  /**
   * Decides whether the last row is there at all. `active` only changes its text and look.
   */
  readonly choosable = input(false);
  /**
   * Emitted for the active location as well, so the parent must cope with a choice that changes
   * nothing.
   */
  readonly choose = output();

  /**
   * Templates reach only members of their class, so imported functions have to be assigned to one.
   */
  protected readonly isPlaced = isPlaced;
  protected readonly openOutside = openInBrowser;
  protected readonly dialled = computed(() => dialled(this.location().phone ?? ''));
  /** The map that people's phones take their way from. */
  protected readonly onMap = computed(() => {
    const place = this.location();
    // A point is more exact than text, so it goes first: 48.2 and 16.37 give "48.2,16.37". Without
    // a point, the address and the country are searched for.
    const query = isPlaced(place) ? `${place.lat},${place.lng}` : `${this.address()} ${place.address.country ?? ''}`;
    // Encoding is needed because an address can hold spaces, commas or "&", and the last would end
    // the query early. The example above becomes "48.2%2C16.37".
    return `https://www.google.com/maps/search/?api=1&query=${encodeURIComponent(query)}`;
  });

  /**
   * The template adds the country to this text. Where the text is empty, the whole row is left
   * out, even if there is a country.
   */
  protected readonly address = computed(() => addressText(this.location().address));
  /**
   * Reading the clock inside the computed makes it run again as time passes, without a new
   * location coming in.
   */
  protected readonly open = computed(() => openingState(this.location(), everyMinute()).open);
  protected readonly news = computed(() => unbroken(openingNews(this.location(), everyMinute())));
  /**
   * Gives one row for each entry of `openingHours`, whose index serves as the weekday. Day.js
   * counts from Sunday as 0, so the list must begin with Sunday, or the wrong row is marked as
   * today.
   */
  protected readonly hours = computed(() => {
    const { openingHours, openingHoursSplits, openingHoursTz } = this.location();
    // Today is taken in the location's time zone, not the phone's. Late in the evening it may
    // already be the next day there.
    const today = dayjs(everyMinute()).tz(knownZone(openingHoursTz)).day();
    return openingHours.map((day, weekday) => {
      // Cuts at the first ": " only. The group keeps the rest in one piece, so "Monday: 9:00 -
      // 17:00" gives "Monday" and "9:00 - 17:00".
      const [name, hours] = openingHoursLine(day).split(/: (.*)/);
      // A day that opens and closes at the same time gets no break, even if one is stored for it.
      // The breaks use the same weekday index as the hours, and the whole list of them may be
      // missing.
      const split = day.open === day.close ? null : openingHoursSplits?.[weekday];
      return { name, hours, split: split && `${hourText(split.start)} - ${hourText(split.end)}`, today: weekday === today };
    });
  });

  protected async showImages() {
    // Loaded on demand, so the code of the modal is fetched when somebody first wants to see
    // images.
    const { LocationImagesModal } = await import('./location-images.modal');
    // With only 0 and 1 as breakpoints the sheet is either fully open or dismissed, and it doesn't
    // rest halfway.
    await this.overlays.openModal(LocationImagesModal, { images: this.location().photos }, { breakpoints: [0, 1], initialBreakpoint: 1 });
  }
}
