/** Choices of a select that come from records: builds the query, safely (no injection). */

import type { Condition, Data, Operator, Order, QuerySpec } from '../documents.ts';
import type { Render } from '../templates.ts';
import { optionsOf, selectKind, settingOf } from './fields.ts';
import type { FormField } from './form.ts';

interface OptionsAsked {
  uid: string | null;
  rid?: string | null;
  riid?: string | null;
  /** The parameters of the app's address. */
  parameters: Readonly<Record<string, string | undefined>>;
  render: Render;
}

type Select = Pick<FormField, 'type' | 'configurations'>;

const dynamic = (field: Select, setting: string) => `dynamic_${selectKind(field)}_options_${setting}`;

/** What a select takes its options from. Null where staff listed them, or where something that the path asks for isn't known. */
export function optionsQuery(field: Select, asked: OptionsAsked): QuerySpec | null {
  const path = selectKind(field) && !optionsOf(field).length && settingOf(field, dynamic(field, 'path'));
  if (!path) return null;
  const known: Record<string, string | null | undefined> = { uid: asked.uid, rid: asked.rid, riid: asked.riid };
  let filled = true;
  const collection = path.replace(/\{(uid|rid|riid)\}/g, (_all, name: string) => {
    const value = known[name];
    if (!value || value.includes('/')) filled = false;
    return value ?? '';
  });
  const where = all(field, 'where').map((text) => condition(text, asked));
  if (!filled || where.includes(null)) return null;
  const order = all(field, 'order').map((text): Order => {
    const [property, direction] = text.split(':');
    return { field: property, direction: direction === 'desc' ? 'desc' : 'asc' };
  });
  const limit = parseInt(settingOf(field, dynamic(field, 'limit')) ?? '', 10);
  return { collection, where: where as Condition[], order, limit: limit > 0 ? limit : 20 };
}

const all = (field: Select, setting: string): string[] =>
  field.configurations.filter(({ key, value }) => key === dynamic(field, setting) && value).map(({ value }) => String(value));

/** "property:operator:value:modifier". Null where it asks for somebody who isn't signed in. */
function condition(text: string, { parameters, uid, render }: OptionsAsked): Condition | null {
  const [field, op, written = '', modifier] = text.split(':');
  const given = parameters[written] || (written === 'uid' ? uid : written);
  if (given === null) return null;
  // What came from the address is a value, never a template
  const value = given === written ? render(written, 'text', parameters) : given;
  if (modifier === 'date') return { field, op: op as Operator, value: new Date(value) };
  return { field, op: op as Operator, value: modifier === 'number' ? parseInt(value, 10) : value };
}

/** The select with what its query found. Labels and ids go together, and stay with the answers that are stored. */
export function withOptions<F extends Select>(field: F, found: readonly Data[], render: Render): F {
  const kind = selectKind(field);
  const shown = settingOf(field, dynamic(field, 'id_property')) || 'name';
  const labels = found.map((record) => (shown.includes('{{') ? render(shown, 'text', record) : String(record[shown] ?? '')));
  const own = (field.configurations ?? []).filter(({ key }) => key !== `${kind}_options` && key !== `${kind}_options_ids`);
  const configurations = [
    ...own,
    { key: `${kind}_options`, value: labels },
    { key: `${kind}_options_ids`, value: found.map(({ id }) => String(id)) },
  ];
  return { ...field, configurations };
}
