import type { EndedWith, ReminderRecord } from '#domain/reminders';
import { renewed } from '#domain/schedule';
import type { Business, Change } from '../business.ts';
import { hanging } from './hanging.ts';
import { kinds } from './kinds.ts';
import { successorOf } from './successor.ts';

const job = 'what ended with a record that is back';

/**
 * Steps of automations and recurring notes end with what they belong to. They are put away, and go on when "Revert" brings that back, but
 * not with another record that is stored under the same id.
 */
export function addEnds({ documents, jobs }: Business) {
  const { all, changeAll } = hanging(documents);
  const remindersOf = (field: string, id: string) => all('reminders', true, [{ field, op: '==', value: id }]);

  for (const { path: collection, ends } of kinds) {
    if (!ends) continue;
    const end = async ({ params, path, before }: Change) => {
      const id = params['id']!;
      if (successorOf(documents, collection, id) !== id) return;
      const endedWith: EndedWith = { path, clearerAssetIds: before?.['clearerAssetIds'] ?? [] };
      await changeAll(await remindersOf(ends.field, id), ({ archived }, reminder) =>
        archived === false && !documents.read(path) ? [{ type: 'merge', path: reminder, data: { archived: true, endedWith } }] : [],
      );
    };
    documents.react(ends.reaction, `${collection}/{id}`, end, ({ after }) => !after);

    // First, since the mark goes when the record is stored. After a merge it goes when all that it has moved is back.
    documents.guardFirst(`${collection}/{id}`, ({ params, path, before, after, time }) => {
      const isBack = before ? before['broughtBack'] && after && !after['broughtBack'] : after?.['broughtBack'];
      if (isBack) void jobs.schedule({ kind: job, key: path, at: time, data: { path, field: ends.field, id: params['id'], since: time } });
    });
  }

  jobs.handle(job, async ({ path, field, id, since }) =>
    changeAll(await remindersOf(field, id), (record, reminder) => {
      if (!record['endedWith'] || !documents.read(path)) return [];
      if (record['type'] === 'single' && record['time'] <= since) return [{ type: 'delete', path: reminder }];
      const goesOn = { archived: false, endedWith: null, since, ...renewed(record as ReminderRecord, since) };
      return [{ type: 'merge', path: reminder, data: goesOn }];
    }),
  );
}
