import { type Signal, computed, inject } from '@angular/core';
import type { EngagementSummaryRecord, EngagerRecord } from '#domain/engagements';
import { live } from '../../core/live';
import { EngageService } from '../../engagement/engage.service';
import { DATABASE } from '../../platform/hosts';
import type { ShownMessage } from '../message';

/** What has been said to a message, and what this person can say to it. */
export function engaging(message: Signal<ShownMessage>, engager: Signal<EngagerRecord>, wanted: () => boolean = () => true) {
  const database = inject(DATABASE);
  const service = inject(EngageService);
  /** Before a message is stored there is nothing to be seen. */
  const stored = live(
    () => (wanted() && !message().waits ? database.doc<EngagementSummaryRecord>(`engagementSummary/${message().id}`) : null),
    null,
  );
  /** The first press shows at once, too. */
  const summary = computed<EngagementSummaryRecord>(() => stored() ?? {});
  const comments = computed(() => summary().comments ?? 0);

  const engage = (reaction: string | null, comment: boolean, share: boolean) =>
    service.engage(engager().id!, message().id!, reaction, comment, share, summary());
  return {
    reactions: computed(() =>
      engager().reactions.map(({ id, name, emoji }) => ({
        id,
        name,
        emoji,
        count: service.numberOf(summary(), id),
        own: service.isOwn(summary(), id),
      })),
    ),
    comments,
    commentsText: computed(() => (comments() === 1 ? '1 comment' : `${comments()} comments`)),
    react: (reaction: string) => engage(reaction, false, false),
    comment: () => engage(null, true, false),
    share: () => engage(null, false, true),
  };
}
