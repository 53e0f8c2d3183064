/*
 * Runs a wide range of colour texts through both `colors.ts` and TinyColor and expects the same
 * hex, mixture, contrast and changed lightness. Contrast may differ by less than 1e-9, as
 * floating-point sums need not agree to the last digit; the others must match exactly.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { TinyColor, names, readability as contrast } from '@ctrl/tinycolor';
import { colorIn, hexOf, mixed, readability, withLightness } from './colors.ts';

test('colours are what the library for page scripts makes of them', () => {
  const grid = [0, 1, 38, 127, 128, 200, 254, 255];
  const hex = grid.flatMap((r) => grid.flatMap((g) => grid.map((b) => hexOf([r, g, b]))));
  const hsl = [0, 47, 120, 213, 359].flatMap((h) =>
    [0, 33, 100].flatMap((s) => [0, 18, 50, 81, 100].map((l) => `hsl(${h}, ${s}%, ${l}%)`)),
  );
  const written = ['#abc', '#ABCD', 'ff8800', '#11223344', 'Red', 'transparent', 'rgb(10 20 30 / 50%)', 'rgba(300, 50%, 7.5, 0.4)'];
  const turned = ['hsla(-40deg 30% 20% / 1)', 'hsl(0.6turn 90% 40%)', 'oklch(62% 0.1 259.8)', 'oklch(0.8 0.05 30deg / 0.5)'];
  for (const color of [...Object.keys(names), ...hex, ...hsl, ...written, ...turned]) {
    const other = new TinyColor(color);
    assert.equal(hexOf(colorIn(color)!), other.toHexString(), color);
    assert.equal(mixed(color, '#1f2328', 25), other.mix('#1f2328', 25).toHexString(), color);
    assert.ok(Math.abs(readability(color, '#f6f7f7') - contrast(color, '#f6f7f7')) < 1e-9, color);
    // Read back from the rounded hex, because `withLightness` below starts from that text too;
    // unrounded parts could end one step apart.
    const { h, s, l } = new TinyColor(other.toHexString()).toHsl();
    for (const factor of [0.5, 1.3]) {
      const changed = new TinyColor({ h, s, l: Math.min(1, l * factor) }).toHexString();
      assert.equal(withLightness(other.toHexString(), factor), changed, color);
    }
  }
  // One digit too few, or two parts where three are needed, has to give null and not a guess.
  for (const text of ['', 'none', '#12345', 'var(--x)', 'rgb(1, 2)', 'linear-gradient(red, blue)']) assert.equal(colorIn(text), null, text);
});
