/*
 * Sets up the opened product, with its quantity, options and discount code, before it goes into
 * the sale. The options are switched in the opened copy itself, the quantity is a signal of this
 * panel, and the code is kept in PosTransaction, where CodesComponent sets it. Adding hands the
 * copy and the quantity to the cart and then closes the panel by emptying the shared signal.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { ProductOptionRecord } from '#domain/products';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { PosTransaction } from '../sale';
import { FoldComponent, Folds } from '../fold.component';
import { Catalogue } from './catalogue';
import { ChipComponent } from './chip.component';
import { CodesComponent } from './codes.component';
import { PanelComponent } from './panel.component';

/** How many of a product, and with what. What is left of it holds nobody up. */
@Component({
  selector: 'app-product-panel',
  imports: [ChipComponent, CodesComponent, FoldComponent, IonButton, IonIcon, PanelComponent],
  template: `
    <app-pos-panel [chosen]="chosen()" (add)="add()">
      <app-fold name="Quantity">
        <div class="quantity">
          <ion-button fill="outline" aria-label="Less" [disabled]="addQuantity() < 2" (click)="addQuantity.set(addQuantity() - 1)">
            <ion-icon slot="icon-only" name="remove" aria-hidden="true" />
          </ion-button>
          <span role="status">{{ addQuantity() }}</span>
          <ion-button fill="outline" aria-label="More" (click)="addQuantity.set(addQuantity() + 1)">
            <ion-icon slot="icon-only" name="add" aria-hidden="true" />
          </ion-button>
        </div>
      </app-fold>
      @if (product()?.inventoryTrackers?.length) {
        <app-fold name="Inventory">
          @for (tracker of product()!.inventoryTrackers; track tracker.id) {
            <p>
              {{ locations.withPlace(tracker.name, tracker.location) }} (<span [class.none]="!tracker.number">{{ tracker.number }}</span
              >)
            </p>
          }
        </app-fold>
      }
      @if (product()?.options?.length) {
        <app-fold name="Options">
          @for (option of product()!.options; track option.id) {
            <app-pos-chip [on]="option.active" (click)="toggle(option)">
              {{ option.name }}{{ option.price ? ' ' + money(option.price) : '' }}
            </app-pos-chip>
          }
        </app-fold>
      }
      <app-pos-codes kind="product" [of]="product()?.id ?? ''" />
    </app-pos-panel>
  `,
  styles: `
    .quantity {
      display: flex;
      align-items: center;
      gap: var(--space-8);
    }
    .quantity ion-button {
      width: 52px;
      margin: 0;
    }
    .quantity span {
      min-width: 2.5rem;
      font-size: var(--text-20);
      font-weight: 700;
      text-align: center;
    }
    p {
      margin: 0 0 var(--space-8);
    }
    .none {
      color: var(--ion-color-danger);
      font-weight: 700;
    }
  `,
})
export class ProductPanelComponent {
  protected readonly money = moneyWriter();
  private readonly pos = inject(PosTransaction);
  private readonly folds = inject(Folds);
  protected readonly locations = inject(LocationService);
  /**
   * The writable copy that CatalogueComponent made on opening, so changes to it stay out of the
   * list of products.
   */
  protected readonly product = inject(Catalogue).products.opened;

  /**
   * Starts at 1 and can't go below it, because "Less" is disabled under 2. The next product opened
   * gets a new panel and so starts at 1 again.
   */
  protected readonly addQuantity = signal(1);
  /**
   * Gives the title only once something differs from the start, so that a product merely looked at
   * isn't among the undecided ones of Catalogue. One piece without a code or active option gives
   * null; two pieces, or one active option, give the title. The button doesn't depend on this: a
   * single plain product can be added.
   */
  protected readonly chosen = computed(() => {
    const product = this.product();
    const isSetUp = this.addQuantity() > 1 || this.pos.selectedDiscountCode() || product?.options.some(({ active }) => active);
    return isSetUp && product ? product.title : null;
  });

  /**
   * Builds a new product and a new option instead of changing the flag in place, since a signal
   * given the same object again notifies nobody. Other options are kept as they are, and with no
   * product open the value stays null.
   */
  protected toggle({ id }: ProductOptionRecord) {
    const flipped = (option: ProductOptionRecord) => (option.id === id ? { ...option, active: !option.active } : option);
    this.product.update((product) => product && { ...product, options: product.options.map(flipped) });
  }

  /**
   * The cart comes first, while the product is still there and its code still chosen. Setting the
   * product to null destroys the panel, and CodesComponent then lets go of the code, so in the
   * other order the line would go without its discount.
   */
  protected add() {
    this.pos.addToCart(this.product()!, this.addQuantity());
    this.folds.fold('Discounts', true);
    this.product.set(null);
  }
}
