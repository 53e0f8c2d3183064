/** Reward programs ("counters"): earning stamps, and redeeming them (claims). */

import { features } from './collections.ts';
import { type Data, newId } from './documents.ts';
import { type WithElementId, withElementIds } from './element-ids.ts';
import { openToAll } from './visibility.ts';

export const programsPath = features.counters.items.path;
export const balancesPath = (uid: string) => `users/${uid}/rewards/rewards`;
export const leaderboardPath = (programId: string) => `${programsPath}/${programId}/leaderboard`;

/** `users/{uid}/rewards/rewards`: how much somebody has of each program, by its id. */
export type RewardTalliesRecord = Readonly<Record<string, number>>;

export const rewardLogsPath = (uid: string) => `users/${uid}/rewardlogs`;

/** `users/{uid}/rewardlogs/{id}`: what staff gave somebody of a program, or took. Members don't read it. */
export interface RewardLogRecord {
  id: string;
  amount: number;
  time: Date;
  program: string;
  message?: string;
  /** Who did it, as far as that is kept. */
  editorUid?: string;
  editorName?: string;
  /** From staff for staff. */
  note?: string | null;
}

/** A level: a range of balances, both ends included. If ranges overlap, the last one counts. */
export interface RewardLevel extends WithElementId {
  name: string | null;
  description: string | null;
  color: string | null;
  lowerNumber: number | null;
  upperNumber: number | null;
  icon: string | null;
}

export const newLevel = (): RewardLevel => ({
  name: null,
  description: null,
  color: null,
  lowerNumber: 0,
  upperNumber: 15,
  icon: 'list',
});

export type RewardAssetType = 'bookable' | 'product' | 'subscribable' | 'form' | 'content' | 'note collection' | 'sequence';

/** What somebody earns by doing something with one thing in the app, or what they can pay for it with. */
export interface RewardAssetRule extends WithElementId {
  /** Known once the rule is looked up. */
  rewardProgramId: string | null;
  type: 'earner' | 'claimer';
  /** Both fields hold the same. */
  earnerAssetType: RewardAssetType | null;
  claimerAssetType: RewardAssetType | null;
  selectedAssetId: string | null;
  selectedAssetName: string | null;
  /** A class, or an element of a page. Without one the rule is for all of them. */
  selectedSubAssetId: string | null;
  selectedSubAssetName: string | null;
  earns: number | null;
  /** A field of the form, whose answer is earned in place of `earns`. */
  formFeildMultiplerId: string | null;
  claimCost: number | null;
  /** In percent. */
  claimDiscount: number | null;
  created: boolean;
  ui: 'toast' | 'alert' | null;
  uiMessage: string | null;
}

/** What a rule tells whoever earns by it. */
export type RewardMessage = Pick<RewardAssetRule, 'ui' | 'uiMessage'>;

export const newRule = (type: RewardAssetRule['type']): RewardAssetRule => ({
  rewardProgramId: null,
  type,
  earnerAssetType: null,
  claimerAssetType: null,
  selectedAssetId: null,
  selectedAssetName: null,
  selectedSubAssetId: null,
  selectedSubAssetName: null,
  earns: 0,
  formFeildMultiplerId: null,
  claimCost: 1,
  claimDiscount: 100,
  created: false,
  ui: null,
  uiMessage: null,
});

