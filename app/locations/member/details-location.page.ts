/*
 * Shows members a card for each location, with a map above them if at least one has a point.
 * Entering the page starts the search for the member's position, unless that is already complete.
 * A tap on a card goes through `changeLocation`, which ignores the active location and otherwise
 * changes to the new one while emptying the cart. A card can be chosen only by somebody signed in,
 * with more than one location, and if it is active or offered.
 */
import { Component, computed, inject } from '@angular/core';
import type { ViewWillEnter } from '@ionic/angular';
import { type LocationRecord, displayManualSelectionButton, isPlaced } from '#domain/locations';
import { AuthService } from '../../core/auth.service';
import { locationChanger } from '../../core/change-location';
import { OrderService } from '../../orders/order.service';
import { MapComponent } from '../../platform/maps/map.component';
import { EmptyComponent } from '../../kit/empty.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { LocationService } from '../../core/location.service';
import { LocationCardComponent } from './location-card.component';

/** Where the business is, when it is open, and which of its places is the member's own. */
@Component({
  selector: 'app-details-location',
  imports: [EmptyComponent, LocationCardComponent, MapComponent, MemberPageComponent],
  template: `
    <app-member-page [width]="service.locations().length === 1 ? 'form' : 'grid'" [named]="name()">
      @if (placed()[0]; as first) {
        <app-map above all [centre]="first" [markers]="placed()" />
      }
      @if (service.locations().length) {
        <div class="cards">
          @for (location of service.locations(); track location.id) {
            @let active = location.id === auth.getCurrentActiveLocationLid();
            <app-location-card
              [location]="location"
              [active]="active"
              [choosable]="service.locations().length > 1 && auth.signedIn() && (active || isOffered(location))"
              (choose)="changeLocation(location)"
            />
          }
        </div>
      } @else {
        <app-empty [of]="service" icon="location-outline" heading="No locations yet" />
      }
    </app-member-page>
  `,
  styles: `
    .cards {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 340px), 1fr));
      align-items: start;
      gap: var(--space-16);
      margin: var(--space-12) 0;
    }
  `,
})
export class DetailsLocationPage implements ViewWillEnter {
  private readonly change = locationChanger();
  private readonly orders = inject(OrderService);
  protected readonly auth = inject(AuthService);
  protected readonly service = inject(LocationService);

  /**
   * Null while loading, since an empty list would pass for a single location. Afterwards three
   * locations give "Locations", and one or none gives "Location".
   */
  protected readonly name = computed(() =>
    this.service.loading() ? null : { name: this.service.locations().length > 1 ? 'Locations' : 'Location', icon: 'location' },
  );

  /**
   * The first of these is the centre of the map. If none has a point, the template leaves the map
   * out.
   */
  protected readonly placed = computed(() => this.service.locations().filter(isPlaced));

  /**
   * Ionic calls this each time the page is entered, also when it comes back from the stack, so the
   * check prevents a new search each time. It isn't awaited, and the cards show meanwhile.
   */
  ionViewWillEnter() {
    if (!this.service.geolocateComplete()) void this.service.getLocation();
  }

  /** As staff have said. Locations of earlier versions say nothing. */
  protected readonly isOffered = (location: LocationRecord) =>
    !location.manualSelect || displayManualSelectionButton(location, this.auth.getCurrentActiveLocationLid());

  /**
   * The card of the active location can be pressed too. Without this comparison such a tap would
   * empty the cart for no change.
   */
  protected changeLocation(location: LocationRecord) {
    if (location.id !== this.auth.getCurrentActiveLocationLid()) void this.setAsDefaultLocation(location);
  }

  /** What is in the cart was chosen for the old location, so it goes with the change. */
  private async setAsDefaultLocation({ id }: LocationRecord) {
    // The change is handed to `emptyWith` and not called after it. It receives `empty` and passes
    // it on with the id, so the new location and the emptied cart are dealt with in one step.
    await this.orders.emptyWith((empty) => this.change(id, empty));
  }
}
