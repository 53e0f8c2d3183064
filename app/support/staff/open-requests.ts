/*
 * Queries the support requests of the current location, sorts them and finds those that wait
 * elsewhere, all as signals. It injects services, so call it while a component is being made, for
 * example in a field.
 */
import { computed, inject } from '@angular/core';
import { type SupportRequestRecord, supportRequestsPath } from '#domain/support';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { LocationService } from '../../core/location.service';
import { waitingElsewhere } from '../../kit/waiting-elsewhere';
import { DATABASE } from '../../platform/hosts';

const isWaiting = ({ unseenNoBadge }: SupportRequestRecord) => unseenNoBadge > 0;

/** Who has asked something at the location where the person works: those who wait for an answer first, and the newest of them first. */
export function openRequests() {
  const [auth, database, locations] = [inject(AuthService), inject(DATABASE), inject(LocationService)];
  /** Undefined until it is known. */
  const location = computed(() => (auth.userObject() && !locations.loading() ? auth.getCurrentActiveLocationLid() : undefined));
  // Without a location there is no query, so the list stays empty.
  const stored = live(() => {
    if (location() === undefined) return null;
    return database.collection<SupportRequestRecord>(supportRequestsPath).where('activeLocation', '==', location());
  }, []);
  const elsewhere = waitingElsewhere(
    location,
    () => database.collection<SupportRequestRecord>(supportRequestsPath).where('unseenNoBadge', '>', 0),
    ({ activeLocation }, id) => activeLocation === id,
  );
  // The times decide only between two that both wait or both don't. Counts 0, 2 and 3 with times
  // 30, 10 and 20 give 3, 2, 0.
  const sorted = computed(() =>
    stored().toSorted((a, b) => Number(isWaiting(b)) - Number(isWaiting(a)) || Number(b.lastMessageAt) - Number(a.lastMessageAt)),
  );
  // The sorted signal carries the loading and error of its source.
  return {
    location,
    requests: Object.assign(sorted, { loading: stored.loading, error: stored.error }),
    waiting: computed(() => stored().filter(isWaiting).length),
    elsewhere,
  };
}
