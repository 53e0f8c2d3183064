/*
 * Puts together the page of one counter for the member who is signed in. The id in `reward`
 * selects both the live record and the member's balance in the rewards service, and the content is
 * worked out from these two. The template holds it back until both have loaded, and shows the gone
 * notice instead when there is no record. The balance, the leaderboard and the rules share one
 * function for wording the unit, so they speak of it alike.
 */
import { Component, computed, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type RewardLevel, type RewardProgramRecord, holds, programsPath, ruleText } from '#domain/rewards';
import { live } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { ListRowComponent } from '../../kit/list-row.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { PictureDirective } from '../../kit/picture.directive';
import { DATABASE } from '../../platform/hosts';
import { LeaderboardComponent } from '../leaderboard.component';
import { RewardProgramsService } from '../reward-programs.service';

/** What somebody has collected of one counter, how far that gets them, and how to get more. */
@Component({
  selector: 'app-counter-detail',
  imports: [
    GoneComponent,
    IonButton,
    IonIcon,
    LeaderboardComponent,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    PictureDirective,
  ],
  template: `
    <app-member-page [named]="name()" [width]="counter()?.photo ? 'grid' : 'reading'">
      <app-navbar defaultBack="rewards" />
      @if (!waiting.loading() && counter(); as its) {
        <div class="columns" [class.two]="its.photo">
          @if (its.photo) {
            <img appPicture [src]="its.photo" alt="" />
          }
          <div>
            <div class="card">
              <h1>{{ its.name }}</h1>
              @if (its.description) {
                <p>{{ its.description }}</p>
              }
              <p class="balance">
                You have <strong>{{ balance() }}</strong> {{ unit()(balance()) }}
              </p>
            </div>
            @if (its.badges) {
              <h2 class="section">Badges</h2>
              <div class="card badges">
                @for (level of its.levels; track $index) {
                  <ion-button
                    fill="clear"
                    [color]="isBadgeEarnt(level) ? 'primary' : 'medium'"
                    [class.earnt]="isBadgeEarnt(level)"
                    [attr.aria-label]="level.name + (isBadgeEarnt(level) ? ', earned' : '')"
                    (click)="showBadge(level)"
                  >
                    <ion-icon slot="icon-only" [name]="level.icon || 'checkmark-circle'" aria-hidden="true" />
                  </ion-button>
                }
              </div>
            }
            @if (its.leaderboard) {
              <h2 class="section">Leaderboard</h2>
              <app-leaderboard [program]="its" [length]="places()" [unit]="unit()" />
            }
            @if (its.displayLevels) {
              <h2 class="section">Levels</h2>
              <div class="list">
                @for (level of its.levels; track $index) {
                  @let mine = isInLevel(level);
                  <app-list-row
                    class="capitalize"
                    [class.mine]="mine"
                    [attr.aria-current]="mine ? 'step' : null"
                    [icon]="mine ? 'checkmark-circle' : 'ellipse-outline'"
                    [heading]="level.name ?? ''"
                    [line]="level.description"
                    [note]="range(level)"
                  />
                }
              </div>
            }
            @if (rules().length) {
              <h2 class="section">Rules</h2>
              <div class="list">
                @for (rule of rules(); track $index) {
                  <app-list-row [heading]="rule.text" [line]="rule.comes" />
                }
              </div>
            }
          </div>
        </div>
      } @else {
        <app-gone [of]="waiting" icon="star-outline" from="counters" />
      }
    </app-member-page>
  `,
  styles: `
    .columns {
      display: grid;
      align-items: start;
      column-gap: var(--space-24);
    }
    @media (min-width: 768px) {
      .two {
        grid-template-columns: 1fr 1fr;
      }
    }
    img {
      width: 100%;
      max-height: 480px;
      margin-top: var(--space-12);
      border-radius: var(--card-radius);
      object-fit: cover;
    }
    h1,
    .card p {
      margin: 0;
    }
    .card p {
      margin-top: var(--space-8);
    }
    .balance strong {
      font-size: var(--text-32);
      font-variant-numeric: lining-nums tabular-nums;
    }
    .badges {
      display: flex;
      flex-wrap: wrap;
      justify-content: center;
      gap: var(--space-8);
    }
    .badges ion-button {
      width: 52px;
      height: 52px;
      margin: 0;
    }
    .badges ion-icon {
      font-size: var(--text-32);
    }
    .badges ion-button:not(.earnt) {
      opacity: 0.6;
    }
    .mine {
      font-weight: 700;
    }
  `,
})
export class CounterDetail {
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly rewards = inject(RewardProgramsService);
  readonly reward = input.required<string>();

