import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pageRoutes } from '../domain/routes.ts';

/**
 * A page is made of many small files, and the browser learns of each only from the one before. On a weak line that is most
 * of the wait for the first page, so its device is told of all of them at once, by a script that runs before the app. Whoever was
 * never here begins with the sign page.
 */
export async function writeFirstPage(folder: string): Promise<void> {
  const names = (await readdir(folder)).filter((name) => name.endsWith('.js'));
  const imports = new Map<string, string[]>();
  const texts = new Map<string, string>();
  for (const name of names) {
    const text = await readFile(join(folder, name), 'utf8');
    texts.set(name, text);
    imports.set(name, namesIn(text, /\b(?:from|import)\s*["'`]\.\/([^"'`]+\.js)["'`]/g));
  }
  const withAll = (name: string, found = new Set<string>()) => {
    if (!found.has(name)) for (const next of (found.add(name), imports.get(name) ?? [])) withAll(next, found);
    return found;
  };
  const main = names.find((name) => /^main-/.test(name))!;
  const there = withAll(main);
  const files: string[] = [];
  const numberOf = (name: string) => (files.includes(name) ? files.indexOf(name) : files.push(name) - 1);
  const pages: Record<string, number[]> = {};
  const members = new Set<string>(pageRoutes.filter(({ guard }) => guard !== 'StaffGuard').map(({ page }) => page));
  for (const [, page, name] of texts.get(main)!.matchAll(/(\w+Module):\(\)=>import\(["'`]\.\/([^"'`]+)["'`]\)/g)) {
    if (members.has(page!)) pages[page!] = [...withAll(name!)].filter((file) => !there.has(file)).map(numberOf);
  }
  if (!Object.keys(pages).length) throw new Error('The pages are not found in the built app any more.');
  await writeFile(
    join(folder, 'first-page.js'),
    `for (const file of (${JSON.stringify(pages)})[localStorage.getItem('homePage') ?? 'SigninPageModule'] ?? []) {
  document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href: ${JSON.stringify(files)}[file] }));
}
`,
  );
}

const namesIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name!);
