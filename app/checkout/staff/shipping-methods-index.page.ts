import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { shippingMethodsPath } from '#domain/shipping';
import { CollectionRowsComponent } from '../../kit/collections/collection-rows.component';
import { type Stored, uploadAction } from '../../kit/collections/row-actions';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ReorderActionsComponent } from '../../kit/reorder-actions.component';
import { reordering } from '../../kit/reordering';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { ShippingService } from '../shipping.service';

const help: Help = { paragraphs: [], lessons: 'shipping' };

/** The ways in which orders reach people. */
@Component({
  selector: 'shipping-methods-index',
  imports: [CollectionRowsComponent, EmptyComponent, IonButton, IonIcon, ReorderActionsComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Shipping Methods" backTo="/controls/shipping" [help]="help">
      <ng-container ngProjectAs="[actions]">
        @if (order.items().length > 1) {
          <app-reorder-actions [reordering]="order" />
        }
        <ion-button fill="clear" aria-label="Add" (click)="open('add')">
          <ion-icon slot="icon-only" name="add-circle" aria-hidden="true" />
        </ion-button>
      </ng-container>
      @if (order.items().length) {
        <app-collection-rows
          class="capitalize"
          nameField="name"
          what="method"
          [line]="price"
          [order]="order"
          [rowActions]="actions"
          (opened)="open($event.id)"
        />
      } @else {
        <app-empty [of]="shipping" icon="cube-outline" heading="None" button="Add" (press)="open('add')" />
      }
    </app-staff-page>
  `,
})
export class ShippingMethodIndex {
  private readonly router = inject(Router);
  protected readonly shipping = inject(ShippingService);
  protected readonly order = reordering(shippingMethodsPath, this.shipping.shippingMethods);
  protected readonly help = help;
  protected readonly actions = [uploadAction(shippingMethodsPath)];
  protected readonly price = ({ price }: Stored) => `$${price ?? 0}`;

  protected open(id: string) {
    return this.router.navigate(['/checkout/manager/shipping-methods', id]);
  }
}
