/*
 * Describes one row in which staff set the price of a shipping method at a location: how it
 * starts, which controls it has and how it is summed up. The services are injected when
 * `shippingPrice` is called, so that call needs an injection context; the functions it returns
 * read them later.
 */
import { inject } from '@angular/core';
import type { AdaptiveShippingRow } from '#domain/shipping';
import { ShippingService } from '../../checkout/shipping.service';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import type { Any, ElementKind } from '../../kit/field-rows';
import { locationChoices } from '../../kit/record-choices';

/** What a product costs with each way of shipping. */
export function shippingPrice(): ElementKind<Any> {
  const auth = inject(AuthService);
  const locations = inject(LocationService);
  const money = moneyWriter();
  const shipping = inject(ShippingService);

  return {
    name: 'Shipping price',
    fresh: (): AdaptiveShippingRow => ({ locationId: auth.getCurrentActiveLocationLid() ?? '', shippingMethodId: '', price: 0 }),
    rows: [
      { label: 'Location', key: 'locationId', control: 'choice', placeholder: 'Choose', choices: locationChoices() },
      {
        label: 'Shipping method',
        key: 'shippingMethodId',
        control: 'choice',
        placeholder: 'Choose',
        // Null while the methods load, which keeps waiting apart from a list that is really empty.
        choices: () => (shipping.loading() ? null : shipping.shippingMethods().map(({ id, name }) => ({ value: id, label: name }))),
        expected: true,
      },
      { label: 'Price', key: 'price', control: 'number', placeholder: '4' },
    ],
    // An empty id, as in a fresh row, differs from the id of a method that can't be found any
    // more.
    title: ({ shippingMethodId }: AdaptiveShippingRow) =>
      shippingMethodId ? (shipping.returnShippingMethodFromId(shippingMethodId)?.name ?? 'deleted') : 'No method',
    // Without a known location the filter drops the missing name, so the price stands alone, with
    // no dot before it.
    note: ({ locationId, price }: AdaptiveShippingRow) =>
      [locations.returnLocationObjectFromId(locationId)?.name, `+${money(price, { location: locationId })}`].filter(Boolean).join(' · '),
  };
}
