import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { escape } from '#domain/markup';
import type { Business } from '../business.ts';
import { contentPolicy } from '../http.ts';

/** The app's page as chats and search engines see it, who run no scripts: with the business's name, a line and its picture. */
export function describeApp(business: Business) {
  const { http, settings, documents } = business;
  const file = join(settings.appDir, 'index.html');
  let built = { time: 0, text: '' };

  http.get('/', async (_, reply) => {
    const found = await stat(file).catch(() => null);
    if (!found) return reply.callNotFound();
    if (found.mtimeMs !== built.time) built = { time: found.mtimeMs, text: await readFile(file, 'utf8') };
    const images = documents.read('theme/images')?.['images'] ?? {};
    const picture = [images['inappicon'], images['signinlogo']].find((address) => /^https?:/.test(String(address)));
    const line = `Book, buy and stay in touch with ${settings.appName}.`;
    const tags = Object.entries({ title: settings.appName, description: line, image: picture, url: business.url, type: 'website' })
      .filter(([, value]) => value)
      .map(([name, value]) => `<meta property="og:${name}" content="${escape(String(value))}">`);
    const head = `<title id="appTitle">${escape(settings.appName)}</title><meta name="description" content="${escape(line)}">${tags.join('')}`;
    return reply
      .headers({ 'content-security-policy': contentPolicy(settings), 'cache-control': 'no-cache' })
      .type('text/html; charset=utf-8')
      .send(built.text.replace(/<title id="appTitle">[^<]*<\/title>/, () => head));
  });

  // What phones make of the page that people put on their home screen. On iPhones, only that gets push messages
  http.get('/app.webmanifest', (_, reply) =>
    reply
      .header('cache-control', 'no-cache')
      .type('application/manifest+json')
      .send({
        id: '/',
        name: settings.appName,
        start_url: '/',
        display: 'standalone',
        background_color: '#f6f7f7',
        icons: [{ src: documents.read('theme/images')?.['images']?.['inappicon'] || '/assets/icon.png', sizes: 'any' }],
      }),
  );
}
