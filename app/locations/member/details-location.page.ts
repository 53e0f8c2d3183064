import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular';
import { IonContent } from '@ionic/angular/ion-content';
import { type LocationRecord, locationsPath } from '#domain/locations';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { ThemeService } from '../../core/theme.service';
import { OrderService } from '../../orders/order.service';
import { DATABASE } from '../../platform/hosts';
import { MapComponent } from '../../platform/maps/map.component';
import { EmptyComponent } from '../../kit/empty.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { TabbarComponent } from '../../kit/page/tabbar.component';
import { LocationService } from '../../core/location.service';
import { LocationCardComponent } from './location-card.component';

/** Where the business is, when it is open, and which of its places is the member's own. */
@Component({
  selector: 'app-details-location',
  imports: [EmptyComponent, IonContent, LocationCardComponent, MapComponent, NavbarComponent, TabbarComponent],
  template: `
    <app-navbar />
    <ion-content [scrollEvents]="true" (ionScroll)="theme.onContentScroll($event)">
      @if (service.locations()[0]; as first) {
        <app-map [centre]="first" [markers]="service.locations()" />
      }
      @if (service.locations().length) {
        <div class="page grid" [class.single]="service.locations().length === 1">
          @for (location of service.locations(); track location.id) {
            <app-location-card
              [location]="location"
              [active]="location.id === auth.getCurrentActiveLocationLid()"
              [choosable]="service.locations().length > 1 && auth.signedIn()"
              (choose)="changeLocation(location)"
            />
          }
        </div>
      } @else {
        <app-empty [of]="service" icon="location-outline" heading="No locations yet" />
      }
    </ion-content>
    <app-tabbar />
  `,
  styles: `
    .page {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(100%, 340px), 1fr));
      align-items: start;
      gap: var(--space-16);
      padding-top: var(--space-16);
    }
    .single {
      --page-width: var(--width-form);
    }
  `,
})
export class DetailsLocationPage implements ViewWillEnter {
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly orders = inject(OrderService);
  private readonly router = inject(Router);
  protected readonly auth = inject(AuthService);
  protected readonly service = inject(LocationService);
  protected readonly theme = inject(ThemeService);

  async ionViewWillEnter() {
    const address = this.router.url;
    if (!this.service.geolocateComplete()) void this.service.getLocation();
    // Most often they are known by now, and the title stands from the start
    const { length } = this.service.loading() ? await this.database.collection(locationsPath).get() : this.service.locations();
    this.analytics.logPage(length > 1 ? 'Locations' : 'Location', null, 'location', null, address);
  }

  protected changeLocation(location: LocationRecord) {
    if (location.id !== this.auth.getCurrentActiveLocationLid()) void this.setAsDefaultLocation(location);
  }

  /** What is in the cart was chosen for the old location, so it goes with the change. */
  private async setAsDefaultLocation({ id }: LocationRecord) {
    const uid = this.auth.uid()!;
    const from = this.auth.userObject()?.activeLocation ?? null;
    await this.orders.emptyWith((empty) => this.service.changeLocation(uid, from, id, empty));
  }
}
