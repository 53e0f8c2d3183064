/*
 * Edits one location through a draft whose record is shared by the form, the map and the opening
 * hours, so a change in one shows in the others. A new location begins with what it shares with
 * the first one. Picking a point then fetches the time zone, and for a new location also the
 * country with its currency and tax, but leaves alone what somebody has entered. Saving a new one
 * is followed by a note on products to be counted, and deleting one by way of its bookings, which
 * must be called off first.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { disabled, form, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import type { BookableRecord } from '#domain/bookables';
import { callingCode } from '#domain/countries';
import { lacksCurrency, pricesIn } from '#domain/country-prices';
import { type LocationRecord, type Point, isPlaced, locationsPath } from '#domain/locations';
import { newLocation, newStaffDisplay, sharedByLocations } from '#domain/new-location';
import { type ProductRecord, productsPath } from '#domain/products';
import { knownZone } from '#domain/time-zones';
import { BookablesService } from '../../bookings/bookables.service';
import { callingOff } from '../../bookings/staff/calling-off';
import { LocationService } from '../../core/location.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { draft } from '../../kit/draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { DATABASE } from '../../platform/hosts';
import { GEOCODER } from '../../platform/maps/geocoder';
import { MapComponent, streetZoom } from '../../platform/maps/map.component';
import { timeZoneAt } from '../../platform/maps/time-zone';
import { help, tabs } from './location-crud.rows';
import { OpeningHoursComponent } from './opening-hours.component';
import { otherMoney } from './other-money';

/** Adds, edits and deletes one location. */
@Component({
  selector: 'location-crud',
  imports: [EditorPageComponent, IonButton, IonInput, IonItem, MapComponent, OpeningHoursComponent, RowDirective],
  template: `
    @let place = draft.record();
    <app-editor-page
      heading="Location"
      listRoute="/location/manager"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added location', saved: 'Saved location' }"
      [beforeDelete]="beforeDelete"
      [afterSave]="updateCalendarBookables"
      [help]="help"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <ng-template appRow="address.postcode" let-field>
        <ion-item>
          <ion-input
            labelPlacement="stacked"
            label="Postcode"
            [value]="field().value() || ''"
            (ionInput)="field().value.set($event.detail.value)"
          />
        </ion-item>
      </ng-template>
      <ng-template appRow="lat">
        <app-map
          pick
          [centre]="place"
          [zoom]="placed() ? streetZoom : 2"
          [markers]="placed() ? [place] : []"
          (picked)="onSetMarket($event)"
          (went)="onSetMarket($event)"
        />
        <p role="status">
          @if (!placed()) {
            Click on the map where the location is.
          } @else if (pinIsOld()) {
            The address has changed, and the point hasn't. Click on the map where the location is now.
          } @else if (zoneThere() === place.openingHoursTz) {
            Opening hours are read in the time zone there, {{ place.openingHoursTz }}.
          } @else if (zoneThere()) {
            The time zone there is {{ zoneThere() }}, but opening hours are read in {{ place.openingHoursTz }}.
            <ion-button size="small" fill="outline" (click)="selectLocation(zoneThere()!)">Use {{ zoneThere() }}</ion-button>
          }
        </p>
        @if (abroad()) {
          <p role="status">
            @if (lacksCurrency(abroad())) {
              Tax and calling code are those of {{ abroad() }} now. {{ otherMoney.label }}
            } @else {
              Currency, tax and calling code are those of {{ abroad() }} now.
            }
            <ion-button size="small" fill="outline" (click)="segment.set('financial')">Check the tax</ion-button>
          </p>
        }
      </ng-template>
      @if (segment() === 'openingHours') {
        <app-opening-hours [(location)]="draft.record" />
      } @else if (segment() === 'details' && !placed()) {
        <p>
          A new location also needs its point on the map.
          <ion-button size="small" fill="outline" (click)="segment.set('location')">Set the point</ion-button>
        </p>
      }
    </app-editor-page>
  `,
  styles: `
    app-map {
      height: 380px;
    }
    p {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      gap: var(--space-4) var(--space-12);
      margin: var(--space-12) var(--space-16);
      font-size: var(--text-16);
      color: var(--muted);
    }
  `,
})
export class LocationCrud {
  private readonly bookables = inject(BookablesService);
  private readonly callOff = callingOff();
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly geocoder = inject(GEOCODER);
  private readonly locations = inject(LocationService);
  readonly lid = input<string>();
  protected readonly help = help;
  protected readonly lacksCurrency = lacksCurrency;
  protected readonly otherMoney = otherMoney;
  protected readonly streetZoom = streetZoom;
  protected readonly tabs = tabs;

