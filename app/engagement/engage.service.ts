import { Injectable, inject, signal } from '@angular/core';
import { type EngagementSummaryRecord, engagementsPath, newEngagement } from '#domain/engagements';
import { AuthService } from '../core/auth.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';
import { Overlays } from '../platform/overlays/overlays.service';

type Summary = EngagementSummaryRecord | null | undefined;

/** What members say to a message: with a reaction, in words, or by sharing it. */
@Injectable({ providedIn: 'root' })
export class EngageService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);

  /** A press changes the summary on the screen in place. Only those who read it through `numberOf` and `isOwn` hear of that. */
  private readonly presses = signal(0);

  numberOf(summary: Summary, reactionId: string): number {
    this.presses();
    return summary?.reactionNumbers?.[reactionId] ?? 0;
  }

  /** Whether the member has given this reaction. */
  isOwn(summary: Summary, reactionId: string): boolean {
    this.presses();
    return !!summary?.reactionUids?.[reactionId]?.includes(this.auth.uid() ?? '');
  }

  /** `summary` is the one that the caller shows. It has the reaction at once, and loses it again if that can't be stored. */
  async engage(
    engagerId: string | null,
    subjectId: string,
    reactionId: string | null,
    commentFlag: boolean,
    shareFlag: boolean,
    summary?: Summary,
  ): Promise<void> {
    if (!this.auth.uid()) return;
    if (shareFlag) return this.feedback.presentToast('Sharing not available on this device', 1000);
    if (reactionId) return void this.react(subjectId, reactionId, summary);
    if (!commentFlag) return;
    const { EngageComponent } = await import('./engage.component');
    void this.overlays.openModal(EngageComponent, { engagerId, subjectId }, { breakpoints: [0, 0.3, 1], initialBreakpoint: 1 });
  }

  private async react(subjectId: string, reactionId: string, summary: Summary): Promise<void> {
    const had = this.isOwn(summary, reactionId);
    this.count(summary, reactionId, !had);
    const stored = had ? this.takeBack(subjectId, reactionId) : this.add(subjectId, reactionId);
    if (!(await this.feedback.saved(stored))) this.count(summary, reactionId, had);
  }

  private count(summary: Summary, reactionId: string, has: boolean) {
    if (!summary) return;
    const uid = this.auth.uid()!;
    const others = (summary.reactionUids?.[reactionId] ?? []).filter((other) => other !== uid);
    summary.reactionUids = { ...summary.reactionUids, [reactionId]: has ? [...others, uid] : others };
    const number = this.numberOf(summary, reactionId) + (has ? 1 : -1);
    summary.reactionNumbers = { ...summary.reactionNumbers, [reactionId]: number };
    this.presses.update((presses) => presses + 1);
  }

  private async add(subjectId: string, reactionId: string) {
    const said = { reactionId, comment: null, share: false };
    await this.database.collection(engagementsPath).add(newEngagement(this.auth.userObject()!, subjectId, said));
  }

  private async takeBack(subjectId: string, reactionId: string) {
    const given = await this.database
      .collection(engagementsPath)
      .where('subjectId', '==', subjectId)
      .where('reactionId', '==', reactionId)
      .where('uid', '==', this.auth.uid())
      .get();
    const batch = this.database.batch();
    for (const { id } of given) batch.delete(`${engagementsPath}/${id}`);
    await batch.commit();
  }
}
