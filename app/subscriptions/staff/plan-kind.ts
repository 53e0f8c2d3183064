/*
 * Describes to the generic list editor how a plan is created, checked, titled and edited. The
 * caller hands in the segments to choose from, the function that makes a plan at the card
 * provider, and a writer for prices. Once a plan has a provider id, its interval and amount are
 * locked, while the other fields stay open to change. Plans can't be deleted, only archived.
 */
import { type WithElementId, newElementId } from '#domain/element-ids';
import { type SubscribablePlan, newPlan } from '#domain/subscriptions';
import type { Choice, Choices, ElementKind } from '../../kit/field-rows';

/**
 * The element id tells plans apart inside the list, also before the provider has given one its own
 * id.
 */
type Plan = SubscribablePlan & WithElementId;

/**
 * The subscribable editor offers the same intervals for its first price. The values, not the
 * labels, go to the card provider with the plan.
 */
export const intervals: readonly Choice[] = [
  { value: 'month', label: 'Monthly' },
  { value: 'week', label: 'Weekly' },
  { value: 'day', label: 'Daily' },
  { value: 'year', label: 'Yearly' },
];

/**
 * Stripe's own names for proration behaviour, shown as they are: value and label are the same
 * word.
 */
const prorations = ['none', 'create_prorations', 'always_invoice'].map((value) => ({ value, label: value }));

/** The plans of a subscribable. `made` gives a new one its plan at the card provider, which keeps its price and interval for good. */
export function planKind(
  groups: Choices,
  made: NonNullable<ElementKind<Plan>['made']>,
  money: (price: number | null) => string,
): ElementKind<Plan> {
  // An empty id counts as not made yet, so price and interval stay editable until the provider has
  // answered with one.
  const isMade = ({ stripePlanId }: Plan) => !!stripePlanId;
  return {
    name: 'Plan',
    // The element id is spread last, so it wins over one that newPlan might bring.
    fresh: () => ({ ...newPlan(), ...newElementId() }),
    made,
    // Members may be on it
    deletable: () => false,
    // Either a name or an interval is enough to pass; the problem is reported only when both are
    // empty.
    problem: ({ name, interval }) => (name || interval ? null : 'Name is missing'),
    // A plan "Gold" with interval "month" and tax included reads "Gold. ", the written price, then
    // "/month (tax inc.)". A missing name leaves just the full stop in front.
    title: ({ name, price, interval, taxIncluded }) => `${name ?? ''}. ${money(price)}/${interval}${taxIncluded ? ' (tax inc.)' : ''}`,
    note: ({ prorationBehaviour, archived, allowUserChange, requiredGroups, restrictedGroups }) =>
      [
        `(proration: ${prorationBehaviour})`,
        archived && '(archived)',
        allowUserChange && '(allow user change)',
        // Older plans have no such lists
        (requiredGroups?.length || restrictedGroups?.length) && '(group restricted)',
      ]
        .filter(Boolean)
        .join(' '),
    rows: [
      { label: 'Name', key: 'name', control: 'text', placeholder: 'name', expected: true },
      { label: 'Description', key: 'description', control: 'text', placeholder: 'description' },
      {
        label: 'Payment interval',
        key: 'interval',
        control: 'choice',
        choices: intervals,
        placeholder: 'Choose',
        expected: true,
        locked: isMade,
      },
      {
        label: 'Amount',
        key: 'price',
        control: 'number',
        locked: isMade,
        help: 'It stays as it is. For a new price, add another plan and archive this one: who has it goes on paying it.',
      },
      { label: 'Tax', key: 'taxIncluded', control: 'toggle' },
      { label: 'Proration behaviour', key: 'prorationBehaviour', control: 'choice', choices: prorations, placeholder: 'Choose' },
      { label: 'Allow user change', key: 'allowUserChange', control: 'toggle' },
      {
        label: 'Only show segment (to view)',
        key: 'requiredGroups',
        control: 'choice',
        several: true,
        choices: groups,
        placeholder: 'Choose',
      },
      {
        label: "Don't show segment (to view)",
        key: 'restrictedGroups',
        control: 'choice',
        several: true,
        choices: groups,
        placeholder: 'Choose',
      },
      { label: 'Archived', key: 'archived', control: 'toggle' },
    ],
  };
}
