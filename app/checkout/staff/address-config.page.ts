/*
 * Edits the one part of the checkout settings that says which address fields are asked for and
 * what their defaults are. The rows describe the inputs, the draft holds the working copy of the
 * settings document, and the form binds the two, so what is typed lands in the draft's record. The
 * map default has a template of its own, because it can be typed as text or picked on a map. Both
 * ways write to the same form field.
 */
import { Component, computed, effect, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { countryList } from '#domain/countries';
import { pointOf } from '#domain/locations';
import { splitPath } from '#domain/paths';
import { newShippingAddressConfig } from '#domain/shipping';
import { LocationService } from '../../core/location.service';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type FieldRow, rulesOf } from '../../kit/field-rows';
import { FieldRowsComponent, RowDirective } from '../../kit/field-rows.component';
import { pickLocation } from '../../kit/pick-location';
import { Overlays } from '../../platform/overlays/overlays.service';

/**
 * Narrows the checkout settings to this one key and takes away null and undefined, so that row
 * keys such as shippingAddressConfig.city can reach into the object without checks.
 */
type Settings = { [K in 'shippingAddressConfig']: NonNullable<CheckoutSettings[K]> };

const { collection, id } = splitPath(checkoutSettingsPath);
/**
 * A function and not a constant, since it is called both for a new draft and again in the
 * constructor, and each call builds its own wrapper object.
 */
const fresh = (): Settings => ({ shippingAddressConfig: newShippingAddressConfig() });
const help: Help = { paragraphs: [], lessons: 'shipping' };

const rows: readonly FieldRow<Settings>[] = [
  { key: 'shippingAddressConfig.name', label: 'Name', control: 'toggle' },
  { key: 'shippingAddressConfig.co', label: 'Co', control: 'toggle' },
  { key: 'shippingAddressConfig.address', label: 'Address', control: 'toggle' },
  { key: 'shippingAddressConfig.city', label: 'City', control: 'toggle' },
  { key: 'shippingAddressConfig.cityDefault', label: 'City default', control: 'text', placeholder: 'default' },
  { key: 'shippingAddressConfig.postcode', label: 'Postcode', control: 'toggle' },
  { key: 'shippingAddressConfig.postcodeDefault', label: 'Postcode default', control: 'text', placeholder: 'default' },
  { key: 'shippingAddressConfig.country', label: 'Country', control: 'toggle' },
  {
    key: 'shippingAddressConfig.countryDefault',
    label: 'Country default',
    control: 'choice',
    placeholder: 'Choose',
    search: true,
    choices: countryList.map((name) => ({ value: name, label: name })),
  },
  { key: 'shippingAddressConfig.locationLatLng', label: 'Map', control: 'toggle' },
  { key: 'shippingAddressConfig.locationDefault', label: 'Map default', control: 'own' },
];

/** Which fields people fill in when they give an address. */
@Component({
  selector: 'address-config',
  imports: [EditorPageComponent, FieldRowsComponent, IonButton, IonIcon, IonInput, IonItem, RowDirective],
  template: `
    <app-editor-page
      heading="Address config"
      listRoute="/controls/shipping"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: 'Saved shipping address config.' }"
    >
      <app-field-rows [rows]="rows" [form]="form">
        <ng-template appRow="shippingAddressConfig.locationDefault" let-field>
          <ion-item>
            <ion-input
              labelPlacement="stacked"
              label="Map default"
              placeholder="lat,lng"
              [value]="field().value()"
              (ionInput)="field().value.set($event.detail.value)"
            />
            <ion-button slot="end" fill="clear" aria-label="Choose on the map" (click)="pick()">
              <ion-icon slot="icon-only" name="pin" aria-hidden="true" />
            </ion-button>
          </ion-item>
        </ng-template>
      </app-field-rows>
    </app-editor-page>
  `,
})
export class AddressConfig {
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  protected readonly help = help;
  protected readonly rows = rows;

  /**
   * The id is fixed, because the settings are a single document whose collection and id both come
   * from splitting one path.
   */
  protected readonly draft = draft<Settings>({ collection, id: () => id, fresh, changeType: 'checkout-settings', settings: true });
  protected readonly form = form(this.draft.record, rulesOf(rows));

  constructor() {
    // Businesses from before there was one begin with the usual fields, and have yet to save them
    const lacksAny = computed(() => !!this.draft.stored() && !this.draft.stored()!.shippingAddressConfig);
    // Sets the record and not the stored document, so the usual fields count as an edit still to
    // be saved. Going through a computed boolean matters: the effect runs again when the answer
    // flips, not at each change of the stored document, which would otherwise overwrite what has
    // been typed meanwhile.
    effect(() => lacksAny() && this.draft.record.set(fresh()));
  }

  protected async pick() {
    const { locationDefault } = this.draft.record().shippingAddressConfig;
    // The map opens at the default already entered, or at the current location when there is none.
    // The middle is the last resort for both: a text that pointOf can make no point of goes
    // straight there, without trying the current location.
    const start = (locationDefault ? pointOf(locationDefault) : this.locations.currentLocation()) ?? this.locations.middle();
    const picked = await pickLocation(this.overlays, start);
    // Nothing picked leaves the field as it was. Writing through the form field, as typing does,
    // keeps the input and the record in step.
    if (picked) this.form.shippingAddressConfig.locationDefault().value.set(picked);
  }
}
