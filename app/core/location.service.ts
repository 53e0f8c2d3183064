import { Injectable, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type LocationRecord, type Point, defaultOf, isPlaced, locationToSet, locationsPath, nearestFirst } from '#domain/locations';
import { deviceZone } from '#domain/home-zone';
import { live } from './live';
import { Overlays } from '../platform/overlays/overlays.service';
import { DATABASE } from '../platform/hosts';
import { devicePosition } from '../platform/phone/position';

const workplaceKey = 'workplace';

/** The business's locations, and at which of them this device is used. */
@Injectable({ providedIn: 'root' })
export class LocationService {
  private readonly database = inject(DATABASE);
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
  /** Where a map begins that nobody has set a point on: members live around the business. */
  readonly middle = computed<Point>(() => {
    const { lat, lng } = this.locations().find(isPlaced) ?? { lat: 0, lng: 0 };
    return { lat, lng };
  });
  readonly locationsStrings = computed(() => this.locations().map(({ id }) => id));

  /** The default location, wherever this device is. */
  readonly first = computed(() => this.default()?.id ?? null);

  /** Where guests and new members belong: at the default location, unless a nearer one is chosen by itself. */
  readonly ofNewcomers = computed(() => locationToSet(this.locations(), this.first()) ?? this.first());

  private readonly keptWorkplace = signal(localStorage.getItem(workplaceKey));
  /**
   * Where staff work on this device, whoever of them signs in. `AuthService` asks it before their account, and never for members. While
   * the location is deleted, that is the default one: it may be brought back.
   */
  readonly workplace = computed(() => this.keptWorkplace() && this.standing(this.keptWorkplace()));

  constructor() {
    // Its tabs work at one place
    addEventListener('storage', () => this.keptWorkplace.set(localStorage.getItem(workplaceKey)));
  }

  workAt(id: string): void {
    localStorage.setItem(workplaceKey, id);
    this.keptWorkplace.set(id);
  }

  returnLocationObjectFromId(id: string | null | undefined): LocationRecord | undefined {
    return this.locations().find((location) => location.id === id);
  }

  /** Its name, where there are several to tell apart. */
  nameAmongSeveral(id: string | null): string | undefined {
    return this.locations().length > 1 ? this.returnLocationObjectFromId(id)?.name : undefined;
  }

  /** "Large · Dover": with its location among several, or with the word that it is deleted. */
  withPlace(name: string, id: string): string {
    const place = this.loading() || this.returnLocationObjectFromId(id) ? this.nameAmongSeveral(id) : 'deleted location';
    return [name, place].filter(Boolean).join(' · ');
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

  /** Tells staff what it means that their profile belongs to this location. */
  async staffReviewPagePinInfo(id: string | null | undefined): Promise<void> {
    const { role } = await this.overlays.ask({
      header: 'Active location',
      subHeader: this.returnLocationObjectFromId(id)?.name,
      message:
        'Your staff profile is currently linked at the above location. You can only see orders, bookings, feedback and subscriptions ' +
        'relevant to that location.\n\nIf you wish to review an alternative location you can change your active location below.',
      cssClass: 'keeps-line-breaks',
      buttons: [
        { text: 'Ok', role: 'cancel', cssClass: 'secondary' },
        { text: 'Change location', role: 'change' },
      ],
    });
    if (role === 'change') await this.router.navigateByUrl('/location');
  }
}
