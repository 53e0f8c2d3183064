/*
 * Has the files named in sent forms kept from the sender's media folder, as soon as a form reaches
 * staff or a signed one is stored with its member. A job does the same for forms from before, and
 * is scheduled once.
 */
import type { Data } from '#domain/documents';
import { fileAddresses } from '#domain/file-addresses';
import type { Business } from '../business.ts';
import { changeDataOnce } from '../data-change.ts';
import { isSigned } from './signed.ts';

const earlier = 'files of forms that were sent before';

const filesIn = (sent: Data | null): string[] => fileAddresses(sent?.['form']);

/** Pictures and files that staff have received with a form stay as they were sent, also when their sender has left. */
export async function keepSentFiles(business: Business) {
  const { clock, documents, files, jobs } = business;
  const keep = async (sent: Data | null) => {
    const found = filesIn(sent);
    // Without a uid there is no folder to keep files from, so such a form is passed over.
    if (sent?.['uid'] && found.length) await files.keep(found, `users/${sent['uid']}/media`);
  };
  documents.react(
    'files of sent forms',
    'formSubmissions/{id}',
    ({ after }) => keep(after),
    ({ before, after }) => filesIn(after).join() !== filesIn(before).join(),
  );
  // Without review there is no other copy
  documents.react(
    'files of signed forms',
    'users/{uid}/forms/{id}',
    ({ after }) => keep(after),
    ({ before, after }) => isSigned(after) && !isSigned(before),
  );

  jobs.handle(earlier, async () => {
    for (const collection of ['formSubmissions', 'formSubmissionArchive'])
      for (const path of await documents.seek({ collection, where: [], order: [] })) await keep(documents.read(path));
    // These are the copies of members across all accounts. Forms that can still be changed are
    // left out, as in the reaction above.
    for (const path of await documents.seek({ collection: 'forms', group: true, where: [], order: [] })) {
      const own = documents.read(path);
      if (isSigned(own)) await keep(own);
    }
  });
  // The work itself runs as a job, so startup waits only for it to be scheduled.
  await changeDataOnce(business, 'forms:signed files', () => jobs.schedule({ kind: earlier, key: '', at: clock.now() }));
}
