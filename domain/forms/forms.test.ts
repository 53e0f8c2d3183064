/*
 * Exercises the form logic from asking to storing: which fields are shown and sent, how selects
 * get their options, how answers pass between address text, field values, records and
 * dictionaries, and how they are written out for staff. The tests overlay a few properties on a
 * blank field or form, call the functions directly and compare the results. Records that options
 * come from are handed in as plain arrays, so no database is involved. The one piece of shared
 * state is the process time zone, which a single test changes and puts back.
 */
import assert from 'node:assert/strict';
import { describe, it } from 'node:test';
import type { Render } from '../templates.ts';
import {
  answerKey,
  begun,
  defaultText,
  defaultValue,
  dictionaryOf,
  heldAnswer,
  otherAnswers,
  recordOf,
  storedAnswer,
  underAllNames,
  withDictionary,
  withRecord,
} from './answers.ts';
import {
  chosenLabels,
  isShown,
  optionsOf,
  phoneIn,
  pickerColumns,
  pressed,
  readAnswer,
  sentFields,
  shownFields,
  stepped,
  summaryOf,
  unanswered,
} from './fields.ts';
import type { Data } from '../documents.ts';
import { newField, newForm, type FormField, type FormRecord } from './form.ts';
import { optionsQuery, withOptions } from './option-queries.ts';
import { writtenAmount } from './presentation.ts';
import { objectsPath } from './scopes.ts';

/**
 * The id is `f` unless a test gives another, which is why addresses here say `{ f: … }` and a
 * record keyed by id is read at `f`.
 */
const field = (changes: Partial<FormField>): FormField => ({ ...newField('f'), ...changes });
/**
 * An object holds each key once, so a test that needs the same setting twice has to build its list
 * of pairs itself.
 */
const settings = (all: Record<string, string | string[]>) => Object.entries(all).map(([key, value]) => ({ key, value }));
/**
 * Replaces in one pass: text that a value brings in is not searched for placeholders again, and a
 * name without a value becomes empty text. `{{name}} ({{kind}})` with Rex and dog gives `Rex
 * (dog)`.
 */
const render: Render = (template, _place, values) =>
  (template ?? '').replace(/{{(\w+)}}/g, (_all, name: string) => String((values as Record<string, unknown>)[name] ?? ''));

