import type { Data } from '#domain/documents';
import type { asRead } from '#domain/records';
import type { Answer, SentRecord } from '#domain/socket-protocol';

declare global {
  /** Made with each build: a second copy of what this file fetches. */
  var recordsCopy: string | undefined;
}

/**
 * What each kind of record has is a tenth of the app. The first screen of a guest needs only the theme, which has no kind, so the rest comes
 * after that.
 */
let read: typeof asRead | null = null;
let copies = 0;
const hasKind = (path: string) => !path.startsWith('theme/');

/** Tells whether it is there. */
export async function loadKinds(): Promise<boolean> {
  try {
    read ??= (await import('#domain/records').catch(fetchCopy)).asRead;
  } catch (error) {
    console.warn(error);
  }
  return !!read;
}

/** Browsers remember of an address that there was nothing, so each try has one of its own. */
async function fetchCopy(error: unknown): Promise<{ asRead: typeof asRead }> {
  if (!globalThis.recordsCopy) throw error;
  return import(new URL(`${recordsCopy}?${++copies}`, document.baseURI).href);
}

/** Whether an answer has to wait for `loadKinds`. */
export function lacksKinds(answer: Answer): boolean {
  if (read) return false;
  const records: SentRecord[] = 'records' in answer ? answer.records : 'put' in answer ? answer.put : [];
  return records.some(([path]) => hasKind(path));
}

export const readAsKind = (path: string, data: Data): Data => (hasKind(path) ? read!(path, data) : data);
