import { Injectable, computed, inject, signal } from '@angular/core';
import { type Observable, firstValueFrom } from 'rxjs';
import { byIndex, lastPlace } from '#domain/collections';
import type { CtaElement } from '#domain/cta-element';
import {
  type Answers,
  type RewardMessage,
  type RewardProgramRecord,
  type RewardTalliesRecord,
  balancesPath,
  claimersFor,
  earnedBy,
  isClaimable,
  levelAt,
  newRewardProgram,
  programsPath,
  rulesAbout,
  rulesFor,
  unitOf,
} from '#domain/rewards';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { live } from '../core/live';
import { PaymentService } from '../core/payment.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { DATABASE } from '../platform/hosts';

/** The records by which members earn stamps, and come into groups. */
type EarningKind = 'orders' | 'bookings' | 'forms' | 'customerNotes' | 'sequenceCompletions';

/** What members collect, and what they can do with it. The backend gives the stamps, and takes what a claim costs with the order or booking. */
@Injectable({ providedIn: 'root' })
export class RewardProgramsService {
  private readonly auth = inject(AuthService);
  private readonly cloud = inject(PaymentService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);

  private readonly stored = live(() => this.database.collection<RewardProgramRecord>(programsPath), []);
  readonly programs = computed(() => this.stored().toSorted(byIndex));
  readonly loading = this.stored.loading;
  readonly error = this.stored.error;

  readonly uid = this.auth.uid;
  private readonly balances = live(() => (this.uid() ? this.database.doc<RewardTalliesRecord>(balancesPath(this.uid()!)) : null));
  readonly myRewards = computed<RewardTalliesRecord>(() => this.balances() ?? {});
  readonly myRewardsLoading = computed(() => !this.auth.checkedLoginStatus() || this.balances.loading());

  /** What a new program is to be called. */
  readonly quickAddProgramNewName = signal<string | null>(null);

  /**
   * Gives what a record earns that was just stored, and takes people into the groups that come with it. Nobody has to wait for
   * it, and it never fails. Staff do it for others. False when it is worth to try again later.
   */
  earnFor(kind: EarningKind, id: string, uid = this.uid()): Promise<boolean> {
    return uid ? this.earn(this.cloud.earnForStored(kind, id, uid)) : Promise.resolve(true);
  }

  /**
   * The same for a press on an element of a page, which gives guests nothing. False when somebody was to join a segment by it and hasn't,
   * after saying so. Who had to sign in for it has pressed it `asGuest`.
   */
  async earnByPress(page: string | null, { id, addToGroup }: Pick<CtaElement, 'id' | 'addToGroup'>, asGuest = false): Promise<boolean> {
    if (!this.uid()) return !addToGroup;
    if (!page || !addToGroup) {
      await this.checkEarners('content', page, id);
      return true;
    }
    const joined = firstValueFrom(this.cloud.earnForPress(page, id, addToGroup, asGuest)).then(({ messages, isIn }) => {
      this.say(messages);
      if (!isIn) throw new Error('This group isn’t open to you.');
    });
    return this.feedback.saved(joined);
  }

  /**
   * Gives what the rules about a thing earn, and says what they have to say, also to guests. Members earn by presses on a page
   * like this, and by what they store with `earnFor`; staff give it to others.
   */
  async checkEarners(
    assetType: string,
    assetId: string | null,
    subAssetId: string | null,
    multiplier?: number | null,
    uid = this.uid(),
    fields?: Answers | null,
  ): Promise<void> {
    const programs = this.loading() ? await this.database.collection<RewardProgramRecord>(programsPath).get() : this.programs();
    const rules = rulesFor(programs, 'earner', { assetType, assetId, subAssetId });
    if (!rules.length) return;
    if (uid && uid !== this.uid()) {
      await Promise.all(rules.map((rule) => this.addStamps([rule.rewardProgramId], uid, earnedBy(rule, multiplier, fields))));
      this.say(rules);
    } else if (uid && assetType === 'content') await this.earn(this.cloud.earnForPress(assetId!, subAssetId));
    else this.say(rules);
  }

  private async earn(asked: Observable<{ messages: RewardMessage[] }>): Promise<boolean> {
    try {
      this.say((await firstValueFrom(asked)).messages);
      return true;
    } catch (error) {
      console.error(error);
      const { status } = error as ApiError;
      // Without a connection, after too many at once, or while the backend is in trouble
      return !!status && status < 500 && status !== 429;
    }
  }

  private say(messages: readonly RewardMessage[]): void {
    for (const { ui, uiMessage } of messages) {
      if (ui === 'toast') void this.feedback.presentToastWithOptions(uiMessage ?? '');
      if (ui === 'alert') void this.feedback.presentAlert(null, null, uiMessage ?? '');
    }
  }

  /**
   * Staff give somebody units of each of these programs, or take them. With a message it stands in the member's log, too. Whoever tries
   * it again with the same `id` hears whether it was done before: it counts once.
   */
  async addStamps(programs: readonly string[], uid: string | null, amount: number, message?: string, id?: string): Promise<boolean> {
    if (!uid || !programs.length || !Number.isFinite(amount)) return false;
    return (await firstValueFrom(this.cloud.addStamps(uid, programs, amount, message, id))).isRepeated;
  }

  returnRewards = async (uid: string): Promise<RewardTalliesRecord> =>
    (await this.database.doc<RewardTalliesRecord>(balancesPath(uid)).get()) ?? {};

  /** The rules by which somebody can pay for so many of a thing, or without a part for so many of any of its parts. */
  checkClaimablesArrayForClaimable = (
    assetType: string,
    assetId: string,
    subAssetId: string | null,
    balances = this.myRewards(),
    quantity = 1,
  ) => claimersFor(this.programs(), { assetType, assetId, subAssetId, anyPart: !subAssetId }, balances, quantity);

  claimable = (programId: string, cost?: number | null, balances = this.myRewards()): boolean =>
    isClaimable(this.programs(), programId, balances, cost);

  private readonly program = (programId: string | undefined) => this.programs().find(({ id }) => id === programId);

  returnProgramFromId = ([programId]: readonly string[]): RewardProgramRecord | null => this.program(programId) ?? null;
  returnAccumulatedStamps = (programId: string): number => this.myRewards()[programId] ?? 0;
  returnLevel = (programId: string): string => levelAt(this.program(programId)?.levels, this.returnAccumulatedStamps(programId));

  returnProgramUnit(programId: string, number: number): string {
    const program = this.program(programId);
    return program ? unitOf(program, number) : '';
  }

  returnEarnerClaimerSummaryArray = (assetId: string) => rulesAbout(this.programs(), assetId);

  /** How many rules there are about a thing, for its editor. */
  returnTextSummaryByAsset(assetId: string, earnersOnly = false): string {
    const found = rulesAbout(this.programs(), assetId);
    const [earners, claimers] = (['res', 'rcs'] as const).map((type) => found.reduce((sum, { [type]: count }) => sum + count, 0));
    return `Includes ${earners} earners${earnersOnly ? '' : ` & ${claimers} claimers`} across ${found.length} programs`;
  }

  /** Makes the program that staff have named in the editor of something else. */
  async quickAddProgram(): Promise<RewardProgramRecord | null> {
    const name = this.quickAddProgramNewName();
    if (!name) return null;
    const made = { id: this.database.newId(), index: lastPlace() };
    const program = { ...newRewardProgram({ name }), ...made, badgeMode: 'single' as const, badgesDisplayUnearnt: false };
    await this.database.doc(`${programsPath}/${program.id}`).set(program);
    this.quickAddProgramNewName.set(null);
    return program;
  }
}
