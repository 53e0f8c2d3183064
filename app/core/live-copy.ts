import { type Signal, computed, inject } from '@angular/core';
import type { Copied, Owned } from '#domain/copies';
import { DATABASE } from '../platform/hosts';
import { followCopies } from './update-copies';
import { live } from './live';

/** Follows the record that was passed to staff's page, in whichever copy it is stored by now. */
export function liveCopy<T extends Owned>(kind: Copied, selected: Signal<T | null>): Signal<T | null> {
  const database = inject(DATABASE);
  const followed = live(() => selected() && followCopies<T>(database, kind, selected()!));
  return computed(() => {
    const [passed, stored] = [selected(), followed()];
    if (!passed || stored === undefined) return passed;
    // no readable copy is left: it was archived, and the member has deleted theirs
    return stored ?? { ...passed, archived: true };
  });
}