describe('What is shown of a form', () => {
  // Equality minds the type, so 5 is not '5', and two texts compare as texts: '10' sorts before
  // '9'. A null answer passes `<= 0`, as null counts as 0 there, but fails both `includes` and
  // `does-not-include`, while an empty list passes the latter. `toString` is a name that plain
  // objects inherit, so a bare lookup of the operator in one would find a function.
  const cases: [answer: unknown, operator: string | null, value: unknown, shown: boolean][] = [
    ['5', 'equals', '5', true],
    [5, 'equals', '5', false],
    [['a'], 'equals', 'a', false],
    [null, 'does-not-equal', 'yes', true],
    ['10', 'is-greater-than', '9', false],
    [10, 'is-greater-than', '9', true],
    [null, 'is-less-than-or-equal-to', 0, true],
    [['a', 'b'], 'includes', 'a', true],
    ['cat', 'includes', 'a', true],
    [null, 'includes', 'a', false],
    [null, 'does-not-include', 'a', false],
    [[], 'does-not-include', 'a', true],
    [7, 'does-not-include', 'a', false],
    ['yes', null, 'yes', false],
    ['yes', 'toString', 'yes', false],
  ];
  for (const [answer, operator, value, shown] of cases) {
    it(`${JSON.stringify(answer)} ${operator} ${JSON.stringify(value)}: ${shown}`, () => {
      // The cast lets the table hold operators that the type refuses, such as `toString`.
      const asks = field({ conditionalItemId: 'a', conditionalOperator: operator as FormField['conditionalOperator'] });
      assert.equal(isShown({ ...asks, conditionalRequiredValue: value }, [{ id: 'a', value: answer }], []), shown);
    });
  }

  it('follows the groups of whoever fills it in', () => {
    // `all` lets in somebody without groups. Otherwise one shared group is enough, both to be let
    // in and to be kept out.
    assert.equal(isShown(field({ requiredGroups: ['all'] }), [], []), true);
    assert.equal(isShown(field({ requiredGroups: ['a', 'b'] }), [], ['b']), true);
    assert.equal(isShown(field({ restrictedGroups: ['a', 'b'] }), [], ['b']), false);
    // A condition on a field that isn't in the form can't be met, so the field stays hidden.
    assert.equal(isShown(field({ conditionalItemId: 'gone', conditionalOperator: 'equals' }), [], []), false);
  });

  it('goes by what is asked for itself, which alone is sent, with what staff fill in', () => {
    // Shown once the field named second has the answer 'yes'. With null there, the operator and
    // the required value have no effect.
    const when = (id: string, conditionalItemId: string | null, value: unknown, more: Partial<FormField> = {}) =>
      field({ id, value, conditionalItemId, conditionalOperator: 'equals', conditionalRequiredValue: 'yes', ...more });
    // The two lists differ in length on purpose: hidden fields drop out of `shown`, but stay in
    // `sent` with their value set to null.
    const read = (items: FormField[]) => ({
      shown: shownFields({ items }, []).map(({ id }) => id),
      sent: sentFields(items).map(({ value }) => value),
    });
    // After 'no' to `pain`, `treated` still holds its old 'yes'. Comparing stored values alone
    // would keep `by whom` open, so a hidden field has to count as unanswered for those that
    // depend on it.
    const chain = (first: string) => [when('pain', null, first), when('treated', 'pain', 'yes'), when('by whom', 'treated', 'Dr Li')];
    assert.deepEqual(read(chain('yes')), { shown: ['pain', 'treated', 'by whom'], sent: ['yes', 'yes', 'Dr Li'] });
    assert.deepEqual(read(chain('no')), { shown: ['pain'], sent: ['no', null, null] });

    // Hidden by group is different from hidden by condition: the answer of a staff field is kept
    // when a member sends the form, and it still opens `result` for them.
    const hidden = when('checked', null, 'yes', { requiredGroups: ['staff'] });
    assert.deepEqual(read([hidden, when('result', 'checked', 'fit')]), { shown: ['result'], sent: ['yes', 'fit'] });

    // Each of the two is shown unless the other says 'yes', so working out one leads back to
    // itself and has to end somewhere. A 'yes' in `one` keeps `one` and hides `two`, and the other
    // way round.
    const other = { conditionalOperator: 'does-not-equal' } as const;
    for (const [one, two, shown] of [
      [null, null, ['one', 'two']],
      ['yes', null, ['one']],
      [null, 'yes', ['two']],
    ] as const)
      assert.deepEqual(read([when('one', 'two', one, other), when('two', 'one', two, other)]).shown, shown, 'they depend on each other');
    assert.deepEqual(read([when('self', 'self', null)]).shown, []);
  });

  it('has a text that is accepted, or not answered', () => {
    const terms = field({ type: 'toggle', required: true, reviewToRespondMarkdown: 'Our terms', value: true });
    // Both the preset true and the 'true' from the address are dropped, though an ordinary toggle
    // takes its answer from there.
    assert.equal(begun({ items: [terms] }, { f: 'true' }).items[0]!.value, null, 'nobody else accepts it');
    for (const value of [true, false, null]) {
      // For a text to accept, false is as good as no answer: it holds up the sending, and is sent
      // as null.
      assert.equal(unanswered({ items: [{ ...terms, value }] }, []).length, value ? 0 : 1);
      assert.equal(sentFields([{ ...terms, value }])[0]!.value, value || null);
    }
  });

  it('only what is shown and has no answer holds up the sending', () => {
    const injury = field({ id: 'injury', type: 'toggle', value: false, required: true });
    const which = field({
      id: 'which',
      required: true,
      conditionalItemId: 'injury',
      conditionalOperator: 'equals',
      conditionalRequiredValue: true,
    });
    // With false, `which` is hidden and the toggle itself counts as answered, since false is an
    // answer where there is no text to accept. With true, `which` is shown and still empty.
    const missing = (value: boolean) => unanswered({ items: [{ ...injury, value }, which] }, []).map(({ id }) => id);
    assert.deepEqual([missing(false), missing(true)], [[], ['which']]);
    const nowhere = { items: [field({ required: true })], displayGrouped: true, itemGroups: [] };
    assert.deepEqual(unanswered(nowhere, []), [], 'a field that is in no card');
  });
});

