/*
 * Describes how the trackers that count a product's stock are edited, and within them the levels
 * of that stock. `trackerKind` takes the offered options and the location as functions, so that
 * rows and choices are worked out from their current values. Where no options are offered, the
 * rows for type and name fall away. It injects services, so it must be called in an injection
 * context.
 */
import { inject } from '@angular/core';
import { newId } from '#domain/documents';
import { type InventoryLevel, type InventoryTracker, newTracker } from '#domain/products';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { type Any, type ElementKind, unused } from '../../kit/field-rows';
import { locationChoices } from '../../kit/record-choices';
import { ProductOptionsService } from '../product-options.service';

const level: ElementKind<Any> = {
  name: 'Level',
  fresh: (): InventoryLevel => ({ lowerLimit: null, upperLimit: null, title: null, description: null }),
  rows: [
    { label: 'Name', key: 'title', control: 'text' },
    { label: 'Description', key: 'description', control: 'text' },
    { label: 'Lower limit', key: 'lowerLimit', control: 'number', placeholder: '0' },
    { label: 'Upper limit', key: 'upperLimit', control: 'number', placeholder: '15' },
  ],
  title: ({ title }: InventoryLevel) => title,
  // An unset lower limit reads as 0 and an unset upper one as open: 5 and null give "5 to …".
  note: ({ lowerLimit, upperLimit }: InventoryLevel) => `${lowerLimit ?? 0} to ${upperLimit ?? '…'}`,
};

/**
 * Replaces the `title` and `note` of the general kind with ones that take a tracker and are sure
 * to be there, so that callers can use both without a check or a cast.
 */
type TrackerKind = Omit<ElementKind<Any>, 'title' | 'note'> & {
  title(tracker: InventoryTracker, place: number): string;
  note(tracker: InventoryTracker): string;
};

/** What counts a product that offers these options. `location` is that of the tracker that is edited, which may be deleted. */
export function trackerKind(offered: () => readonly string[], location: () => string | null): TrackerKind {
  const auth = inject(AuthService);
  const locations = inject(LocationService);
  const options = inject(ProductOptionsService);
  // A product may still list the id of an option that is gone, so the lookup can come back empty.
  const nameOf = (id: string) => options.returnOptionFromId(id)?.name ?? 'deleted';
  const places = locationChoices(location);

  return {
    name: 'Tracker',
    fresh: () => newTracker(newId(), auth.getCurrentActiveLocationLid() ?? ''),
    savedAtOnce: true,
    rows: [
      {
        label: 'Type',
        key: 'type',
        control: 'choice',
        placeholder: 'Choose',
        choices: ['product', 'option'].map((value) => ({ value, label: value })),
        when: () => offered().length > 0,
      },
      {
        label: 'Options',
        key: 'options',
        control: 'choice',
        several: true,
        placeholder: 'Choose',
        choices: () => offered().map((id) => ({ value: id, label: nameOf(id) })),
        expected: true,
        help: 'Counts what is sold with these, except for choices that have a tracker of their own.',
        when: ({ type }) => type === 'option',
      },
      { label: 'Name', key: 'name', control: 'text', placeholder: 'name', when: () => offered().length > 0 },
      { label: 'Location', key: 'location', control: 'choice', placeholder: 'Choose', choices: places, when: () => places()?.length !== 1 },
      { label: 'Allow negative', key: 'allowNegative', control: 'toggle' },
      { label: 'Display inventory level', key: 'displayInventoryLevel', ...unused, control: 'toggle' },
      {
        label: 'Levels',
        key: 'inventoryLevels',
        control: 'list',
        of: level,
        when: ({ displayInventoryLevel }) => displayInventoryLevel && auth.developer(),
        // Keeps the levels in rising order of their lower limit, with an unset one as 0: 10, null,
        // 5 becomes null, 5, 10. `toSorted` returns a new array and leaves the one in the draft as
        // it is.
        also: ({ inventoryLevels }) => ({
          inventoryLevels: (inventoryLevels as InventoryLevel[]).toSorted((a, b) => (a.lowerLimit ?? 0) - (b.lowerLimit ?? 0)),
        }),
      },
    ],
    // `place` counts from 0, so the first tracker without a name is "Tracker 1".
    title: ({ name }, place) => name || `Tracker ${place + 1}`,
    // Only the type "option" lists what it counts. Joining no names gives an empty string, which
    // is why `||` and not `??` leads to "no options".
    note: ({ type, options: counted, location }) =>
      locations.withPlace(type === 'option' ? counted.map(nameOf).join(', ') || 'no options' : '', location),
  };
}
