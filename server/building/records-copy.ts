import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { rolldown } from 'rolldown';

/**
 * Without `domain/records.ts` the app can read nothing, and browsers ask no second time for a file that they could not fetch, nor for one that
 * needs it. So there is all of it once more, in a file that needs no other. Gives its name.
 */
export async function writeRecordsCopy(folder: string): Promise<string> {
  const bundle = await rolldown({ input: join(import.meta.dirname, '../../domain/records.ts') });
  const { output } = await bundle.generate({ minify: true, entryFileNames: 'records-copy-[hash].js' });
  await bundle.close();
  const [{ fileName, code }] = output;
  await writeFile(join(folder, fileName), code);
  return fileName;
}
