import { readFileSync, readdirSync } from 'node:fs';
import { dirname, join, relative, resolve } from 'node:path';

const root = resolve(import.meta.dirname, '..');

/** The folders of `app` and `server` from the bottom up. All that aren't named here are features. */
const feature = 'feature';
const layers = {
  app: [['platform'], ['core'], ['kit'], [feature], ['shell']],
  server: [['accounts', 'documents', 'files', 'functions', 'jobs', 'messages'], [feature]],
};

/** `name` is the folder, or the file itself where it lies in none. Such a file belongs to no layer. */
export function placeOf(file) {
  const [tree, name, ...inside] = relative(root, file).replaceAll('\\', '/').split('/');
  const isLoose = inside.length === 0;
  const layerOf = (folder) => (layers[tree] ?? []).findIndex((folders) => folders.includes(folder));
  return { tree, name, isLoose, layer: isLoose ? -1 : layerOf(layerOf(name) < 0 ? feature : name) };
}

const isTest = (file) => file.endsWith('.test.ts');

/** Files in no folder, as `server/business.ts`, may name the types of all that they hold together. */
const counts = (from, to, isType) => from.tree === to.tree && from.name !== to.name && !(from.isLoose && (to.isLoose || isType));

const importing = /(?:^|\n)(?:import|export)\s(type\s)?[^;'"]*?'(\.[^']+)'|\bimport\('(\.[^']+)'\)/g;

/** What the folders of `app` or `server` import from each other now. */
function importsWithin(tree) {
  const imports = new Map();
  for (const path of readdirSync(join(root, tree), { recursive: true })) {
    const file = join(root, tree, path);
    if (!file.endsWith('.ts') || isTest(file)) continue;
    const from = placeOf(file);
    for (const [, isType, fixed, lazy] of readFileSync(file, 'utf8').matchAll(importing)) {
      const to = placeOf(resolve(dirname(file), fixed ?? lazy));
      if (counts(from, to, !!isType)) imports.set(from.name, (imports.get(from.name) ?? new Set()).add(to.name));
    }
  }
  return imports;
}

const known = new Map();

/** The way from one folder to another by what they import, or null. */
function wayBetween(tree, start, end) {
  if (!known.has(tree)) known.set(tree, importsWithin(tree));
  const ways = [[start]];
  const seen = new Set([start]);
  for (const way of ways) {
    for (const next of known.get(tree).get(way.at(-1)) ?? []) {
      if (next === end) return [...way, next];
      if (!seen.has(next)) ways.push([...way, next]);
      seen.add(next);
    }
  }
  return null;
}

/** A lint rule: imports lead from upper layers to lower ones, and no folder needs one that needs it. */
export const oneDirection = {
  meta: { schema: [] },
  create(context) {
    const from = placeOf(context.filename);
    const check = (node) => {
      const path = node.source?.value;
      if (typeof path !== 'string' || !path.startsWith('.')) return;
      const to = placeOf(resolve(dirname(context.filename), path));
      const report = (message) => context.report({ node, message });
      if (![from.tree, 'domain'].includes(to.tree) && !isTest(context.filename))
        return report(to.tree in layers ? 'What app and server share lies in "domain".' : `The app runs without "${to.tree}".`);
      if (!counts(from, to, node.importKind === 'type')) return;
      if (from.layer >= 0 && to.layer > from.layer) return report(`"${from.name}" lies below "${to.name}" and must not know it.`);
      if (path.endsWith('.page') && from.name !== 'shell') return report("A feature's pages are known by the route table alone.");
      // What leads down a layer is right. If there is a way back up, that is reported where it goes up.
      if (isTest(context.filename) || (to.layer >= 0 && to.layer < from.layer)) return;
      const way = wayBetween(from.tree, to.name, from.name);
      if (way) report(`This closes a circle: ${[from.name, ...way].join(' → ')}. Move what both need below them.`);
    };
    return { ImportDeclaration: check, ImportExpression: check, ExportNamedDeclaration: check, ExportAllDeclaration: check };
  },
};
