import { readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';

/**
 * Takes the controls that a file imports from "@ionic/angular" from their own files instead. Imported together, the controls of
 * all pages would be loaded with the first one. `npm run format` does this, so the short form can be written.
 *
 *     node scripts/split-imports.ts [file …]
 */
const root = resolve(import.meta.dirname, '..');
const library = JSON.parse(readFileSync(join(root, 'node_modules/@ionic/angular/package.json'), 'utf8')) as {
  exports: Record<string, string>;
};
const files = process.argv.slice(2);

for (const file of files.length ? files : sources()) {
  const text = readFileSync(file, 'utf8');
  const split = text.replace(/import \{([^}]*)\} from '@ionic\/angular';/g, (_all, names: string) =>
    splitImport(names.match(/\w+/g) ?? []),
  );
  if (split !== text) writeFileSync(file, split);
}

function splitImport(names: string[]): string {
  const lines: string[] = [];
  const types: string[] = [];
  const tools: string[] = [];
  for (const name of names.filter((name) => name !== 'type')) {
    const own = ownFile(name);
    if (own) lines.push(`import { ${name} } from '@ionic/angular/${own}';`);
    else (/^[a-z]/.test(name) ? tools : types).push(name);
  }
  if (types.length) lines.unshift(`import type { ${types.join(', ')} } from '@ionic/angular';`);
  if (tools.length) lines.push(`import { ${tools.join(', ')} } from '@ionic/core/components';`);
  return lines.join('\n');
}

function ownFile(name: string): string | undefined {
  if (name === 'provideIonicAngular') return 'provide';
  const own = name
    .replace('WithHref', '')
    .replace(/(?<=[a-z])(?=[A-Z])/g, '-')
    .toLowerCase();
  return `./${own}` in library.exports ? own : undefined;
}

function sources(): string[] {
  const app = join(root, 'app');
  return readdirSync(app, { recursive: true, encoding: 'utf8' })
    .filter((name) => name.endsWith('.ts'))
    .map((name) => join(app, name));
}
