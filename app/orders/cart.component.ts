/*
 * Shows the cart in a modal, with a row for each line, a total that names the tax in it, and a way
 * to the checkout as long as something is in it. An empty cart shows a hint and a way to the shop
 * instead. The component holds no copy of the cart: lines, costs and totals are read from the
 * order service, so a removed line changes everything on view together. Both ways to another page
 * go through `leaveTo`, which closes the modal first.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { optionsText } from '#domain/cart';
import { moneyWriter } from '../core/money';
import { ThemeService } from '../core/theme.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { wayOn } from '../kit/page/leading-on';
import { Overlays } from '../platform/overlays/overlays.service';
import { OrderService } from './order.service';

/** The cart, over whichever page the person is on. */
@Component({
  selector: 'app-cart',
  imports: [EmptyComponent, IonButton, IonContent, IonFooter, IonIcon, IonList, IonToolbar, ListRowComponent, ModalHeaderComponent],
  template: `
    <app-modal-header heading="Cart" />
    <ion-content>
      @if (orders.cart().length) {
        <div class="page">
          <ion-list>
            @for (line of orders.cart(); track line.id ?? line) {
              <app-list-row
                class="capitalize"
                [heading]="line.product.title"
                [line]="'Quantity: ' + line.quantity"
                [note]="orders.costs(line)"
                [image]="line.product.imageUrls?.[0] || appIcon()"
              >
                @if (optionsText(line.product); as options) {
                  <p>{{ options }},</p>
                }
                @if (line.product.orderNotes; as notes) {
                  <p class="note">{{ notes }}</p>
                }
                <ion-button
                  actions
                  fill="clear"
                  color="danger"
                  [attr.aria-label]="'Remove ' + line.product.title"
                  (click)="orders.removeFromOrder(line)"
                >
                  <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
                </ion-button>
              </app-list-row>
            }
            <app-list-row heading="Total" [line]="'Includes ' + money(orders.gst()) + ' ' + orders.taxName()">
              <strong slot="end">{{ money(orders.total()) }}</strong>
            </app-list-row>
          </ion-list>
        </div>
      } @else {
        <app-empty
          [of]="orders"
          icon="cart-outline"
          heading="Nothing in cart"
          line="What you add in the shop waits for you here."
          [button]="shop()?.title"
          (press)="leaveTo(shop()!.route)"
        />
      }
    </ion-content>
    @if (orders.cart().length) {
      <ion-footer>
        <ion-toolbar>
          <ion-button expand="block" color="primary" class="foot" (click)="leaveTo('/checkout')">
            <ion-icon slot="start" name="cart" aria-hidden="true" />Checkout
          </ion-button>
        </ion-toolbar>
      </ion-footer>
    }
  `,
  styles: `
    .note {
      white-space: pre-line;
    }
  `,
})
export class CartComponent {
  protected readonly money = moneyWriter();
  /**
   * Removing a line calls this service directly, with no question asked here. Lines without an id
   * are tracked by the object itself, so replacing such an object builds its row anew.
   */
  protected readonly orders = inject(OrderService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  /**
   * Fills in for a product without pictures, and for one whose first picture is an empty text, as
   * the template uses `||`.
   */
  protected readonly appIcon = inject(ThemeService).appIcon;
  /**
   * A template reaches members of its class but not imports of the module, hence this field. An
   * empty result leaves the paragraph out.
   */
  protected readonly optionsText = optionsText;

  /**
   * May be empty, so the template reads the title with `?.`. The press handler reads the route
   * with `!` and so relies on a press coming only while there is a shop.
   */
  protected readonly shop = wayOn(() => 'products');

  /**
   * Takes a full address, as `navigateByUrl` doesn't resolve it against the current page.
   */
  protected async leaveTo(address: string): Promise<void> {
    // Waited for, so that the next page doesn't open underneath a cart that is still there.
    await this.overlays.closeModal();
    // `info` belongs to this one navigation and isn't kept in the browser's history, so going back
    // later doesn't bring the phrase along.
    await this.router.navigateByUrl(address, { info: { toDo: 'order what is in your cart' } });
  }
}
