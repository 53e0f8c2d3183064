/*
 * Prepares bookables for members' lists: which to load, in what order, who may see them, and how a
 * row looks and where it leads. Both functions inject services, so they must be called where
 * Angular allows that, such as in a field of a component. The list stays empty until the
 * visibility rules can be judged.
 */
import { computed, inject } from '@angular/core';
import { type BookableRecord, bookablesPath, freeTimes } from '#domain/bookables';
import { byIndex } from '#domain/collections';
import type { VisibilityRule } from '#domain/visibility';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { LocationService } from '../../core/location.service';
import type { MemberRow } from '../../kit/page/member-list.component';
import { DATABASE } from '../../platform/hosts';
import { BookingService } from '../booking.service';

/** Whom a bookable is for, once that isn't `loading` any more. It has one location, where others have a list. */
export function bookableRule() {
  const locations = inject(LocationService);
  const met = asMet('bookables');
  // The location is put over whatever met returns, as a list of one. A bookable without a location
  // counts as being at the first.
  const rule = (bookable: BookableRecord): VisibilityRule => ({
    ...met(bookable),
    availableAt: [(bookable.availableAt || locations.first())!],
  });
  return Object.assign(rule, { loading: met.loading });
}

/** The bookables of a collection, or all, as members see them. */
export function bookableList(collection: () => string | null) {
  const [auth, rule] = [inject(AuthService), bookableRule()];
  const booking = inject(BookingService);
  const database = inject(DATABASE);
  const stored = live(() => {
    const all = database.collection<BookableRecord>(bookablesPath).without(freeTimes);
    // Read inside the query, so that a collection id is needed only once the query runs; null
    // means all bookables.
    return collection() ? all.where('group', '==', collection()) : all;
  }, []);

  return {
    // Judges one bookable at a time and doesn't wait for the rules to load. The computed list
    // below does that.
    shows: (bookable: BookableRecord) => auth.checkAssetRestrictedPassed(rule(bookable)),
    bookables: Object.assign(
      computed(() => (rule.loading() ? [] : stored().toSorted(byIndex))),
      { loading: () => stored.loading() || rule.loading(), error: stored.error },
    ),
    row: (bookable: BookableRecord): MemberRow => {
      const { id, name, image, icon, eventOptions } = bookable;
      const isFull = !!eventOptions?.full;
      return {
        heading: name,
        icon,
        // A collection's bookables have the app's own picture where they lack one
        ...((collection() || image || icon) && { image }),
        note: isFull ? 'Full' : null,
        disabled: isFull,
        // Sets the bookable that was pressed, for the page behind the link to pick up.
        press: () => booking.bookable.set(bookable),
        link: collection() ? `/groups/${collection()}/${id}` : `/bookables/${id}`,
      };
    },
  };
}
