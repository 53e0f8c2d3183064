import { createHash } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pageRoutes } from '#domain/routes';
import { isNamedByContent } from '../built-files.ts';
import { readCode, withImports } from './built-code.ts';
import { writeRecordsCopy } from './records-copy.ts';
import { usualPages } from './usual-pages.ts';

/** Where the scripts are that are needed soon. */
interface Early {
  /** By their names in `domain/routes.ts`. */
  pages: ReadonlyMap<string, string>;
  records?: string;
  /** What "Login" opens, the first thing that people press. */
  login: (string | undefined)[];
}

/**
 * A page is made of several files, and the browser learns of some only from the others. On a weak line that is most of the wait, so it is told
 * of all of them at once: by a script that runs before the app, for the first page of this device, and by the app for each page that is opened.
 * Whoever was never here begins with the sign page. Gives what every device needs.
 *
 * What the app reads later is named by its content: an app from before an update goes on with its own lists.
 */
export async function writeFirstPage(folder: string, early: Early): Promise<Set<string>> {
  const code = await readCode(folder);
  const there = withImports(code, code.main);
  /** Nothing for a page that wasn't found: a slow start is better than no app. */
  const own = (file?: string) => (file ? [...withImports(code, file)].filter((one) => !there.has(one)) : []);
  const files: string[] = [];
  const numberOf = (file: string) => (files.includes(file) ? files.indexOf(file) : files.push(file) - 1);
  const filesOf = (isStaff: boolean) =>
    Object.fromEntries(
      pageRoutes
        .filter(({ guard }) => (guard === 'StaffGuard') === isStaff)
        .map(({ page }) => [page, own(early.pages.get(page)).map(numberOf)]),
    );
  const pages = { ...filesOf(false), login: early.login.flatMap(own).map(numberOf), records: own(early.records).map(numberOf) };
  const known = files.length;
  const more = { pages: filesOf(true), files: files.slice(known) };
  const first = new Set([...there, ...own(early.pages.get('SigninPageModule')), ...own(early.records)]);
  const members = new Set(usualPages.flatMap((page) => own(early.pages.get(page)))).difference(first);
  // What the app fetches ahead for whom it is (`app/shell/pages-ahead.ts`)
  const staff = [...code.texts.keys()].filter((file) => isNamedByContent(file) && !first.has(file) && !members.has(file));
  const write = async (name: string, list: object) => {
    const text = JSON.stringify(list);
    const file = `${name}-${createHash('sha256').update(text).digest('hex').slice(0, 8)}.json`;
    await writeFile(join(folder, file), text);
    return file;
  };
  const lists = {
    members: await write('member-pages', { ahead: [...members] }),
    staff: await write('staff-pages', { ahead: staff, ...more }),
  };
  await writeFile(
    join(folder, 'first-page.js'),
    `{
  const files = ${JSON.stringify(files.slice(0, known))};
  const pages = ${JSON.stringify(pages)};
  const name = (file) => new Promise((done) => {
    const link = { rel: 'modulepreload', href: file, onload: done, onerror: done };
    document.head.append(Object.assign(document.createElement('link'), link));
  });
  fetchPage = (page) => Promise.all((pages[page] ?? []).map((file) => {
    if (typeof files[file] === 'string') files[file] = name(files[file]);
    return files[file];
  }));
  addPages = (more) => {
    files.push(...more.files);
    Object.assign(pages, more.pages);
  };
  pagesAhead = ${JSON.stringify(lists)};
  recordsCopy = ${JSON.stringify(await writeRecordsCopy(folder))};
  const home = localStorage.getItem('homePage');
  fetchPage(home ?? 'SigninPageModule');
  if (home) fetchPage('records');
}
`,
  );
  const page = join(folder, 'index.html');
  const markup = await readFile(page, 'utf8');
  await writeFile(page, markup.replace('</title>', '$&\n    <script async src="first-page.js"></script>'));
  return first.add('first-page.js');
}