describe('Selects', () => {
  // The two lists belong together by position: `s` is Small, `l` is Large.
  const sizes = { radio_options: ['Small', 'Large'], radio_options_ids: ['s', 'l'] };

  it('store ids where each option has one, and show the names', () => {
    const radio = field({ type: 'radio_select', value: 'l', configurations: settings(sizes) });
    assert.deepEqual(chosenLabels(radio), ['Large']);
    // Pressing the chosen option again takes the answer back.
    assert.equal(pressed(radio, 'l'), null);
    // One id for two options leaves Large without its own, so its label serves as its id, and a
    // stored 'Large' still finds it.
    const short = field({ type: 'radio_select', value: 'Large', configurations: settings({ ...sizes, radio_options_ids: ['s'] }) });
    assert.deepEqual([optionsOf(short)[1].id, chosenLabels(short)], ['Large', ['Large']]);
    const renamed = field({ type: 'radio_select', value: 'Big', configurations: settings({ radio_options: ['Small', 'Large'] }) });
    assert.deepEqual(chosenLabels(renamed), ['Big'], 'an answer from before its option got another name');
    const several = field({ type: 'checkbox_select' });
    // The inner call presses `a` on an empty field and the outer one presses it again, which
    // leaves an empty list and not null.
    assert.deepEqual(pressed({ ...several, value: pressed(several, 'a') }, 'a'), []);
  });

  it('take options from records, the labels always with their ids', () => {
    // `{uid}` in the path is filled from the person. The last part of the `where` setting names a
    // parameter, not a value: `kind:==:kind` compares the property with what `parameters.kind`
    // holds.
    const dynamic = settings({
      dynamic_radio_options_path: 'users/{uid}/pets',
      dynamic_radio_options_id_property: '{{name}} ({{kind}})',
      dynamic_radio_options_where: 'kind:==:kind',
      dynamic_radio_options_order: 'name:desc',
    });
    // The parameter looks like a template itself. It has to reach the query as that very text,
    // without being rendered.
    const asked = { uid: 'ann', parameters: { kind: '{{secret}}' }, render };
    const pets = field({ type: 'radio_select', configurations: dynamic });
    assert.deepEqual(optionsQuery(pets, asked), {
      collection: 'users/ann/pets',
      where: [{ field: 'kind', op: '==', value: '{{secret}}' }],
      order: [{ field: 'name', direction: 'desc' }],
      limit: 20,
    });
    // Without a person the path can't be completed, and a uid with slashes would lead to another
    // collection, so neither gives a query.
    assert.equal(optionsQuery(pets, { ...asked, uid: null }), null);
    assert.equal(optionsQuery(pets, { ...asked, uid: 'ann/forms/1' }), null);
    // Same name and same kind make equal labels, so only the ids tell these two apart.
    const found = [
      { id: '1', name: 'Rex', kind: 'dog' },
      { id: '2', name: 'Rex', kind: 'dog' },
    ];
    // The id left from earlier must not stay beside the new labels, or the positions of the two
    // lists would no longer match.
    const filled = withOptions({ ...pets, configurations: [...dynamic, ...settings({ radio_options_ids: ['old'] })] }, found, render);
    assert.deepEqual(
      optionsOf(filled).map(({ id, label }) => [id, label]),
      [
        ['1', 'Rex (dog)'],
        ['2', 'Rex (dog)'],
      ],
    );
    // Stored with the answers, they aren't asked for again
    assert.equal(optionsQuery(filled, asked), null);
  });

  it('a picker has the options between the names of its columns', () => {
    // Each setting is one flat list in which a column's name starts its part.
    // `size,Small,Large,colour,Red` gives size two options and colour one, and `column_value` is
    // cut the same way, so Small goes with S.
    const columns = pickerColumns({
      configurations: settings({
        column_name: 'size,colour',
        column_options: 'size,Small,Large,colour,Red',
        column_value: 'size,S,L,colour,R',
      }),
    });
    assert.deepEqual(
      columns.map(({ name, options }) => [name, options.map(({ text, value }) => text + value)]),
      [
        ['size', ['SmallS', 'LargeL']],
        ['colour', ['RedR']],
      ],
    );
  });
});

