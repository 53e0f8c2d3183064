/** Templates (Handlebars) that staff write, with values escaped by context (against XSS and script injection). */

import Handlebars from 'handlebars';
import { dayjs } from './dates.ts';
import type { Data } from './documents.ts';

/** Where the rendered text is used, which decides how values are escaped. "part" is one part of an address. */
export type TemplatePlace = 'markup' | 'script' | 'text' | 'route' | 'part';

/** What templates can ask for besides the values that they are given. */
interface TemplateSurroundings {
  /** The parameters of the app's address. */
  parameters: () => Readonly<Record<string, string | undefined>>;
  /** The record of who is signed in. */
  user: () => Data | null;
  /** Takes out of markup whatever could run. */
  clean: (markup: string) => string;
}

export type Render = (template: string | null | undefined, place: TemplatePlace, values?: unknown) => string;

/**
 * Renders "Hello {{name}}" and "{{#if author}} … {{/if}}". The template has to come from staff, never from a member, an address or a
 * record: those are values. Rendered text isn't rendered again. Throws for an invalid template.
 */
export function templateLanguage(surroundings: TemplateSurroundings): Render {
  const language = Handlebars.create();
  for (const [name, helper] of Object.entries(helpers(surroundings))) {
    // The last argument is the library's own
    language.registerHelper(name, (...given: unknown[]) => helper(...given.slice(0, -1)));
  }
  language.registerHelper('put', (spot: Spot, raw: boolean, value: unknown) => put[spot](value, raw ? surroundings.clean : null));

  const compiled = new Map<string, HandlebarsTemplateDelegate>();
  return (template, place, values = {}) => {
    if (!template?.includes('{{')) return template ?? '';
    const key = `${place} ${template}`;
    let render = compiled.get(key);
    if (!render) compiled.set(key, (render = language.compile(withPlacedValues(language.parse(template), place, language.helpers))));
    return render(values);
  };
}

/** The exact context inside markup: what is safe between tags isn't safe inside an `onclick`. */
type Spot = Exclude<TemplatePlace, 'markup'> | 'between-tags' | 'attribute' | 'link';

const iso = (value: unknown) => (value instanceof Date && !isNaN(+value) ? value.toISOString() : String(value ?? ''));

const readable = (value: unknown) => (value instanceof Date ? formatted(dayjs(value), 'D MMMM YYYY, HH:mm') : iso(value));

