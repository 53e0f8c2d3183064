import { Injectable, computed, inject, linkedSignal } from '@angular/core';
import type { LocationRecord } from '#domain/locations';
import { clockText, openingState, relativeText, returnFormattedMoment, returnLocalFormattedMoment } from '#domain/opening-state';
import { AuthService } from './auth.service';
import { everyMinute, everySecond } from './clock';
import { LocationService } from './location.service';

/** Whether the person's location is open now: a member's own, and for guests the first one. */
@Injectable({ providedIn: 'root' })
export class OpencloseService {
  private readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);

  private readonly followed = linkedSignal(() =>
    this.auth.uid() && !this.auth.userObject() ? null : this.auth.getCurrentActiveLocationLid(),
  );
  /** The last one that was found: a location that is deleted takes nobody's opening hours away. */
  private readonly location = linkedSignal<LocationRecord | undefined, LocationRecord | null>({
    source: () => this.locations.returnLocationObjectFromId(this.followed()),
    computation: (found, before) => found ?? before?.value ?? null,
  });

  readonly loading = computed(() => this.location() === null);
  readonly openingHours = computed(() => this.location()?.openingHours ?? []);
  readonly openingHoursSplits = computed(() => this.location()?.openingHoursSplits ?? []);
  readonly locationTimeZone = computed(() => this.location()?.openingHoursTz ?? null);

  private readonly checkOpenClose = computed(() => {
    const location = this.location();
    return location && openingState(location, everyMinute());
  });
  readonly preOpen = computed(() => this.checkOpenClose()?.preOpen ?? false);
  /** Nobody is kept from ordering while the hours are still unknown. */
  readonly open = computed(() => this.checkOpenClose()?.open ?? true);
  readonly closed = computed(() => this.checkOpenClose()?.closed ?? true);
  readonly withinsplit = computed(() => this.checkOpenClose()?.withinsplit ?? false);
  readonly todayOpen = computed(() => this.checkOpenClose()?.todayOpen ?? null);
  readonly todayClose = computed(() => this.checkOpenClose()?.todayClose ?? null);
  readonly todaySplitStart = computed(() => this.checkOpenClose()?.todaySplitStart ?? null);
  readonly todaySplitEnd = computed(() => this.checkOpenClose()?.todaySplitEnd ?? null);

  // Clocks: only a page that shows one is drawn every second
  readonly time = computed(() => (this.loading() ? '00 00 00 am' : clockText(everySecond(), this.locationTimeZone())));
  readonly localtime = computed(() => (this.loading() ? '00 00 00 am' : clockText(everySecond())));
  readonly tillOpen = computed(() => relativeText(this.todayOpen(), everySecond()));
  readonly tillClose = computed(() => relativeText(this.todayClose(), everySecond()));

  setupLocationHours(id: string): void {
    this.followed.set(id);
  }

  /** A time of today at the location, as "09 00 am AEST". */
  returnFormattedMoment(time: string): string {
    return returnFormattedMoment(time, this.locationTimeZone(), everyMinute());
  }

  returnLocalFormattedMoment(): string {
    return returnLocalFormattedMoment(everyMinute());
  }
}
