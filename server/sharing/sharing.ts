import { type AppDisplayConfig, appLinksPath, displayPath, linkTaken, storeLinks } from '#domain/app-links';
import type { Data } from '#domain/documents';
import { escape } from '#domain/markup';
import { sendPage } from '../accounts/pages.ts';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';
import { describeApp } from './front-page.ts';

/** Short links to the app, and the page behind each. */
export async function addSharing(business: Business) {
  const { http, maker, settings } = business;
  describeApp(business);
  const having = (linkId: unknown, limit: number) =>
    maker.query({ collection: appLinksPath, where: [{ field: 'linkId', op: '==', value: linkId }], order: [], limit });

  maker.guard(`${appLinksPath}/{id}`, ({ before, after }) => {
    const linkId = after?.['linkId'];
    if (after && linkId !== before?.['linkId'] && having(linkId, 2).length > 1) refuse(linkTaken);
  });

  // Stored again at each start, since an app gets into the stores later.
  const config: AppDisplayConfig = { appName: settings.appName, appstoreId: settings.iosStoreId, appId: settings.androidStoreId };
  await maker.write([{ type: 'set', path: displayPath(settings.tuvoId), data: { config } }]);

  http.get<{ Params: { '*': string } }>('/go/*', async ({ params, headers }, reply) => {
    const [link] = having(params['*'], 1);
    return sendPage(business, reply, link ? pageOf(link, config, headers['user-agent'] ?? '') : nothingThere);
  });
  // Somebody has shared what stands before the name of each link
  http.get('/go', (_, reply) => sendPage(business, reply, nothingThere));
}

const button = (label: string, address: string, other = false) =>
  `<a class="button${other ? ' other' : ''}" href="${escape(address)}">${label}</a>`;

const nothingThere = {
  title: 'This link leads nowhere',
  status: 404,
  content: `<p>It may have been mistyped, or taken away since.</p>${button('Open the app', '/')}`,
};

/** What suits the visitor's device comes first. */
function pageOf(link: Data, config: AppDisplayConfig, device: string) {
  const { appstoreLink, playstoreLink } = storeLinks(config);
  const ways = [
    { label: 'Open the web app', address: '/', suits: false },
    { label: 'Get it for Android', address: playstoreLink, suits: /android/i.test(device) },
    { label: 'Download for iPhone', address: appstoreLink, suits: /iphone|ipad/i.test(device) },
  ].flatMap(({ address, ...way }) => (address ? { ...way, address } : []));
  return {
    title: `Welcome to ${link['appName'] || config.appName}`,
    picture: link['appIcon'],
    content: `<p>${escape(String(link['description'] || 'Choose how you would like to open the app.'))}</p>
${ways
  .sort((one, other) => Number(other.suits) - Number(one.suits))
  .map(({ label, address }, place) => button(label, address, place > 0))
  .join('\n')}`,
  };
}
