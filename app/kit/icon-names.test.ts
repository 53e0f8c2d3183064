/*
 * Checks the icon lists against the drawings in the installed ionicons package, so that a name
 * without a drawing fails here.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import { iconNames, iconStyles, namesOf } from './icon-names.ts';

test('every icon that is offered can be drawn, in the order of the files', () => {
  const font = join(import.meta.dirname, '../../node_modules/ionicons/dist');
  const names = iconNames(JSON.parse(readFileSync(join(font, 'ionicons.json'), 'utf8')));
  const offered = iconStyles.flatMap((style) => namesOf(style, names));
  // Without this, an empty list would pass the next check.
  assert.ok(offered.length > 1200);
  assert.deepEqual(
    offered.filter((name) => !existsSync(join(font, 'svg', `${name}.svg`))),
    [],
  );
  // Files sort with their ending: "-" comes before ".", so "add-circle.svg" stands before
  // "add.svg".
  assert.deepEqual(namesOf('filled', names).slice(0, 3), ['accessibility', 'add-circle', 'add']);
  assert.equal(namesOf('outline', names)[1], 'add-circle-outline');
  assert.ok(names.logos.every((name) => name.startsWith('logo-')));
});
