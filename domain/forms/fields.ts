/** Form fields: conditions, required answers, and choices. */

import { isOpenToGroups } from '../visibility.ts';
import type { ConditionalOperator, FormField, FormItemGroup, FormRecord } from './form.ts';
import { dateText } from '../dates.ts';

/** The parts of a field that the functions below need. */
export type Asked = Pick<FormField, 'id' | 'type' | 'value' | 'configurations'>;
type Conditional = Pick<FormField, 'conditionalItemId' | 'conditionalOperator' | 'conditionalRequiredValue'> &
  Parameters<typeof isOpenToGroups>[0];

/** The first setting with that key counts. */
export function returnConfigurationValueByKey(key: string, configurations: FormField['configurations'] | null | undefined) {
  return configurations?.find((configuration) => configuration.key === key)?.value ?? null;
}

export const settingOf = ({ configurations }: Pick<Asked, 'configurations'>, key: string): string | null => {
  const value = returnConfigurationValueByKey(key, configurations);
  return value == null ? null : String(value);
};

/** Any text switches it on, "false" as well. */
export const isOn = (field: Pick<Asked, 'configurations'>, key: string): boolean => !!settingOf(field, key);

const listOf = ({ configurations }: Pick<Asked, 'configurations'>, key: string): readonly string[] => {
  const value = returnConfigurationValueByKey(key, configurations);
  return typeof value === 'string' ? value.split(',') : (value ?? []);
};

/** By kind and value: the text 5 isn't the number 5. */
const tests: Record<ConditionalOperator, (answer: never, value: never) => boolean> = {
  equals: (answer, value) => answer === value,
  'does-not-equal': (answer, value) => answer !== value,
  'is-greater-than': (answer, value) => answer > value,
  'is-less-than': (answer, value) => answer < value,
  'is-greater-than-or-equal-to': (answer, value) => answer >= value,
  'is-less-than-or-equal-to': (answer, value) => answer <= value,
  includes: (answer, value) => contains(answer, value) === true,
  'does-not-include': (answer, value) => contains(answer, value) === false,
};

/** Undefined where nothing can be contained. */
function contains(answer: unknown, value: unknown): boolean | undefined {
  if (typeof answer === 'string' && answer) return answer.includes(String(value));
  return Array.isArray(answer) ? answer.includes(value) : undefined;
}

type Deciding = Pick<FormField, 'id' | 'value'> & Partial<Conditional>;

/** Whether the answers that the others have now ask for this field. One that isn't asked for itself decides as if it had no answer. */
function isAskedFor(field: Partial<Conditional>, fields: readonly Deciding[]): boolean {
  if (!field.conditionalItemId) return true;
  // The first of an id counts
  const known = new Map(fields.toReversed().map((one) => [one.id, one]));
  const chain = [field];
  const deciding = new Set<Deciding>();
  for (let last = field; last.conditionalItemId;) {
    const next = known.get(last.conditionalItemId);
    if (!next) return false;
    // Of questions that depend on each other, all answers count
    if (deciding.has(next)) break;
    deciding.add(next);
    chain.push(next);
    last = next;
  }
  return [...deciding].reduceRight((isAsked, { value }, at) => {
    const { conditionalOperator: operator, conditionalRequiredValue } = chain[at]!;
    const test = operator && Object.hasOwn(tests, operator) ? tests[operator] : null;
    return !!test?.((isAsked ? value : null) as never, conditionalRequiredValue as never);
  }, true);
}

/** Whether this person gets to see the field, with the answers that the others have now. */
export const isShown = (field: Conditional, fields: readonly Deciding[], groups: readonly string[]): boolean =>
  isAskedFor(field, fields) && isOpenToGroups(field, groups, { allIsEveryone: true });

export const shownFields = ({ items }: Pick<FormRecord, 'items'>, groups: readonly string[]): FormField[] =>
  items.filter((field) => isShown(field, items, groups));

/** Who has to accept a text first has answered once they did. */
const isRefused = ({ type, value, reviewToRespondMarkdown }: Pick<FormField, 'type' | 'value' | 'reviewToRespondMarkdown'>) =>
  type === 'toggle' && value === false && !!reviewToRespondMarkdown;