/** `rewardPrograms/rewardPrograms/programs/{id}`: a counter of what members collect. */
export const newRewardProgram = (own: { name?: string } = {}) => {
  const { noneMessage: _message, noneRoute: _route, ...rule } = openToAll();
  return {
    id: '',
    index: 1000,
    name: '',
    groupId: null as string | null,
    rewardUnit: 'point',
    rewardUnitPlural: 'points' as string | null,
    displayStampNumber: true,
    /** What a claim costs that has no cost of its own. */
    requiredStamps: null as number | null,
    description: '',
    routeFromIndex: null as string | null,
    showQr: false,
    password: null as string | null,
    qrAddStamps: 1,
    photo: null as string | null,
    icon: null as string | null,
    displayRequiredStamps: false,
    displayAccumulators: false,
    displayAccumulatorsTitle: null as string | null,
    displayAccumulatorsDescription: null as string | null,
    /** In percent, where what is claimed has no discount of its own. */
    discountOnClaim: 100,
    allowAddByStaff: false,
    addByStaffCriteriaMessage: 'Staff will award additional reward points as they see fit.',
    levelSystemName: null as string | null,
    levelSystemDescription: null as string | null,
    levels: [] as RewardLevel[],
    displayLevels: false,
    badges: false,
    badgesTitle: null as string | null,
    badgesDescription: null as string | null,
    badgesDisplayUnearnt: true,
    badgeMode: 'multiple' as 'single' | 'multiple',
    leaderboard: false,
    leaderboardTitle: null as string | null,
    leaderboardDescription: null as string | null,
    leaderboardLength: 10 as number | null,
    displayLevelSlides: false,
    displayLevelIndex: false,
    ...rule,
    rewardProgramAssetConfigs: [] as RewardAssetRule[],
    ...own,
  };
};

export type RewardProgramRecord = ReturnType<typeof newRewardProgram>;

/** What becomes of a counter that another one is merged into: it gets the rules about all that it has none for. */
export function programInPlaceOf(merged: RewardProgramRecord, target: RewardProgramRecord): RewardProgramRecord {
  const rulesOf = (program: RewardProgramRecord) => withElementIds(program.rewardProgramAssetConfigs ?? []);
  const own = rulesOf(target);
  const subjectOf = (rule: RewardAssetRule) =>
    [rule.type, rule[`${rule.type}AssetType`], rule.selectedAssetId, rule.selectedSubAssetId ?? ''].join();
  const known = new Set(own.map(subjectOf));
  // what costs a full card goes on costing as much as that card
  const more = rulesOf(merged)
    .filter((rule) => !known.has(subjectOf(rule)))
    .map((rule) => ({ ...rule, claimCost: rule.claimCost || merged.requiredStamps || rule.claimCost }));
  return { ...newRewardProgram(), ...target, rewardProgramAssetConfigs: [...own, ...more] };
}

/** `…/programs/{id}/leaderboard/{uid}` */
export interface LeaderboardEntryRecord {
  uid: string;
  name: string | null;
  image: string | null;
  /** The balance right after the last award. */
  number: number;
  time: Date;
}

/** `rewardProgramGroups/{id}` */
export const newRewardProgramGroup = () => ({
  id: newId(),
  index: 100,
  name: null as string | null,
  description: null as string | null,
  photo: null as string | null,
  icon: null as string | null,
  ...openToAll(),
});

export type RewardProgramGroupRecord = ReturnType<typeof newRewardProgramGroup>;

/** What somebody does something with: a class of a bookable, an element of a page, a product. */
export interface Rewarded {
  assetType: string;
  assetId: string | null;
  subAssetId?: string | null;
  /** Rules about any part of it count, where nobody has chosen one yet. */
  anyPart?: boolean;
}

type Programs = readonly RewardProgramRecord[];
type Found = RewardAssetRule & { rewardProgramId: string };

/** All rules of this type about a thing, with the program that each belongs to. */
export function rulesFor(
  programs: Programs,
  type: RewardAssetRule['type'],
  { assetType, assetId, subAssetId, anyPart }: Rewarded,
): Found[] {
  const fits = (rule: RewardAssetRule) =>
    rule.type === type &&
    rule[`${type}AssetType`] === assetType &&
    rule.selectedAssetId === assetId &&
    (anyPart || !rule.selectedSubAssetId || rule.selectedSubAssetId === subAssetId);
  return programs.flatMap(({ id, rewardProgramAssetConfigs }) =>
    (rewardProgramAssetConfigs ?? []).filter(fits).map((rule) => ({ ...rule, rewardProgramId: id })),
  );
}

export type Answers = readonly { id: string; value: unknown }[];

