/** Builds a section's query from staff's settings and the address, safely (no injection). */

import { geohashQueryBounds } from 'geofire-common';
import type { ContentPageRecord, DynamicOrder, DynamicWhere } from './content.ts';
import type { Condition, Operator, Order, QuerySpec } from './documents.ts';
import { saysYes } from './queries.ts';

/** Values from outside that a query may use. Each can only fill one part of a path, one field name or one value. */
export interface Asking {
  /** The parameters of the app's address. */
  parameters: Readonly<Record<string, string | undefined>>;
  uid: string | null;
}

type Section = Partial<ContentPageRecord>;

export type DynamicRead =
  | { kind: 'query'; query: QuerySpec }
  | { kind: 'document'; path: string; property: string | null }
  /** The field holds places as geohashes. The queries find those around the circle, too. */
  | { kind: 'nearby'; field: string; center: [latitude: number, longitude: number]; metres: number; queries: QuerySpec[] };

/** Records that are read at once. */
export const pageSize = (section: Section) => Math.max(0, Math.trunc(Number(section.dynamicLimit))) || 10;

/**
 * The query for the first page of a section. Null when a parameter is missing or nobody is signed in. Throws for invalid settings.
 */
export function dynamicRead(section: Section, asking: Asking): DynamicRead | null {
  const path = returnPath(section, asking);
  if (!path) return null;
  if (section.dynamicPathType === 'document') return { kind: 'document', path, property: section.dynamicPathDocumentProperty || null };
  if (section.dynamicPathType !== 'collection' && section.dynamicPathType !== 'collectionGroup') {
    throw new Error(`"${section.dynamicPathType}" is no type of data.`);
  }
  const base = { collection: path, ...(section.dynamicPathType === 'collectionGroup' && { group: true }), limit: pageSize(section) };

  const wheres = section.dynamicWheres ?? [];
  const place = wheres.find(({ valueType }) => valueType === 'geo');
  if (place) return nearby(place, asking, base);

  const where: Condition[] = [];
  for (const condition of wheres) {
    if (!shouldApply(condition.dynamicWhereExcludeIfQueriesNotProvided, condition.dynamicWhereExcludeIfQueriesProvided, asking)) continue;
    const value = compared(condition, asking);
    if (value === undefined) return null;
    where.push({ field: fieldOf(condition, asking), op: condition.operator!, value });
  }
  const order = (section.dynamicOrders ?? [])
    .filter((sort) => shouldApply(sort.applySortOnlyIfQueryParamSet, sort.excludeSortOnlyIfQueryParamSet, asking))
    .map(({ staticProperty, direction }: DynamicOrder): Order => ({ field: staticProperty!, direction: direction || 'asc' }));
  return { kind: 'query', query: { ...base, where, order } };
}

/** The data path with its placeholders filled. Null when one of them can't be. */
export function returnPath({ dynamicPath }: Section, { parameters, uid }: Asking): string | null {
  let filled = true;
  const path = (dynamicPath ?? '').replace(/\$\{([^{}]*)\}/g, (_all, name: string) => {
    const value = parameters[name] || (name === 'uid' && uid) || '';
    if (!value || /^\.{1,2}$|\//.test(value)) filled = false;
    return value;
  });
  return filled ? path : null;
}

/** Whether a condition applies: all `required` parameters are in the address, and none of the `excluded`. */
function shouldApply(required: string | null | undefined, excluded: string | null | undefined, { parameters }: Asking): boolean {
  const isThere = (name: string) => !!parameters[name];
  return (!required || required.split(',').every(isThere)) && !(excluded && excluded.split(',').some(isThere));
}

const fieldOf = ({ queryProperty, staticProperty }: DynamicWhere, { parameters }: Asking): string =>
  (queryProperty && parameters[queryProperty]) || staticProperty!;

/** These compare with several values, typed with commas between them. */
export const takesList = (operator: Operator | null) => ['in', 'not-in', 'array-contains-any'].includes(operator!);

/** Undefined where there is nothing to compare with. */
function compared({ operator, queryValue, staticValue, valueType }: DynamicWhere, { parameters, uid }: Asking): unknown {
  const asked = queryValue && parameters[queryValue];
  const value = asked || (queryValue === 'uid' ? (uid ?? undefined) : staticValue);
  if (value === undefined && queryValue === 'uid') return undefined;
  if (!takesList(operator)) return ofKind(value, valueType);
  const several = Array.isArray(value) ? value : typeof value === 'string' ? value.split(',').map((one) => one.trim()) : [value];
  const values = several.filter((one) => one !== '' && one !== null && one !== undefined).map((one) => ofKind(one, valueType));
  return values.length && !values.includes(undefined) ? values : undefined;
}

/** What an address says or staff have typed, as the field holds it. Undefined where it can't be that. */
function ofKind(value: unknown, kind: DynamicWhere['valueType']): unknown {
  // A toggle that nobody touched is off
  if (kind === 'boolean') return saysYes(value);
  if (kind === 'number' && typeof value === 'string') return value.trim() && isFinite(Number(value)) ? Number(value) : undefined;
  if (kind !== 'date' && kind !== 'datetime') return value ?? null;
  // A day alone is read as midnight UTC, a time without a zone as local
  const date = new Date((value as string) || 0);
  return isNaN(+date) ? undefined : date;
}

/** "latitude,longitude,metres" */
function nearby(place: DynamicWhere, asking: Asking, base: Omit<QuerySpec, 'where' | 'order'>): DynamicRead | null {
  const value = (place.queryValue && asking.parameters[place.queryValue]) || place.staticValue;
  const parts = String(value ?? '').split(',');
  const [latitude, longitude, radius] = parts.map((part) => (part.trim() ? Number(part) : NaN));
  const metres = Math.trunc(radius);
  if (parts.length !== 3 || !(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 && metres >= 0)) return null;
  const field = fieldOf(place, asking);
  const queries = geohashQueryBounds([latitude, longitude], metres).map(([start, end]): QuerySpec => ({
    ...base,
    where: [],
    order: [{ field, direction: 'asc' }],
    start: { values: [start], inclusive: true },
    end: { values: [end], inclusive: true },
  }));
  return { kind: 'nearby', field, center: [latitude, longitude], metres, queries };
}
