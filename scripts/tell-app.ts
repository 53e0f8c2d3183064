import { readFileSync } from 'node:fs';
import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { join } from 'node:path';
import type { Data } from '#domain/documents';
import { commandFile } from '../server/commands.ts';
import { readSettings } from '../server/settings.ts';

// "localhost" can have two addresses. Each gets a quarter of a second otherwise, which a busy machine needs for other things
setDefaultAutoSelectFamilyAttemptTimeout(10_000);

/** Has the app that runs with this data folder do something, and prints what `say` makes of its answer. */
export async function tellApp(command: string, body: Data, say: (answer: Data) => string): Promise<void> {
  try {
    const { url, key } = JSON.parse(readFileSync(join(readSettings().dataDir!, commandFile), 'utf8')) as { url: string; key: string };
    const response = await fetch(new URL(command, url), { method: 'POST', body: JSON.stringify({ ...body, key }) });
    const answer = (await response.json()) as Data;
    if (!response.ok) throw new Error(String(answer['message']));
    console.log(say(answer));
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException;
    const isAway = code === 'ENOENT' || message === 'fetch failed';
    const isClosed = code === 'EACCES';
    console.error(
      isAway
        ? 'No app is running with this data folder. Start it, or name its folder in DATA_DIR.'
        : isClosed
          ? 'The data folder is closed to you. Give this command as the user for whom the app runs.'
          : message,
    );
    process.exitCode = 1;
  }
}