/** What people have typed as a number: "3 people" are 3. NaN where there is none. */
export const typedNumber = (answers: Answers | null | undefined, fieldId: string | null): number =>
  parseFloat(String(answers?.find(({ id }) => id === fieldId)?.value));

/** NaN where the rule goes by an answer that wasn't given. */
export const earnedBy = (rule: RewardAssetRule, times?: number | null, answers?: Answers | null): number =>
  rule.formFeildMultiplerId ? typedNumber(answers, rule.formFeildMultiplerId) : (rule.earns ?? 0) * (times || 1);

/** What a claim takes off the balance. `cost` is its own for everything that is claimed at once, if it has one. */
export const claimCost = ({ requiredStamps }: Pick<RewardProgramRecord, 'requiredStamps'>, cost?: number | null): number =>
  cost || requiredStamps || 0;

/** Whether a balance covers a claim. */
export function isClaimable(programs: Programs, programId: string | null, balances: RewardTalliesRecord, cost?: number | null): boolean {
  const program = programs.find(({ id }) => id === programId);
  return !!program && claimCost(program, cost) <= (balances[program.id] ?? 0);
}

/** The same for so many things: a counter's own cost counts for each of them, too. */
const costOfAll = (program: RewardProgramRecord, each: number | null | undefined, quantity?: number | null): number =>
  claimCost(program, each) * (quantity || 1);

/** Where neither the thing nor the counter says what it costs, nobody gets it for nothing. */
function canPay(programs: Programs, programId: string, balances: RewardTalliesRecord, each?: number | null, quantity?: number | null) {
  const program = programs.find(({ id }) => id === programId);
  const hasCost = typeof each === 'number' || !!program?.requiredStamps;
  return !!program && hasCost && isClaimable(programs, programId, balances, costOfAll(program, each, quantity));
}

/** The rules by which somebody can pay for so many of a thing. */
export const claimersFor = (programs: Programs, thing: Rewarded, balances: RewardTalliesRecord, quantity?: number | null): Found[] =>
  rulesFor(programs, 'claimer', thing).filter((rule) => canPay(programs, rule.rewardProgramId, balances, rule.claimCost, quantity));

/** What a product or a bookable says about paying for it. */
export interface Claimable {
  rewardPrograms?: readonly string[] | null;
  rewardClaimable?: boolean | null;
  rewardCost?: number | null;
  rewardPercentageDiscount?: number | null;
}

export interface Claim {
  programId: string;
  /** For all that are claimed at once. */
  cost: number;
  /** In percent. */
  discount: number;
  rule: RewardAssetRule | null;
}

/**
 * The reward that pays for this quantity: the last rule that the balances cover, or the last of the product's own programs, which uses
 * the rule's cost and discount.
 */
export function claimFor(programs: Programs, thing: Rewarded, its: Claimable, balances: RewardTalliesRecord, quantity = 1): Claim | null {
  const rule = claimersFor(programs, thing, balances, quantity).at(-1) ?? null;
  const [each, discount] = rule ? [rule.claimCost, rule.claimDiscount] : [its.rewardCost, its.rewardPercentageDiscount];
  const own = its.rewardClaimable ? its.rewardPrograms?.findLast((id) => canPay(programs, id, balances, each, quantity)) : null;
  const program = programs.find(({ id }) => id === (own ?? rule?.rewardProgramId));
  if (!program) return null;
  return { programId: program.id, cost: costOfAll(program, each, quantity), discount: discount || program.discountOnClaim, rule };
}

/** The same for one program only. */
export const claimBy = (
  programs: Programs,
  programId: unknown,
  thing: Rewarded,
  its: Claimable,
  balances: RewardTalliesRecord,
  quantity = 1,
): Claim | null =>
  [programs, programs.filter(({ id }) => id === programId)]
    .map((some) => claimFor(some, thing, its, balances, quantity))
    .find((claim) => claim?.programId === programId) ?? null;

