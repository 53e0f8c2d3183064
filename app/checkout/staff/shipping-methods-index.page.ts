/*
 * Configures the shared ordered list for shipping methods: where they are stored, which routes
 * lead to and from it, and how a row reads.
 */
import { Component } from '@angular/core';
import { shippingMethodsPath } from '#domain/shipping';
import { moneyWriter } from '../../core/money';
import { type OrderedKind, OrderedPageComponent } from '../../kit/ordered-page.component';

/** The ways in which orders reach people. */
@Component({
  selector: 'shipping-methods-index',
  imports: [OrderedPageComponent],
  template: `<app-ordered-page [kind]="kind" />`,
})
export class ShippingMethodIndex {
  protected readonly money = moneyWriter();
  protected readonly kind: OrderedKind = {
    heading: 'Shipping methods',
    what: 'method',
    icon: 'cube-outline',
    help: { paragraphs: [], lessons: 'shipping' },
    collection: shippingMethodsPath,
    route: '/checkout/manager/shipping-methods',
    backTo: '/controls/shipping',
    offered: 'shipping_method',
    about: 'Ways in which orders reach people, with what each costs.',
    // An arrow function keeps `this` on the component, although the list page is what calls it.
    line: ({ price }) => this.money(price),
  };
}
