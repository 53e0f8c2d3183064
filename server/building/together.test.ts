/*
 * Checks how `together` weighs a saved request, worth 5000 bytes, against bytes that some pages
 * fetch in vain. The helpers turn plain lists into its maps and sets, and its parts into strings
 * that are easy to compare.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { together } from './together.ts';

const openings = (...pages: [weight: number, ...files: string[]][]) =>
  pages.map(([weight, ...files]) => ({ weight, files: new Set(files) }));
/**
 * Sorts only the names within a part; the parts stay as `together` orders them, smallest first.
 */
const joined = (sizes: Record<string, number>, needs: Record<string, string[]>, pages: ReturnType<typeof openings>) =>
  together(new Map(Object.entries(sizes)), new Map(Object.entries(needs)), pages).map((files) => files.toSorted().join(' '));

test('small files that come together become one, and nobody fetches much that they don’t need', () => {
  const needs = { shop: ['list', 'price'], classes: ['list', 'calendar'], list: ['icon'] };
  const pages = openings([1, 'shop', 'list', 'price', 'icon'], [1, 'classes', 'list', 'calendar', 'icon']);
  const sizes = { shop: 2000, price: 500, classes: 2000, list: 800, icon: 300, calendar: 90_000 };
  const parts = joined(sizes, needs, pages);
  const partOf = (file: string) => parts.find((part) => part.split(' ').includes(file));
  // Both pages need both files, so joining them saves 2 × 5000 and adds no bytes for anybody.
  assert.equal(partOf('list'), partOf('icon'));
  assert.notEqual(partOf('shop'), partOf('calendar'));
  assert.ok(parts.length < 4, parts.join('; '));
});

test('who waits often counts for more', () => {
  const pages = (often: number) => openings([1, 'editor', 'kit'], [often, 'kit']);
  const sizes = { editor: 4000, kit: 4000 };
  // Joined, as 5000 saved outweighs 1 × 4000 added for those who need only `kit`; below, that is
  // 100 × 4000.
  assert.deepEqual(joined(sizes, { editor: ['kit'] }, pages(1)), ['editor kit']);
  assert.deepEqual(joined(sizes, { editor: ['kit'] }, pages(100)), ['editor', 'kit']);
});