/** A value for use inside a script: safe within any quotes. */
const scripted = (value: unknown) =>
  iso(value).replace(/[^\w.,-]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`);

const escaped = (text: string) => Handlebars.escapeExpression(text);

const put: Record<Spot, (value: unknown, clean: ((markup: string) => string) | null) => string> = {
  text: readable,
  route: iso,
  part: (value) => encodeURIComponent(iso(value)),
  script: scripted,
  'between-tags': (value, clean) => (clean ? clean(readable(value)) : escaped(readable(value))),
  attribute: (value) => escaped(iso(value)),
  link: (value) => (/^\s*(https?:|mailto:|tel:|sms:|geo:|data:image\/)|^[^:]*([/?#]|$)/i.test(iso(value)) ? escaped(iso(value)) : ''),
};

/** Wraps every value of a template in an escape function for its context. */
function withPlacedValues(program: hbs.AST.Program, place: TemplatePlace, known: Record<string, unknown>): hbs.AST.Program {
  let tag = '';
  const visit = (inner: hbs.AST.Program) => {
    inner.body = inner.body.map((statement) => {
      if (isA<hbs.AST.ContentStatement>(statement, 'ContentStatement')) tag = openTag(tag + statement.value);
      if (isA<hbs.AST.BlockStatement>(statement, 'BlockStatement')) {
        visit(statement.program);
        if (statement.inverse) visit(statement.inverse);
      }
      return isA<hbs.AST.MustacheStatement>(statement, 'MustacheStatement')
        ? placed(statement, place === 'markup' ? spotIn(tag) : place, known)
        : statement;
    });
  };
  visit(program);
  return program;
}

const isA = <T extends hbs.AST.Node>(node: hbs.AST.Node, type: T['type']): node is T => node.type === type;

function placed(statement: hbs.AST.MustacheStatement, spot: Spot, known: Record<string, unknown>): hbs.AST.MustacheStatement {
  const { path, params, hash, loc } = statement;
  const name = String((path as hbs.AST.PathExpression).original);
  const calls = params.length > 0 || !!hash || Object.hasOwn(known, name);
  const value = calls ? { type: 'SubExpression', path, params, hash, loc } : path;
  return {
    ...statement,
    path: { type: 'PathExpression', data: false, depth: 0, parts: ['put'], original: 'put', loc } as hbs.AST.PathExpression,
    params: [
      { type: 'StringLiteral', value: spot, original: spot, loc } as hbs.AST.StringLiteral,
      { type: 'BooleanLiteral', value: !statement.escaped, original: !statement.escaped, loc } as hbs.AST.BooleanLiteral,
      value,
    ],
    hash: undefined as unknown as hbs.AST.Hash,
    escaped: false,
  };
}

const beginsTag = /^<(?:[a-z]|$)/i;

/** The tag that this markup ends in. Sign by sign, since pages can be long. */
function openTag(markup: string): string {
  let begin = -1;
  let quote = '';
  for (let at = 0; at < markup.length; at++) {
    const sign = markup[at]!;
    if (begin < 0) begin = sign === '<' && beginsTag.test(markup.slice(at, at + 2)) ? at : -1;
    else if (quote) quote = sign === quote ? '' : quote;
    else if (sign === '>') begin = -1;
    else if (sign === '"' || sign === "'") quote = sign;
  }
  return begin < 0 ? '' : markup.slice(begin);
}

/** The context at the end of a tag that is still open. */
function spotIn(tag: string): Spot {
  if (tag.length < 2) return 'between-tags';
  const [, attribute = '', begun = ''] = /(?<![^\s"'<>/=])([^\s"'<>/=]+)\s*=\s*("[^"]*|'[^']*|[^\s"'>]*)$/.exec(tag) ?? [];
  if (/^on/i.test(attribute)) return 'script';
  return /^((xlink:)?href|src|action|formaction)$/i.test(attribute) && /^["']?\s*$/.test(begun) ? 'link' : 'attribute';
}

const formatted = (date: dayjs.Dayjs, pattern: unknown) => (date.isValid() ? date.format(pattern ? String(pattern) : undefined) : '');

/** A missing date is none, not today. */
const dateOf = (value: unknown) => dayjs((value as Date | string | undefined) ?? null);

/** A comparison in a template, by type and value. */
function holds(a: unknown, operator: unknown, b: unknown): boolean | undefined {
  const [x, y] = [a, b].map((value) => (value instanceof Date ? +value : value)) as [number, number];
  switch (operator) {
    case '===':
      return x === y;
    case '!==':
      return x !== y;
    case '>':
      return x > y;
    case '<':
      return x < y;
    case '>=':
      return x >= y;
    case '<=':
      return x <= y;
    default:
      return undefined;
  }
}

const helpers = ({ parameters, user }: TemplateSurroundings): Record<string, (...given: unknown[]) => unknown> => ({
  'conditional-helper': (a, operator, b, whenTrue, whenFalse) => {
    if (!a || !operator || !b) return whenFalse || '';
    const answer = holds(a, operator, b);
    if (answer === undefined) return '';
    return answer ? whenTrue || a : whenFalse || '';
  },
  'query-param': (name, present, absent) => {
    const value = parameters()[String(name)];
    return value ? present || value : absent || '';
  },
  'user-param': (name) => {
    const record = user();
    return (record && Object.hasOwn(record, String(name)) && record[String(name)]) || '';
  },
  'time-format': (date, pattern) => formatted(dateOf(date), pattern),
  'time-from-now': (date) => (date && dateOf(date).isValid() ? dateOf(date).fromNow() : ''),
  'time-helper': (base, rounding, period, operation, amount, unit, format) => {
    let time = !base || base === 'now' ? dayjs() : dateOf(base);
    if (rounding === 'startOf' || rounding === 'endOf') time = time[rounding](period as dayjs.OpUnitType);
    if (operation === 'add' || operation === 'subtract')
      time = time[operation](parseInt(String(amount), 10) || 0, unit as dayjs.ManipulateType);
    if (format === 'isoString') return time.isValid() ? time.toISOString() : '';
    return formatted(time, format);
  },
});
