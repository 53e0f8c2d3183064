/*
 * Edits one subscribable, or adds one when the route gives no id. The draft holds the record, the
 * tabs describe its fields, and the form takes its rules from those same tabs plus two of its own.
 * Adding passes canBePaid first, then makes the product and plan at the card provider, with the
 * overlay kept busy meanwhile. From then on amount and interval are locked, and new prices come as
 * plans, once the single price has been converted to a list. The fields build on each other in
 * order: draft, then tabs, then form.
 */
import { Component, inject, input, signal, viewChild } from '@angular/core';
import { form, validate } from '@angular/forms/signals';
import { addressOf, features } from '#domain/collections';
import { type SubscribablePlan, type SubscribableRecord, newSubscribable, planOf } from '#domain/subscriptions';
import { asTitle } from '#domain/users';
import { AuthService } from '../../core/auth.service';
import { GroupsService } from '../../core/groups.service';
import { LocationService } from '../../core/location.service';
import { moneyWriter } from '../../core/money';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { itemDraft } from '../../kit/collections/item-draft';
import { EditorPageComponent } from '../../kit/editor-page.component';
import { EditorToolsComponent } from '../../kit/editor-tools.component';
import { EmptyComponent } from '../../kit/empty.component';
import { type EditorTab, orNone, rulesOf, unused } from '../../kit/field-rows';
import { groupChoices } from '../../kit/group-choices';
import { ListRowComponent } from '../../kit/list-row.component';
import { recordChoices } from '../../kit/record-choices';
import { Overlays } from '../../platform/overlays/overlays.service';
import { intervals, planKind } from './plan-kind';
import { providerPlans } from './provider-plans';
import { subscribableCollections } from './subscribable-collections';
import { help } from './subscribable-help';

