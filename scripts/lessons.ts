/**
 * Makes the films of the lessons, from the app as it is built: node scripts/lessons.ts, or with the names of some to make only those.
 * It needs a browser that can encode H.264, as the one that comes with the packages does.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { type LessonId, lessons } from '../server/maker/lessons.ts';
import { startBrowser } from '../tests/chromium.ts';
import { openApp, openBusiness } from '../tests/person.ts';
import { Film, screen } from './lessons/film.ts';
import { films, furnish } from './lessons/films.ts';
import { Guide } from './lessons/guide.ts';

const folder = join(import.meta.dirname, '../app/assets/lessons');
await mkdir(folder, { recursive: true });
const wanted = process.argv.length > 2 ? process.argv.slice(2) : Object.keys(lessons);
const browser = await startBrowser();
for (const id of wanted as LessonId[]) {
  const business = await openBusiness();
  await furnish(business.business);
  const person = await openApp(browser, business, 'owner', screen, { deviceScaleFactor: screen.scale });
  const film = await Film.start(browser);
  await films[id](new Guide(film, person));
  const bytes = await film.end();
  await writeFile(join(folder, `${id}.mp4`), bytes);
  console.log(`${id}: ${Math.round(bytes.length / 1000)} kB`);
  await person.page.context().close();
  await business.business.close();
}
await browser.close();
