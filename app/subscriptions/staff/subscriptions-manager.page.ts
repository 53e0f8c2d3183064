/*
 * Lists a location's subscriptions by status and subscribable, and runs tasks over the whole list:
 * adding people to a group, checking statuses at the card provider, exporting, and opening the
 * plan changeover. Two signals hold the chosen tabs, and the live query is built from them and the
 * location. The rows show the query's result, or what the status check has flagged while the
 * checker is open. The tasks read the query's result and not the rows, so they cover the full list
 * even then.
 */
import { Component, computed, effect, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonList } from '@ionic/angular/ion-list';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { firstValueFrom } from 'rxjs';
import { isRole } from '#domain/roles';
import type { SubscriptionRecord } from '#domain/subscriptions';
import { nameOf } from '#domain/user-records';
import { copyAddress } from '../../core/live-copy';
import { dataExport } from '../../core/data-export';
import { dateWriter } from '../../core/dates';
import { forEverybody } from '../../core/for-everybody';
import { GroupsService } from '../../core/groups.service';
import { live, onScreen } from '../../core/live';
import { PaymentService } from '../../core/payment.service';
import { roleGiver } from '../../core/role-giver';
import { StaffDisplayService } from '../../core/staff-display.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { BadgesComponent } from '../../kit/badges.component';
import { ColumnNamesComponent } from '../../kit/column-names.component';
import type { Help } from '../../kit/editor-help.modal';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { type Tab, TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { SubscribablesService } from '../subscribables.service';
import { SubscriptionsPlanChangeoverToolModal } from './subscriptions-plan-changeover-tool.modal';

const help: Help = { paragraphs: [], lessons: 'subscribables' };
/**
 * Its value means no filter, both for the status and for the subscribable, and the query compares
 * against it.
 */
const all: Tab = { value: 'all', label: 'All' };
/**
 * The values of active and cancelled are statuses as stored in the records. Unpaid isn't one: the
 * query turns it into active with something owed.
 */
const statuses: readonly Tab[] = [
  all,
  { value: 'active', label: 'Active' },
  { value: 'unpaid', label: 'Unpaid' },
  { value: 'cancelled', label: 'Cancelled' },
];

/** What stands below a tab once there is something. */
const none: Record<string, string> = {
  unpaid: 'Whose card can’t pay appears here, until it is paid.',
  cancelled: 'Whoever has cancelled appears here.',
};

/** Who has subscribed at this location, the newest first, and what can be done for all that are listed. */
@Component({
  selector: 'subscriptions-manager',
  imports: [
    BadgesComponent,
    ColumnNamesComponent,
    EmptyComponent,
    IonBadge,
    IonButton,
    IonIcon,
    IonList,
    IonProgressBar,
    ListRowComponent,
    StaffPageComponent,
    TabStripComponent,
  ],
  templateUrl: './subscriptions-manager.page.html',
  styles: `
    .helpers {
      display: flex;
      flex-wrap: wrap;
      gap: 0 var(--space-8);
      margin-bottom: var(--space-8);
    }
    .check {
      margin-bottom: var(--space-12);
    }
    .check header {
      display: flex;
      align-items: center;
      justify-content: space-between;
    }
    .check :is(h2, p) {
      margin: 0;
    }
    ion-badge {
      margin-inline-end: var(--space-12);
    }
    [slot='end'] {
      margin-inline: 0;
      font-size: var(--text-20);
    }
  `,
})
export class SubscriptionsManager {
  protected readonly date = dateWriter();
  protected readonly nameOf = nameOf;
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly groups = inject(GroupsService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly service = inject(SubscribablesService);
  private readonly exportData = dataExport();
  private readonly forEverybody = forEverybody();
  private readonly giveRoles = roleGiver();
  protected readonly router = inject(Router);
  protected readonly help = help;
  protected readonly statuses = statuses;
  /**
   * The inner none is the constant above and not this field. Active and all have no text of their
   * own there and get the general line.
   */
  protected readonly none = computed(() => none[this.status()!] ?? 'Whoever subscribes appears here.');

  /**
   * Active also lists whoever owes something, since an unpaid subscription is stored as active.
   */
  protected readonly status = signal<string | undefined>('active');
  protected readonly subscribable = signal<string | undefined>(all.value);
  /**
   * The tab's value is the subscribable's id, which the query compares with subscribableId. A
   * missing title gives an empty label.
   */
  protected readonly subscribables = computed(() => [
    all,
    ...this.service.subscribables().map(({ id, title }): Tab => ({ value: id, label: title ?? '' })),
  ]);
  /**
   * Undefined under the tab for all, so whatever needs one subscribable has to check for it first.
   */
  protected readonly currentSubscribable = computed(() => this.service.subscribables().find(({ id }) => id === this.subscribable()));
  /** Says which plan somebody is on, where there are several. */
  protected readonly showPlan = computed(() => this.status() === 'active' && !!this.currentSubscribable()?.plans);

  /**
   * With unpaid and a subscribable X chosen, the query asks for this location, status active, an
   * unpaid amount above 0 and subscribableId X, the latest created first. Without a location it
   * gives null instead of a query, so no other location's subscriptions are asked for.
   */
  protected readonly lsubs = live(() => {
    const location = this.display.activeLocationStaffDisplay();
    if (!location) return null;
    const [status, subscribable] = [this.status(), this.subscribable()];
    let query = this.database.collection<SubscriptionRecord>('subscriptions').where('location', '==', location);
    // Each where gives back a query that has to be kept; a call whose result is dropped would
    // filter nothing.
    if (status !== all.value) query = query.where('status', '==', status === 'unpaid' ? 'active' : status);
    if (status === 'unpaid') query = query.where('unpaid.amount', '>', 0);
    if (subscribable !== all.value) query = query.where('subscribableId', '==', subscribable);
    return query.orderBy('created', 'desc');
  }, []);

  /**
   * Switches the rows from the live list to the flagged ones, so a check that finds nothing leaves
   * the rows empty.
   */
  protected readonly showStripeChecker = signal(false);
  protected readonly subscriptionsForStripeFlag = signal<readonly SubscriptionRecord[]>([]);
  /**
   * A share from 0 to 1, not a count.
   */
  protected readonly stripeSubscriptionCheckProgress = signal(0);
  protected readonly rows = computed(() => (this.showStripeChecker() ? this.subscriptionsForStripeFlag() : this.lsubs()));

  constructor() {
    // Whoever has the list before them has seen what is new
    const shown = onScreen();
    effect(() => {
      const location = this.display.activeLocationStaffDisplay();
      // The count has to be above 0 before anything is written. The write sets it to 0, so the
      // change it causes runs the effect again without a second write. A missing count compares as
      // false too.
      if (!shown() || !(this.display.staffDisplay()?.['newSubscriptions'] > 0)) return;
      this.database
        .doc(`staffDisplay/${location}`)
        .update({ newSubscriptions: 0 })
        .catch((error: unknown) => console.warn(error));
    });
  }

  /**
   * Finds the plan by its id at the card provider. Gives undefined under the tab for all, or where
   * no plan of the subscribable has that id.
   */
  protected returnPlan = (planId: string) => this.currentSubscribable()?.plans?.find(({ stripePlanId }) => stripePlanId === planId)?.name;

  protected toDetail(subscription: SubscriptionRecord) {
    return this.router.navigateByUrl(copyAddress('/staffDetailSubscription', subscription));
  }

  protected launchPlanWizard() {
    // Needs one subscribable to be chosen, as the assertion says. The modal gets the list as it is
    // now, so its counts don't shift while plans are being changed.
    const [subscribable, subscriptions] = [this.currentSubscribable()!, this.lsubs()];
    return this.overlays.openModal(SubscriptionsPlanChangeoverToolModal, { subscribable, subscriptions });
  }

  /**
   * Adds the person behind each listed subscription to one group, which may be a role. The
   * question comes first, and success is told if nobody was left out.
   */
  protected async userGrouper() {
    const groups = this.groups.allgroups();
    const { data, role } = await this.overlays.ask({
      header: 'Select group',
      message: 'Add all subscribed users to a group?',
      inputs: groups.map(({ id, name }) => ({ type: 'radio', label: name?.toLowerCase() || id, value: id })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Add', role: 'add' },
      ],
    });
    // A radio question gives back the one chosen value. Nothing chosen, or no data at all, finds
    // no group and ends on the next line.
    const group = groups.find(({ id }) => id === data?.values);
    if (role !== 'add' || !group) return;
    const { id } = group;
    const people = this.lsubs();
    // A role is given through the role giver, any other group by a document under the user.
    // forEverybody gives back those it failed for, so an empty result means that all are in.
    // Somebody with two subscriptions has the same document set twice, which leaves one.
    const areIn = isRole(id)
      ? await this.giveRoles(people.map(({ uid }) => ({ uid, role: id })))
      : !(await this.forEverybody(people, 'Not grouped', ({ uid }) => this.database.doc(`users/${uid}/groups/${id}`).set(group))).length;
    if (areIn) await this.feedback.presentAlert('Grouped', '', `All subscribed users have been added to the "${group.name}".`);
  }

  /**
   * Looks up each listed subscription at the card provider and collects those that aren't active
   * there.
   */
  protected async runStripeStatusCheck() {
    // Held for the whole run, so the share added per step stays the same even if the live list
    // changes meanwhile.
    const subscriptions = this.lsubs();
    this.showStripeChecker.set(true);
    // Clears what an earlier run has found, or its rows would show up a second time.
    this.subscriptionsForStripeFlag.set([]);
    this.stripeSubscriptionCheckProgress.set(0);
    await this.forEverybody(subscriptions, 'Not checked', async (subscription) => {
      try {
        const { status } = await firstValueFrom(this.payments.fetchSubscription(subscription.subscriptionId));
        // Built from the current value, so answers that come in close together don't overwrite
        // each other. A lookup that fails flags nothing: its error goes on to forEverybody.
        if (status !== 'active') this.subscriptionsForStripeFlag.update((flagged) => [...flagged, subscription]);
      } finally {
        // Failed lookups count as well, or the bar would stop short. With four subscriptions each
        // adds 0.25. Ten steps of 0.1 add up to just under 1, so don't wait for exactly 1.
        this.stripeSubscriptionCheckProgress.update((progress) => progress + 1 / subscriptions.length);
      }
    });
  }

  protected analyseData() {
    // The name carries the status tab, as in subscriptions_unpaid, but not the chosen
    // subscribable.
    return this.exportData(this.lsubs(), `subscriptions_${this.status()}`);
  }
}
