/*
 * Checks that links which staff picked follow the access rule of the record they lead to, as long
 * as they still carry the rule they took over. The test stores hidden records, builds tiles and
 * menu entries from them through the catalogue, and then opens the records. The links are
 * rewritten by jobs, so they are read after `allDone`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newContentContainer, newContentPage } from '#domain/content';
import { features } from '#domain/collections';
import { linkElement } from '#domain/cta-element';
import type { Data } from '#domain/documents';
import { catalogue, linkTo, newLinkOptions, pickedLink } from '#domain/link-catalogue';
import { put, testBusiness } from '../../tests/business.ts';
import { allDone } from '../../tests/wait-for-jobs.ts';

const { bookables, pages } = features;

test('what was picked while its page was for the team opens with it, and what staff have set stays', async () => {
  await using business = await testBusiness();
  const { documents } = business;
  const hidden = { requiredGroups: ['staff', 'manager'], platforms: ['ios'] };
  const [yoga, box] = [`${bookables.items.path}/yoga`, `${bookables.items.path}/box`];
  const course = `${pages.collections.path}/course`;
  // The link takes the record's rule as it stands at the time of the call. Called again after the
  // record has opened, this gives the link with the new rule.
  const picked = (path: string, options = newLinkOptions()) => {
    const id = path.split('/').at(-1)!;
    const fits = catalogue.find(
      ({ records, shows }) => records && path === `${records.path}/${id}` && (shows?.(documents.read(path)!) ?? true),
    );
    return pickedLink(linkTo(fits!, { ...documents.read(path), id }, options), options);
  };
  await documents.write([
    ...[yoga, box].map((path) => put(path, { name: 'New class', ...hidden })),
    put(course, newContentContainer({ id: 'course', title: 'Course', displayProperty: 'stack', requiredGroups: ['staff'] })),
  ]);
  const tile = linkElement(picked(yoga));
  const menu = [
    {
      title: 'Classes',
      route: '/bookables',
      requiredGroups: hidden.requiredGroups,
      dropdownPages: [picked(yoga, newLinkOptions({ forceMenu: true }))],
    },
    picked(box),
    // as the editor of a stack offers it
    { ...picked(course), route: '/contentdetail/first?home=course' },
  ];
  // These three differ from the picked tile in one field or in both. The fields are judged one by
  // one: `own` keeps "gold" but gets the new platforms, and `elsewhere` keeps "android" but opens
  // to all groups.
  const own = { ...tile, requiredGroups: ['gold'] };
  const elsewhere = { ...tile, platforms: ['android'] };
  const open = { ...tile, requiredGroups: [], platforms: [] };
  await documents.write([
    put(`${pages.items.path}/home1`, newContentPage({ heading: 'Home', ctas: [tile, own, elsewhere, open] })),
    { type: 'merge', path: 'theme/theme', data: { pages: menu } },
  ]);
  await allDone(business);
  const rules = (links: Data[]) => links.map(({ requiredGroups, platforms }) => [requiredGroups, platforms]);
  const ctas = () => rules(documents.read(`${pages.items.path}/home1`)!['ctas']);

  await documents.write([
    { type: 'merge', path: yoga, data: { requiredGroups: [], platforms: ['ios', 'mobile'] } },
    { type: 'merge', path: course, data: { requiredGroups: [] } },
  ]);
  await allDone(business);
  const both = ['ios', 'mobile'];
  assert.deepEqual(ctas(), [[[], both], [['gold'], both], [[], ['android']], [[], []]]); // prettier-ignore
  const [classes, boxing, stack] = documents.read('theme/theme')!['pages'];
  // The heading "Classes" keeps its groups, since its route leads to the list and not to yoga. The
  // entry nested below it is renewed.
  assert.deepEqual(classes, { ...menu[0], dropdownPages: [{ ...picked(yoga, newLinkOptions({ forceMenu: true })) }] });
  assert.deepEqual(boxing, menu[1]);
  assert.deepEqual(stack.requiredGroups, []);

  // what stands open for everybody isn't closed by itself
  await documents.write([{ type: 'merge', path: yoga, data: { requiredGroups: ['gold'], platforms: [] } }]);
  await allDone(business);
  // Its empty groups equalled yoga's old ones, so comparing old values alone would have put "gold"
  // here.
  assert.deepEqual(ctas()[3], [[], []]);
});
