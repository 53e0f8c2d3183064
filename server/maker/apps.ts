import { createHash } from 'node:crypto';
import type { Data } from '#domain/documents';
import { appMark, isOtherApp, type LibraryPlace, readable } from '#domain/library/apps';
import { type Business, CallError } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/** Who asks learns that the installation is there and knows their key, and how it calls itself. */
export const knownPath = 'library/known';

/** The same name gives the same id: an app with a new key still has what it has offered before. */
const idOf = (name: string) => appMark + createHash('sha256').update(name.toLowerCase()).digest('hex').slice(0, 24);

/** Apps of other installations that use the library here (`npm run library`). */
export async function addApps(business: Business) {
  const { accounts, commands, functions, maker, settings } = business;
  const place = (): LibraryPlace => ({ libraryApp: settings.library?.app ?? null, libraryGuests: accounts.apps().length });
  const tellPlace = () => maker.write([{ type: 'merge', path: `users/${settings.tuvoId}`, data: { ...place() } }]);
  await tellPlace();

  const named = ({ name }: Data) => {
    const clean = String(name ?? '')
      .trim()
      .replace(/\s+/g, ' ');
    if (clean) return { name: clean, uid: idOf(clean) };
    const all = accounts.apps().map((app) => app.name);
    throw new CallError(
      400,
      `Say which app, as "My Studio". ${all.length ? `These have a key: ${all.join(', ')}` : 'None has a key yet.'}`,
    );
  };

  commands.add('library', async (body) => {
    if (settings.library) throw new CallError(409, `This app uses the library at ${settings.library.url} itself. Get the key there.`);
    const { name, uid } = named(body);
    const key = `${uid}.${await accounts.letAppIn(uid, name)}`;
    await tellPlace();
    return { key, url: business.url };
  });

  commands.add('library-end', async (body) => {
    const { name, uid } = named(body);
    if (!accounts.byId(uid))
      throw new CallError(
        404,
        `"${name}" has no key. These have one: ${
          accounts
            .apps()
            .map((app) => app.name)
            .join(', ') || 'none'
        }`,
      );
    await accounts.delete(uid);
    await tellPlace();
  });

  functions.add({
    method: 'GET',
    path: knownPath,
    who: 'app',
    run: () => ({ url: business.url }),
  });

  // What is gone from a package doesn't come back as something else
  maker.guard('users/{agent}/assets/{id}', ({ params, before, after, caller }) => {
    if (before || !after || !isOtherApp(caller?.uid)) return;
    const id = params['id']!;
    // Where each app goes that finds an id taken
    const whose = /-(app-\w+)$/.exec(id)?.[1];
    if (whose === caller!.uid) return;
    if (whose) refuse('This ID is for another app. Please choose another one.');
    const where = [{ field: 'ids', op: 'array-contains' as const, value: id }];
    const packages = maker.query({ collection: `users/${params['agent']}/packages`, where, order: [] });
    if (packages.some(({ appOriginId }) => appOriginId !== caller!.uid))
      refuse('A package of another app has this ID. Please choose another one.');
  });

  // Whatever an app writes there, it can't pass for another one, nor can a copy that is made here
  for (const kind of ['assets', 'packages'] as const) {
    maker.guard(`users/{agent}/${kind}/{id}`, ({ before, after, caller, time, correct }) => {
      if (!after || !caller) return;
      if (isOtherApp(caller.uid)) correct(readable[kind](after, time));
      const offeredBy: unknown = before?.['appOriginId'];
      if (isOtherApp(offeredBy)) correct({ appOriginId: offeredBy });
      else if (isOtherApp(caller.uid)) correct({ appOriginId: caller.uid });
      else if (isOtherApp(after['appOriginId'])) correct({ appOriginId: settings.tuvoId });
    });
  }
}