  protected readonly segment = signal('details');
  protected readonly draft = draft<LocationRecord>({
    collection: locationsPath,
    // A function, because inputs have no value yet while the class is being constructed.
    id: () => this.lid(),
    fresh: newLocation,
    changeType: 'locations',
    editType: 'location',
    // Uses the batch and the id of the location, so that its display record is written along with
    // it and not in a separate step that could fail alone.
    alongside: (batch, id) => batch.set(`staffDisplay/${id}`, newStaffDisplay()),
  });
  /**
   * The draft as the editor page gets it, with `add` replaced. The note about products isn't
   * awaited and its failure is only logged, because the location is already stored by then and
   * must not look as if it weren't.
   */
  protected readonly editor = {
    ...this.draft,
    add: async () => {
      const id = await this.draft.add();
      void this.tellUncounted(id).catch((failure: unknown) => console.error(failure));
      return id;
    },
  };
  /**
   * The form works on the draft's own record, so what `record.update` writes elsewhere in this
   * class appears in the fields at once. The field for the default is locked by the stored value,
   * not the edited one: a tick that was just set can still be taken back.
   */
  protected readonly form = form(this.draft.record, (location) => {
    rulesOf(tabs)(location);
    // It ends when another one becomes the default
    disabled(location.default, () => !!this.draft.stored()?.default);
    // Only a location without an id needs the point. An existing one that has none can still be
    // saved.
    validate(location.lat, () => (this.draft.id() || this.placed() ? null : { kind: 'point', message: 'The point on the map is missing' }));
  });

  protected readonly placed = computed(() => isPlaced(this.draft.record()));
  /**
   * Turns true with the first point picked on this page and stays so, which ends the warning about
   * an old point.
   */
  private readonly moved = signal(false);
  /**
   * Takes three things: a location with an id, an edited address and no point picked since the
   * page opened. While a new location has no id, the template asks for its point instead.
   */
  protected readonly pinIsOld = computed(() => !!this.draft.id() && this.form.address().dirty() && !this.moved());
  /** The time zone of the point that was clicked last. */
  protected readonly zoneThere = signal<string | null>(null);
  /** The country of a new location, where it isn't the default one's. */
  protected readonly abroad = signal<string | null>(null);

  constructor() {
    // False unless the draft is new, and undefined until the first location has been loaded. The
    // effect waits through both.
    const first = computed(() => this.draft.state() === 'new' && this.locations.returnLocationObjectFromId(this.locations.first()));
    // Runs until there is a location to take from, then destroys itself. Otherwise each later
    // change of that location would overwrite what has been typed meanwhile. `begun` can be used
    // in its own callback because effects run after the constructor and not within it. The update
    // is untracked so that it adds no dependency.
    const begun = effect(() => {
      const like = first();
      if (!like) return;
      begun.destroy();
      untracked(() => this.draft.record.update((record) => ({ ...record, ...sharedByLocations(like) })));
    });
  }

  /** What all the others count begins there with nothing. */
  private async tellUncounted(id: string) {
    // Reads all products, but without their long text, which isn't needed for counting.
    const products = await this.database.collection<ProductRecord>(productsPath).without('detailMarkdown').get();
    // A product counts once, even if several of its trackers belong to this location.
    const number = products.filter(({ inventoryTrackers }) => inventoryTrackers.some(({ location }) => location === id)).length;
    if (!number) return;
    // Keeps the sentence right for both numbers: 1 gives "1 product waits" with "it", and 4 gives
    // "4 products wait" with "them".
    const [waiting, them, where] =
      number > 1 ? [`${number} products wait`, 'them', 'each product'] : ['1 product waits', 'it', 'the product'];
    await this.feedback.presentAlert(
      'To be counted',
      this.draft.record().name,
      `${waiting} to be counted here. Until then nobody can buy ${them} here. Enter what there is under “Inventory” in ${where}.`,
    );
  }

