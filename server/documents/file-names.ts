/** Which files records name. Their addresses can stand anywhere in a record, so all records are read through. */

import type { DatabaseSync } from 'node:sqlite';
import { tables } from './reader.ts';

/** Files by the tokens in their addresses, each with the folder whose records are its own, as "users/ab12". */
export type SoughtFiles = ReadonlyMap<string, string>;

export interface FilesNamed {
  /** Those that records in their own folder name. */
  own: Set<string>;
  /** Those that any other record names. */
  others: Set<string>;
}

/** How many rows are looked at in one go. */
const atOnce = 1000;
const tokenLength = 32;
/** Inside other addresses, scripts and texts, what stands before a token may be encoded so that it looks like a part of it. */
const words = new RegExp(`[\\w-]{${tokenLength},}`, 'g');

export const noFiles = (): FilesNamed => ({ own: new Set(), others: new Set() });

export function noteFiles({ own, others }: FilesNamed, files: SoughtFiles, collection: string, text: string) {
  for (const [word] of text.matchAll(words))
    for (let at = 0; at <= word.length - tokenLength; at++) {
      const token = word.slice(at, at + tokenLength);
      const folder = files.get(token);
      if (folder !== undefined) (`${collection}/`.startsWith(`${folder}/`) ? own : others).add(token);
    }
}

/** Yields after each part. */
export function* findFileNames(db: DatabaseSync, files: SoughtFiles): Generator<void, FilesNamed> {
  const found = noFiles();
  for (const table of Object.values(tables)) {
    const last = Number(db.prepare(`SELECT max(row) AS last FROM ${table}`).get()!['last']);
    const rows = db.prepare(`SELECT collection, data FROM ${table} NOT INDEXED WHERE row > ? AND row <= ? AND instr(data, 'files') > 0`);
    for (let from = 0; from < last; from += atOnce) {
      for (const { collection, data } of rows.iterate(from, from + atOnce)) noteFiles(found, files, String(collection), String(data));
      yield;
    }
  }
  return found;
}
