import type { Data } from './documents.ts';
import { isMap } from './encoding.ts';

/** Gives a stored value as a field needs it, or null for one that makes no sense there. */
export type Kind<T = unknown> = (value: unknown, earlier?: Earlier) => T | null;

/** An earlier version of a record. What hasn't changed since is read as it was then. */
export interface Earlier {
  stored: Data;
  read: Data;
}

/** These two fit fields of whatever type: some hold one of a few texts, and of others nobody knows more. */
export const anything: Kind<never> = (value) => value as never;

export const text: Kind<never> = (value) => {
  if (typeof value === 'string') return value as never;
  return typeof value === 'number' || typeof value === 'boolean' ? (String(value) as never) : null;
};

export const number: Kind<number> = (value) => {
  if (typeof value === 'number') return value;
  return typeof value === 'string' && value.trim() && Number.isFinite(Number(value)) ? Number(value) : null;
};

export const flag: Kind<boolean> = (value) => (typeof value === 'boolean' ? value : !!value && value !== 'false');

export const date: Kind<Date> = (value) => {
  if (value instanceof Date) return value;
  const read = typeof value === 'string' || typeof value === 'number' ? new Date(value) : null;
  return read && !Number.isNaN(read.getTime()) ? read : null;
};

/** What can't be one of its elements is left out. One value alone is a list of one. */
export const listOf =
  <T>(kind: Kind<T>): Kind<T[]> =>
  (value) => {
    if (!Array.isArray(value)) return listOf(kind)([value]);
    let wrong = false;
    const read = value.map((item) => {
      const right = kind(item);
      wrong ||= right !== item || right === null;
      return right;
    });
    return wrong ? read.filter((item) => item !== null) : value;
  };

type Known<T> = { [K in keyof T as string extends K ? never : K]: T[K] };
type Told = string | number | boolean | Date | readonly string[];
/**
 * The fields of whose kind a new record says nothing: what may be empty and is no text, lists of anything but texts, and maps. Those that
 * not every record has are read as they are, unless somebody names their kind.
 */
type Untold<T> = {
  [K in keyof T]-?: undefined extends T[K]
    ? never
    : [NonNullable<T[K]>] extends [never]
      ? K
      : [NonNullable<T[K]>] extends [string]
        ? never
        : null extends T[K]
          ? K
          : [NonNullable<T[K]>] extends [Told]
            ? never
            : K;
}[keyof T];
type Kinds<T> = { [K in Untold<T>]: Kind<NonNullable<T[K]>> } & { [K in keyof T]?: Kind<NonNullable<T[K]>> };

/** What has no place yet comes last, and an id can't be made up. */
const hasNoDefault = new Set(['id', 'index']);

const types = new Map<Kind, string>([
  [text, 'string'],
  [number, 'number'],
  [flag, 'boolean'],
]);

interface Field {
  key: string;
  kind: Kind;
  /** Most values are plain ones of the right type, which takes no closer look. */
  type: string | undefined;
  /** What is there instead of nothing. Undefined leaves it missing. */
  empty: () => unknown;
  /** Whether null is nothing, too. Numbers and switches may have been emptied on purpose. */
  isNeeded: boolean;
}

/**
 * A map with the fields of a new one, each of the right kind. What is missing is empty, whatever a new one begins with: no text, 0, off,
 * an empty list. So a switch that is on in new records is off in one that was stored before there was such a switch.
 */
export function like<T extends object>(fresh: Partial<T>, kinds: Kinds<Known<T>>): Kind<T> {
  const told = kinds as Record<string, Kind>;
  const fields = Object.keys({ ...fresh, ...kinds }).map((key): Field => {
    const begins = (fresh as Data)[key];
    const kind = told[key] ?? kindOf(begins);
    const empty = hasNoDefault.has(key) ? () => undefined : emptyOf(begins, kind);
    return { key, kind, type: types.get(kind), empty, isNeeded: begins === '' || Array.isArray(begins) || isMap(begins) };
  });
  return (value, earlier) => {
    if (!isMap(value)) return null;
    let whole = value;
    for (const { key, kind, type, empty, isNeeded } of fields) {
      const stored: unknown = value[key];
      if (typeof stored === type || (stored === null && !isNeeded)) continue;
      const read =
        earlier && earlier.stored[key] === stored
          ? earlier.read[key]
          : stored === undefined || stored === null
            ? empty()
            : (kind(stored) ?? empty() ?? null);
      if (read === stored) continue;
      if (whole === value) whole = { ...value };
      whole[key] = read;
    }
    return whole as T;
  };
}

function kindOf(value: unknown): Kind {
  if (typeof value === 'number') return number;
  if (typeof value === 'boolean') return flag;
  if (value instanceof Date) return date;
  return Array.isArray(value) ? listOf(text) : text;
}

function emptyOf(begins: unknown, kind: Kind): () => unknown {
  if (Array.isArray(begins)) return () => [];
  if (isMap(begins)) return () => kind({});
  return begins === '' || begins === 0 || begins === false || begins === null ? () => begins : () => undefined;
}
