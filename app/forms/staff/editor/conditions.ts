/*
 * Proposes a condition for showing a field and puts existing conditions into words for staff.
 * `usualCondition` goes by the kind of the deciding field. `conditionText` first looks for reasons
 * why a condition can't come true, then takes a short phrase from `comparison` or, where that
 * gives null, joins the operator's words with `valueText`.
 */
import { holdsNumber, optionsOf } from '#domain/forms/fields';
import type { ConditionalOperator, FormField } from '#domain/forms/form';

type Condition = Pick<FormField, 'conditionalOperator' | 'conditionalOperatorType' | 'conditionalRequiredValue'>;

/**
 * The entry with null can be chosen like the others, but `conditionText` reports it as a missing
 * operator.
 */
export const operators: readonly { value: ConditionalOperator | null; label: string; words: string }[] = [
  { value: 'equals', label: 'Equals', words: 'is' },
  { value: 'does-not-equal', label: 'Does not equal', words: 'is not' },
  { value: 'is-greater-than', label: 'Is greater than', words: 'is greater than' },
  { value: 'is-less-than', label: 'Is less than', words: 'is less than' },
  { value: 'is-greater-than-or-equal-to', label: 'Is greater than or equal to', words: 'is at least' },
  { value: 'is-less-than-or-equal-to', label: 'Is less than or equal to', words: 'is at most' },
  { value: 'includes', label: 'Includes', words: 'includes' },
  { value: 'does-not-include', label: 'Does not include', words: 'does not include' },
  { value: null, label: 'None', words: '' },
];

/** What staff most likely mean when they choose the field that decides. */
export function usualCondition(deciding: FormField): Condition {
  const when = (
    conditionalOperator: ConditionalOperator,
    conditionalOperatorType: Condition['conditionalOperatorType'],
    value: unknown,
  ) => ({
    conditionalOperator,
    conditionalOperatorType,
    conditionalRequiredValue: value,
  });
  const [option] = optionsOf(deciding);
  // Stands before the switch, so a field that holds a number gets “is greater than 0” whatever its
  // type.
  if (holdsNumber(deciding)) return when('is-greater-than', 'number', 0);
  switch (deciding.type) {
    case 'toggle':
      return when('equals', 'special', true);
    case 'radio_select':
      // The first option is the proposal, or null as long as the field has none.
      return when('equals', 'string', option?.id ?? null);
    case 'checkbox_select':
      return when('includes', 'string', option?.id ?? null);
    default:
      // Not equal to null is what `comparison` words as “has an answer”.
      return when('does-not-equal', 'special', null);
  }
}

/** 'if “Any injury?” is on', for staff to read. Null where the field is always shown. */
export function conditionText(field: Pick<FormField, 'conditionalItemId'> & Condition, fields: readonly FormField[]): string | null {
  const { conditionalItemId, conditionalOperator, conditionalRequiredValue: value } = field;
  if (!conditionalItemId) return null;
  const deciding = fields.find(({ id }) => id === conditionalItemId);
  if (!deciding) return 'never: the field that decides was deleted';
  const operator = operators.find((one) => one.value === conditionalOperator);
  if (!operator?.value) return 'never: the operator is missing';
  const options = optionsOf(deciding);
  // Only a text can be an option's id, and a field without options has no list to be missing from.
  // With the options `yes` and `no`, the value `maybe` is gone.
  const isGone = typeof value === 'string' && options.length > 0 && !options.some(({ id }) => id === value);
  // Only these two need the option to exist. “Is not” can hold without it and gets the usual text.
  if (isGone && ['equals', 'includes'].includes(operator.value)) return `never: “${deciding.name ?? ''}” doesn’t offer “${value}”`;
  // For “Age”, `is-greater-than` and 18, `comparison` gives null, so the text is: if “Age” is
  // greater than 18.
  return `if “${deciding.name ?? ''}” ${comparison(deciding, operator.value, value) ?? `${operator.words} ${valueText(deciding, value)}`}`;
}

/** Where there is a shorter way to say it. */
function comparison({ type }: FormField, operator: ConditionalOperator, value: unknown): string | null {
  if (operator !== 'equals' && operator !== 'does-not-equal') return null;
  const holds = operator === 'equals';
  // The loose comparison takes undefined for null, so a condition without a value reads the same.
  if (value == null) return holds ? 'has no answer' : 'has an answer';
  if (type !== 'toggle' || typeof value !== 'boolean') return null;
  if (value) return holds ? 'is on' : 'is not on';
  // One that nobody has touched is neither on nor off
  return holds ? 'was switched off' : 'was not switched off';
}

function valueText(deciding: FormField, value: unknown): string {
  if (value == null) return 'nothing';
  if (Array.isArray(value)) return value.length ? value.join(', ') : 'an empty list';
  // An id is shown by the label of its option, or as it stands if there is none. Numbers and
  // booleans get no quotation marks.
  return typeof value === 'string' ? `“${optionsOf(deciding).find(({ id }) => id === value)?.label ?? value}”` : String(value);
}
