import { setTimeout as pause } from 'node:timers/promises';
import type { Readable } from 'node:stream';
import { newId } from '#domain/documents';
import { type Business, CallError } from '../business.ts';
import { singleFlight } from '../single-flight.ts';
import { knownPath } from './apps.ts';

/** For so long the app waits for one answer. What isn't copied by then it asks for again. */
const inOneGo = 20_000;
/** How many milliseconds one file may take. */
const patience = 300_000;
/** And how many a question: nobody waits for a file where nobody answers. */
const soon = 10_000;
const mostAtOnce = 500;

const away = () => new CallError(503, 'The library can’t be reached. Please try again later.');

/** Half a file is none. */
async function* arriving(body: AsyncIterable<Uint8Array>) {
  try {
    yield* body;
  } catch {
    throw away();
  }
}

/**
 * Files go along with what is offered to other apps, and with what comes from there: whoever has offered it may move or close. Each is
 * copied once, so that a record is the same each time it goes this way.
 */
export function addLibraryFiles(business: Business) {
  const { db, documents, files, functions, http, settings } = business;
  const { library } = settings;
  db.exec('CREATE TABLE IF NOT EXISTS library_copies (here TEXT PRIMARY KEY, there TEXT NOT NULL) STRICT');
  db.exec('CREATE INDEX IF NOT EXISTS library_copies_there ON library_copies (there)');
  const tokenOf = (address: string) => address.split('/').at(-1)!;
  const isHere = async (token: string) => (await http.inject({ method: 'HEAD', url: `/files/${token}` })).statusCode < 400;
  const fetchThere = (path: string, options: RequestInit & { duplex?: 'half' } = {}, time = patience) =>
    fetch(library!.url + path, { ...options, signal: AbortSignal.timeout(time) }).catch(() => {
      throw away();
    });
  const urlIn = async (answer: Response): Promise<string> => {
    const said = (answer.ok && (await answer.json().catch(() => null))) as { url?: unknown } | null | false;
    if (!said || typeof said.url !== 'string') throw away();
    return said.url;
  };
  const note = (here: string, there: string) =>
    documents.write([], () => void db.prepare('INSERT OR REPLACE INTO library_copies (here, there) VALUES (?, ?)').run(here, there));
  /** What its files' addresses begin with by now: it may have moved. */
  const startThere = async () => {
    return urlIn(await fetchThere(`/functions/${knownPath}`, { headers: { authorization: `Bearer ${library!.token}` } }, soon));
  };

  async function open(path: string): Promise<{ type: string; body: Readable } | null> {
    const answer = await http.inject({ url: path, payloadAsStream: true });
    const { statusCode, headers } = answer;
    if (statusCode === 200) return { type: String(headers['content-type']), body: answer.stream() };
    answer.stream().resume();
    // It was replaced since
    return statusCode === 302 ? open(String(headers.location)) : null;
  }

  /** Null for what is no file of this app. */
  async function offer(address: string): Promise<string | null> {
    const here = tokenOf(address);
    const there = db.prepare('SELECT there FROM library_copies WHERE here = ?').get(here)?.['there'] as string | undefined;
    const start = await startThere();
    if (there && (await fetchThere(`/files/${there}`, { method: 'HEAD' }, soon)).ok) return `${start}/files/${there}`;
    const file = await open(`/files/${here}`);
    if (!file) return null;
    const answer = await fetchThere(`/files?path=users/${library!.app}/library/${here}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${library!.token}`, 'content-type': file.type },
      body: file.body as unknown as BodyInit,
      duplex: 'half',
    });
    // A film that is too large there stays where it is
    if (answer.status === 413) return null;
    const url = await urlIn(answer);
    await note(here, tokenOf(url));
    return url;
  }

  /** Null for what is here already, and for what is gone. */
  async function take(address: string): Promise<string | null> {
    const there = tokenOf(address);
    if (await isHere(there)) return null;
    for (const { here } of db.prepare('SELECT here FROM library_copies WHERE there = ?').all(there) as { here: string }[])
      if (await isHere(here)) return `${business.url}/files/${here}`;
    await startThere();
    const answer = await fetchThere(`/files/${there}`);
    if (!answer.ok || !answer.body) {
      if (answer.status >= 500) throw away();
      return null;
    }
    // Among those that go once no record names them any more
    const { url } = await files.save({
      path: `kept/${newId()}/${there}`,
      type: answer.headers.get('content-type') ?? '',
      bytes: arriving(answer.body),
    });
    await note(tokenOf(url), there);
    return url;
  }

  for (const [name, copy] of Object.entries({ offer, take })) {
    const once = singleFlight<string | null>();
    functions.add({
      path: `library/files/${name}`,
      who: 'staff',
      async run({ body }) {
        if (!library) throw new CallError(404, 'This app uses its own library.');
        const asked: unknown[] = Array.isArray(body['addresses']) ? body['addresses'].slice(0, mostAtOnce) : [];
        const copied: Record<string, string> = {};
        const end = Date.now() + inOneGo;
        for (const address of asked) {
          if (typeof address !== 'string' || !/\/files\/[\w-]+$/.test(address))
            throw new CallError(400, 'These are no addresses of files.');
          const late = pause(Math.max(end - Date.now(), 0), undefined, { ref: false });
          const work = once(address, () => copy(address));
          const url = await Promise.race([work, late]);
          if (url === undefined) {
            work.catch(() => {});
            break;
          }
          copied[address] = url ?? address;
        }
        return { copied };
      },
    });
  }
}
