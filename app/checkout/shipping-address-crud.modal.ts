/*
 * Edits one address as a draft in the `address` signal, then writes it to the signed-in person's
 * book, deletes it, or hands it back unstored at the till. The checkout settings decide which
 * fields appear, and the draft begins anew once they have arrived. `begun` holds the draft's text
 * from the start, and comparing with it tells whether anything is unsaved, both for the question
 * before leaving and for keeping what was typed. Writes end in `closeAfter`, which closes the
 * modal only when they succeed.
 */
import { Component, computed, inject, input, linkedSignal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { type CheckoutSettings, checkoutSettingsPath } from '#domain/checkout';
import { countryList } from '#domain/countries';
import type { Data } from '#domain/documents';
import { textOf } from '#domain/encoding';
import { pointOf } from '#domain/locations';
import { type ShippingAddressRecord, addressFields, missingInAddress, newShippingAddress } from '#domain/shipping';
import { AuthService } from '../core/auth.service';
import { keepTyped } from '../core/keep-typed';
import { live } from '../core/live';
import { LocationService } from '../core/location.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { askBeforeLeaving } from '../core/unsaved';
import { ChoiceFieldComponent } from '../kit/choice-field.component';
import { EmptyComponent } from '../kit/empty.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { pickLocation } from '../kit/pick-location';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';
import { devicePosition } from '../platform/phone/position';
import { ShippingService } from './shipping.service';

/**
 * An address of somebody's book:
 *
 *     const { data, role } = await this.overlays.openNamed<ShippingAddressRecord>('address', { mode: 'add' });
 *
 * It is stored by then, and the role of a new one is "added". With the operator "pos" nothing is stored, and the role is "pos".
 */
@Component({
  selector: 'shipping-address-crud',
  imports: [
    ChoiceFieldComponent,
    EmptyComponent,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    ModalHeaderComponent,
  ],
  template: `
    <app-modal-header heading="Address" />
    <ion-content>
      <div class="page form">
        @if (settings()) {
          <div class="list">
            @for (field of fields(); track field.key) {
              <div>
                @switch (field.key) {
                  @case ('country') {
                    <app-choice-field
                      [search]="true"
                      [label]="field.label"
                      [choices]="countries"
                      [value]="address().country || null"
                      (valueChange)="change({ country: $any($event) })"
                    />
                  }
                  @case ('location') {
                    <ion-item>
                      <ion-label>
                        {{ field.label }}
                        @if (address().location) {
                          <p>{{ address().location }}</p>
                        }
                      </ion-label>
                      <ion-button slot="end" fill="clear" aria-label="Choose location" (click)="inputLocation()">
                        <ion-icon slot="icon-only" name="map" aria-hidden="true" />
                      </ion-button>
                    </ion-item>
                  }
                  @default {
                    <ion-item>
                      <ion-input
                        labelPlacement="stacked"
                        autocapitalize="words"
                        [label]="field.label"
                        [autocomplete]="field.known"
                        [value]="address()[field.key]"
                        (ionInput)="type(field.key, $event.detail.value)"
                      />
                    </ion-item>
                  }
                }
              </div>
            }
          </div>
          @if (adds() && missing()) {
            <p class="missing" role="status">{{ missing() }}</p>
          }
        } @else {
          <app-empty [of]="settings" />
        }
      </div>
    </ion-content>
    <ion-footer class="ion-no-border">
      <div class="foot form shared">
        @if (operator() === 'pos') {
          <ion-button expand="block" (click)="operatorPosDismiss()">
            <ion-icon slot="start" [name]="mode() === 'add' ? 'add' : 'save'" aria-hidden="true" />
            Save
          </ion-button>
        } @else if (mode() === 'add') {
          <ion-button expand="block" [disabled]="!settings()" (click)="store()">
            <ion-icon slot="start" name="add-circle" aria-hidden="true" />
            Add
          </ion-button>
        } @else {
          <ion-button fill="clear" color="danger" (click)="deleteShippingAddress()">
            <ion-icon slot="start" name="trash" aria-hidden="true" />
            Delete
          </ion-button>
          <ion-button (click)="saveShippingAddress()">
            <ion-icon slot="start" name="save" aria-hidden="true" />
            Save
          </ion-button>
        }
      </div>
    </ion-footer>
  `,
  styles: `
    .missing {
      font-size: var(--text-14);
      color: var(--muted);
      text-align: center;
    }
  `,
})
export class ShippingAddressCrudModal {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly shipping = inject(ShippingService);

  readonly mode = input.required<'add' | 'edit'>();
  readonly subjectAddress = input<ShippingAddressRecord>();
  readonly operator = input<'user' | 'pos'>('user');

  protected readonly settings = live(() => this.database.doc<CheckoutSettings>(checkoutSettingsPath));
  private readonly config = computed(() => this.settings()?.shippingAddressConfig);
  /**
   * Each field names the setting that switches it on. Without a configuration no field passes.
   */
  protected readonly fields = computed(() => addressFields.filter(({ flag }) => this.config()?.[flag]));
  protected readonly countries = countryList.map((name) => ({ value: name, label: name }));

  /**
   * Only here are missing fields pointed out under the form. Editing and the till go on without
   * them.
   */
  protected readonly adds = computed(() => this.mode() === 'add' && this.operator() === 'user');
  /** Settings that change later are no reason to begin again. */
  protected readonly address = linkedSignal<unknown, ShippingAddressRecord>({
    source: computed(() => !!this.settings()),
    // Runs at the first read and again when the settings arrive. The source is a plain true or
    // false, which stays the same when settings change later, so typed text survives.
    computation: () => this.begin(),
  });
  /**
   * The text of the draft as it was begun or last stored. It is no signal, so setting it alone
   * wakes nobody.
   */
  private begun = '';
  /**
   * The draft has to be read first: that read may run `begin`, which sets `begun`. The other way
   * round, a fresh draft would be compared with the old text and seem changed.
   */
  private readonly changed = () => textOf(this.address()) !== this.begun;
  /**
   * Each stored address has a key of its own, as "address" and its id, while new ones share
   * "address add". The key is null until the settings are there, and an unchanged draft gives null
   * so that there is nothing to keep.
   */
  private readonly noteTyped = keepTyped<ShippingAddressRecord & Data>(
    // At the till it is a customer's
    computed(() => (this.settings() && this.operator() === 'user' ? `address ${this.subjectAddress()?.id ?? 'add'}` : null)),
    () => (this.changed() ? { ...this.address() } : null),
    (kept) => this.goOn(kept),
  );
  protected readonly missing = computed(() => missingInAddress(this.address(), this.config()));

  constructor() {
    askBeforeLeaving({
      changed: this.changed,
      save: () => this.store(),
      discard: () => {
        // `begin` also resets `begun`, so the draft no longer counts as changed when `noteTyped`
        // looks at it. The order matters: noting first would still find the discarded text.
        this.address.set(this.begin());
        this.noteTyped();
      },
    });
  }

  private begin(): ShippingAddressRecord {
    // A new one has its id from the start: who adds it once more after a lost answer has it once
    const fresh = () => ({ ...newShippingAddress(this.config()), id: this.database.newId() });
    // Untracked, because `address` would otherwise depend on the settings and inputs read here,
    // and a change of them would throw away what was typed. Edit mode without a `subjectAddress`
    // begins a fresh one.
    const address = untracked(() => (this.mode() === 'edit' && this.subjectAddress()) || fresh());
    // Taken from the very address that is returned, so a new draft with its defaults counts as
    // unchanged.
    this.begun = textOf(address);
    return address;
  }

  /** What has arrived although nobody heard of it is in the book, and the next address is another one. */
  private goOn(kept: ShippingAddressRecord): void {
    const isStored = this.mode() === 'add' && this.shipping.shippingAddresses().some(({ id }) => id === kept.id);
    // What somebody has already typed wins over what was kept. `begun` stays as it was, so a
    // restored draft still counts as unsaved. A kept address without an id takes that of the
    // present draft, as the id is part of the path it is stored under.
    if (!isStored && !this.changed()) this.address.set({ ...kept, id: kept.id || this.address().id });
  }

  protected async store(): Promise<boolean> {
    // The till comes first, so that a customer's address never reaches the book of whoever is
    // signed in. After that, only a new address is held back for missing fields; an edited one is
    // saved as it is.
    if (this.operator() === 'pos') return this.operatorPosDismiss();
    if (this.mode() === 'edit' || !this.missing()) return this.saveShippingAddress();
    await this.feedback.presentToast(this.missing()!, 2000);
    return false;
  }

  protected change(changes: Partial<ShippingAddressRecord>): void {
    // Makes a new object, which the signal needs in order to notice the change. Fields that aren't
    // named keep their values.
    this.address.update((address) => ({ ...address, ...changes }));
  }

  protected type(field: keyof ShippingAddressRecord, text: string | null | undefined): void {
    // A cleared input may give null or undefined, which is kept as empty text.
    this.change({ [field]: text ?? '' });
  }

  protected operatorPosDismiss(): Promise<boolean> {
    return this.overlays.closeModal(this.address(), 'pos');
  }

  protected saveShippingAddress(): Promise<boolean> {
    // The write is already under way when `closeAfter` gets it. It sets the record under its own
    // id, for new and edited addresses alike.
    return this.closeAfter(this.place(this.address()).set(this.address()), this.address(), this.mode() === 'add' ? 'added' : 'saved');
  }

  protected async deleteShippingAddress(): Promise<void> {
    const question = `Delete “${this.address().streetAddress}”?`;
    // Without a yes nothing is deleted and the modal stays open. After deleting, it closes with no
    // address, just the role.
    if (await this.overlays.confirm('Delete', question, 'Delete'))
      await this.closeAfter(this.place(this.address()).delete(), undefined, 'deleted');
  }

  /**
   * A function, so the person's id is read when something is written and not when the modal is
   * made.
   */
  private readonly place = ({ id }: ShippingAddressRecord) => this.database.doc(`users/${this.auth.uid()}/shippingAddresses/${id}`);

  private async closeAfter(write: Promise<unknown>, address: ShippingAddressRecord | undefined, role: string): Promise<boolean> {
    // After a failed write the modal stays open with the draft as it was, still counted as
    // unsaved, so people can try again.
    if (!(await this.overlays.busy(() => this.feedback.saved(write)))) return false;
    // The draft now counts as unchanged. This has to come before `noteTyped`, which would
    // otherwise keep the stored text, and before closing, which would otherwise find unsaved
    // changes.
    this.begun = textOf(this.address());
    this.noteTyped();
    return this.overlays.closeModal(address, role);
  }

  protected async inputLocation(): Promise<void> {
    const { role } = await this.overlays.choose('Choose location', [
      { text: 'GPS', icon: 'locate', role: 'gps' },
      { text: 'Choose', icon: 'map', role: 'choose' },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
    // Cancelling, or closing the question, matches neither role and leaves the location alone.
    if (role === 'gps') await this.getGps();
    if (role === 'choose') await this.handleSetLocation();
  }

  private async getGps(): Promise<void> {
    const position = await this.overlays.busy(() => devicePosition());
    // The position of the device is only where the map starts; people still confirm it there.
    // Without one they are told, and choose on the map from the usual start.
    if (position) return this.editLocation(position);
    await this.feedback.presentToastWithOptions(
      'Failed to fetch GPS location. Ensure you have granted this app permission. Please select on map.',
    );
    await this.handleSetLocation();
  }

  private async handleSetLocation(): Promise<void> {
    // The map starts at the address's own location, else at the default from the settings. Where
    // neither gives a point, it starts at the middle that `LocationService` works out.
    const known = this.address().location || this.config()?.locationDefault;
    await this.editLocation(pointOf(known) ?? this.locations.middle());
  }

  private async editLocation(start: { lat: number; lng: number }): Promise<void> {
    const location = await pickLocation(this.overlays, start);
    // Leaving the map without a choice keeps the location that was there.
    if (location) this.change({ location });
  }
}
