/*
 * Holds the starter templates against the code that installs and shows them. One test lays the
 * weekly classes of the studio over the opening hours that a new business begins with. The other
 * runs once for each template: it passes the template through `inLibrary` and `resolved`, then
 * walks every text of the resulting assets and looks for what it points at. Pictures and icons are
 * looked up on disk, links in the routes, and ids among those that the package brings.
 */
import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'node:test';
import type { BookableRecord } from '#domain/bookables';
import type { Data } from '#domain/documents';
import { type PlatformAssetRecord, type PlatformPackageRecord, isIncomplete, resolved, toSetUp } from '#domain/library/assets';
import { refusal } from '#domain/library/installing';
import { minutesOf, newOpeningHours } from '#domain/opening-hours';
import { type MenuEntry, wayTo, waysOf } from '#domain/menu';
import { roleIds } from '#domain/roles';
import { entryAt } from '#domain/routes';
import { isMap } from '#domain/encoding';
import { shop } from './shop.ts';
import { studio } from './studio.ts';
import { inLibrary } from './template.ts';

const root = join(import.meta.dirname, '../../..');
const icons = new Set(
  (JSON.parse(readFileSync(join(root, 'node_modules/ionicons/dist/ionicons.json'), 'utf8')).icons as Data[]).map(({ name }) => name),
);

/** Every text in a record, with the field that holds it. */
function* textsIn(value: unknown, field = ''): Generator<[field: string, text: string]> {
  // Items of an array keep the field of their holder, so a path within `showRoutes` is yielded
  // under that name. A map begins anew with its own keys.
  if (typeof value === 'string') yield [field, value];
  else if (Array.isArray(value)) for (const item of value) yield* textsIn(item, field);
  else if (isMap(value)) for (const [key, held] of Object.entries(value)) yield* textsIn(held, key);
}

test('the classes of a template have places, and take place while a new business is open', () => {
  const hours = newOpeningHours();
  const rules = (studio.built['bookable'] as BookableRecord[]).flatMap(({ recurranceConfigs }) => recurranceConfigs ?? []);
  // Without any rule the loop below would pass with nothing looked at.
  assert.ok(rules.length);
  for (const { name, capacity, days, duration, startTime } of rules) {
    const begins = minutesOf(startTime)!;
    // Days and hours are paired by their index, so both have to begin with the same weekday. A
    // class at 18:00 of 60 minutes fits if that day closes at 19:00 or later. Days that aren't
    // selected pass.
    const isOpen = days.every(({ selected }, weekday) => {
      const [open, close] = [hours[weekday]!.open, hours[weekday]!.close].map((time) => minutesOf(time)!) as [number, number];
      return !selected || (open <= begins && begins + duration <= close);
    });
    assert.deepEqual([name, !!capacity, isOpen], [name, true, true]);
  }
});

/**
 * Anchored at both ends: a field that merely contains one of these words isn't held to naming an
 * id.
 */
const naming = /^(group|groupId|collection|topicId|selectedAssetId|onlyGroup|onlyBookable|conditionalItemId)$/;

for (const template of [studio, shop]) {
  test(`all that "${template.about.name}" links to, shows or names comes with it, and it asks for one price alone`, () => {
    const stored = inLibrary(template, 'library', new Date());
    // The records are keyed by path, so the id comes from its last part. The package itself is in
    // this list too.
    const library = Object.entries(stored).map(([path, record]) => ({ ...record, id: path.split('/').at(-1) }) as PlatformAssetRecord);
    const { assets, ids } = resolved(stored[`library/packages/${template.id}`] as PlatformPackageRecord, library);
    assert.equal(assets.length, ids.length);
    assert.deepEqual(
      assets.map(refusal).filter((reason) => reason),
      [],
    );
    // Exactly one asset may still wait for something after `toSetUp`. A second one, even of the
    // same type, would lengthen the list.
    assert.deepEqual(
      assets.map(toSetUp).flatMap((asset) => (isIncomplete(asset) ? asset.type : [])),
      ['subscribable'],
    );

    // Any text in a field `id` counts, at whatever depth, so sections and buttons can be named as
    // well as whole records. Roles are added below, as no template brings them.
    const made = assets.flatMap(({ asset }) => [...textsIn(asset)].flatMap(([field, text]) => (field === 'id' ? text : [])));
    const here = new Set<string>([...roleIds, ...made]);
    const leadsOn = (address: string) => {
      const [path, query] = address.split('?');
      const pattern = entryAt(path!);
      if (!pattern || 'redirectTo' in pattern) return false;
      const segments = path!.slice(1).split('/');
      const named = pattern.path.split('/').flatMap((part, place) => (part.startsWith(':') ? segments[place]! : []));
      // For `/contentdetail/home1?home=home`, the query asks for `home`, and a part of the pattern
      // with a colon asks for the segment in its place.
      return [...named, ...new URLSearchParams(query).values()].every((id) => here.has(id));
    };
    // The first test that matches decides. Placeholders come first, since they have no value until
    // they are shown.
    const isThere = (field: string, text: string): boolean => {
      if (text.includes('{{')) return true;
      if (text.startsWith('assets/')) return existsSync(join(root, 'app', text));
      if (/icon$/i.test(field)) return icons.has(text) || ['primary', 'dark'].includes(text);
      if (/route/i.test(field)) return leadsOn(text);
      return !naming.test(field) || here.has(text);
    };
    const missing = assets.flatMap(({ asset }) => [...textsIn(asset)].filter(([field, text]) => !isThere(field, text)));
    assert.deepEqual(missing, []);

    const { features_menu: pages = [], tabs = [], content = [] } = template.built as Record<string, MenuEntry[]>;
    // On a phone and in no group, so an entry for staff alone can't be what gives a linked page
    // its name.
    const member = { platforms: ['mobile'], signedIn: true, locationId: null, groups: [] };
    const ways = waysOf({ pages, tabs, profile: [], utilities: [] }, member);
    const linked = [...textsIn(content)].flatMap(([field, text]) => (field === 'route' ? text : []));
    assert.ok(linked.length);
    assert.deepEqual(
      linked.filter((address) => !wayTo(ways, address)),
      [],
      'the menus have a name for each',
    );
  });
}
