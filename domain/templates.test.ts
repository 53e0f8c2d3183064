/*
 * Renders small templates through one shared renderer and compares the exact text. The renderer's
 * surroundings read `address` and `user` whenever a helper runs, so a test changes what templates
 * see by assigning those variables. The assignments aren't undone, so the order of steps inside
 * the helper test matters.
 */
import assert from 'node:assert/strict';
import { mock, test } from 'node:test';
import { templateLanguage, type TemplatePlace } from './templates.ts';

let address: Record<string, string> = {};
let user: Record<string, unknown> | null = null;
const render = templateLanguage({
  parameters: () => address,
  user: () => user,
  // Marks what it is given, so an expected text shows whether a value was cleaned or escaped.
  clean: (markup) => `clean(${markup})`,
});

const attack = `"><img src=x onerror=alert(1)>'`;
const values = {
  name: "O'Brien & <b>Co</b>",
  attack,
  link: 'javascript:alert(1)',
  site: 'https://a.b/?x=1',
  count: 5,
  list: ['a', 'b'],
  none: [],
};

test('a value is only ever a value, wherever it stands', () => {
  const cases: [place: TemplatePlace, template: string, expected: string][] = [
    ['markup', '<b>{{name}}</b>', '<b>O&#x27;Brien &amp; &lt;b&gt;Co&lt;/b&gt;</b>'],
    ['markup', '<p>{{{name}}}</p>', "<p>clean(O'Brien & <b>Co</b>)</p>"],
    ['markup', '<p title="{{{attack}}}">', '<p title="&quot;&gt;&lt;img src&#x3D;x onerror&#x3D;alert(1)&gt;&#x27;">'],
    [
      'markup',
      '<a title="a > b" onclick="go(\'{{name}}\')">',
      `<a title="a > b" onclick="go('O\\u0027Brien\\u0020\\u0026\\u0020\\u003cb\\u003eCo\\u003c\\u002fb\\u003e')">`,
    ],
    ['markup', '<a href="{{link}}">{{count}}</a>', '<a href="">5</a>'],
    ['markup', '<a class="x" href={{site}}>', '<a class="x" href=https://a.b/?x&#x3D;1>'],
    ['markup', '<a href="/x?q={{link}}">', '<a href="/x?q=javascript:alert(1)">'],
    ['markup', '{{#each list}}<i>{{this}}</i>{{/each}}{{#if none}}some{{else}}none{{/if}}', '<i>a</i><i>b</i>none'],
    ['script', "say('{{{name}}}', {{count}})", "say('O\\u0027Brien\\u0020\\u0026\\u0020\\u003cb\\u003eCo\\u003c\\u002fb\\u003e', 5)"],
    ['text', 'Hello {{name}}{{missing}}', "Hello O'Brien & <b>Co</b>"],
    ['route', '/x/{{count}}?to={{site}}', '/x/5?to=https://a.b/?x=1'],
  ];
  for (const [place, template, expected] of cases) assert.equal(render(template, place, values), expected, `${place}: ${template}`);

  // What a value holds is never read as a template
  assert.equal(render('{{x}}', 'text', { x: '{{user-param "email"}}' }), '{{user-param "email"}}');
  // Parsing happens at the first render, so the unclosed block throws here and not when the
  // language is built.
  assert.throws(() => render('{{#if x}}', 'text', {}));
});

test('helpers compare values and ask for the address and the person', () => {
  const say = (template: string, given: object = {}) => render(template, 'text', given);
  const many = '{{conditional-helper count ">" 3 "many" "few"}}';
  // 2 fails the comparison with 3, while 0 never gets that far: a falsy operand goes straight to
  // the last argument.
  assert.deepEqual(
    [5, 2, 0].map((count) => say(many, { count })),
    ['many', 'few', 'few'],
  );
  assert.equal(say('{{conditional-helper count "==" 3 "many" "few"}}', { count: 3 }), '', 'no such comparison');
  assert.equal(say('{{conditional-helper status "===" "open"}}', { status: 'open' }), 'open');
  // Two separate Date objects are never identical, so the helper compares their milliseconds, here
  // 5 and 5.
  assert.equal(say('{{conditional-helper day "===" same "yes" "no"}}', { day: new Date(5), same: new Date(5) }), 'yes');
  assert.equal(say('{{#if (conditional-helper count ">" 3 true "")}}many{{/if}}', { count: 5 }), 'many');

  const tab = '{{query-param "tab"}}{{query-param "tab" "yes" "no"}}';
  assert.equal(say(tab), 'no');
  address = { tab: 'a' };
  // The same template text is already compiled by now. The new address still shows, since
  // `parameters` is called at each render: "a" from the first helper, "yes" from the second.
  assert.equal(say(tab), 'ayes');

  assert.equal(say('{{user-param "email"}}'), '');
  user = { email: 'kim@studio.example' };
  // Every object inherits `constructor`, so only the record's own keys may answer.
  assert.equal(say('{{user-param "email"}}{{user-param "constructor"}}'), 'kim@studio.example');
});

test('dates are written as staff ask, in local time', () => {
  // Months count from 0, so now is Wednesday 4 March. The week starts on Sunday the 1st, and two
  // days later is the 3rd.
  mock.timers.enable({ apis: ['Date'], now: new Date(2026, 2, 4, 15, 30) });
  const date = new Date(2026, 2, 1, 9, 5);
  const cases: [template: string, expected: string][] = [
    ['{{time-format date "dddd, MMMM Do YYYY [at] h:mm a"}}', 'Sunday, March 1st 2026 at 9:05 am'],
    ['{{time-format missing "YYYY"}}', ''],
    ['{{time-from-now date}}', '3 days ago'],
    ['{{time-helper "now" "startOf" "week" "add" 2 "days" "D MMM HH:mm"}}', '3 Mar 00:00'],
    ['{{time-helper date "endOf" "months" "subtract" 1 "hour" "D HH:mm:ss"}}', '31 22:59:59'],
    ['{{time-helper "now" "startOf" "day" "add" 1 "days" "isoString"}}', new Date(2026, 2, 5).toISOString()],
    ['{{date}}', '1 March 2026, 09:05'],
  ];
  for (const [template, expected] of cases) assert.equal(render(template, 'text', { date }), expected, template);
  assert.equal(render('?day={{date}}', 'route', { date }), `?day=${date.toISOString()}`);
  mock.timers.reset();
});

test('a long page opens at once, whatever stands in it', { timeout: 5000 }, () => {
  // 100,000 signs without a `>`. `openTag` stays in the first tag and reads each sign once; a
  // search that began again at every `<` would grow with the square of the length.
  const page = '<A'.repeat(50_000);
  assert.equal(render(`${page}>{{count}}`, 'markup', values), `${page}>5`);
});
