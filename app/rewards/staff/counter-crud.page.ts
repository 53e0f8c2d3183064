/*
 * Describes the staff editor for one counter as data: tabs made of rows, and a form that checks
 * the draft those rows edit. The open tab decides which half of the record's single rule array is
 * listed and written back. Checks and changes of claim costs compare the draft with the stored
 * record, so they depend on both states. Setting all users and emptying the leaderboard bypass the
 * draft and write straight to the database. Fields are initialised from top to bottom and later
 * ones read earlier ones, so their order matters.
 */
import { Component, computed, input, signal } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import type { Data } from '#domain/documents';
import { hasElementId } from '#domain/element-ids';
import { type RewardAssetRule, type RewardProgramRecord, newRewardProgram } from '#domain/rewards';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { ElementListComponent } from '../../kit/element-list.component';
import { type Any, type EditorTab, type ElementKind, type FieldRow, elementProblem, rulesOf } from '../../kit/field-rows';
import { RowDirective } from '../../kit/field-rows.component';
import { restrictLines } from '../../kit/restrict-tab.component';
import { LeaderboardComponent } from '../leaderboard.component';
import { counterCollections } from './counter-collections';
import { ruleKind } from './counter-config-crud.popover';
import { level } from './counter-level-crud.modal';
import { counterMembers } from './counter-members';

type Row = FieldRow<RewardProgramRecord>;

/**
 * Badges and displayed levels both edit the one levels array, so this row is built twice and
 * differs only in the toggle that reveals it. A level added in one sheet therefore also stands in
 * the other.
 */
const levels = (when: (program: RewardProgramRecord) => boolean): Row => ({
  label: 'Levels',
  key: 'levels',
  control: 'list',
  of: level,
  when,
});

/** Adds, edits and deletes one counter. */
@Component({
  selector: 'counter-crud',
  imports: [
    EditorPageComponent,
    EditorToolsComponent,
    ElementListComponent,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    LeaderboardComponent,
    RowDirective,
  ],
  template: `
    @let its = draft.record();
    <app-editor-page
      heading="Counter"
      [listRoute]="draft.listRoute()"
      [draft]="draft"
      [form]="form"
      [texts]="{ added: 'Added counter', saved: 'Saved counter' }"
      [help]="{ heading: 'Counter', paragraphs: [], lessons: 'counters' }"
      helpId="counter-helper-modal"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools slot="fixed" type="counter" [feature]="its" [route]="draft.id() && '/rewards/' + draft.id()" />
      <ng-template appRow="rewardProgramAssetConfigs">
        <app-element-list
          [label]="segment() === 'earners' ? 'Earning rules' : 'Claiming rules'"
          [of]="kind()"
          [value]="shownRules()"
          (valueChange)="setRules($event)"
        />
      </ng-template>
      <ng-template appRow="leaderboard">
        <ion-item>
          <ion-label>Inspect</ion-label>
          @if (showLeaderboardList()) {
            <ion-button slot="end" fill="clear" color="danger" aria-label="Empty the leaderboard" (click)="members.emptyLeaderboard(its)">
              <ion-icon slot="icon-only" name="trash" aria-hidden="true" />
            </ion-button>
          }
          <ion-button
            slot="end"
            fill="clear"
            aria-label="Inspect"
            [attr.aria-expanded]="showLeaderboardList()"
            (click)="toggleShowLeaderboardList()"
          >
            <ion-icon slot="icon-only" [name]="showLeaderboardList() ? 'close' : 'refresh'" aria-hidden="true" />
          </ion-button>
        </ion-item>
        @if (showLeaderboardList()) {
          <app-leaderboard [program]="its" [unit]="unit" />
        }
      </ng-template>
      @if (segment() === 'settings' && draft.id()) {
        <div class="list">
          <ion-item>
            <ion-input
              labelPlacement="stacked"
              type="number"
              inputmode="decimal"
              label="Set all users"
              placeholder="0"
              [value]="setStampNumber()"
              (ionInput)="setStampNumber.set($any($event.target).value)"
            />
            <ion-button slot="end" fill="clear" aria-label="Set" [disabled]="!isNumber()" (click)="members.setAll(its, +setStampNumber())">
              <ion-icon slot="icon-only" name="save" aria-hidden="true" />
            </ion-button>
          </ion-item>
        </div>
      }
    </app-editor-page>
  `,
})
export class CounterCrud {
  readonly rpid = input<string>();
  /**
   * This calls inject(), so it has to run while the page is being constructed and can't move into
   * a click handler.
   */
  protected readonly members = counterMembers();

