import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { optionsText } from '#domain/cart';
import type { OrderRecord } from '#domain/orders';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { live } from '../../core/live';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { UserDetailService } from '../../core/user-detail.service';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

/** One of somebody's own orders. */
@Component({
  selector: 'app-order-detail',
  imports: [EmptyComponent, IonBadge, IonButton, IonFooter, IonIcon, ListRowComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="{ name: 'Order', icon: 'cube' }">
      <app-navbar defaultBack="purchases" />
      @if (order(); as its) {
        <h2 class="section">Details</h2>
        <div class="card">
          <p>date: {{ date(its.time) }}</p>
          <p>status: {{ its.status }}</p>
          <p>location: {{ location() }}</p>
          <p>id: {{ its.id }}</p>
        </div>
        <h2 class="section">Products</h2>
        <div class="list">
          @for (line of its.cart; track $index) {
            <app-list-row
              class="capitalize"
              [heading]="line.product.title"
              [line]="optionsText(line.product)"
              [image]="line.product['imageUrls']?.[0]"
            >
              <ng-container slot="end">
                <ion-badge color="light">{{ line.quantity }}</ion-badge>
                <ion-badge color="light">{{ money(line.price, its) }}</ion-badge>
              </ng-container>
            </app-list-row>
          }
        </div>
      } @else {
        <app-empty [of]="stored" icon="cube-outline" />
      }
      <ion-footer class="ion-no-border">
        <div class="foot shared">
          <ion-button fill="outline" (click)="support()">
            <ion-icon slot="start" name="chatbubble" aria-hidden="true" />
            Support
          </ion-button>
          <ion-button [disabled]="!order()" (click)="displayInvoice()">
            <ion-icon slot="start" name="list" aria-hidden="true" />
            Invoice
          </ion-button>
        </div>
      </ion-footer>
    </app-member-page>
  `,
  styles: `
    .card p {
      margin: 0;
      overflow-wrap: anywhere;
    }
    .card p + p {
      margin-top: var(--space-4);
    }
    ion-badge + ion-badge {
      margin-inline-start: var(--space-4);
    }
  `,
})
export class OrderDetailPage {
  protected readonly money = moneyWriter();
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly details = inject(UserDetailService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  private readonly handed = computed(() => this.details.selectedOrder() as OrderRecord | null);
  protected readonly stored = live(() => {
    const [uid, order] = [this.auth.uid(), this.handed()];
    return uid && order ? this.database.doc<OrderRecord>(`users/${uid}/orders/${order.id}`) : null;
  });
  /** It is on the screen at once, and then follows what staff do with it. */
  protected readonly order = computed(() => this.stored() ?? this.handed());
  protected readonly location = computed(() => this.locations.returnLocationObjectFromId(this.order()?.location)?.name);
  protected readonly optionsText = optionsText;

  protected support() {
    return this.router.navigateByUrl('/support');
  }

  protected displayInvoice() {
    return this.overlays.openNamed('invoice', { type: 'order', order: this.order() });
  }
}
