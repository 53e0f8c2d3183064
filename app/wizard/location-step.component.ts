/*
 * Asks where the business is and what its prices are in, and saves both together. A picked point
 * starts a lookup of address and time zone, whose promise is kept in `changes`; `take` waits for
 * it, so saving right after a tap still gets the answer. The prices are a local copy of the stored
 * ones, which typing or a newly found country changes. Point, lookup and found text belong to one
 * location and start afresh when another one comes in.
 */
import { Component, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { form } from '@angular/forms/signals';
import { callingCode, countryList } from '#domain/countries';
import { type CountryPrices, lacksCurrency, pricesIn } from '#domain/country-prices';
import { type LocationAddress, type LocationRecord, type Point, addressText, isPlaced } from '#domain/locations';
import { currencies } from '#domain/new-location';
import { compareValues } from '#domain/queries';
import { deviceZone } from '#domain/home-zone';
import { LocationService } from '../core/location.service';
import { StaffDisplayService } from '../core/staff-display.service';
import { type FieldRow, choices, rulesOf } from '../kit/field-rows';
import { FieldRowsComponent } from '../kit/field-rows.component';
import { otherMoney } from '../locations/staff/other-money';
import { GEOCODER } from '../platform/maps/geocoder';
import { MapComponent, streetZoom } from '../platform/maps/map.component';
import { timeZoneAt } from '../platform/maps/time-zone';
import { ownLocation } from './own-location';
import type { StepBody } from './step';

/** What the map doesn't know of an address stays, unless it is another town. */
function moved(address: LocationAddress, there: LocationAddress): LocationAddress {
  // City and country both have to match: a town of the same name in another country keeps nothing.
  // Within the same town, a stored postcode survives an answer that has none; after a move it
  // becomes null.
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

/**
 * Like the prices of a country, but both choices may still be open.
 */
interface Prices extends Omit<CountryPrices, 'currency'> {
  country: string | null;
  currency: string | null;
}

/**
 * Compares by content. `stored` makes a new object each time, and without this any update of the
 * location would reset `prices` and lose what was typed.
 */
const sameValue = { equal: (one: Prices, other: Prices) => compareValues(one, other) === 0 };

const rows: readonly FieldRow<Prices>[] = [
  {
    key: 'country',
    label: 'Country',
    control: 'choice',
    search: true,
    required: true,
    placeholder: 'Choose country',
    choices: countryList.map((name) => ({ value: name, label: name })),
    // The same values that `onSetMarket` puts in when the map finds a new country.
    also: ({ country }) => pricesIn(country),
  },
  {
    key: 'currency',
    label: 'Currency',
    control: 'choice',
    choices: choices([...currencies]),
    placeholder: 'Choose currency',
    required: true,
  },
  { ...otherMoney, when: ({ country }) => lacksCurrency(country) },
  { key: 'taxName', label: 'Tax name', control: 'text', placeholder: 'gst, vat...', required: true },
  {
    key: 'taxRate',
    label: 'Tax rate',
    control: 'number',
    placeholder: '%',
    required: true,
    help: 'In percent, as it holds for most of what you sell. 0 if you charge none.',
  },
];

/** Where the business is. The map begins where it is by now, and nothing changes until somebody picks another point. */
@Component({
  selector: 'app-location-step',
  imports: [FieldRowsComponent, MapComponent],
  template: `
    @if (place(); as place) {
      <h2 class="section">{{ place.name }}</h2>
      <!-- Who looks for their town and saves has said where they are -->
      <app-map
        pick
        [centre]="marked() ?? place"
        [zoom]="marked() ? streetZoom : 2"
        [markers]="marked() ? [marked()!] : []"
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
      @if (asks()) {
        <p role="alert">Please complete what your prices are in. It can be changed later.</p>
      }
      <app-field-rows [rows]="rows" [form]="form" />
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
    app-field-rows {
      display: block;
      margin-top: var(--space-12);
    }
    [role='alert'] {
      color: var(--ion-color-danger);
    }
  `,
})
export class LocationStepComponent implements StepBody {
  private readonly display = inject(StaffDisplayService);
  private readonly geocoder = inject(GEOCODER);
  private readonly locations = inject(LocationService);
  private readonly own = ownLocation();
  readonly id = 'loc';
  readonly cta = signal('Save');

  protected readonly place = this.own.record;
  private readonly placeId = computed(() => this.place()?.id);
  /** While nobody has said where the business is. What it was made with says nothing about it. Further locations say so themselves. */
  private readonly isNew = computed(() => {
    const place = this.place();
    // The street has to be an empty text exactly; null doesn't count as untouched.
    const isUntouched = !!place?.default && !isPlaced(place) && place.address.streetAddress === '';
    // Compared with false, so while the display settings aren't there yet the location doesn't
    // count as new.
    return isUntouched && this.display.staffDisplay()?.['wizardLocation'] === false;
  });
  /**
   * Bound to the id, not the record: saving the same location keeps the point, changing to another
   * one clears it.
   */
  protected readonly point = linkedSignal<unknown, Point | null>({ source: this.placeId, computation: () => null });
  /**
   * A point just picked goes before the stored one. Null means no marker and a map zoomed far out.
   */
  protected readonly marked = computed(() => this.point() ?? (this.place() && isPlaced(this.place()!) ? this.place()! : null));
  /** What becomes of the location with this point. */
  private readonly changes = linkedSignal<unknown, Promise<Partial<LocationRecord>> | null>({
    source: this.placeId,
    computation: () => null,
  });
  protected readonly found = linkedSignal<unknown, string | null>({ source: this.placeId, computation: () => null });

  private readonly stored = computed((): Prices => {
    const place = this.place();
    // A new location shows empty fields, so the required ones have to be answered instead of
    // passing with the values it was made with.
    if (!place || this.isNew()) return { country: null, currency: null, taxName: null, taxRate: null };
    const { address, currency, taxName, taxRate } = place;
    return { country: address.country, currency, taxName, taxRate };
  }, sameValue);
  private readonly prices = linkedSignal({
    // The id is part of the source so that typed values are dropped for another location even if
    // its stored prices are equal.
    source: () => ({ id: this.placeId(), stored: this.stored() }),
    computation: ({ stored }) => stored,
  });
  protected readonly form = form(this.prices, rulesOf(rows));
  protected readonly rows = rows;
  protected readonly streetZoom = streetZoom;
  /**
   * Holds the alert back until somebody has tried to save.
   */
  private readonly tried = signal(false);
  protected readonly asks = computed(() => this.tried() && this.form().invalid());

  constructor() {
    effect(() => {
      // Only `isNew` should run this again. `untracked` keeps the signals read on the way from
      // becoming dependencies.
      if (this.isNew()) void untracked(() => this.startHere());
    });
  }

  /** It is most likely where its owner is. */
  private async startHere() {
    await this.locations.getLocation();
    const here = this.locations.currentLocation();
    // Asked again after the wait: somebody may have picked a point meanwhile, and that must not be
    // overwritten.
    if (here && this.isNew() && !this.point()) await this.onSetMarket(here);
  }

  protected async onSetMarket(point: Point) {
    this.point.set(point);
    this.found.set(null);
    // Stored before it is awaited, so that `take` can wait for it and the next pick can replace
    // it.
    const changes = this.lookUp(point);
    this.changes.set(changes);
    const { address, openingHoursTz } = await changes;
    // Another point was picked during the lookup, or the location changed. A late answer must not
    // write over the newer one.
    if (changes !== this.changes()) return;
    const there = address && [addressText(address), address.country].filter(Boolean).join(', ');
    // Either part may be missing. With both it reads like "Main St 1, Vienna, Austria. Time zone
    // Europe/Vienna"; with neither the empty text becomes null and the hint shows again.
    this.found.set([there, openingHoursTz && `Time zone ${openingHoursTz}`].filter(Boolean).join('. ') || null);
    const country = address?.country;
    // Only another country replaces the prices. Moving the marker within the same one keeps a tax
    // rate that was typed.
    if (country && country !== this.prices().country) this.prices.set({ country, ...pricesIn(country) });
  }

  /** Without an answer, what is stored stays as it is. */
  private async lookUp(point: Point): Promise<Partial<LocationRecord>> {
    const unknown = (error: unknown) => {
      console.warn(error);
      return null;
    };
    const { address } = this.place()!;
    // Each lookup catches its own failure, so a missing address doesn't cost the time zone, nor
    // the other way round. The point itself is kept in any case.
    const [openingHoursTz, there] = await Promise.all([timeZoneAt(point).catch(unknown), this.geocoder.addressAt(point).catch(unknown)]);
    return {
      ...point,
      ...(openingHoursTz && { openingHoursTz }),
      ...(there && { address: moved(address, there) }),
    };
  }

  async take(): Promise<boolean> {
    // Read together before the first wait, as each of them can change while the lookup or the
    // saving runs.
    const [place, isNew, changes] = [this.place(), this.isNew(), this.changes()];
    // Nothing to save is a success. A new location never ends here, so its prices are always asked
    // for.
    if (!place || (!changes && !isNew && sameValue.equal(this.prices(), this.stored()))) return true;
    // Waits for a lookup still under way. A new location without a point at least gets the time
    // zone of this device.
    const there: Partial<LocationRecord> = await (changes ?? (isNew ? { openingHoursTz: deviceZone() } : {}));
    this.tried.set(true);
    // Checked after the wait, because a lookup can fill in the country and its prices. Only the
    // first error gets the focus.
    const [missing] = this.form().errorSummary();
    if (missing) {
      // It may be below the end of the screen
      missing.fieldTree().focusBoundControl();
      return false;
    }
    const { country, currency, taxName, taxRate } = this.prices();
    const address = there.address ?? place.address;
    // The country chosen in the form wins over the one on the map. The calling prefix changes with
    // it, so the two never disagree.
    const known = address.country === country ? address : { ...address, country, internationalCallingPrefix: callingCode(country) ?? '' };
    // Where the first parcels go, too, as long as nobody has said otherwise
    const saved = await this.own.change(
      place,
      { ...there, address: known, currency, taxName, taxRate } as Partial<LocationRecord>,
      isNew ? country : null,
    );
    // A point picked while saving has put in a new promise, which stays for the next save.
    if (saved && changes === this.changes()) this.changes.set(null);
    return saved;
  }

  /** What was stored is read from there the next time. */
  leave() {
    // An unsaved point stays marked when somebody comes back. After saving, `marked` falls back to
    // the stored location.
    if (!this.changes()) this.point.set(null);
  }
}
