/*
 * Checks how a section's records become elements, how templates are filled in the places where
 * they can stand, and where a press leads. Several tests are tables of cases run through the real
 * functions with one shared template language. That language and the functions under test read the
 * same address parameters, so `{{tag}}` comes out as "new" where the address is consulted.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { newCodeBlock } from './code-blocks.ts';
import { newContentPage, type ContentPageRecord } from './content.ts';
import { newCtaElement, type CtaElement } from './cta-element.ts';
import {
  dynamicPage,
  elementText,
  pressTarget,
  returnCodeTemplate,
  returnCtasFromDataArray,
  returnMapped,
  type PressTarget,
} from './dynamic-elements.ts';
import { templateLanguage } from './templates.ts';

const asking = { parameters: { tag: 'new' }, uid: 'kim' };
const render = templateLanguage({ parameters: () => asking.parameters, user: () => null, clean: (markup) => markup });
/**
 * The angle brackets tell two ways of rendering apart: record 0 reads `&lt;0&gt;` as markup and
 * `<0>` as text.
 */
const records = (count: number) => Array.from({ length: count }, (_, i) => ({ id: `r${i}`, name: `<${i}>` }));

/**
 * The elements are stored out of order, with "end" first, so the expected rows hold only if
 * position follows from role. The one without a role is in none of those rows.
 */
const section = (own: Partial<ContentPageRecord> = {}) =>
  newContentPage({
    dynamicHeading: '{{name}}',
    dynamicLimit: 2,
    ctas: [
      newCtaElement({ cta: 'end', dynamicStatic: 'end' }),
      newCtaElement({ cta: 'none', dynamicNone: true }),
      newCtaElement({ cta: 'model', dynamicTemplate: true, color: 'dark', description: '{{query-param "tag"}}', route: '/x?tag={{tag}}' }),
      newCtaElement({ cta: 'more', dynamicLoadMore: true }),
      newCtaElement({ cta: 'previous', dynamicPrevious: true }),
      newCtaElement({ cta: 'start', dynamicStatic: 'start' }),
      newCtaElement({ cta: 'without a role' }),
    ],
    ...own,
  });

// With no records, the elements fixed at the start and end go too, which is why "nothing more"
// leaves just `none previous`.
test('records stand among what staff placed around them', () => {
  const cases: [what: string, found: number, later: boolean, more: boolean, expected: string][] = [
    ['a first page', 2, false, true, 'start &lt;0&gt; &lt;1&gt; more end'],
    ['a later page', 2, true, true, 'start &lt;0&gt; &lt;1&gt; previous more end'],
    ['the last page', 2, true, false, 'start &lt;0&gt; &lt;1&gt; previous end'],
    ['nothing at all', 0, false, false, 'none'],
    ['nothing more', 0, true, false, 'none previous'],
    ['all there is', 2, false, false, 'start &lt;0&gt; &lt;1&gt; end'],
  ];
  for (const [what, found, later, more, expected] of cases) {
    const { elements, next } = dynamicPage(section(), records(found), { later, more }, asking, render);
    assert.equal(elements.map(({ cta }) => cta).join(' '), expected, what);
    // The next page begins after the last record of this one, here r1. The "more" element hangs on
    // the same value, so the two appear together.
    assert.equal(next?.['id'], expected.includes('more') ? 'r1' : undefined, what);
  }
});

test('an element is built after the template element, and its texts are rendered once', () => {
  const stored = section();
  const before = structuredClone(stored);
  // The section has no description or link template of its own, so both come from the model
  // element, filled with the address's tag. The record's name looks like a template but is a
  // value: it is escaped, not evaluated.
  const [built] = returnCtasFromDataArray([{ id: 'r1', name: '{{user-param "email"}}' }], stored, asking, render);
  assert.deepEqual(
    [built.cta, built.description, built.route, built.color, built.dynamicTemplate, built.meta['id']],
    ['{{user-param &quot;email&quot;}}', 'new', '/x?tag=new', 'dark', false, 'r1'],
  );
  assert.equal(elementText(built, 'cta', stored, render), built.cta);
  assert.deepEqual(stored, before, 'the stored page stays as it is');

  const [plain] = returnCtasFromDataArray(records(1), section({ ctaDisplayType: 'list' }), asking, render);
  assert.equal(plain.cta, '<0>', 'a list shows texts as they are');
  // Without a model element, a bare one takes its icon from the record. A missing name in a link
  // turns into nothing, whereas in an image's address it brings the fallback.
  const [bare] = returnCtasFromDataArray([{ icon: 'leaf' }], newContentPage({ dynamicLink: '/x/{{missing}}' }), asking, render);
  assert.deepEqual([bare.icon, bare.route, bare.id, bare.imageColumn], ['leaf', '/x/', null, 12]);
});

