import { inject } from '@angular/core';
import { moneyText } from '#domain/money';
import { AuthService } from './auth.service';
import { LocationService } from './location.service';

/** What tells the currency of an amount: what was sold keeps it, other records belong to a location. */
interface Priced {
  currency?: string | null;
  location?: string | null;
  availableAt?: string | readonly string[] | null;
}

/**
 * Writes money on a page: `protected readonly money = moneyWriter()`, then `{{ money(order.price, order) }}`. Without a record, it is in
 * the currency of the member's own location.
 */
export function moneyWriter() {
  const [auth, locations] = [inject(AuthService), inject(LocationService)];
  return (amount: number | string | null | undefined, { currency, location, availableAt }: Priced = {}): string => {
    // a class or membership that names no location, or one that is gone, is sold at the default one
    const place = location ?? (availableAt === null || typeof availableAt === 'string' ? locations.standing(availableAt) : null);
    const there = locations.returnLocationObjectFromId(place) ?? locations.returnLocationObjectFromId(auth.getCurrentActiveLocationLid());
    const taken = locations.locations().map((one) => one.currency);
    return moneyText(amount, currency || there?.currency, taken);
  };
}
