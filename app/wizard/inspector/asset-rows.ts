/*
 * Turns a library asset into the form rows with which staff fill it in. Each row carries a path
 * into the package, so an edit lands in the right asset and field. The asset's own fields come
 * first, then price and interval for a subscribable, then the weekly classes for a class. The kind
 * of those classes is passed in, and classKind makes it from the general weekly rule.
 */
import type { BookableRule } from '#domain/bookables';
import { newRule } from '#domain/bookables';
import { newId } from '#domain/documents';
import { type AssetMergeField, type PlatformAssetRecord, isClass } from '#domain/library/assets';
import { weeklyRule } from '../../bookings/staff/editor/rule-kind';
import type { ElementKind, FieldRow } from '../../kit/field-rows';
import { intervals } from '../../subscriptions/staff/plan-kind';

/** What an asset asks, as lines over its package. `place` is where it stands in that. */
export function assetRows(asset: PlatformAssetRecord, place: number, classes: ElementKind<BookableRule>): FieldRow[] {
  // For the asset at place 2, the value of its first field gets the key
  // "assets.2.mergeFields.0.value". The index must be that of the unfiltered list, or edits would
  // go to another field.
  const its = (key: string) => `assets.${place}.${key}`;
  const rows = asset.mergeFields.map((field, i): FieldRow => ({
    label: field.name ?? '',
    help: field.description ?? undefined,
    key: its(`mergeFields.${i}.value`),
    expected: true,
    ...controlOf(field),
  }));
  if (asset.type === 'subscribable') {
    rows.push(
      { label: 'Price', key: its('subscribableConfig.price'), control: 'number', expected: true },
      { label: 'Interval', key: its('subscribableConfig.interval'), control: 'choice', choices: intervals, placeholder: 'Choose' },
    );
  }
  if (isClass(asset)) {
    rows.push({ label: 'Weekly classes', key: its('bookableConfigs'), control: 'list', of: classes, expected: true });
  }
  return rows;
}

/**
 * The literal types kept by "as const" let the result be spread into a FieldRow. A type without a
 * case of its own becomes a text field.
 */
function controlOf({ type, options }: AssetMergeField) {
  const choices = options.map(({ name, value }) => ({ value, label: name }));
  switch (type) {
    case 'number':
      return { control: 'number', placeholder: 'number' } as const;
    case 'boolean':
      return { control: 'toggle' } as const;
    case 'date':
      return { control: 'datetime', step: 5 } as const;
    case 'select_radio':
      return { control: 'choice', choices, placeholder: 'Choose' } as const;
    case 'select_checkbox':
      return { control: 'choice', choices, several: true, placeholder: 'Choose' } as const;
    case 'image':
      return { control: 'own' } as const;
    default:
      return { control: 'text', placeholder: 'text' } as const;
  }
}

/** The weekly classes with which one begins. */
export function classKind(zone: () => string): ElementKind<BookableRule> {
  const weekly = weeklyRule(zone);
  return {
    ...weekly,
    name: 'Weekly class',
    // Made anew on each call, so that two classes never share an id.
    fresh: () => ({ ...newRule(newId(), null), rewardEarner: false, rewardClaimable: false }),
    // One selected day is enough; with none, the text is shown as the problem.
    problem: ({ days }) => (days.some(({ selected }) => selected) ? null : 'Choose the days of the class'),
    rows: [
      ...weekly.rows.map((row) => (row.key === 'startTime' ? { ...row, control: 'own' } : row) as FieldRow<BookableRule>),
      { label: 'Places', control: 'reading', text: () => 'No limit. You can set one later: Editor, Bookables, this bookable, Weekly.' },
    ],
    // Imported on demand, so the modal's code loads only when it is asked for.
    modal: () => import('./class-helper.modal').then((m) => m.WizardInspectorHelperComponent),
  };
}