  protected readonly segment = signal('details');
  /**
   * The id is passed as a function because the input has no value yet while fields are
   * initialised.
   */
  protected readonly draft = itemDraft<RewardProgramRecord>(counterCollections, {
    id: () => this.rpid(),
    fresh: newRewardProgram,
    changeType: 'Counter',
    elementIds: true,
  });

  /**
   * Has to stand above kinds, which passes it on during initialisation. It reads the draft when
   * called, so a unit that staff have just typed is used before it is saved.
   */
  protected readonly unit = (number: number) => this.draft.record().rewardUnit + (number > 1 ? 's' : '');
  /**
   * The keys are a rule's type plus an "s", and they double as the values of the two rule tabs.
   * The validation below builds them from the type, so a key, a tab value and a type can only be
   * renamed together. Only claimers get the extra cost check.
   */
  private readonly kinds: Record<'earners' | 'claimers', ElementKind<Any>> = {
    earners: ruleKind('earner', this.unit),
    claimers: ruleKind('claimer', this.unit, (rule) => this.costProblem(rule)),
  };
  protected readonly kind = computed(() => this.kinds[this.segment() === 'earners' ? 'earners' : 'claimers']);
  /**
   * Any tab but "earners" counts as claimers here. That does no harm while the rule list stands
   * only in the two rule tabs, but a list placed in another tab would show and replace claimers.
   */
  private readonly isShown = ({ type }: RewardAssetRule) => type === (this.segment() === 'earners' ? 'earner' : 'claimer');
  protected readonly shownRules = computed(() => this.draft.record().rewardProgramAssetConfigs.filter(this.isShown));

