/*
 * Describes the editor of an automation as four tabs of rows: general, triggers, processes and
 * managers. The page hands in its record and its choices as signals and functions, because the
 * list is built once while the record goes on changing. Rows therefore work out their help, their
 * choices and whether they show only when they are asked. Autoreminders share these tabs, with a
 * narrower choice of triggers and other help.
 */
import type { Signal } from '@angular/core';
import { type AutoprocessorRecord, type TriggerAsset, type TriggerType, autoreminder, triggers } from '#domain/automations';
import { type Choices, type EditorTab, choices } from '../kit/field-rows';
import { processKind } from './process-kind';

/** Which things the chosen triggers can be narrowed to. */
export function narrowing(chosen: readonly TriggerType[]): readonly (TriggerAsset | null)[] {
  // These two push all other triggers aside: with 'order' and 'unsubscribe' chosen, only the asset
  // of 'unsubscribe' comes back. If both are chosen, 'unsubscribe' wins, as it is first in this
  // list. A trigger that cannot be narrowed gives null.
  const alone = (['unsubscribe', 'booking_send'] as const).find((trigger) => chosen.includes(trigger));
  return triggers.filter(({ value }) => (alone ? value === alone : chosen.includes(value))).map(({ asset }) => asset);
}

const isAutoreminder = ({ marker }: AutoprocessorRecord) => marker === autoreminder;

export function automationTabs(its: {
  record: Signal<AutoprocessorRecord>;
  /** Whether the editor of a bookable has opened this one, for its reminders. */
  ofBookable: () => boolean;
  /** Of an SMS. */
  longestText: () => number | undefined;
  filters: Choices;
  assets: Choices;
  rules: Choices;
  startsItself: () => boolean;
  whyNeverStarts: () => string | null;
}): readonly EditorTab<AutoprocessorRecord>[] {
  return [
    {
      value: 'general',
      label: 'General',
      lacks: ({ name }) => !name,
      rows: [
        { label: 'Name', key: 'name', control: 'text', expected: true },
        { label: 'Description', key: 'description', control: 'text', when: () => !its.ofBookable() },
      ],
    },
    {
      value: 'triggers',
      label: 'Triggers',
      lacks: ({ triggerTypes }) => !triggerTypes.length,
      rows: [
        {
          label: 'Trigger type',
          key: 'triggerTypes',
          control: 'choice',
          several: true,
          // Autoreminders are offered 'booking' alone, other automations every trigger.
          choices: () => triggers.filter(({ value }) => value === 'booking' || !isAutoreminder(its.record())),
          expected: true,
          // A duplicate has none yet
          locked: (rule) => isAutoreminder(rule) && rule.triggerTypes.length > 0,
          // A getter, because a plain value would be worked out once, when the tabs are built, and
          // not follow later edits.
          get help() {
            return its.whyNeverStarts() ?? undefined;
          },
        },
        {
          label: 'Trigger filters',
          key: 'triggerFilterIds',
          control: 'choice',
          several: true,
          choices: its.filters,
          placeholder: 'none',
          help: '(i.e. only add on trigger events which include this asset. without filters the trigger will fire every time)',
          locked: its.ofBookable,
          // Hidden when nothing is chosen, or when the chosen triggers have only null as their
          // asset.
          when: ({ triggerTypes }) => narrowing(triggerTypes).some(Boolean),
        },
        {
          label: 'Segment change',
          key: 'segmentOperator',
          control: 'choice',
          choices: choices(['Add', 'Delete']),
          placeholder: 'Choose',
          expected: true,
          when: ({ triggerTypes }) => triggerTypes.includes('segment'),
        },
      ],
    },
    {
      value: 'processes',
      label: 'Processes',
      lacks: ({ processTemplates }) => !processTemplates.length,
      rows: [
        {
          label: 'Processes',
          key: 'processTemplates',
          control: 'list',
          of: processKind(its.record, its.longestText),
          expected: true,
          // Puts the steps in the order in which they run: offsets of 60, -30 and 0 become -30, 0
          // and 60. The sorting makes a new array, since the one in the record must not be changed
          // in place.
          also: ({ processTemplates }) => ({
            processTemplates: processTemplates.toSorted((a, b) => a.minsFromTrigger - b.minsFromTrigger),
          }),
        },
      ],
    },
    {
      value: 'managers',
      label: 'Managers',
      rows: [
        {
          label: 'Clearer',
          key: 'clearerAssetIds',
          control: 'choice',
          several: true,
          choices: its.assets,
          placeholder: 'none',
          get help() {
            const usual = 'i.e. cancel any remaining processes on user if this event occurs';
            return isAutoreminder(its.record()) ? `autoreminders will automatically be removed on booking cancellations. ${usual}` : usual;
          },
        },
        {
          label: 'Follower',
          key: 'followerAutoprocessId',
          control: 'choice',
          choices: its.rules,
          placeholder: 'none',
          // Starting itself comes first, so that warning replaces the usual text, for
          // autoreminders as well.
          get help() {
            if (its.startsItself()) return 'This automation starts itself: members get it again and again, until you take it from them.';
            const usual = 'i.e. when the final process finishes add this process to the user.';
            return isAutoreminder(its.record()) ? `${usual} All reminders are automatically removed if the booking is cancelled.` : usual;
          },
        },
      ],
    },
  ];
}
