import { TitleCasePipe } from '@angular/common';
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonThumbnail } from '@ionic/angular/ion-thumbnail';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { Overlays } from '../platform/overlays/overlays.service';
import { ThemeService } from '../core/theme.service';
import { EmptyComponent } from '../kit/empty.component';
import { ModalHeaderComponent } from '../kit/modal-header.component';
import { OrderService } from './order.service';

/** The cart, over whichever page the person is on. */
@Component({
  selector: 'app-cart',
  imports: [
    EmptyComponent,
    IonButton,
    IonContent,
    IonFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonNote,
    IonThumbnail,
    IonToolbar,
    ModalHeaderComponent,
    TitleCasePipe,
  ],
  template: `
    <app-modal-header heading="Cart" />
    <ion-content>
      @if (orders.cart().length) {
        <div class="page">
          <ion-list>
            @for (line of orders.cart(); track line.id ?? line) {
              <ion-item>
                <ion-thumbnail slot="start"
                  ><img [src]="line.product['imageUrls']?.[0] || theme.images().inappicon || 'assets/icon.svg'" alt=""
                /></ion-thumbnail>
                <ion-label>
                  <h2>{{ line.product['title'] | titlecase }}</h2>
                  <p>Quantity: {{ line.quantity }}</p>
                </ion-label>
                <ion-note slot="end">\${{ line.price }}</ion-note>
              </ion-item>
            }
            <ion-item>
              <ion-label><strong>Total</strong></ion-label>
              <ion-note slot="end" color="dark"
                ><strong>\${{ orders.total() }}</strong></ion-note
              >
            </ion-item>
          </ion-list>
        </div>
      } @else {
        <app-empty icon="cart-outline" heading="Nothing in Cart" line="What you add in the shop waits for you here." />
      }
    </ion-content>
    @if (orders.cart().length) {
      <ion-footer>
        <ion-toolbar>
          <ion-button expand="block" color="primary" class="foot" (click)="toCheckout()">
            <ion-icon slot="start" name="cart" aria-hidden="true" />Checkout
          </ion-button>
        </ion-toolbar>
      </ion-footer>
    }
  `,
})
export class CartComponent {
  protected readonly orders = inject(OrderService);
  protected readonly theme = inject(ThemeService);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  protected async toCheckout(): Promise<void> {
    await this.overlays.closeModal();
    await this.router.navigateByUrl('/checkout');
  }
}
