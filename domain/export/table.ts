/** CSV export: filtering, sorting, totals and the lines of the file. */

import type { Data } from '../documents.ts';
import { exact } from '../money.ts';
import { withoutFormula } from './formulas.ts';
import { instantOf, readable, textOf, valueOf } from './values.ts';

export type OrderType = 'date' | 'string' | 'number';

export interface RowChoice {
  rangeProperty: string | null;
  rangeStart: Date | null;
  rangeEnd: Date | null;
  filterProperty: string | null;
  filterValue: string;
  orderType: OrderType | null;
  orderProperty: string | null;
}

export function isItemToBeIncluded(row: Data, choice: RowChoice): boolean {
  const { rangeProperty, rangeStart, rangeEnd, filterProperty, filterValue } = choice;
  if (rangeProperty && rangeStart && rangeEnd) {
    const time = instantOf(valueOf(row, rangeProperty));
    if (time === null || time <= rangeStart.getTime() || time >= rangeEnd.getTime()) return false;
  }
  return !filterProperty || !filterValue || isTyped(valueOf(row, filterProperty), filterValue);
}

function isTyped(value: unknown, typed: string): boolean {
  if (value == null) return false;
  if (typeof value === 'number' || typeof value === 'boolean') return typed.trim() !== '' && Number(typed) === Number(value);
  return readable(value) === typed;
}

/** The figure that a text begins with, as "7 kg". */
const figureIn = (value: unknown): number => (value instanceof Date ? NaN : parseFloat(textOf(value)));

const places: Record<OrderType, (value: unknown) => number | string | null> = {
  date: (value) => instantOf(value),
  number: (value) => (Number.isNaN(figureIn(value)) ? null : Math.trunc(figureIn(value))),
  string: (value) => (typeof value === 'number' ? value : textOf(value) || null),
};

/** Texts go up, dates and numbers down; what can't be compared comes last. */
export function orderArray(rows: readonly Data[], { orderType, orderProperty }: RowChoice): readonly Data[] {
  if (!orderType || !orderProperty) return rows;
  const direction = orderType === 'string' ? 1 : -1;
  const placed = rows.map((row) => ({ row, place: places[orderType](valueOf(row, orderProperty)) }));
  placed.sort(({ place: a }, { place: b }) => {
    if (a === null || b === null) return Number(a === null) - Number(b === null);
    if (typeof a !== typeof b) return typeof a === 'number' ? -1 : 1;
    return a < b ? -direction : a > b ? direction : 0;
  });
  return placed.map(({ row }) => row);
}

/** Adds one row to the totals below the columns. What is no figure adds nothing. */
export function addToTotals(totals: number[], cells: readonly unknown[]): void {
  cells.forEach((cell, column) => {
    const figure = figureIn(cell);
    if (!Number.isNaN(figure)) totals[column] = exact((totals[column] ?? 0) + figure);
  });
}

/** One line of the file, with as many fields as there are headings. Times have the offset of `zone`, so that day and tax year are right. */
export function csvLine(cells: readonly unknown[], columns = cells.length, zone?: string | null): string {
  return Array.from({ length: columns }, (_, column) => field(cellOf(cells[column], zone))).join(',');
}

function cellOf(value: unknown, zone?: string | null): string {
  const text = textOf(value, zone);
  return typeof value === 'string' || Array.isArray(value) ? withoutFormula(text) : text;
}

const field = (text: string) => (/[,"\r\n\uFEFF]|^ | $/.test(text) ? `"${text.replaceAll('"', '""')}"` : text);
