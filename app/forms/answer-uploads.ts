import type { Data } from '#domain/documents';
import { isMap } from '#domain/encoding';
import type { Writer } from '../platform/documents/database';
import type { Files } from '../platform/files/files';

/** The submission that the answers belong to, and whose files they become. */
interface Owner {
  id: string;
  uid: string;
  name: string | null;
  time: Date;
}

/** What somebody has typed may begin like a data URL. */
const isFile = (value: unknown): value is string => typeof value === 'string' && /^data:[^,]*;base64,/.test(value);

/** Pictures and files wait in their answers as data URLs. From now on they lie with this person's others. */
export async function withUploads<F extends Data>(
  files: Pick<Files, 'upload'>,
  fields: readonly F[],
  { id, uid, name, time }: Owner,
  writer: Writer,
): Promise<F[]> {
  const withFiles = async (field: F): Promise<F> => {
    let count = 0;
    const stored = async (value: unknown): Promise<unknown> => {
      if (Array.isArray(value)) return Promise.all(value.map(stored));
      if (isMap(value))
        return Object.fromEntries(await Promise.all(Object.entries(value).map(async ([key, one]) => [key, await stored(one)])));
      if (!isFile(value)) return value;
      const path = `users/${uid}/media/${id}-${field['id']}-${count++}`;
      const url = await files.upload(path, value);
      writer.set(path, { name: name ?? '', url, type: value.startsWith('data:image/') ? 'image' : 'file', time });
      return url;
    };
    return field['type'] === 'signature' ? field : { ...field, value: await stored(field['value']) };
  };
  const done: F[] = [];
  for (const field of fields) done.push(await withFiles(field));
  return done;
}
