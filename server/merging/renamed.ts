import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import type { Kind } from './kinds.ts';

/** An id that was made at random stands for nothing else, wherever it is. */
const isRandom = (id: string) => /^[A-Za-z0-9]{20}$/.test(id);

/** What staff have built, with another record in place of one: in fields that name it, in addresses and in code. */
export function renaming(
  { fields, addresses, parameters = [] }: Pick<Kind, 'fields' | 'addresses' | 'parameters'>,
  from: string,
  to: Data,
): (record: Data) => Data {
  const id = from.replace(/\W/g, '\\$&');
  const places = [`(?<![\\w-])(?:${addresses.join('|')})/(?:[^/\\s"'\`?#]+/)?`, ...parameters.map((name) => `[?&]${name}=`)];
  const isAddress = `(?<=${places.join('|')})`;
  const text = new RegExp(`${isRandom(from) ? '(?<![\\w-])' : isAddress}${id}(?![\\w-])`, 'g');
  const now: string = to['id'];
  const renamed = (value: unknown, field: string): unknown => {
    if (typeof value === 'string') return value === from && fields.includes(field) ? now : value.replace(text, () => now);
    if (Array.isArray(value)) {
      const list = value.map((one) => renamed(one, field));
      return value.includes(from) ? list.filter((one, place) => one !== now || list.indexOf(now) === place) : list;
    }
    return isMap(value) ? recordOf(value) : value;
  };
  // settings of a field of a form are pairs of a key and a value
  const nameOf = (field: string, { key }: Data) => (field === 'value' && typeof key === 'string' ? key : field);
  const recordOf = (record: Data): Data => ({
    ...Object.fromEntries(Object.entries(record).map(([field, value]) => [field, renamed(value, nameOf(field, record))])),
    ...(record['selectedAssetId'] === from && { selectedAssetName: to['name'] ?? record['selectedAssetName'] }),
  });
  return recordOf;
}