  /** People may have booked what takes place there. */
  protected readonly beforeDelete = async () => {
    // The backend keeps the only one, and nobody's booking may go for nothing
    if (this.locations.locations().length < 2) return true;
    // `saved` tells only whether the read succeeded, so what was found is passed out through this
    // variable.
    let there: BookableRecord[] = [];
    const id = this.draft.id()!;
    // A failed read stops the deletion. Going on with the empty list would treat the location as
    // if nothing took place there.
    if (!(await this.feedback.saved(this.bookables.readAt(id).then((found) => (there = found))))) return false;
    // The deletion goes on only if `callOff` gives a truthy answer. Times are read in the zone of
    // this location, not in that of the person who deletes it.
    return !!(await this.callOff(there, null, knownZone(this.locations.returnTimeZone(id))));
  };

  /**
   * Called for a click on the map and for its `went` event alike. The point goes into the record
   * before the lookups start, so the marker and the validation don't wait for them.
   */
  protected async onSetMarket(point: Point) {
    this.draft.record.update((record) => ({ ...record, ...point }));
    this.moved.set(true);
    // Not awaited, so a slow geocoder doesn't hold up the time zone. Existing locations keep their
    // country, currency and tax when their point moves.
    if (this.draft.state() === 'new') void this.sellAsThere(point);
    const zone = await timeZoneAt(point);
    // Set for existing locations too, where the template compares it with the stored zone and
    // offers a button to take it over. Null hides that text and leaves the opening hours as they
    // are.
    this.zoneThere.set(zone);
    // What somebody has chosen stays until they choose again
    if (zone && this.draft.state() === 'new' && !this.form.openingHoursTz().dirty()) this.selectLocation(zone);
  }

  private async sellAsThere(point: Point) {
    // A failed lookup becomes null and is treated like a point without a country: nothing changes.
    const there = await this.geocoder.addressAt(point).catch(() => null);
    // Read after the lookup, because the record may have changed while it was under way.
    const { address, currency, lat, lng } = this.draft.record();
    const { address: fields, currency: money, taxName, taxRate } = this.form;
    // One edited field among the four is enough to keep them all, so that a chosen tax rate
    // doesn't end up beside another country's currency.
    const isChosen = [fields.country, money, taxName, taxRate].some((field) => field().dirty());
    // The last two comparisons drop an answer that comes too late. If somebody clicks on A and
    // then on B, the answer for A no longer matches the record and is ignored.
    if (!there?.country || there.country === address.country || isChosen || lat !== point.lat || lng !== point.lng) return;
    const { country } = there;
    const prices = pricesIn(country);
    // A currency that is missing for the country leaves the present one in place. The name of the
    // tax and the calling code are emptied instead, so none of the former country's remain.
    this.draft.record.update((record) => ({
      ...record,
      address: { ...record.address, country, internationalCallingPrefix: callingCode(country) ?? '' },
      currency: prices.currency ?? currency,
      taxName: prices.taxName ?? '',
      taxRate: prices.taxRate,
    }));
    // Makes the template say what has been changed, with a button that leads to the tax.
    this.abroad.set(country);
  }

  /**
   * Writes to the record and not through the field, which so doesn't become dirty. A further click
   * on the map of a new location can then still replace the zone.
   */
  protected selectLocation(openingHoursTz: string) {
    this.draft.record.update((record) => ({ ...record, openingHoursTz }));
  }

  /**
   * An arrow function in a field, like `beforeDelete`, because the editor page calls it on its own
   * and `this` must still be this class.
   */
  protected readonly updateCalendarBookables = () => this.bookables.refreshCalendarsAt(this.draft.id()!);
}