  /**
   * `reward` is read inside the function because a required input has no value yet while the
   * fields are initialised; reading it there would throw.
   */
  protected readonly counter = live(() => this.database.doc<RewardProgramRecord>(`${programsPath}/${this.reward()}`));
  /**
   * Stands in for the counter wherever the page waits. The balances have to be there as well: one
   * that hasn't arrived reads as 0, and the page would tell members that they have nothing.
   */
  protected readonly waiting = {
    loading: () => this.counter.loading() || this.rewards.myRewardsLoading(),
    error: this.counter.error,
  };
  protected readonly name = computed(() => {
    const counter = this.counter();
    // The page gets the photo under the key `image`. It comes after the spread, so it wins over an
    // `image` in the record.
    return counter ? { ...counter, image: counter.photo } : null;
  });
  /**
   * A counter the member has no entry for gives 0, so what builds on this needn't deal with a
   * missing balance.
   */
  protected readonly balance = computed(() => this.rewards.returnAccumulatedStamps(this.reward()));
  /** Here 0 takes the plural. */
  protected readonly unit = computed(() => {
    // Both words fall back to an empty string while the counter isn't there or lacks them, so that
    // `undefined` never lands in a sentence.
    const { rewardUnit = '', rewardUnitPlural = '' } = this.counter() ?? {};
    return (number: number) => (number === 1 ? rewardUnit : rewardUnitPlural);
  });
  protected readonly places = computed(() => {
    const length = this.counter()?.leaderboardLength ?? 0;
    // Takes a whole number above 0 and nothing else: 5 stays 5, while 0, -3, 2.5 or no number at
    // all become 10. The leaderboard reads 0 as no limit, so passing it on would list everybody.
    return Number.isInteger(length) && length > 0 ? length : 10;
  });
  /**
   * A counter without rules gives an empty list, and the template then leaves out the heading,
   * too. The texts depend on `unit`, so they change with the counter's words.
   */
  protected readonly rules = computed(() =>
    (this.counter()?.rewardProgramAssetConfigs ?? []).map((rule) => {
      // The amount in the rule's text is then only one factor, so the text has to say that an
      // answer in a form multiplies it.
      const more = rule.formFeildMultiplerId ? ' multiplied by form input' : '';
      // Both conditions matter: a claimer that is about a bookable gives nothing, so it gets no
      // line about when something comes.
      const isBooked = rule.type === 'earner' && rule.earnerAssetType === 'bookable';
      return {
        text: ruleText(rule, this.unit()) + more,
        comes: isBooked ? 'Comes once cancelling costs something, at the latest when it begins.' : null,
      };
    }),
  );

  /**
   * Looks at the lower bound alone. With a lower number of 5, a balance of 4 isn't enough, 5 earns
   * the badge and 50 keeps it. Without a lower number 0 is enough.
   */
  protected readonly isBadgeEarnt = ({ lowerNumber }: RewardLevel) => this.balance() >= (lowerNumber ?? 0);
  /** Who has never earned anything isn't on the way yet. */
  protected readonly isInLevel = (level: RewardLevel) => this.reward() in this.rewards.myRewards() && holds(level, this.balance());

  protected range({ lowerNumber, upperNumber }: RewardLevel): string | null {
    // The assertion relies on the template, which calls this only where the counter is there. A
    // call before that would throw.
    const { displayStampNumber, rewardUnit } = this.counter()!;
    // Null leaves the row without a note. Equal bounds span nothing, and two missing ones count as
    // equal.
    if (!displayStampNumber || lowerNumber === upperNumber) return null;
    return `${lowerNumber} ${rewardUnit}s - ${upperNumber} ${rewardUnit}s`;
  }

  /**
   * Opens for badges that aren't earned yet, too, so members can look up what one takes. Bounds of
   * 5 and 9 with the description `Well done` read `5 - 9. Well done`; without a description the
   * text ends at the full stop.
   */
  protected showBadge({ name, description, lowerNumber, upperNumber }: RewardLevel) {
    return this.feedback.presentAlert(null, name, `${lowerNumber} - ${upperNumber}.${description ? ` ${description}` : ''}`);
  }
}
