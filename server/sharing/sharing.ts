import { appLinksPath, linkTaken } from '#domain/app-links';
import type { Business } from '../business.ts';
import { refuse } from '../documents/guards.ts';

/** Short links to the app. */
export function addSharing({ maker }: Business) {
  maker.guard(`${appLinksPath}/{id}`, ({ before, after }) => {
    const linkId = after?.['linkId'];
    if (!after || linkId === before?.['linkId']) return;
    const same = { collection: appLinksPath, where: [{ field: 'linkId', op: '==' as const, value: linkId }], order: [] };
    if (maker.query({ ...same, limit: 2 }).length > 1) refuse(linkTaken);
  });
}