test('an image is filled from the record, or is the fallback', () => {
  const cases: [template: string, expected: string | null][] = [
    ['{{photo}}?w=2', '/a.png?w=2'],
    ['/users/{{uid}}.png', '/users/kim.png'],
    ['{{missing}}', '/own.png'],
    ['{{ photo }}', '/own.png'],
  ];
  // Names are matched literally, so the blanks in `{{ photo }}` make it a different key. `uid`
  // isn't in the record and comes from the last argument.
  for (const [template, expected] of cases)
    assert.equal(returnMapped(template, { photo: '/a.png' }, '/own.png', 'kim'), expected, template);
});

test('a block that draws elements gets a copy for each, in which values stay values', () => {
  const block = {
    ...newCodeBlock(),
    html: '<h2 id="{{id}}">{{heading}}</h2>',
    scripts: [{ inline: "greet('{{heading}}')", attributes: [{ attribute: 'src', value: 'https://cdn.example/{{id}}.js' }] }],
  };
  const page = newContentPage({ content: [block], useCodeIdAsElement: block.id });
  // The element's own fields are laid out first and the record's over them, so `heading` is
  // "Kim's" and not "Yoga".
  const copy = returnCodeTemplate(newCtaElement({ cta: 'Yoga', meta: { id: 'a/b', heading: "Kim's" } }), page, render)!;
  // Escaping depends on where a value lands: the apostrophe differs between markup and script, and
  // the slash of `a/b` becomes `%2F` in `src`, where it would otherwise add a part to the address.
  assert.deepEqual(
    [copy.html, copy.scripts[0].inline, copy.scripts[0].attributes?.[0].value],
    ['<h2 id="a/b">Kim&#x27;s</h2>', "greet('Kim\\u0027s')", 'https://cdn.example/a%2Fb.js'],
  );
  // Once the block is deleted, elements look as in any other section
  const without = { ...page, ctaDisplayType: 'grid' as const, content: [] };
  assert.equal(returnCodeTemplate(newCtaElement(), without, render), undefined);
  // The grid renders the text as markup again, but no values are passed along, so `{{tag}}` is
  // empty here.
  assert.equal(elementText(newCtaElement({ cta: 'Yoga{{tag}}' }), 'cta', without, render), 'Yoga');
});

test('a press leads into the app, out of it, or only changes the address', () => {
  const level = [{ key: 'level', type: 'text' as const, value: '{{tag}}' }];
  const cases: [own: Partial<CtaElement>, expected: PressTarget | null][] = [
    [{}, null],
    [{ route: '/x?tag={{tag}}' }, { clicked: '/x?tag=new', inside: '/x?tag=new' }],
    [{ route: 'https://a.example/{{tag}}' }, { clicked: 'https://a.example/new', outside: 'https://a.example/new' }],
    [{ route: 'tel:+61 412 345 678' }, { clicked: 'tel:+61 412 345 678', outside: 'tel:+61 412 345 678' }],
    [{ route: '/x?from=https://a.example' }, { clicked: '/x?from=https://a.example', inside: '/x?from=https://a.example' }],
    [{ route: 'javascript:alert(1)' }, { clicked: 'javascript:alert(1)', inside: 'javascript:alert(1)' }],
    [{ queryParams: level }, { clicked: null, parameters: { level: 'new' } }],
    [
      { queryParams: level, route: '/x?a=1' },
      { clicked: '/x?a=1', parameters: { level: 'new' }, inside: '/x' },
    ],
    [
      { queryParams: level, route: '/x?a=1&home=b' },
      { clicked: '/x?a=1&home=b', parameters: { home: 'b', level: 'new' }, inside: '/x' },
    ],
    [
      { queryParams: level, route: 'https://a.example' },
      { clicked: 'https://a.example', outside: 'https://a.example?level=new' },
    ],
    [
      { queryParams: [{ key: 'subject', type: 'text', value: 'Yoga & more' }], route: 'https://a.example/x?a=1&subject=b#top' },
      { clicked: 'https://a.example/x?a=1&subject=b#top', outside: 'https://a.example/x?a=1&subject=Yoga%20%26%20more#top' },
    ],
  ];
  // With parameters to add, `clicked` keeps the route as stored. An outside address keeps `a=1`
  // but loses its own `subject=b` to the new one, ahead of `#top`. An inside route is cut at the
  // question mark, and of its query just `home` survives.
  for (const [own, expected] of cases) assert.deepEqual(pressTarget(newCtaElement(own), asking, render), expected, JSON.stringify(own));
});