export const holds = ({ lowerNumber, upperNumber }: RewardLevel, balance: number): boolean =>
  (lowerNumber ?? 0) <= balance && balance <= (upperNumber ?? 0);

/** The name of the level that a balance has reached. */
export const levelAt = (levels: readonly RewardLevel[] | null | undefined, balance: number): string =>
  levels?.findLast((level) => holds(level, balance))?.name ?? '';

/** "1 point", "2 points" */
export const unitOf = ({ rewardUnit, rewardUnitPlural }: Pick<RewardProgramRecord, 'rewardUnit' | 'rewardUnitPlural'>, number: number) =>
  number > 1 ? rewardUnitPlural || `${rewardUnit}s` : rewardUnit;

/** More than anybody wants to read. */
const mostLevels = 500;

/** How many levels like this one it takes up to a balance; 0 where that makes no sense. */
export function levelCount({ lowerNumber, upperNumber }: RewardLevel, upTo: number | null): number {
  const range = (upperNumber ?? 0) - (lowerNumber ?? 0);
  const count = range > 0 ? Math.floor((upTo ?? 0) / range) : 0;
  return count > 0 && count <= mostLevels ? count : 0;
}

/** Levels like this one, each above the last. Their names and descriptions can tell their place and their limits. */
export function levelSeries(first: RewardLevel, upTo: number | null, icon: () => string | null): RewardLevel[] {
  const [lower, upper] = [first.lowerNumber ?? 0, first.upperNumber ?? 0];
  return Array.from({ length: levelCount(first, upTo) }, (_, i) => {
    const from = lower + (upper - lower) * i;
    const [lowerNumber, upperNumber] = [from > 0 ? from + 1 : from, upper + (upper - lower) * i];
    const filled = (text: string | null) =>
      text &&
      text
        .replace('#index', `${i + 1}`)
        .replace('#upperNumber', `${upperNumber}`)
        .replace('#lowerNumber', `${lowerNumber}`);
    return { ...first, lowerNumber, upperNumber, icon: icon(), name: filled(first.name), description: filled(first.description) };
  });
}

const earned: Record<RewardAssetType, string> = {
  product: 'On purchasing',
  bookable: 'On booking',
  subscribable: 'On subscription payment for',
  form: 'On submitting form',
  content: 'On clicking cta for content',
  'note collection': 'On completing note in note collection',
  sequence: 'On completing sequence',
};
const claimed: Data = { product: earned.product, bookable: earned.bookable };

/** A rule in words, as 'On booking "Yoga (Monday)" earn 2 points'. */
export function ruleText(rule: RewardAssetRule, unit: (number: number) => string | null): string {
  const { type, selectedAssetName, selectedSubAssetId, selectedSubAssetName } = rule;
  const asset = `"${selectedAssetName}${selectedSubAssetId ? ` (${selectedSubAssetName})` : ''}"`;
  const [isFree, less] = [(rule.claimDiscount ?? 0) >= 100, `for a ${rule.claimDiscount}% discount`];
  const [action, gain] =
    type === 'earner'
      ? [earned[rule.earnerAssetType!], `earn ${rule.earns ?? 0} ${unit(rule.earns ?? 0)}`]
      : [claimed[rule.claimerAssetType!], `use ${rule.claimCost} ${unit(rule.claimCost ?? 0)} ${isFree ? 'to pay nothing' : less}`];
  return [action, asset, gain].filter(Boolean).join(' ').trim();
}

/** How many rules each program has about a thing. */
export function rulesAbout(programs: Programs, assetId: string) {
  return programs
    .map(({ id, name, rewardProgramAssetConfigs }) => {
      const rules = (rewardProgramAssetConfigs ?? []).filter(({ selectedAssetId }) => selectedAssetId === assetId);
      const count = (type: RewardAssetRule['type']) => rules.filter((rule) => rule.type === type).length;
      return { programId: id, programName: name, rcs: count('claimer'), res: count('earner') };
    })
    .filter(({ rcs, res }) => rcs + res > 0);
}
