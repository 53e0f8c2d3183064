/** Cleans up a form that came from a member before staff open it (untrusted input, ReDoS). */

import type { Data } from '../documents.ts';
import { isMap, textOf } from '../encoding.ts';
import type { FormField, FormFieldConfiguration, FormRecord } from './form.ts';

/** The parts of a form that somebody needs who reads the answers. */
type ReceivedForm = Pick<FormRecord, 'name' | 'items'>;

/**
 * The form inside a submission. Its member could have written anything there, so only valid parts are kept. Regular expressions count
 * only if the business's own form has the same: a bad one could run for ever.
 */
export function receivedForm(received: unknown, own: Pick<FormRecord, 'items'> | null | undefined): ReceivedForm {
  const form = isMap(received) ? received : {};
  const items = listOf(form['items']).filter((item) => isMap(item) && typeof item['id'] === 'string') as FormField[];
  return {
    name: text(form['name']),
    items: items.map((item) => ({
      ...item,
      name: text(item.name),
      value: answer(item),
      configurations: settings(item.configurations, own?.items.find(({ id }) => id === item.id)?.configurations),
    })),
  };
}

/** Whether somebody has answered otherwise, however it was asked. */
export const hasOtherAnswers = (sent: Data, now: Data): boolean => answersIn(sent['form']) !== answersIn(now['form']);

const answersIn = (form: unknown) =>
  textOf(
    listOf(isMap(form) && form['items']).map((item) =>
      isMap(item) ? [item['id'], item['value'] ?? null, !!item['reviewedSatisfied']] : item,
    ),
  );

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const isPlain = (value: unknown) => value === null || typeof value !== 'object' || value instanceof Date;
const text = (value: unknown): string | null => (value == null || !isPlain(value) ? null : String(value));

function answer({ type, value }: FormField): unknown {
  if (type === 'map') return isMap(value) ? value : null;
  if (type === 'array') return listOf(value).filter(isMap);
  if (type === 'checkbox_select' && Array.isArray(value)) return value.filter(isPlain);
  return isPlain(value) ? value : null;
}

function settings(received: unknown, own: readonly FormFieldConfiguration[] = []): FormFieldConfiguration[] {
  return listOf(received).flatMap((setting) => {
    if (!isMap(setting) || typeof setting['key'] !== 'string') return [];
    const { key, value } = setting;
    const safe = Array.isArray(value) ? value.filter(isPlain).map(String) : text(value);
    if (key === 'link_replacer' && !own.some((other) => other.key === key && other.value === safe)) return [];
    if (key === 'form_id' && !/^[\w-]+$/.test(String(safe))) return [];
    return [{ key, value: safe }];
  });
}
