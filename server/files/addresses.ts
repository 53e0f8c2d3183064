import { encode } from '#domain/encoding';

const addresses = /https?:\/\/[^/"]+\/files\/[\w-]+/g;

/** The addresses of all files that a record names, wherever in it. */
export const fileAddresses = (record: unknown): string[] => encode(record ?? null).match(addresses) ?? [];