/**
 * What is sent of what was filled in: nothing that the other answers don't ask for, as after somebody has changed their mind. What is hidden
 * from a segment stays, since staff fill it in.
 */
export const sentFields = <F extends FormField>(fields: readonly F[]): F[] =>
  fields.map((field) => (isAskedFor(field, fields) && !isRefused(field) ? field : { ...field, value: null, reviewedSatisfied: null }));

type Grouped = Pick<FormRecord, 'items'> & Partial<Pick<FormRecord, 'displayGrouped' | 'itemGroups'>>;

/** What has to be answered before this form can be sent. An empty text, no, and 0 are answers. */
export function unanswered(form: Grouped, groups: readonly string[]): FormField[] {
  const shown = form.displayGrouped ? groupedFields(form, groups).flatMap(({ fields }) => fields) : shownFields(form, groups);
  return shown.filter((field) => field.required && (field.value === null || isRefused(field)));
}

/** The cards of a form that is shown in groups. A field without one is in none of them. */
export const groupedFields = (form: Grouped, groups: readonly string[]) => {
  const shown = shownFields(form, groups);
  return (form.itemGroups ?? []).map((group: FormItemGroup) => ({ group, fields: shown.filter(({ groupId }) => groupId === group.id) }));
};

export interface FieldOption {
  /** What is stored. */
  id: string;
  label: string;
  icon: string | null;
}

type SelectKind = 'radio' | 'checkbox';

export const selectKind = ({ type }: Pick<Asked, 'type'>): SelectKind | null =>
  type === 'radio_select' ? 'radio' : type === 'checkbox_select' ? 'checkbox' : null;

/** The choices of a select. Ids count where there is one for each option; otherwise the options' texts are stored. */
export function optionsOf(field: Pick<Asked, 'type' | 'configurations'>): FieldOption[] {
  const kind = selectKind(field);
  if (!kind) return [];
  const labels = listOf(field, `${kind}_options`);
  const ids = listOf(field, `${kind}_options_ids`);
  const icons = listOf(field, `${kind}_options_icons`);
  const chosen = ids.length === labels.length ? ids : labels;
  return labels.map((label, at) => ({ id: chosen[at], label, icon: icons[at] || null }));
}

/** How far a slider goes, as far as staff have set it. */
export function rangeOf(field: Pick<Asked, 'configurations'>) {
  const number = (key: string) => {
    const set = parseFloat(settingOf(field, key) ?? '');
    return Number.isNaN(set) ? null : set;
  };
  return { min: number('min'), max: number('max'), step: number('step') };
}

/** The answer as the field itself could have given it; null for what nobody can choose there. */
export function possibleAnswer(field: Pick<Asked, 'type' | 'configurations'>, value: unknown): unknown {
  if (field.type === 'range') {
    const { min, max } = rangeOf(field);
    return Math.min(Math.max(Number(value), min ?? 0), max ?? 10);
  }
  const options = optionsOf(field).filter(({ id }) => id);
  return !options.length || options.some(({ id }) => id === String(value)) ? value : null;
}

/** The names of what was chosen. Without ids, or while there are no options, what is stored; an id that isn't among them has no name. */
export function chosenLabels(field: Pick<Asked, 'type' | 'configurations' | 'value'>): string[] {
  const chosen = (Array.isArray(field.value) ? field.value : field.value == null ? [] : [field.value]).map(String);
  const options = optionsOf(field);
  if (options.every(({ id, label }) => id === label)) return chosen;
  return chosen.map((value) => options.find(({ id }) => id === value)?.label ?? '');
}

/** A phone number is a text: a number has neither the 0 nor the + that it begins with. */
export const holdsNumber = (field: Pick<Asked, 'type'> & Partial<Pick<Asked, 'configurations'>>): boolean =>
  field.type === 'range' || (field.type === 'input_number' && !returnConfigurationValueByKey('phone', field.configurations));

/** What was answered where a form asks for a phone number. Older answers are numbers, which may lead to somebody else. */
export function phoneIn(fields: readonly Pick<Asked, 'value' | 'configurations'>[]): string | null {
  const asked = fields.find(({ value, configurations }) => value && returnConfigurationValueByKey('phone', configurations));
  return typeof asked?.value === 'string' ? asked.value : null;
}

