/*
 * Describes how a homepage rule is edited in a list: its title and note in the row, the fields in
 * its form, and when each field applies. The page's field list takes the description from
 * homepageRules, which injects the groups and locations once and then reads them through closures.
 * Names and choices are thus looked up when they are needed, also after the data has arrived later
 * than the page.
 */
import { inject } from '@angular/core';
import { type HomepageRule, newHomepageRule } from '#domain/home-route';
import { newElementId } from '#domain/element-ids';
import { asTitle } from '#domain/users';
import { GroupsService } from '../../core/groups.service';
import { LocationService } from '../../core/location.service';
import type { Choice, ElementKind } from '../../kit/field-rows';

/**
 * Values ending in 'Version' also bring up the version field, since comparesVersions goes by that
 * ending.
 */
const modes: readonly Choice[] = [
  { value: 'unauthenticated', label: 'Not signed in' },
  { value: 'authenticated', label: 'Signed in' },
  { value: 'lessThanVersion', label: 'Less than version' },
  { value: 'greaterThanVersion', label: 'Greater than version' },
  { value: 'equalToVersion', label: 'Equal to version' },
  { value: 'signup', label: 'On sign-up' },
  { value: 'platform', label: 'Platform' },
];
/**
 * Appended to the loaded choices so that a segment or location can be taken back to null, which
 * brings the other of the two fields back.
 */
const none: Choice = { value: null, label: 'None' };
/**
 * True for lessThanVersion, greaterThanVersion and equalToVersion, and for no other mode in the
 * list above.
 */
const comparesVersions = ({ mode }: HomepageRule) => mode.endsWith('Version');

/** The rules for where people land. They are read in the order in which they stand. */
export function homepageRules(): ElementKind<HomepageRule> {
  // inject needs an injection context, so homepageRules has to be called while a component is
  // being built, as the views field of KalmoraPagesPage does.
  const [groups, locations] = [inject(GroupsService), inject(LocationService)];
  const groupName = (id: string) => groups.allgroups().find((group) => group.id === id)?.name ?? '';
  const locationName = (id: string) => locations.returnLocationObjectFromId(id)?.name ?? '';
  const groupChoices = () => groups.allgroups().map(({ id, name }) => ({ value: id, label: asTitle(name) }));
  const locationChoices = () => locations.locations().map(({ id, name }) => ({ value: id, label: name }));

  return {
    name: 'Homepage',
    savedAtOnce: true,
    // The element id is spread last, so it wins over a key of the same name in the new rule.
    fresh: () => ({ ...newHomepageRule(), ...newElementId() }),
    title: ({ route }) => route || 'none',
    // Joins what is known of the rule. A signed-in rule for a location named Main reads "User:
    // signed in - main", and a lessThanVersion rule with 1.0.1 reads "lessThanVersion - 1.0.1".
    // Parts that are null, undefined or false are not strings and drop out.
    note: (rule) =>
      [
        { authenticated: 'User: signed in', unauthenticated: 'User: not signed in' }[rule.mode as string] ?? rule.mode,
        rule.location && locationName(rule.location).toLowerCase(),
        rule.group && groupName(rule.group).toLowerCase(),
        rule.platform?.toLowerCase(),
        comparesVersions(rule) && rule.version,
      ]
        .filter((part) => typeof part === 'string')
        .join(' - '),
    rows: [
      { label: 'Link', key: 'route', control: 'link', expected: true },
      { label: 'User status', key: 'mode', control: 'choice', choices: modes },
      { label: 'Version', key: 'version', control: 'text', placeholder: '1.0.1', when: comparesVersions },
      {
        label: 'Segment',
        key: 'group',
        control: 'choice',
        placeholder: 'Choose',
        // Null tells a list that is still loading from one that is loaded and has only None.
        choices: () => (groups.loading() ? null : [...groupChoices(), none]),
        // Segment and location exclude each other: once one is chosen, the field of the other
        // goes.
        when: ({ mode, location }) => mode === 'authenticated' && !location,
      },
      {
        label: 'Location',
        key: 'location',
        control: 'choice',
        placeholder: 'Choose',
        choices: () => (locations.loading() ? null : [...locationChoices(), none]),
        when: ({ mode, group }) => mode === 'authenticated' && !group,
      },
      {
        label: 'Platform',
        key: 'platform',
        control: 'choice',
        placeholder: 'Choose',
        choices: ['ios', 'android', 'desktop'].map((value) => ({ value, label: value })),
        when: ({ mode, group }) => mode === 'platform' && !group,
      },
    ],
  };
}
