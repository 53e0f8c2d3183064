import { type Copied, copiesOf } from '#domain/copies';
import { type Data, newId } from '#domain/documents';
import { renamedSteps, stepLists, type Stepped } from '#domain/status-steps';
import type { Business } from '../business.ts';

const job = 'records of renamed steps';
/** So many records are written together. */
const batchSize = 20;

/** The card service's word for a payment that was refused, whatever staff call their steps. */
const isOwnWord = (kind: Stepped, name: string) => kind === 'subscriptionPayments' && name === 'failed';

/** Where all copies of these records lie. */
function collectionsOf(kind: Copied) {
  const { business, member, archive } = copiesOf(kind, { id: '-', uid: '-' });
  return [business, member, archive].flatMap((path) => {
    const [first, ...others] = path?.split('/') ?? [];
    return first ? [{ collection: others.at(-2) ?? first, group: others.length > 1, begins: `${first}/` }] : [];
  });
}

/**
 * Records find their step by its name, and go along when staff change it. What stood at a step is looked for once, and each record moves
 * together with the note of it: where two steps have swapped their names, doing it again would swap them back. Returns whether that is being
 * written, so that nobody hears of it.
 */
export function followRenamedSteps({ clock, documents, jobs }: Business): () => boolean {
  let isOwn = false;

  for (const [kind, { settings, field }] of Object.entries(stepLists) as [Stepped, (typeof stepLists)[Stepped]][]) {
    documents.guardLast(settings, ({ before, after }) => {
      const names = renamedSteps(before?.[field], after?.[field]).filter((both) => !both.some((name) => isOwnWord(kind, name)));
      if (names.length) plan([{ kind, names }]);
    });
  }

  function plan(parts: readonly Data[], at = clock.now()) {
    for (const part of parts) {
      const key = newId();
      void jobs.schedule({ kind: job, key, at, data: { ...part, key, at } });
    }
  }

  async function findAll({ kind, names, at }: Data) {
    const parts: Data[] = [];
    for (const { begins, ...where } of collectionsOf(kind)) {
      for (const [from, to] of names) {
        const found = await documents.seek({ ...where, where: [{ field: 'status', op: '==', value: from }], order: [] });
        const paths = found.filter((path) => path.startsWith(begins));
        for (let first = 0; first < paths.length; first += batchSize)
          parts.push({ from, to, paths: paths.slice(first, first + batchSize) });
      }
    }
    // before those of a later change
    return () => plan(parts, new Date(at.getTime() - 1));
  }

  function move({ key, from, to, paths }: Data) {
    const left = (paths as string[]).filter((path) => documents.read(path)?.['status'] === from);
    isOwn = true;
    const written = documents.write(
      left.map((path) => ({ type: 'update', path, changes: [['status', to]] })),
      () => void jobs.cancel(job, key),
    );
    isOwn = false;
    return written;
  }

  jobs.handle(job, (data) => (data['paths'] ? move(data) : findAll(data)), 1);
  return () => isOwn;
}