describe('Answers', () => {
  it('are kept in a record and read back', () => {
    const items = [
      field({ id: '1', name: ' Date of visit ', type: 'date', value: '2026-05-04T10:30:00' }),
      field({ id: '2', name: 'Born', type: 'date', value: null }),
      field({ id: '3', name: 'Where', type: 'location', value: '48.2,16.37', configurations: settings({ data_as_geohash: 'true' }) }),
      field({ id: '4', name: 'Pain', type: 'range', value: 0 }),
      field({ id: '5', name: '__proto__', value: 'x' }),
    ];
    const form = { ...newForm(), items };
    const record = recordOf(form, { index: 3 });
    // A name is trimmed and put in lower case, and its first space becomes an underscore, hence
    // `date_of visit`. `__proto__` has to be a key of the record's own: plain assignment of a text
    // to it would be ignored, and the answer lost.
    assert.deepEqual(Object.keys(record), ['date_of visit', 'born', 'where', 'pain', '__proto__', 'index']);
    assert.deepEqual(
      [record['date_of visit'], record['born'], record['pain'], record['index']],
      [new Date(2026, 4, 4, 10, 30), null, 0, 3],
    );
    assert.match(record['where'], /^u2e/);
    // The fields start as 'preset' to show that a null in the record counts as an answer and
    // replaces what the field begins with.
    const read = withRecord({ ...newForm(), items: items.map((item) => ({ ...item, value: 'preset' })) }, record).items.map(
      ({ value }) => value,
    );
    assert.deepEqual([read[0], read[1], read[3], read[4]], ['2026-05-04T10:30:00', null, 0, 'x']);
    // A geohash names a small area and not a point, so the place comes back only nearly the same.
    const [latitude, longitude] = String(read[2]).split(',').map(Number);
    assert.ok(Math.abs(latitude - 48.2) < 0.001 && Math.abs(longitude - 16.37) < 0.001);
    assert.equal(answerKey(items[0], 'id'), '1');
  });

  it('keep a day that has no time in every zone', () => {
    const zone = process.env['TZ'];
    const day = (presentation: string, value: unknown) =>
      field({ type: 'date', value, configurations: presentation ? settings({ presentation }) : [] });
    // None of these asks for a time, so 23:50 and 00:10 must be dropped without moving the day.
    const days = [day('', '2026-05-04T00:00:00'), day('date', '2026-05-04T23:50:00'), day('month-year', '2026-05-04T00:10:00')];
    const items = days.map((item, at) => ({ ...item, id: `${at}` }));
    const form = { ...newForm(), object_property: 'id' as const, items };
    const zones = ['America/Los_Angeles', 'Europe/Berlin', 'Pacific/Auckland'];
    try {
      // Midnight where it was written won't do: midnight of 4 May in Auckland is still 3 May in
      // Los Angeles. In May, the 4th in both zones overlaps only from 07:00 to 12:00 UTC, so the
      // stored moment has to lie there.
      for (const writes of zones) {
        process.env['TZ'] = writes;
        // The index is taken off because the values left are read as dates below.
        const { index: _, ...record } = recordOf(form);
        for (const reads of zones) {
          process.env['TZ'] = reads;
          assert.deepEqual(
            Object.values(record).map((date) => [date.getDate(), heldAnswer({ ...days[0]!, value: date })]),
            days.map(() => [4, '2026-05-04T00:00:00']),
            `${writes}, ${reads}`,
          );
        }
      }
    } finally {
      // Assigning undefined to an environment variable would store the text 'undefined', so a zone
      // that wasn't set has to be deleted.
      if (zone === undefined) delete process.env['TZ'];
      else process.env['TZ'] = zone;
    }
    // The same midnight is kept as it is here, in local time, because `date-time` asks for a time.
    const midnight = recordOf({ ...form, items: [day('date-time', '2026-05-04T00:00:00')] })['f'];
    assert.deepEqual(midnight, new Date(2026, 4, 4), 'midnight is a time, where one is asked for');
  });

  it('in an address are of the kind that their field has', () => {
    // Text that is no number gives null and not NaN, and '5' stays text in a text field.
    const cases: [type: FormField['type'], text: string, answer: unknown][] = [
      ['input_number', '0', 0],
      ['range', '7.5', 7.5],
      ['input_number', 'many', null],
      ['toggle', 'yes', true],
      ['toggle', 'false', false],
      ['input_text', '5', '5'],
      ['checkbox_select', 'a,b', ['a', 'b']],
    ];
    for (const [type, text, answer] of cases)
      assert.deepEqual(begun({ items: [field({ type })] }, { f: text }).items[0]!.value, answer, `${type} ${text}`);
  });

  it('to a phone number keep its first 0. An older one that has lost it replaces nobody’s', () => {
    // With the `phone` setting a number field keeps its answer as text. As a number, 0412345678
    // would lose its 0, and `phoneIn` gives null for an answer stored that way.
    const phone = field({ type: 'input_number', configurations: settings({ phone: 'true' }) });
    const { items } = begun({ items: [phone] }, { f: '0412345678' });
    assert.deepEqual([phoneIn(items), phoneIn([{ ...phone, value: 412345678 }])], ['0412345678', null]);
  });

  it('are converted only where it says exactly "true"', () => {
    const place = (value: string) =>
      storedAnswer(field({ type: 'location', value: '1,2', configurations: settings({ data_as_geohash: value }) }));
    assert.equal(place('TRUE'), '1,2');
    assert.notEqual(place('true'), '1,2');
    // An answer that is no pair of coordinates is stored unchanged, even with the setting on.
    const unknown = field({ type: 'location', value: 'here', configurations: settings({ data_as_geohash: 'true' }) });
    assert.equal(storedAnswer(unknown), 'here');
  });

  it('in a dictionary keep 0, no and the empty text', () => {
    const items = [
      field({ id: 'a', name: 'A', value: 5 }),
      field({ id: 'b', name: 'B', value: true }),
      field({ id: 'c', name: 'C', value: 'default' }),
    ];
    // C is missing here, and only there does the last argument matter: 'empty' gives null,
    // 'default' leaves the field's own value. The 0 and false are answers and stay.
    const given = { A: 0, B: false };
    const values = (missing: 'empty' | 'default') => withDictionary(items, given, missing).map(({ value }) => value);
    assert.deepEqual(
      [values('empty'), values('default')],
      [
        [0, false, null],
        [0, false, 'default'],
      ],
    );
    assert.deepEqual(dictionaryOf(withDictionary(items, given, 'empty'), 'id'), { a: 0, b: false, c: null });
  });

  it('in a dictionary stay under the names that they were given, and are shown to whom they were', () => {
    const staffOnly = { requiredGroups: ['staff'] };
    const items = [field({ id: 'food', name: 'Allergies' }), field({ id: 'doctor', name: 'Doctor', ...staffOnly })];
    const formerItems = [
      field({ id: 'food', name: 'Food' }),
      field({ id: 'doctor', name: 'Doctor’s phone', ...staffOnly }),
      field({ id: 'gone', name: 'Diagnosis', ...staffOnly }),
      field({ id: 'photo', name: 'Photo', type: 'image' }),
    ];
    const given = { Food: 'PEANUTS', 'Doctor’s phone': '5', Diagnosis: 'x', Photo: '/a.jpg', Doctor: 'Lee', food: 'by id', Empty: null };
    const shownTo = (groups: string[], form: Partial<FormRecord>, answers: Data = given) =>
      otherAnswers({ items, ...form }, answers, groups).map(({ name, type, value }) => [name, type, value]);
    // Doctor and `food` belong to fields that the form still has, by name and by id, and Empty
    // holds nothing. Of the rest, the two staff answers are withheld.
    const everybodys = [
      ['Food', null, 'PEANUTS'],
      ['Photo', 'image', '/a.jpg'],
    ];
    assert.deepEqual(shownTo([], { formerItems }), everybodys);
    assert.equal(shownTo(['staff'], { formerItems }).length, 4);

    const known = { Food: 'PEANUTS', Tags: ['a', 'b'], Doctor: 'Lee' };
    const asText = [
      ['Food', null, 'PEANUTS'],
      ['Tags', null, 'a, b'],
    ];
    assert.deepEqual(shownTo([], {}, known), asText, 'from before the form knew what it had asked');
    // Without former fields, nobody can tell whether an unknown name once belonged to the staff
    // field. While Doctor has an answer of its own, the others can't be it. Once it has none, any
    // of them might be, so all are withheld.
    assert.deepEqual(shownTo([], {}, { ...known, Doctor: null }), [], 'it could be the doctor');

    // Nothing lies under Allergies, so the answer is found by the field's id. Saving moves it to
    // the current name and drops the `food` key, while the other entries, older names included,
    // stay as they were.
    const edited = dictionaryOf(withDictionary(items, given, 'empty'), 'name', given);
    const { food, ...kept } = given;
    assert.deepEqual(edited, { ...kept, Allergies: food });
  });

  it('begin with what the address says, and dates with today', () => {
    const items = [
      field({ id: 'email' }),
      field({ id: 'tags', type: 'checkbox_select' }),
      field({ id: 'day', type: 'date' }),
      field({ id: 'pets', type: 'array' }),
      field({ id: 'born', type: 'date', required: true }),
      field({ id: 'news', type: 'toggle', value: false }),
      field({ id: 'member', type: 'toggle', value: false }),
      field({ id: 'since', conditionalItemId: 'member', conditionalRequiredValue: false }),
    ];
    // An unreadable list gives null, and a required date begins empty instead of with today. A
    // toggle preset to false begins unanswered, as `news` does, unless another field depends on
    // it: `member` keeps its false because of `since`.
    const begins = begun({ items }, { email: 'x', tags: 'a,b', pets: 'no list' }).items.map(({ value }) => value);
    const [email, tags, day, ...others] = begins;
    assert.deepEqual([email, tags, ...others], ['x', ['a', 'b'], null, null, null, false, null]);
    assert.match(String(day), /^\d{4}-\d\d-\d\dT/);
    // The form passed in is left unchanged, so it can be begun again.
    assert.equal(items[0].value, null);
  });

  it('that a field begins with go through the text that staff type', () => {
    // The space in ' b' has to survive the way through the text and back.
    const cases: [FormField['type'], unknown][] = [
      ['checkbox_select', ['a', ' b']],
      ['map', { a: 1 }],
      ['array', [{ a: 1 }]],
      ['input_number', 5],
      ['toggle', true],
    ];
    for (const [type, value] of cases) {
      const text = defaultText({ type, value });
      assert.deepEqual(defaultValue({ type, name: 'F', value: text }), value);
    }
    // Broken JSON, a list of something other than objects, and an object where a list belongs. The
    // error names the field, so staff can find it.
    for (const wrong of ['{', '[1]', '{"value": 3}'])
      assert.throws(() => defaultValue({ type: 'array', name: 'Pets', value: wrong }), /Pets/);
  });

  it('read as staff want them', () => {
    const links = (all: [string, string][], answer: string) =>
      readAnswer({ configurations: all.map(([key, value]) => ({ key, value })) }, answer);
    // Replacers work in the order they are listed, each on the result of the one before: 'a b'
    // becomes 'a-b', then 'a+b', and that goes into the link.
    assert.deepEqual(
      links(
        [
          ['link_replacer', ' :-'],
          ['link_replacer', '-:+'],
          ['link_formatter', 'https://a.test/${}'],
        ],
        'a b',
      ),
      {
        text: 'a+b',
        link: 'https://a.test/a+b',
      },
    );
    assert.equal(links([['link_formatter', '${}']], 'javascript:alert(1)').link, null);
    // `(` alone is no valid pattern, so it is looked for as plain text.
    assert.equal(links([['link_replacer', '(:x']], 'a(b').text, 'axb');
    // The pattern can't match because of the final dot, so the text would come back unchanged in
    // any case. What counts is the time: trying from each of the 200,000 spaces would take some 20
    // billion steps.
    const long = `${' '.repeat(200_000)}.`;
    assert.equal(links([['link_replacer', '\\s+$:x']], long).text, long, 'nobody waits minutes for a pattern');
    // Names are replaced in one go. One after the other, Item would become 'Qty' and then 4,
    // giving '4 x 4'.
    assert.deepEqual(summaryOf({ configurations: settings({ map_heading_key: 'Qty x Item' }) }, { Item: 'Qty', Qty: 4 }), {
      heading: '4 x Qty',
      subheading: null,
    });
    const asked = { items: [field({ id: 'n', name: 'First name' })], formerItems: [field({ id: 'n', name: 'Name' })] };
    // Either name finds the answer, whichever one it was stored under. Where a child has both, the
    // current name wins.
    const summaries = [{ Name: 'Ana' }, { 'First name': 'Tom' }, { 'First name': 'Ana Maria', Name: 'Ana' }].flatMap((child) =>
      ['Name', 'First name'].map(
        (map_heading_key) => summaryOf({ configurations: settings({ map_heading_key }) }, underAllNames(asked, child)).heading,
      ),
    );
    assert.deepEqual(summaries, ['Ana', 'Ana', 'Tom', 'Tom', 'Ana Maria', 'Ana Maria']);
    // The text '4' is counted with as a number, and the result is a whole one, not 1.5.
    assert.equal(stepped(field({ value: '4', configurations: settings({ incriment_amount: '2.5' }) }), 'subtract'), 2);
    // In binary, 1.005 lies slightly below its written value, so simple rounding would give 1.00.
    // In the digits setting the number before the dot is the least count of whole digits, so
    // '3.0-0' writes 12 as 012. A currency that is no known code is put in front as it stands. No
    // number, unreadable digits or no currency gives null.
    const amounts: [value: unknown, settings: Record<string, string>, text: string | null][] = [
      [1234.5, { currency: 'AUD' }, 'A$1,234.50'],
      ['-1.005', { currency: 'USD' }, '-$1.01'],
      [12, { currency: 'AUD', 'currency-step': 'symbol-narrow', 'currency-digits': '3.0-0' }, '$012'],
      [12.345, { currency: 'CHF', 'currency-step': 'code', 'currency-digits': '1.3' }, 'CHF12.345'],
      [12, { currency: 'Credits: ', 'currency-digits': '1.0-0' }, 'Credits: 12'],
      ['a dozen', { currency: 'AUD' }, null],
      [12, { currency: 'AUD', 'currency-digits': '2 digits' }, null],
      [12, {}, null],
    ];
    for (const [value, its, text] of amounts) assert.equal(writtenAmount(field({ value, configurations: settings(its) })), text);
  });
});

it('Records lie where their scope says, and nowhere without a person', () => {
  const form = { ...newForm(), id: 'F', object_relevant_relator_id: 'R' };
  // Only the type changes from call to call. `whose` says which person, or which implementation of
  // the relator, the records belong to.
  const at = (object_type: typeof form.object_type, whose = {}) => objectsPath({ ...form, object_type }, whose);
  assert.deepEqual(
    [at('staff'), at('staff_display'), at('staff_user', { uid: 'u' }), at('user', { uid: 'u' }), at('user_display', { uid: 'u' })],
    ['custom/staff/F', 'custom/display/F', 'users/u/custom/staff/F', 'users/u/custom/user/F', 'users/u/custom/display/F'],
  );
  // The relator comes from the form and the implementation from `riid`. Where the needed id is
  // missing the result is null, not a path with a gap in it.
  assert.deepEqual([at('relator', { riid: 'I' }), at('user'), at('relator')], ['relators/R/implementations/I/F', null, null]);
});
