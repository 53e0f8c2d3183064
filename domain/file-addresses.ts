import { decode, encode } from './encoding.ts';

const addresses = /https?:\/\/[^/"]+\/files\/[\w-]+/g;

/** The addresses of all files that a record names, wherever in it. */
export const fileAddresses = (record: unknown): string[] => encode(record ?? null).match(addresses) ?? [];

/** The same record with other addresses in the place of those that have one. */
export const withFilesAt = <T>(record: T, others: Readonly<Record<string, string>>): T =>
  decode(encode(record).replace(addresses, (address) => others[address] ?? address)) as T;