/** Adds, edits and deletes what members subscribe to, with its prices. */
@Component({
  selector: 'subscribable-crud',
  imports: [EditorPageComponent, EditorToolsComponent, EmptyComponent, ListRowComponent],
  template: `
    @let id = draft.id();
    <app-editor-page
      heading="Subscribable"
      [listRoute]="draft.listRoute()"
      [draft]="editor"
      [form]="form"
      [texts]="{ added: 'Added subscribable', saved: 'Saved subscribable' }"
      [help]="help"
      [beforeSave]="canBePaid"
      [tabs]="tabs"
      [(tab)]="segment"
    >
      <app-editor-tools
        slot="fixed"
        type="subscribable"
        [feature]="draft.record()"
        [route]="id && addressOf(features.subscribables.items, id)"
      />
      @if (segment() === 'pricing') {
        @if (!id) {
          <app-empty icon="pricetags-outline" heading="One price so far" line="Add the subscribable first, then it can get more plans." />
        } @else if (!draft.record().plans) {
          <div class="list">
            <app-list-row
              opens
              icon="pricetags-outline"
              heading="Press here to convert to advanced pricing."
              line="Then it can have several plans, and stays that way."
              (press)="convertToAdvanced()"
            />
          </div>
        }
      }
    </app-editor-page>
  `,
})
export class SubscribableCrud {
  protected readonly money = moneyWriter();
  private readonly auth = inject(AuthService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly locations = inject(LocationService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  /**
   * One instance for the life of the page, because it remembers what it has made. If storing fails
   * after the provider has answered, the next try with the same details reuses that product and
   * plan. If the amount was changed from 10 to 12 in between, the product is reused but a new plan
   * is made.
   */
  private readonly provider = providerPlans();
  /**
   * Undefined when a new subscribable is being added.
   */
  readonly sid = input<string>();
  /**
   * Templates reach only members of the class, so these imports are repeated as fields.
   */
  protected readonly addressOf = addressOf;
  protected readonly features = features;
  protected readonly help = help;

  /** The id of a new one that may be stored by now, though the answer was lost. */
  private readonly tried = signal<string | undefined>(undefined);
  /**
   * Required queries throw when read before the view exists. It is read only in convertToAdvanced,
   * which a press in that view starts.
   */
  private readonly page = viewChild.required(EditorPageComponent);
  protected readonly segment = signal('details');
  protected readonly draft = itemDraft<SubscribableRecord>(subscribableCollections, {
    // Passed as a function, so the input is read when the draft asks for it and not while the
    // class is being built, when it isn't set yet.
    id: () => this.sid(),
    // The place is put over the defaults, so a new subscribable starts at the location known for
    // whoever adds it.
    fresh: () => ({ ...newSubscribable(), availableAt: this.auth.knownLocation() }),
    changeType: 'subscribables',
    elementIds: true,
    made: (subscribable) => {
      // Noted before the provider is called, so the id is known to the name check even when this
      // or a later step fails.
      this.tried.set(subscribable.id);
      // The product and plan ids come back as a partial record, for the draft to store with the
      // rest.
      return this.provider.forNew(subscribable);
    },
  });
  /** Nobody changes a price while the card provider is told of it. */
  protected readonly editor = { ...this.draft, add: () => this.overlays.busy(() => this.draft.add()) };
  /**
   * Tells adding from editing throughout this class: it locks amount and interval, shows the
   * archive toggle, and skips the checks that matter only for a new one.
   */
  private readonly isStored = () => !!this.draft.id();
  /**
   * True when the record names a location that can't be found any more. While locations load none
   * can be found, so without the loading check each place would look deleted for a moment. A
   * record with no place is not affected.
   */
  private readonly isPlaceGone = () => {
    const { availableAt } = this.draft.record();
    return !!availableAt && !this.locations.loading() && !this.locations.returnLocationObjectFromId(availableAt);
  };

  /**
   * Drives both the page and the form rules. Conditions such as locked, when and choices are
   * functions, so they follow the signals they read, for example when a new record gets its id.
   */
  protected readonly tabs: readonly EditorTab<SubscribableRecord>[] = [
    {
      value: 'details',
      label: 'Details',
      rows: [
        { label: 'Title', key: 'title', control: 'text', required: true },
        {
          label: 'Amount',
          key: 'amount',
          control: 'number',
          required: true,
          locked: this.isStored,
          help: 'Once it is added, the amount and the interval stay as they are. For a new price, add another plan under "Plans", and archive the old one.',
        },
        { label: 'Interval', key: 'interval', control: 'choice', choices: intervals, locked: this.isStored },
        {
          label: 'Tax',
          key: 'gst',
          control: 'choice',
          choices: [
            { value: 'inclusive', label: 'Inclusive' },
            { value: 'notApplicable', label: 'Not applicable' },
          ],
          // Only developers see this row.
          when: () => this.auth.developer(),
        },
        { label: 'Description', key: 'description', control: 'textarea' },
        {
          label: 'Available at',
          key: 'availableAt',
          control: 'choice',
          // A deleted location is added as an extra choice, with the stored id as its value.
          // Otherwise the field would hold a value that none of its choices explains.
          choices: () => [
            ...this.locations.locations().map(({ id, name, currency }) => ({ value: id, label: `${asTitle(name)} (${currency})` })),
            ...(this.isPlaceGone() ? [{ value: this.draft.record().availableAt, label: 'A deleted location: nobody can join' }] : []),
          ],
          // With a single location there is nothing to choose, so the row is hidden. It appears
          // with two or more, and also with one when the stored place is gone, so that staff can
          // pick another.
          when: () => this.locations.locations().length > 1 || this.isPlaceGone(),
          help: 'Its currency and tax are for new members. Present ones go on paying as before, with the tax of the place that sold it to them.',
        },
        { label: 'Icon', key: 'icon', control: 'icon' },
        { label: 'Image', key: 'image', control: 'image' },
        {
          label: 'Add to segment',
          key: 'addToGroup',
          control: 'choice',
          choices: orNone(recordChoices(features.segments.items)),
          help: 'Who subscribes from now on joins it. Present subscribers stay where they are until you use the "User grouper".',
        },
      ],
    },
    {
      value: 'pricing',
      label: 'Plans',
      rows: [
        {
          label: 'Plans',
          key: 'plans',
          control: 'list',
          of: planKind(
            groupChoices(),
            (plan) => this.createPlan(plan),
            (price) => this.money(price, this.draft.record()),
          ),
          // An empty list counts as advanced pricing too; only a record without any list hides
          // this row. The template then offers the conversion instead, if the record is stored.
          when: ({ plans }) => !!plans,
        },
      ],
    },
    {
      value: 'settings',
      label: 'Settings',
      rows: [
        { label: 'Payment title', key: 'subscriptionPaymentTitle', ...unused, control: 'text' },
        { label: 'Payment message', key: 'subscriptionPaymentMessage', ...unused, control: 'textarea' },
        { label: 'Requires delivery', key: 'subscriptionRequresDelivery', control: 'toggle' },
        { label: 'CTA', key: 'cta', control: 'text' },
        { label: 'Link on subscribing', key: 'linkOnSubscribe', control: 'link' },
        { ...this.draft.collectionRow, label: 'Switch collection' },
      ],
    },
    {
      value: 'restrict',
      label: 'Restrict',
      rows: [
        { label: 'Show unsubscribe', key: 'showUnsubscribe', control: 'toggle' },
        { label: 'Archive', key: 'archived', control: 'toggle', when: this.isStored },
      ],
      restrict: ['authStates', 'platforms', 'requiredGroups', 'restrictedGroups'],
    },
  ];
  /**
   * Has to come after draft and tabs, since both are read while the form is built.
   */
  protected readonly form = form(this.draft.record, (subscribable) => {
    rulesOf(this.tabs)(subscribable);
    // A missing amount counts as 1 here, so this rule keeps quiet and leaves it to the row's own
    // "required". 0 and -5 are refused, 0.5 passes.
    validate(subscribable.amount, ({ value }) => ((value() ?? 1) > 0 ? null : { kind: 'amount', message: 'The amount has to be above 0' }));
    // Who subscribes gets into a group of this name
    validate(subscribable.title, ({ value }) => {
      // Only a new one is checked, so a stored title can be changed without this rule. The tried
      // id goes along because a first attempt may already have been stored, and its name would
      // then be in use by this very subscribable.
      const message = this.isStored() ? null : this.groups.nameProblem(value(), this.tried());
      return message ? { kind: 'name', message } : null;
    });
  });

  /**
   * Asked before each save. Stored ones pass without a key, so they can still be edited when
   * Stripe isn't set up; a new one needs the key, because adding it makes a product and plan
   * there.
   */
  protected readonly canBePaid = async () => {
    if (this.isStored() || this.payments.stripeKeyAvailable()) return true;
    const how = 'Please set up to continue adding subscribables. See lesson videos in app controls to learn how.';
    await this.feedback.presentAlert('Error', 'Stripe unavailable', `Stripe is not set up in this app. ${how}`);
    return false;
  };

  private async createPlan(plan: SubscribablePlan): Promise<Partial<SubscribablePlan> | null> {
    // Product and place come from the subscribable, so its plans all hang on one product and use
    // the same location.
    const { availableAt, stripeProductId } = this.draft.record();
    try {
      // Unlike forNew, makePlan remembers nothing: each call makes another plan at the provider.
      // The busy overlay keeps the page from being used until the answer is there.
      return { stripePlanId: await this.overlays.busy(() => this.provider.makePlan(stripeProductId, plan, availableAt)) };
    } catch (failure) {
      // The failure ends here: the message is shown and null returned, so the caller gets no
      // provider id and no exception.
      console.error(failure);
      await this.feedback.presentAlert('Error', null, (failure as Error).message);
      return null;
    }
  }

  protected convertToAdvanced() {
    // The first entry is built from the present single price, so that price carries over into the
    // list. As soon as plans is set, the row for converting disappears and the list of plans takes
    // its place.
    this.draft.record.update((subscribable) => ({ ...subscribable, plans: [planOf(subscribable)] }));
    // Saved at once through the page, not left for staff to confirm, so the save takes the other
    // edits in the draft with it.
    return this.page().save();
  }
}
