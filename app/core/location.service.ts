import { Injectable, computed, effect, inject, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { type LocationRecord, type Point, defaultOf, locationToSet, locationsPath, nearestFirst } from '#domain/locations';
import { deviceZone } from '#domain/home-zone';
import type { UserRecord } from '#domain/user-records';
import { live } from './live';
import { Overlays } from '../platform/overlays/overlays.service';
import { UiFeedbackService } from './ui-feedback.service';
import type { Batch } from '../platform/documents/database';
import { ACCOUNTS, DATABASE } from '../platform/hosts';
import { devicePosition } from '../platform/phone/position';

/** The business's locations, and which of them is a member's own. */
@Injectable({ providedIn: 'root' })
export class LocationService {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  private readonly stored = live(() => this.database.collection<LocationRecord>(locationsPath), []);
  readonly loading = this.stored.loading;

  /** Where this device is; null until it has said so. */
  readonly currentLocation = signal<Point | null>(null);
  /** False again when the device was asked once more and didn't answer. */
  readonly geolocateComplete = signal(false);

  private readonly default = computed(() => defaultOf(this.stored()));

  /** The nearest first, once this device has said where it is, and the default one until then. */
  readonly locations = computed(() => {
    const all = this.stored().toSorted((a, b) => Number(b === this.default()) - Number(a === this.default()));
    return nearestFirst(all, this.geolocateComplete() ? this.currentLocation() : null);
  });
  readonly locationsStrings = computed(() => this.locations().map(({ id }) => id));

  /** The default location, wherever this device is. */
  readonly first = computed(() => this.default()?.id ?? null);

  /** Where guests and new members belong: at the default location, unless a nearer one is chosen by itself. */
  readonly ofNewcomers = computed(() => locationToSet(this.locations(), this.first()) ?? this.first());

  /** Whether the automatic choice of a location has been made. It happens once. */
  private readonly autosetChecked = signal(false);
  private readonly uid = signal<string | null>(null);
  /** Followed only until that choice is made. */
  private readonly member = live(() => {
    const undecided = this.geolocateComplete() && !this.autosetChecked() && this.several();
    return undecided && this.uid() ? this.database.doc<UserRecord>(`users/${this.uid()}`) : null;
  }, null);
  private readonly several = computed(() => this.locations().length > 1);

  constructor() {
    inject(ACCOUNTS).follow((account) => this.uid.set(account?.uid ?? null));
    effect(() => {
      const member = this.member();
      if (member?.activeLocation !== undefined) untracked(() => this.autoSetLocation(member));
    });
  }

  returnLocationObjectFromId(id: string | null | undefined): LocationRecord | undefined {
    return this.locations().find((location) => location.id === id);
  }

  /** This location, or the default one if there is none or it was deleted. */
  standing(id: string | null | undefined): string | null {
    return !this.first() || this.returnLocationObjectFromId(id) ? (id ?? null) : this.first();
  }

  /** The device's own zone without an id; nothing for a location that is gone. */
  returnTimeZone(id: string | null | undefined): string | undefined {
    return id == null ? deviceZone() : this.returnLocationObjectFromId(id)?.openingHoursTz;
  }

  /** Asks this device where it is. The person may have to allow it. */
  async getLocation(): Promise<void> {
    const position = await devicePosition();
    if (position) this.currentLocation.set(position);
    this.geolocateComplete.set(position !== null);
  }

  private autoSetLocation({ id, activeLocation = null }: UserRecord): void {
    this.autosetChecked.set(true);
    const nearest = locationToSet(this.locations(), activeLocation);
    if (nearest) void this.changeLocation(id, activeLocation, nearest);
  }

  /** Changes a member's location. `alongside` adds writes to the same batch. */
  async changeLocation(uid: string, from: string | null, to: string, alongside?: (batch: Batch) => void): Promise<boolean> {
    if (from === to) return false;
    const batch = this.database.batch().update(`users/${uid}`, { activeLocation: to });
    alongside?.(batch);
    if (!(await this.feedback.saved(batch.commit()))) return false;
    const name = this.returnLocationObjectFromId(to)?.name ?? null;
    await this.feedback.presentAlert('Location Set', name, 'Your active location has been changed.');
    return true;
  }

  /** Tells staff what it means that their profile belongs to this location. */
  async staffReviewPagePinInfo(id: string | null | undefined): Promise<void> {
    const { role } = await this.overlays.ask({
      header: 'Active Location',
      subHeader: this.returnLocationObjectFromId(id)?.name,
      message:
        'Your staff profile is currently linked at the above location. You can only see orders, bookings, feedback and subscriptions ' +
        'relevant to that location.\n\nIf you wish to review an alternative location you can change your active location below.',
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: 'Ok', role: 'cancel', cssClass: 'secondary' },
        { text: 'Change Location', role: 'change' },
      ],
    });
    if (role === 'change') await this.router.navigateByUrl('/location');
  }
}