/** A press on an option: one that was chosen is let go. */
export function pressed(field: Pick<Asked, 'type' | 'value'>, id: string): unknown {
  if (field.type === 'radio_select') return field.value === id ? null : id;
  const chosen = (field.value as string[] | null) ?? [];
  return chosen.includes(id) ? chosen.filter((other) => other !== id) : [...chosen, id];
}

/** After a press on "+" or "-". Some stored answers are texts. */
export function stepped(field: Pick<Asked, 'value' | 'configurations'>, direction: 'add' | 'subtract'): number {
  const step = parseInt(settingOf(field, 'incriment_amount') ?? '', 10);
  return (Number(field.value) || 0) + (direction === 'add' ? 1 : -1) * (Number.isNaN(step) ? 1 : step);
}

interface PickerColumn {
  name: string;
  options: { text: string; value: string }[];
}

/** The texts and values of all columns stand in one list each, every column's behind its name. */
export function pickerColumns({ configurations }: Pick<Asked, 'configurations'>): PickerColumn[] {
  const last = (key: string) => String(configurations.findLast((configuration) => configuration.key === key)?.value ?? '').split(',');
  const names = last('column_name').filter(Boolean);
  const texts = last('column_options');
  const values = last('column_value');
  return names.map((name, at) => {
    const next = names[at + 1];
    let within = false;
    const options: PickerColumn['options'] = [];
    texts.forEach((text, place) => {
      if (text === name && name !== next) within = true;
      else if (text === next && name !== next) within = false;
      else if (within) options.push({ text, value: values[place] ?? text });
    });
    return { name, options };
  });
}

/** Staff write the patterns and members the answers: together they could keep the page busy for minutes. No link is as long. */
const longestReplaced = 2000;

const openable = /^(https?|mailto|tel|sms|geo):/i;

/** How staff want an answer to be read: with replacements and, where they made a pattern for it, as a link. */
export function readAnswer({ configurations }: Pick<Asked, 'configurations'>, answer: string): { text: string; link: string | null } {
  let text = answer;
  for (const { key, value } of configurations ?? []) {
    if (key !== 'link_replacer' || text.length > longestReplaced) continue;
    const [pattern, replacement] = String(value ?? '').split(':');
    if (!pattern || replacement === undefined) continue;
    try {
      text = text.replace(new RegExp(pattern, 'g'), replacement);
    } catch {
      text = text.replaceAll(pattern, () => replacement);
    }
  }
  const link =
    text &&
    settingOf({ configurations }, 'link_formatter')
      ?.replace('${}', () => text)
      .trim();
  return { text, link: link && openable.test(link) ? link : null };
}

/** One line for a dictionary: its field's patterns, with the first mention of each key filled. */
export function summaryOf(field: Pick<Asked, 'configurations'>, dictionary: Readonly<Record<string, unknown>> | null) {
  const fill = (pattern: string | null) => {
    if (!pattern || !dictionary) return pattern;
    // All places are found before any is filled, so that no answer is taken for a key
    const places: { at: number; key: string }[] = [];
    const free = (at: number, end: number) => places.every((place) => end <= place.at || at >= place.at + place.key.length);
    for (const key of Object.keys(dictionary).sort((a, b) => b.length - a.length)) {
      let at = key ? pattern.indexOf(key) : -1;
      while (at >= 0 && !free(at, at + key.length)) at = pattern.indexOf(key, at + 1);
      if (at >= 0) places.push({ at, key });
    }
    let text = '';
    let from = 0;
    for (const { at, key } of places.sort((a, b) => a.at - b.at)) {
      text += pattern.slice(from, at) + textOfAnswer(dictionary[key]);
      from = at + key.length;
    }
    return text + pattern.slice(from);
  };
  return { heading: fill(settingOf(field, 'map_heading_key')), subheading: fill(settingOf(field, 'map_subheading_key')) };
}

export function textOfAnswer(value: unknown): string {
  if (value == null) return '';
  if (Array.isArray(value)) return value.every((entry) => typeof entry !== 'object') ? value.join(', ') : String(value.length);
  if (value instanceof Date) return dateText(value);
  return typeof value === 'object' ? Object.values(value).map(textOfAnswer).filter(Boolean).join(', ') : String(value);
}
