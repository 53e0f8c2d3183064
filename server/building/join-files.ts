import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { rolldown } from 'rolldown';
import { namesIn, readCode, withImports } from './built-code.ts';
import { together } from './together.ts';
import { usualPages } from './usual-pages.ts';

/** How often people open what nothing else is said of, beside a page that is opened once. */
const seldom = 0.3;

/**
 * Puts the hundreds of scripts that the bundler makes into fewer ones, as people open them. `early` are those that every device needs soon, by
 * the beginning of their names. Gives where these and the pages are now. Those that aren't found come when they are used.
 */
export async function joinFiles<Early extends string>(
  folder: string,
  early: readonly Early[],
): Promise<{ scripts: Partial<Record<Early, string>>; pages: Map<string, string> }> {
  const code = await readCode(folder);
  const { main, texts, pages, imports } = code;
  const start = withImports(code, main);
  const opened = new Set([...texts.values()].flatMap((text) => namesIn(text, /\bimport\(["'`]\.\/([^"'`]+\.js)["'`]\)/g)));
  const found = early.map((name) => [name, [...opened].find((file) => file.startsWith(`${name}-`))] as const);
  const weights = new Map([...pages].map(([page, file]) => [file, page === 'SigninPageModule' ? 300 : usualPages.includes(page) ? 10 : 1]));
  for (const [, file] of found) if (file) weights.set(file, 40);

  const sizes = new Map([...texts].filter(([file]) => !start.has(file)).map(([file, text]) => [file, gzipSync(text).length]));
  const openings = [...opened].map((file) => ({ weight: weights.get(file) ?? seldom, files: withImports(code, file) }));
  const parts = together(sizes, imports, openings).filter((files) => files.length > 1);
  const partOf = new Map(parts.flatMap((files, n) => files.map((file) => [file, `part${n}`])));

  const local = (name: string) => name.replace(/^\.\//, '');
  const bundle = await rolldown({
    input: main,
    // Others may import from the script that starts the app
    preserveEntrySignatures: 'allow-extension',
    plugins: [
      {
        name: 'built-scripts',
        resolveId: (name) => (texts.has(local(name)) ? local(name) : { id: name, external: true }),
        // Scripts only define things, so each comes when somebody uses it, not with the first that names it
        load: (file) => ({ code: texts.get(file)!, moduleSideEffects: file === main }),
      },
    ],
  });
  const { output } = await bundle.generate({
    minify: { compress: false, mangle: false },
    entryFileNames: 'main-[hash].js',
    chunkFileNames: ({ name }) => `${name.replace(/-[\w-]{8}$/, '')}-[hash].js`,
    codeSplitting: {
      includeDependenciesRecursively: false,
      groups: [
        { name: 'main', tags: ['$initial'], priority: 1 },
        { name: (file) => partOf.get(file) ?? null, debugName: 'parts' },
      ],
    },
  });
  await bundle.close();

  const scripts = output.filter((one) => one.type === 'chunk');
  for (const file of scripts.flatMap(({ moduleIds }) => moduleIds)) if (texts.has(file)) await rm(join(folder, file));
  for (const { fileName, code } of scripts) await writeFile(join(folder, fileName), code);
  const page = join(folder, 'index.html');
  const markup = (await readFile(page, 'utf8')).replace(/<link rel="modulepreload"[^>]*>/g, '');
  await writeFile(page, markup.replace(main, scripts.find(({ isEntry }) => isEntry)!.fileName));
  const places = new Map(scripts.flatMap(({ fileName, moduleIds }) => moduleIds.map((file) => [file, fileName])));
  return {
    scripts: Object.fromEntries(found.map(([name, file]) => [name, places.get(file!)])) as Partial<Record<Early, string>>,
    pages: new Map([...pages].map(([page, file]) => [page, places.get(file)!])),
  };
}
