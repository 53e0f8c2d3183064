import { Component, computed, inject, signal } from '@angular/core';
import { callingCode } from '#domain/countries';
import { type LocationAddress, type LocationRecord, type Point, addressText, locationsPath } from '#domain/locations';
import { AuthService } from '../core/auth.service';
import { LocationService } from '../core/location.service';
import { StaffDisplayService } from '../core/staff-display.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { GEOCODER } from '../platform/maps/geocoder';
import { MapComponent } from '../platform/maps/map.component';
import { timeZoneAt } from '../platform/maps/time-zone';
import type { StepBody } from './step';

/** Where the prices of a business are those of its country. Elsewhere staff choose the currency. */
const currencies: Readonly<Record<string, string>> = { Australia: 'aud', 'New Zealand': 'nzd' };

/** What the map doesn't know of an address stays, unless it is another town. */
function moved(address: LocationAddress, there: LocationAddress): LocationAddress {
  const isSameTown = there.city === address.city && there.country === address.country;
  const { streetAddress, state, postcode } = isSameTown ? address : { streetAddress: null, state: null, postcode: null };
  return {
    streetAddress: there.streetAddress ?? streetAddress,
    city: there.city,
    state: there.state ?? state,
    postcode: there.postcode ?? postcode,
    country: there.country,
    internationalCallingPrefix: callingCode(there.country) ?? '',
  };
}

/** Where the business is. The map begins where it is by now, and nothing changes until somebody picks another point. */
@Component({
  selector: 'app-location-step',
  imports: [MapComponent],
  template: `
    @if (place(); as place) {
      <!-- Who looks for their town and saves has said where they are -->
      <app-map
        pick
        [centre]="point() ?? place"
        [zoom]="10"
        [markers]="[point() ?? place]"
        (picked)="onSetMarket($event)"
        (went)="onSetMarket($event)"
      />
      <p class="muted" role="status">
        @if (found(); as found) {
          {{ found }}
        } @else {
          Tap the map where your business is.
        }
      </p>
    }
  `,
  styles: `
    app-map {
      height: clamp(240px, 46vh, 420px);
      margin-top: var(--space-12);
      border-radius: var(--card-radius);
      overflow: hidden;
    }
    p {
      margin: var(--space-12) 0 0;
      line-height: 1.5;
    }
  `,
})
export class LocationStepComponent implements StepBody {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly geocoder = inject(GEOCODER);
  private readonly locations = inject(LocationService);
  readonly id = 'loc';
  readonly cta = signal('Save');

  protected readonly place = computed(() => this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid()));
  protected readonly point = signal<Point | null>(null);
  /** What becomes of the location with this point. */
  private changes: Promise<Partial<LocationRecord>> | null = null;
  protected readonly found = signal<string | null>(null);

  constructor() {
    void this.startHere();
  }

  /** While nobody has said where the business is, it is most likely where its owner is. */
  private async startHere() {
    const isNew = this.display.staffDisplay()?.['wizardLocation'] === false && this.place()?.address.streetAddress === '';
    if (!isNew) return;
    await this.locations.getLocation();
    const here = this.locations.currentLocation();
    if (here && !this.point()) await this.onSetMarket(here);
  }

  protected async onSetMarket(point: Point) {
    this.point.set(point);
    this.found.set(null);
    const changes = (this.changes = this.lookUp(point));
    const { address, openingHoursTz } = await changes;
    if (changes !== this.changes) return;
    const there = address && [addressText(address), address.country].filter(Boolean).join(', ');
    this.found.set([there, openingHoursTz && `Time zone ${openingHoursTz}`].filter(Boolean).join('. ') || null);
  }

  /** Without an answer, what is stored stays as it is. */
  private async lookUp(point: Point): Promise<Partial<LocationRecord>> {
    const unknown = (error: unknown) => {
      console.warn(error);
      return null;
    };
    const [openingHoursTz, there] = await Promise.all([timeZoneAt(point).catch(unknown), this.geocoder.addressAt(point).catch(unknown)]);
    const currency = currencies[there?.country ?? ''];
    return {
      ...point,
      ...(openingHoursTz && { openingHoursTz }),
      ...(there && { address: moved(this.place()!.address, there) }),
      ...(currency && { currency }),
    };
  }

  async take(): Promise<boolean> {
    if (!this.changes) return true;
    const location = this.database.doc(`${locationsPath}/${this.place()!.id}`);
    const saved = await this.feedback.saved(location.update(await this.changes));
    if (saved) this.changes = null;
    return saved;
  }
}
