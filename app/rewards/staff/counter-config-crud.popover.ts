/*
 * Describes how one earning or claiming rule is edited, and holds the modal for it. `ruleKind`
 * gives an editor what it needs to create, name and check rules, and opens the modal. For a new
 * rule the modal goes step by step: the type decides which records are loaded, the chosen record
 * decides which parts and number fields are offered, and the amounts come last. For a rule that
 * exists, only the amounts can be changed, and no records are loaded.
 */
import { Component, computed, inject, input } from '@angular/core';
import { type CollectionFeature, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { newElementId } from '#domain/element-ids';
import { type RewardAssetRule, type RewardAssetType, newRule, ruleText } from '#domain/rewards';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import type { ElementDraft } from '../../kit/element-draft';
import { ElementModalComponent } from '../../kit/element-modal.component';
import type { Choice, Choices, ElementKind, FieldRow } from '../../kit/field-rows';
import { DATABASE } from '../../platform/hosts';

type Row = FieldRow<RewardAssetRule>;
type RuleType = RewardAssetRule['type'];

/**
 * The order of the keys counts: the ones in `forEverybody` have to stand first, as the modal skips
 * that many to find the rest.
 */
const sources: Record<RewardAssetType, CollectionFeature> = {
  bookable: features.bookables,
  product: features.products,
  subscribable: features.subscribables,
  form: features.forms,
  content: features.pages,
  'note collection': features.notebooks,
  sequence: features.sequences,
};
const forEverybody: RewardAssetType[] = ['bookable', 'product'];

/** How often something earns, where staff might expect something else. */
const howOften: Partial<Record<RewardAssetType, string>> = {
  content: 'Each press counts, so members decide what they get.',
  'note collection': 'A note earns once, when it is ticked off and something is written in it.',
};

/**
 * Shared by new and existing rules, so both offer the same amounts. Types without an entry in
 * `howOften`, or no type yet, get no help text.
 */
const amounts = (type: RuleType, about: RewardAssetType | null): readonly Row[] =>
  type === 'earner'
    ? [{ label: 'Earns', key: 'earns', control: 'number', help: howOften[about!] }]
    : [
        { label: 'Claim cost', key: 'claimCost', control: 'number' },
        { label: 'Claim discount (%)', key: 'claimDiscount', control: 'number' },
      ];

/**
 * Spread into the changes when the type or the record changes, because a part or form field
 * belongs to the former record and would otherwise stay in the rule.
 */
const noPart = { selectedSubAssetId: null, selectedSubAssetName: null, formFeildMultiplerId: null };

interface Offered {
  /** What was chosen by now. */
  about: RewardAssetType | null;
  types: Choices;
  /**
   * Null while they load, which differs from an empty list: only the latter makes the modal say
   * that none are available.
   */
  assets: readonly Choice[] | null;
  parts: readonly Choice[];
  fields: readonly Choice[];
}

/**
 * The rule stores the name beside the id, so that it can be shown later without loading the
 * record. Null if the list isn't there or doesn't hold the id.
 */
const labelOf = (choices: readonly Choice[] | null, id: string | null) => choices?.find(({ value }) => value === id)?.label ?? null;
/**
 * The added choice has the value null, so picking it clears the field again.
 */
const orNone = (choices: readonly Choice[], label: string) => [{ value: null, label }, ...choices];

/** What a new rule is about, as far as there is anything to choose. */
const ruleRows = (type: RuleType, { about, types, assets, parts, fields }: Offered): readonly Row[] => [
  {
    label: 'Type',
    key: 'earnerAssetType',
    control: 'choice',
    choices: types,
    required: true,
    // The claimer's type follows the earner's, whichever kind of rule it is. The record chosen
    // before belongs to another collection now, so it goes, with its name and parts.
    also: ({ earnerAssetType }) => ({ claimerAssetType: earnerAssetType, selectedAssetId: null, selectedAssetName: null, ...noPart }),
  },
  {
    label: 'For',
    key: 'selectedAssetId',
    control: 'choice',
    search: true,
    choices: () => assets,
    required: true,
    when: ({ earnerAssetType }) => !!earnerAssetType,
    // `assets` is the list from when these rows were built. The modal builds them anew once the
    // records arrive, so the name can be found by the time somebody chooses.
    also: ({ selectedAssetId }) => ({ selectedAssetName: labelOf(assets, selectedAssetId), ...noPart }),
  },
  {
    label: 'Form field multiplier',
    key: 'formFeildMultiplerId',
    control: 'choice',
    choices: orNone(fields, 'None'),
    help: 'Members earn the number that they answer here. It has no limit, so they decide what they get.',
    when: () => fields.length > 0,
  },
  {
    label: 'Only',
    key: 'selectedSubAssetId',
    control: 'choice',
    choices: orNone(parts, 'All'),
    help: 'Select to limit reward applicability.',
    when: () => parts.length > 0,
    // `All` has the value null, which isn't among the parts, so the name becomes null along with
    // the id.
    also: ({ selectedSubAssetId }) => ({ selectedSubAssetName: labelOf(parts, selectedSubAssetId) }),
  },
  ...amounts(type, about).map((row) => ({ ...row, when: ({ selectedAssetId }: RewardAssetRule) => !!selectedAssetId })),
];

/**
 * Null means that the rule is fine. Missing amounts count as 0 and pass.
 */
function problem({ type, earns, claimCost, claimDiscount }: RewardAssetRule): string | null {
  if (type === 'earner') return (earns ?? 0) < 0 ? 'Nobody can earn less than 0' : null;
  if ((claimCost ?? 0) < 0) return "A claim can't cost less than 0";
  // Both ends are allowed: 0 and 100 pass, -1 and 101 don't.
  return (claimDiscount ?? 0) < 0 || (claimDiscount ?? 0) > 100 ? 'A discount lies between 0 and 100 %' : null;
}

/** The rules by which members earn a counter's units, or by which they can pay with them. `own` is what else the counter has against one. */
export const ruleKind = (
  type: RuleType,
  unit: (number: number) => string,
  own?: (rule: RewardAssetRule) => string | null,
): ElementKind<RewardAssetRule> => ({
  name: type === 'earner' ? 'Earner' : 'Claimer',
  // The element id is spread last, so it wins over an id that the new rule may bring.
  fresh: () => ({ ...newRule(type), ...newElementId() }),
  title: (rule) => ruleText(rule, unit),
  // The checks for any rule come first; the counter's own are asked only when those find nothing.
  problem: (rule) => problem(rule) ?? own?.(rule) ?? null,
  rows: ruleRows(type, { about: null, types: [], assets: [], parts: [], fields: [] }),
  // The class is declared further down, so it may only be touched when this is called, not while
  // the module loads.
  modal: () => Promise.resolve(CounterConfigCrudPopover),
});

/** A new rule, or other amounts for one that there is. */
@Component({
  selector: 'counter-config-crud',
  imports: [ElementModalComponent],
  template: `
    <app-element-modal [element]="element()" [rows]="rows()">
      @if (element().isNew && rule().earnerAssetType && assets()?.length === 0) {
        <p class="muted">No available {{ rule().earnerAssetType }}s</p>
      }
    </app-element-modal>
  `,
  styles: `
    app-element-modal {
      display: contents;
    }
    p {
      margin-inline: var(--space-16);
    }
  `,
})
class CounterConfigCrudPopover {
  private readonly database = inject(DATABASE);
  /**
   * Asked once, when the modal is created; what it gives then holds for as long as the modal is
   * open.
   */
  private readonly developer = inject(AuthService).developer();
  readonly element = input.required<ElementDraft<RewardAssetRule>>();

  protected readonly rule = computed(() => this.element().record());
  /**
   * Undefined for a rule that exists, and for a new one until its type is chosen. `records` then
   * asks for nothing.
   */
  private readonly source = computed(() => (this.element().isNew ? sources[this.rule().earnerAssetType!] : undefined));
  private readonly records = live(() => (this.source() ? this.database.collection(this.source()!.items.path) : null), []);

  protected readonly assets = computed((): readonly Choice[] | null => {
    if (this.records.loading()) return null;
    const name = this.source()?.items.name ?? 'name';
    // Of the forms, those with an `object` are left out; other types keep all their records.
    const found = this.records().filter(({ object }) => this.rule().earnerAssetType !== 'form' || !object);
    // The label is read from whichever field the feature names. Records without one are sorted in
    // as `unnamed`.
    return found.map(({ id, [name]: label }) => ({ value: id, label: label || 'unnamed' })).sort((a, b) => a.label.localeCompare(b.label));
  });
  private readonly asset = computed(() => this.records().find(({ id }) => id === this.rule().selectedAssetId));

  private readonly parts = computed((): Choice[] => {
    // The options sit under a key made from the record's own type: an `event` has them in
    // `eventOptions`. With no record chosen the empty object leaves all three undefined.
    const { type, ctas, [`${type}Options`]: options } = this.asset() ?? {};
    // Entries without an id are dropped, since a rule could not point to them.
    const choices = (list: Data[] | null | undefined, name: string) =>
      (list ?? []).filter(({ id }) => id).map(({ id, [name]: label }) => ({ value: id, label: label || 'unnamed' }));
    if (this.rule().earnerAssetType === 'content') return choices(ctas, 'cta');
    // Only these two kinds of bookable offer parts. An empty list hides the row for them.
    const hasParts = this.rule().earnerAssetType === 'bookable' && ['event', 'ongoing'].includes(type);
    return hasParts ? choices(options?.bookableItems, 'name') : [];
  });
  /**
   * Multiplying makes sense only for earning by a form, and only number inputs qualify. A field
   * named `Guests` is labelled `Guests (input_number)`.
   */
  private readonly fields = computed((): Choice[] => {
    if (this.rule().earnerAssetType !== 'form' || this.rule().type !== 'earner') return [];
    const numbers: Data[] = (this.asset()?.['items'] ?? []).filter(({ type }: Data) => type === 'input_number');
    return numbers.map(({ id, name, type }) => ({ value: id, label: `${name} (${type})` }));
  });

  protected readonly rows = computed((): readonly Row[] => {
    const { type, earnerAssetType: about } = this.rule();
    // What an existing rule is about is only shown, from the names stored in it. The amounts are
    // the rows that can still be edited.
    if (!this.element().isNew) {
      return [
        { label: 'Type', control: 'reading', text: ({ earnerAssetType }) => earnerAssetType },
        { label: 'For', control: 'reading', text: ({ selectedAssetName }) => selectedAssetName },
        {
          label: 'Only',
          control: 'reading',
          text: ({ selectedSubAssetName }) => selectedSubAssetName,
          when: (its) => !!its.selectedSubAssetId,
        },
        {
          label: 'Form field multiplier',
          control: 'reading',
          text: () => 'Members decide what they get',
          when: (its) => !!its.formFeildMultiplerId,
        },
        ...amounts(type, about),
      ];
    }
    // A claimer offers `bookable` and `product`, and so does an earner for anybody but developers.
    // For them the slice from 2 on adds the other five keys of `sources`, without repeating the
    // first two.
    const words = [...forEverybody, ...(type === 'earner' && this.developer ? Object.keys(sources).slice(forEverybody.length) : [])];
    const types = words.map((value) => ({ value, label: value }));
    return ruleRows(type, { about, types, assets: this.assets(), parts: this.parts(), fields: this.fields() });
  });
}
