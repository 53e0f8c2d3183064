/** Answers what staff have written to the maker, in the chat of the app that runs here: npm run answer -- "Your answer" */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { answerFile } from '../server/maker/chat.ts';
import { readSettings } from '../server/settings.ts';

try {
  const text = process.argv.slice(2).join(' ');
  const file = join(readSettings().dataDir!, answerFile);
  const { url, key } = JSON.parse(readFileSync(file, 'utf8')) as { url: string; key: string };
  const answer = await fetch(url, { method: 'POST', body: JSON.stringify({ key, text }) });
  if (!answer.ok) throw new Error(((await answer.json()) as { message: string }).message);
  console.log('Your answer is in the chat.');
} catch (error) {
  const isAway = (error as NodeJS.ErrnoException).code === 'ENOENT' || (error as Error).message === 'fetch failed';
  console.error(isAway ? 'No app is running with this data folder. Start it, or name its folder in DATA_DIR.' : (error as Error).message);
  process.exitCode = 1;
}
