import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type PageModule, pageRoutes } from '../domain/routes.ts';

/** What members open in their first days. It is on their device soon after they have signed in, whatever the line is like by then. */
const usual: PageModule[] = [
  ...(['SigninPageModule', 'UserVerificationModule', 'ProfileModule', 'BlankPageModule', 'PagePageModule', 'ThanksPageModule'] as const),
  ...(['BookableGroupsIndexModule', 'BookableGroupDetailModule', 'BookablesIndexModule', 'BookableSelectItemModule'] as const),
  ...(['BookableSelectTimeModule', 'BookingCrudModule', 'BookingsIndexModule', 'BookingDetailsPageModule'] as const),
  ...(['ProductCollectionsIndexModule', 'ProductsIndexModule', 'ProductDetailModule', 'CheckoutPageModule'] as const),
  ...(['OrdersIndexModule', 'OrderDetailPageModule', 'DetailsLocationPageModule', 'NotificationsIndexModule', 'SupportModule'] as const),
  ...(['SubscribableGroupsIndexModule', 'SubscribablesIndexModule', 'SubscribableDetailModule', 'SubscriptionsIndexModule'] as const),
  ...(['SubscriptionDetailModule', 'CounterGroupsIndexModule', 'CounterIndexModule', 'CounterDetailModule'] as const),
  ...(['ContentContainerIndexPageModule', 'ContentIndexPageModule'] as const),
];

/**
 * A page is made of many small files, and the browser learns of each only from the one before. On a weak line that is most of the wait, so
 * it is told of all of them at once: by a script that runs before the app, for the first page of this device, and by the app for each page
 * that is opened. Whoever was never here begins with the sign page.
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
  const records = names.find((name) => /^records-/.test(name));
  const files: string[] = [];
  const numberOf = (name: string) => (files.includes(name) ? files.indexOf(name) : files.push(name) - 1);
  const pages: Record<string, number[]> = {};
  const forMembers = new Set<string>(pageRoutes.filter(({ guard }) => guard !== 'StaffGuard').map(({ page }) => page));
  const first = new Set(there);
  const members = new Set<string>();
  for (const [, page, name] of texts.get(main)!.matchAll(/(\w+Module):\(\)=>import\(["'`]\.\/([^"'`]+)["'`]\)/g)) {
    if (!forMembers.has(page!)) continue;
    const own = [...withAll(name!)].filter((file) => !there.has(file));
    pages[page!] = own.map(numberOf);
    if ((usual as string[]).includes(page!)) for (const file of own) (page === 'SigninPageModule' ? first : members).add(file);
  }
  if (!records || !usual.every((page) => pages[page])) throw new Error('The pages are not found in the built app any more.');
  first.add(records);
  await writeFile(
    join(folder, 'first-page.js'),
    `{
  const files = ${JSON.stringify(files)};
  const pages = ${JSON.stringify(pages)};
  const name = (file) => document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href: file }));
  fetchPage = (page) => {
    for (const file of pages[page] ?? []) if (files[file]) files[file] = name(files[file]);
  };
  const home = localStorage.getItem('homePage');
  fetchPage(home ?? 'SigninPageModule');
  if (home) name(${JSON.stringify(records)});
}
`,
  );
  await prefetch(folder, first, members);
}

/** The service worker fetches what every device needs; the app fetches the rest ahead for whom it is (`app/shell/pages-ahead.ts`). */
async function prefetch(folder: string, first: ReadonlySet<string>, members: ReadonlySet<string>) {
  const list = join(folder, 'ngsw.json');
  const worker = JSON.parse(await readFile(list, 'utf8')) as { assetGroups: { name: string; urls: string[] }[] };
  const [app, pages] = ['app', 'pages'].map((name) => worker.assetGroups.find((group) => group.name === name)!.urls);
  const all = [...app!, ...pages!];
  const isFirst = (url: string) => first.has(url.slice(1)) || (app!.includes(url) && !url.endsWith('.js'));
  app!.splice(0, Infinity, ...all.filter(isFirst));
  pages!.splice(0, Infinity, ...all.filter((url) => !isFirst(url)));
  await writeFile(list, JSON.stringify(worker));
  const later = pages!.filter((url) => /^\/[^/]+\.js$/.test(url)).map((url) => url.slice(1));
  const [forMembers, staff] = [true, false].map((is) => later.filter((file) => members.has(file) === is));
  await writeFile(join(folder, 'pages-ahead.json'), JSON.stringify({ members: forMembers, staff }));
}

const namesIn = (text: string, pattern: RegExp) => [...text.matchAll(pattern)].map(([, name]) => name!);
