/*
 * Adds the files of `first` to the first asset group of the Angular configuration, lets the
 * generator match and hash what lies in the folder, and stores the result there as `ngsw.json`.
 * The folder has to be complete by then.
 */
import { createHash } from 'node:crypto';
import { readFile, readdir, writeFile } from 'node:fs/promises';
import { join, sep } from 'node:path';
import { type Config, type Filesystem, Generator } from '@angular/service-worker/config';

/** Lists all files for the service worker, which fetches those of `first` with the app itself and the others when they are needed. */
export async function writeWorkerList(folder: string, first: Iterable<string>): Promise<void> {
  const config = JSON.parse(await readFile(join(import.meta.dirname, '../../ngsw-config.json'), 'utf8')) as Config;
  config.assetGroups![0]!.resources.files!.push(...[...first].map((file) => `/${file}`));
  const read = (file: string) => readFile(join(folder, file));
  const files: Filesystem = {
    // Cuts off the folder, so that `/out/assets/a.js` becomes `/assets/a.js`. A `folder` that ends
    // with a slash would lose the leading one.
    list: async () =>
      (await readdir(folder, { recursive: true, withFileTypes: true }))
        .filter((one) => one.isFile())
        .map((one) => join(one.parentPath, one.name).slice(folder.length).replaceAll(sep, '/')),
    read: async (file) => (await read(file)).toString(),
    // Hashes the raw bytes, since decoding to text would alter images and fonts.
    hash: async (file) =>
      createHash('sha1')
        .update(await read(file))
        .digest('hex'),
    write: (file, text) => writeFile(join(folder, file), text),
  };
  await writeFile(join(folder, 'ngsw.json'), JSON.stringify(await new Generator(files, '/').process(config)));
}
