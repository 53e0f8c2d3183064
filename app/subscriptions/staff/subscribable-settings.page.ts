/*
 * Edits the one settings record that all subscriptions share: the steps a payment goes through and
 * the switch for pausing everybody. The record's path is split once into collection and id, and
 * the draft is bound to that fixed id. The tabs list the rows, and the form takes its rules from
 * them. A live look at the Stripe hooks decides whether the first of the status rows is shown.
 */
import { Component, inject } from '@angular/core';
import { form } from '@angular/forms/signals';
import { stripeHooksPath } from '#domain/integrations';
import { splitPath } from '#domain/paths';
import { type SubscriptionSettings, newSubscriptionSettings, subscriptionSettingsPath } from '#domain/subscriptions';
import { live } from '../../core/live';
import { draft } from '../../kit/draft';
import type { Help } from '../../kit/editor-help.modal';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { type EditorTab, rulesOf } from '../../kit/field-rows';
import { DATABASE } from '../../platform/hosts';
import { statusRows } from '../../statuses/status-steps';

/**
 * The index signature lets the generic rows and form address fields by any string key, beside the
 * declared settings.
 */
type Settings = SubscriptionSettings & Record<string, unknown>;

/**
 * Runs once when the module loads. The path is a constant, so the result is the same for each
 * visit.
 */
const { collection, id } = splitPath(subscriptionSettingsPath);
const help: Help = { paragraphs: [], lessons: 'subscribables' };
const pauseHelp =
  'You can manually pause all subscriptions from the Stripe console. If you do you can toggle all pause here to show users that their ' +
  "subscription is currently paused. Don't forget to turn all pause off when you restart subscriptions from the Stripe console.";

/** The steps that payments of subscriptions go through, and whether everybody's payments rest. */
@Component({
  selector: 'subscribable-settings',
  imports: [EditorPageComponent],
  template: `
    <app-editor-page
      heading="Subscription settings"
      listRoute="/controls/settings"
      [draft]="draft"
      [form]="form"
      [help]="help"
      [texts]="{ added: '', saved: 'Saved settings' }"
      [tabs]="tabs"
    />
  `,
})
export class SubscribableSettings {
  private readonly database = inject(DATABASE);
  /** Until the card service tells of payments, there are none to move through steps. */
  private readonly activeHooks = live(() => this.database.collection(stripeHooksPath), []);
  /**
   * Gives several rows for one field. The last text is the warning for a list of statuses that is
   * empty.
   */
  private readonly steps = statusRows<Settings>(
    'subscriptionPaymentStatus',
    'Payment statuses',
    'No statuses. This will cause failure. Rectify immediately.',
  );
  /**
   * The first status row gets a condition of its own and the rest follow as they came. With no
   * hooks stored, or while they load, the list is empty and that row stays hidden. At least one
   * status row has to exist for this.
   */
  protected readonly tabs: readonly EditorTab<Settings>[] = [
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        { ...this.steps[0]!, when: () => this.activeHooks().length > 0 },
        ...this.steps.slice(1),
        { label: 'Settings', control: 'heading' },
        { label: 'All pause', key: 'allPaused', control: 'toggle', help: pauseHelp },
      ],
    },
  ];
  protected readonly draft = draft<Settings>({
    collection,
    // Never empty, so this page edits the existing record and has no adding, which is why its text
    // for "added" is blank.
    id: () => id,
    fresh: newSubscriptionSettings,
    changeType: 'subscribableSettings',
    settings: true,
    elementIds: true,
  });
  /**
   * Reads draft and tabs while the class is being built, so it has to stay below both.
   */
  protected readonly form = form(this.draft.record, rulesOf(this.tabs));
  protected readonly help = help;
}
