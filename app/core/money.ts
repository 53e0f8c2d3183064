import { inject } from '@angular/core';
import { moneyText } from '#domain/money';
import { AuthService } from './auth.service';
import { LocationService } from './location.service';

/**
 * Writes money on a page: `protected readonly money = moneyWriter()`, then `{{ money(order.price, order.currency) }}`. Without a
 * currency it is that of the member's own location.
 */
export function moneyWriter() {
  const [auth, locations] = [inject(AuthService), inject(LocationService)];
  return (amount: number | string | null | undefined, currency?: string | null): string => {
    const own = locations.returnLocationObjectFromId(auth.getCurrentActiveLocationLid())?.currency;
    const taken = locations.locations().map((location) => location.currency);
    return moneyText(amount, currency || own, taken);
  };
}