  protected readonly tabs: readonly EditorTab<RewardProgramRecord>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [
        { label: 'Name', key: 'name', control: 'text', required: true },
        { label: 'Description', key: 'description', control: 'textarea' },
        { label: 'Unit (singular)', key: 'rewardUnit', control: 'text', placeholder: 'point,token...' },
        { label: 'Unit (plural)', key: 'rewardUnitPlural', control: 'text', placeholder: 'point,tokens...' },
        {
          label: 'Needed for a reward',
          key: 'requiredStamps',
          control: 'number',
          placeholder: '10',
          help: 'What claims cost. A rule among the subtractors can have a cost of its own.',
          also: (program) => this.withClaims(program),
        },
        { label: 'Image', key: 'photo', control: 'image' },
        { label: 'Icon', key: 'icon', control: 'icon' },
      ],
    },
    ...['Adders', 'Subtractors'].map((label, i): EditorTab<RewardProgramRecord> => ({
      value: ['earners', 'claimers'][i]!,
      label,
      // Both rule tabs stay away until the counter has an id. They share one key with the control
      // "own", so the single rewardProgramAssetConfigs template above serves both and picks its
      // label and kind by the open tab.
      when: ({ id }) => !!id,
      rows: [{ label, key: 'rewardProgramAssetConfigs', control: 'own' }],
    })),
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        {
          label: 'Badges',
          control: 'sheet',
          rows: [{ label: 'Enable', key: 'badges', control: 'toggle' }, levels(({ badges }) => badges)],
        },
        {
          label: 'Levels',
          control: 'sheet',
          rows: [{ label: 'Enable', key: 'displayLevels', control: 'toggle' }, levels(({ displayLevels }) => displayLevels)],
        },
        {
          label: 'Leaderboard',
          control: 'sheet',
          rows: [
            { label: 'Enable', key: 'leaderboard', control: 'toggle' },
            { label: 'Length', key: 'leaderboardLength', control: 'number', when: ({ leaderboard }) => leaderboard },
            { label: 'Inspect', key: 'leaderboard', control: 'own', when: ({ leaderboard, id }) => leaderboard && !!id },
          ],
        },
        { ...this.draft.collectionRow, label: 'Switch collection' },
      ],
    },
    { value: 'restrict', label: 'Restrict', restrict: restrictLines },
  ];
  /**
   * The general rules are derived from the same rows that are displayed, so a row marked as
   * required needs no second entry here. This reads draft, tabs and kinds, which all have to be
   * set before it.
   */
  protected readonly form = form(this.draft.record, (path) => {
    rulesOf(this.tabs)(path);
    validate(path.rewardProgramAssetConfigs, ({ value }) => {
      // no tab shows one of another type, so nobody could mend it
      const shown = value().filter(({ type }) => `${type}s` in this.kinds);
      // The filter above guarantees that the lookup finds a kind: "claimer" becomes "claimers",
      // which is a key of kinds. Without it, a rule of an unknown type would pass undefined on as
      // its kind.
      const problems = shown.map((rule) => elementProblem(this.kinds[`${rule.type}s`], rule));
      // Only the first problem is reported, so with two faulty rules the second message appears
      // once the first rule is mended.
      const message = problems.find(Boolean);
      return message ? { kind: 'rule', message } : null;
    });
  });

  protected readonly showLeaderboardList = signal(false);
  protected readonly toggleShowLeaderboardList = () => this.showLeaderboardList.update((shown) => !shown);
  protected readonly setStampNumber = signal('0');
  /**
   * The empty string needs its own test because +'' is 0, so a cleared field would otherwise set
   * everybody to 0. "12.5" and "-3" pass, while "abc" becomes NaN and keeps the button disabled.
   */
  protected readonly isNumber = computed(() => this.setStampNumber() !== '' && Number.isFinite(+this.setStampNumber()));

  /** Without a cost here or there anybody could claim it. What staff have made free before stays free. */
  private costProblem(rule: RewardAssetRule): string | null {
    // Either cost is enough: a rule without a cost of its own passes as long as the counter asks
    // for, say, 10. Both are read from the draft, so clearing the counter's number can make rules
    // invalid that nobody touched.
    if (rule.claimCost || this.draft.record().requiredStamps) return null;
    const before = this.draft.stored();
    // Rules are matched by listMark and not by position, since setRules may reorder the array. A
    // rule without an element id finds no match and so can't count as free before.
    const was = before?.rewardProgramAssetConfigs.find((one) => hasElementId(one) && hasElementId(rule) && one.listMark === rule.listMark);
    // Free means an explicit 0 in the stored rule while the stored counter had no cost either. For
    // a new counter there is nothing stored, so this is false and a cost is demanded.
    const wasFree = was?.claimCost === 0 && !before?.requiredStamps;
    return rule.claimCost === 0 && wasFree ? null : 'A claim has to cost more than 0';
  }

  /** Claims that cost as much as the whole card go on doing so. */
  private withClaims({ requiredStamps, rewardProgramAssetConfigs: rules }: RewardProgramRecord): Partial<RewardProgramRecord> {
    // The comparison uses the stored record because the number changes with typing. Going from a
    // stored 10 by way of 1 to 12, claims that cost 10 become 1 and then 12; measured against the
    // draft, a claim that happened to cost 1 would be caught up as well. An empty or zero number
    // on either side changes no rule.
    const before = this.draft.stored();
    if (!before?.requiredStamps || !requiredStamps) return {};
    const whole = before.rewardProgramAssetConfigs.filter(
      ({ type, claimCost }) => type === 'claimer' && claimCost === before.requiredStamps,
    );
    // Rules without an element id put false into this set. That matches nothing, since follows
    // asks for an id before it looks up the mark.
    const marks = new Set(whole.map((rule) => hasElementId(rule) && rule.listMark));
    const follows = (rule: RewardAssetRule) => hasElementId(rule) && marks.has(rule.listMark);
    // With 10 raised to 12, a claimer stored at 10 gets 12, while one stored at 5 keeps its cost.
    // Changed rules are copied and not mutated, so the stored record stays usable for the next
    // comparison.
    return { rewardProgramAssetConfigs: rules.map((rule) => (follows(rule) ? { ...rule, claimCost: requiredStamps } : rule)) };
  }

  protected setRules(shown: readonly Data[] | null) {
    this.draft.record.update((record) => {
      // The list hands back only the rules of the open tab, so those of the other type have to be
      // kept here or they would be lost. From earner A, claimer B and earner C, with C removed,
      // the result is B, A: the other type moves to the front, and order holds only within a type.
      // Null counts as an empty list.
      const others = record.rewardProgramAssetConfigs.filter((rule) => !this.isShown(rule));
      return { ...record, rewardProgramAssetConfigs: [...others, ...((shown ?? []) as RewardAssetRule[])] };
    });
  }
}
