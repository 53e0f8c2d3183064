/*
 * Edits one automation, stored or new, through the shared editor page. The draft holds the record,
 * and the tabs, the form rules and the warnings all read from it, so an edit shows in each of them
 * before it is saved. The fields depend on their order: the draft comes before the tabs, which
 * take its record, and the tabs before the form, which takes its rules from them. Opened from a
 * bookable, a new automation starts out filled in for it and goes back there.
 */
import { Component, computed, effect, inject, input, untracked } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { Router } from '@angular/router';
import {
  type AutoprocessorRecord,
  type TriggerAsset,
  autoprocessorsPath,
  autoreminder,
  newAutoprocessor,
  startsItself,
  whyNeverStarts,
} from '#domain/automations';
import type { BookableRecord } from '#domain/bookables';
import { features } from '#domain/collections';
import { type Sending, sendingPath } from '#domain/integrations';
import { asTitle } from '#domain/users';
import { live } from '../core/live';
import { draft } from '../kit/draft';
import { EditorPageComponent } from '../kit/editor-page.component';
import { type Choice, rulesOf } from '../kit/field-rows';
import { recordChoices } from '../kit/record-choices';
import { DATABASE } from '../platform/hosts';
import { automationTabs, narrowing } from './automation-tabs';
import { automationHelp, automationsRoute } from './help';

/** What starts a series of steps for a member, what they are, and what ends them. A bookable's editor opens it for its reminders. */
@Component({
  selector: 'app-autoprocess-crud',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Automation"
      [listRoute]="listRoute()"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: 'Added autoprocess', saved: 'Saved autoprocess' }"
      [tabs]="tabs"
    />
  `,
})
export class AutoprocessCrudPage {
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  readonly apid = input<string>();
  readonly marker = input<string>();
  readonly bookableId = input<string>();
  /**
   * Needs both the marker and the bookable. With only one of them this is null, and the page
   * behaves as if opened from the list.
   */
  private readonly launchedByBookable = computed(() => (this.marker() && this.bookableId()) || null);
  protected readonly help = automationHelp;
  /**
   * Goes back to the bookable that opened it, or else to the list with the same marker, so that
   * people find the rules they came from.
   */
  protected readonly listRoute = computed(() =>
    this.launchedByBookable()
      ? `/bookables/manager/${this.launchedByBookable()}`
      : this.router.createUrlTree([automationsRoute], { queryParams: { marker: this.marker() } }).toString(),
  );

  protected readonly draft = draft<AutoprocessorRecord>({
    collection: autoprocessorsPath,
    id: this.apid,
    // With an id nothing is filled in, as the stored record has its own values. Without one, the
    // autoreminder marker and a bookable "b1" give the trigger 'booking' and the filter "b1".
    fresh: () =>
      newAutoprocessor(
        this.apid()
          ? {}
          : {
              marker: this.marker() ?? null,
              triggerTypes: this.marker() === autoreminder ? ['booking'] : [],
              triggerFilterIds: this.launchedByBookable() ? [this.launchedByBookable()!] : [],
            },
      ),
    changeType: autoprocessorsPath,
    elementIds: true,
  });

  /**
   * One list for each kind of asset, under the names that narrowing() returns, so that its result
   * can pick among them.
   */
  private readonly assets: Record<TriggerAsset, () => Choice[] | null> = {
    order: recordChoices(features.products.items),
    booking: recordChoices(features.bookables.items),
    subscribe: recordChoices(features.subscribables.items),
    // What entity forms keep is never submitted
    form: recordChoices(features.forms.items, undefined, ({ type }) => type !== 'object'),
    segment: recordChoices(features.segments.items),
  };
  private readonly rules = recordChoices({ path: autoprocessorsPath, name: 'name' });
  /**
   * Whole records, unlike the choices above, because finding out whether an automation starts
   * itself takes more than names.
   */
  private readonly stored = live(() => this.database.collection<AutoprocessorRecord>(autoprocessorsPath), []);

  private readonly sending = live(() => this.database.doc<Sending>(sendingPath));

  protected readonly tabs = automationTabs({
    record: this.draft.record,
    ofBookable: () => !!this.launchedByBookable(),
    longestText: () => this.sending()?.longestText,
    assets: () => this.assetsOf(() => true),
    // What was chosen for another trigger still counts, so people have to see it
    filters: () => {
      // With the trigger 'order' and the id of a form still among the filters, this offers all
      // products and that one form, but no other forms.
      const { triggerTypes, triggerFilterIds } = this.draft.record();
      const offered = narrowing(triggerTypes);
      return this.assetsOf((asset, id) => offered.includes(asset) || triggerFilterIds.includes(id));
    },
    rules: () => {
      // Null is passed on as it is. "None" has the value null, which lets people take a follower
      // away again.
      const rules = this.rules();
      return rules && [...titled(rules), { value: null, label: 'None' }];
    },
    startsItself: () => {
      // Judges the automation as edited, not as stored. The stored one with the same id is left
      // out, or both states would be in the list.
      const rule = { ...this.draft.record(), id: this.draft.id() };
      return startsItself(rule, [rule, ...this.stored().filter(({ id }) => id !== rule.id)]);
    },
    // Gets the ids for a kind of asset, or null where there is no list yet, so that a missing list
    // can be told from an empty one.
    whyNeverStarts: () => whyNeverStarts(this.draft.record(), (asset) => this.assets[asset]()?.map(({ value }) => value) ?? null),
  });

  protected readonly form = form(this.draft.record, (path) => {
    rulesOf(this.tabs)(path);
    // A stored one may do without: it rests then
    validate(path.name, ({ value }) => this.needs('Name', value()));
    validate(path.triggerTypes, ({ value }) => this.needs('Trigger type', value()));
    validate(path.processTemplates, ({ value }) => this.needs('A process', value()));
  });

  /**
   * Loaded only for a new automation that a bookable has opened, as nothing but the suggested name
   * below needs it.
   */
  private readonly bookable = live(() => {
    const path = `${features.bookables.items.path}/${this.launchedByBookable()}`;
    return this.launchedByBookable() && this.draft.state() === 'new' ? this.database.doc<BookableRecord>(path) : null;
  });

  constructor() {
    // Suggests a name once the bookable is there: "Yoga" gives "Yoga autoreminder". A name that
    // somebody has typed meanwhile stays. Only the bookable is tracked, so emptying the name later
    // does not bring the suggestion back at once.
    effect(() => {
      const name = this.bookable()?.name;
      if (name) untracked(() => this.draft.record.update((rule) => ({ ...rule, name: rule.name || `${name} autoreminder` })));
    });
  }

  private needs(label: string, value: { length: number } | null) {
    // Serves texts and lists alike, since both have a length: null, an empty name and an empty
    // list all count as missing.
    return this.draft.state() === 'new' && !value?.length ? { kind: 'needed', message: `${label} is missing` } : null;
  }

  private assetsOf(fits: (asset: TriggerAsset, id: string) => boolean): Choice[] | null {
    const found: Choice[] = [];
    for (const [asset, choices] of Object.entries(this.assets)) {
      const all = choices();
      // One missing list makes the whole result null, so that nobody takes a part of the choices
      // for all of them.
      if (!all) return null;
      found.push(...all.filter(({ value }) => fits(asset as TriggerAsset, value as string)));
    }
    return titled(found);
  }
}

/**
 * Copies each choice, so the lists that these came from keep their own labels.
 */
const titled = (choices: readonly Choice[]) => choices.map((choice) => ({ ...choice, label: asTitle(choice.label) }));
