import { readFile, readdir } from 'node:fs/promises';
import { join } from 'node:path';

/** The scripts of a built app. */
export interface BuiltCode {
  /** The one that starts the app. */
  main: string;
  texts: Map<string, string>;
  /** What each one imports before it runs. */
  imports: Map<string, string[]>;
  /** The script of each page, by its name in `domain/routes.ts`. */
  pages: Map<string, string>;
}

export async function readCode(folder: string): Promise<BuiltCode> {
  const texts = new Map<string, string>();
  for (const name of await readdir(folder)) if (name.endsWith('.js')) texts.set(name, await readFile(join(folder, name), 'utf8'));
  const main = [...texts.keys()].find((name) => name.startsWith('main-'))!;
  const imports = new Map([...texts].map(([name, text]) => [name, namesIn(text, /\b(?:from|import)\s*["'`]\.\/([^"'`]+\.js)["'`]/g)]));
  const pages = texts.get(main)!.matchAll(/\b(\w+Module):\(\)=>import\(["'`]\.\/([^"'`]+)["'`]\)/g);
  return { main, texts, imports, pages: new Map([...pages].map(([, page, name]) => [page!, name!])) };
}

/** This script with all that come along with it. */
export function withImports({ imports }: BuiltCode, name: string, found = new Set<string>()): Set<string> {
  if (!found.has(name)) for (const next of (found.add(name), imports.get(name) ?? [])) withImports({ imports } as BuiltCode, next, found);
  return found;
}

export const namesIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name!);
