/*
 * Provides two bulk actions on a counter: writing one balance for all users, and deleting the
 * entries of its leaderboard. Both read a whole collection and pass it to a shared helper that
 * writes in batches, shown as busy and reported through the feedback service. The services are
 * injected when the function is called, so it needs an injection context, while the returned
 * methods can run at any later time.
 */
import { inject } from '@angular/core';
import { type RewardProgramRecord, balancesPath, leaderboardPath } from '#domain/rewards';
import type { UserRecord } from '#domain/user-records';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import type { Batch } from '../../platform/documents/database';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

const atOnce = 500;

/** What staff do with everybody who has something of a counter. */
export function counterMembers() {
  const database = inject(DATABASE);
  const feedback = inject(UiFeedbackService);
  const overlays = inject(Overlays);

  const forEach = async <T>(found: Promise<T[]>, write: (batch: Batch, record: T) => unknown) => {
    const records = await found;
    // Batches are committed one after the other, so 1200 records go out as 500, 500 and 200. If a
    // commit fails, the loop stops and the earlier batches stay written; an empty result writes
    // nothing.
    for (let done = 0; done < records.length; done += atOnce) {
      const batch = database.batch();
      for (const record of records.slice(done, done + atOnce)) write(batch, record);
      await batch.commit();
    }
  };

  return {
    async setAll({ id }: RewardProgramRecord, stamps: number) {
      const warning = 'Set all stamps from all users for this program? Caution - this cannot be undone! Value will be : ';
      // Nothing is read or written before staff have agreed.
      if (!(await overlays.confirm('Set stamps', warning + stamps, 'Set'))) return;
      const users = database.collection<UserRecord & { id: string }>('users').get();
      const set = overlays.busy(() => forEach(users, (batch, user) => batch.merge(balancesPath(user.id), { [id]: stamps })));
      if (await feedback.saved(set)) await feedback.presentToast('Set for all users', 1000);
    },

    async emptyLeaderboard({ id }: RewardProgramRecord) {
      const entries = database.collection<{ id: string }>(leaderboardPath(id)).get();
      await feedback.saved(overlays.busy(() => forEach(entries, (batch, entry) => batch.delete(`${leaderboardPath(id)}/${entry.id}`))));
    },
  };
}
