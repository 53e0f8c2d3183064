import { DocumentError } from './documents.ts';

const longest = 1500;

/** Document paths: "users/ab12/cart/xy" is the document "xy" in the collection "users/ab12/cart". */
export function splitPath(path: string): { collection: string; id: string } {
  const end = path.lastIndexOf('/');
  return { collection: path.slice(0, end), id: path.slice(end + 1) };
}

export const lastSegment = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** Without slashes at its end. A regular expression begins anew at each slash of a long row, which takes seconds. */
export function withoutSlashes(path: string): string {
  let end = path.length;
  while (path[end - 1] === '/') end--;
  return path.slice(0, end);
}

export function checkDocumentPath(path: unknown): string {
  return check(path, 0, 'a document');
}

export function checkCollectionPath(path: unknown): string {
  return check(path, 1, 'a collection');
}

function check(path: unknown, odd: 0 | 1, what: string): string {
  if (typeof path !== 'string' || path === '') throw new DocumentError('invalid', `The path of ${what} is missing.`);
  const segments = path.length > longest ? [''] : path.split('/');
  if (segments.some((segment) => segment === '' || segment === '.' || segment === '..')) {
    throw new DocumentError('invalid', `"${path.slice(0, 100)}" is no path.`);
  }
  if (segments.length % 2 !== odd) throw new DocumentError('invalid', `"${path}" isn't the path of ${what}.`);
  return path;
}
