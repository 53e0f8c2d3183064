/*
 * Joins two live queries into one list: the messages that the member sent, and what they stored as
 * engagements. Both follow the uid and the same `limit`, which the list can raise. `row` tells the
 * two kinds apart and words them, and a press ends in `open`: directly for a message, by way of
 * `navigateTo` for an engagement.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { type EngagementRecord, engagementsPath } from '#domain/engagements';
import { type InteractionRecord, roomAddress } from '#domain/rooms';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { MemberListComponent, type MemberRow } from '../kit/page/member-list.component';
import { MemberPageComponent } from '../kit/page/member-page.component';
import { SignInComponent } from '../kit/sign-in.component';
import { DATABASE } from '../platform/hosts';

/** What this member has written in rooms, and said to what others wrote there, the latest first. */
@Component({
  selector: 'app-engagement-history',
  imports: [MemberListComponent, MemberPageComponent, SignInComponent],
  template: `
    <app-member-page [named]="{ name: 'History', icon: 'time' }">
      @if (auth.uid()) {
        <app-member-list none="What you write in chats appears here." from="/interactor" [of]="all" [row]="row" [(limit)]="limit" />
      } @else {
        <app-sign-in />
      }
    </app-member-page>
  `,
})
export class EngagementHistoryPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);

  /**
   * Applies to each query by itself, so 20 can bring up to 40 rows.
   */
  protected readonly limit = signal(20);
  private readonly interactions = live(() => {
    const uid = this.auth.uid();
    if (!uid) return null;
    return this.database
      .collection<InteractionRecord>('interactions')
      .where('senderUid', '==', uid)
      .orderBy('time', 'desc')
      .limit(this.limit());
  }, []);
  private readonly engagements = live(() => {
    const uid = this.auth.uid();
    if (!uid) return null;
    return this.database
      .collection<EngagementRecord>(engagementsPath)
      .where('uid', '==', uid)
      .orderBy('createdAt', 'desc')
      .limit(this.limit());
  }, []);
  /**
   * Gives the joined records `loading` and `error` beside the value, as each `live` result has
   * them, so that the list can take them as one source.
   */
  protected readonly all = Object.assign(
    computed(() => [...this.interactions(), ...this.engagements()]),
    {
      // Loading until both are there; otherwise half a history could pass for the whole.
      loading: () => this.interactions.loading() || this.engagements.loading(),
      // If both fail, the error of the messages is the one shown.
      error: () => this.interactions.error() ?? this.engagements.error(),
    },
  );

  protected readonly row = (record: InteractionRecord | EngagementRecord): MemberRow => {
    // Only messages have `senderUid`; an engagement names its author in `uid`.
    if ('senderUid' in record) {
      return { heading: 'You posted this', line: record.text ?? record.title, press: () => this.open(record.id!, record) };
    }
    const { reactionId, comment, share } = record;
    // Falsy parts drop out: with a `reactionId`, a null comment and `share` false it reads "You
    // reacted this".
    const heading = ['You', reactionId && 'reacted', comment && 'commented', share && 'shared', 'this'].filter(Boolean).join(' ');
    return { heading, line: comment, press: () => this.navigateTo(record) };
  };

  /** What a message was that is gone by now can't be shown. */
  private async navigateTo({ subjectId }: EngagementRecord) {
    // An engagement knows only the message's id, not its room, so the message is read first. A
    // failed read counts as no message, and the press then does nothing.
    const message = await this.database
      .doc<InteractionRecord>(`interactions/${subjectId}`)
      .get()
      .catch(() => null);
    if (message) await this.open(subjectId, message);
  }

  private open(id: string, { interactorId, interactorConfigId }: InteractionRecord) {
    return this.router.navigateByUrl(roomAddress(interactorId, interactorConfigId, id));
  }
}
