/*
 * Switches a member's memberships on and off, grouped in tabs by segment collection, with a last
 * tab for the staff roles and the news of each location. Three live reads feed the computed tabs,
 * the list under the chosen tab and the state of the toggles. A change takes one of three ways:
 * giving a role, leaving the staff, or a plain write to the member's `groups`. The toggle has
 * already moved when its handler runs, so each way has to put it back if the change didn't happen.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { byIndex, features } from '#domain/collections';
import type { Data } from '#domain/documents';
import { newsGroup, newsMembership } from '#domain/location-news';
import { isRole, isStaff } from '#domain/roles';
import { type SegmentCollectionRecord, type SegmentRecord, looseSegments, roleSegments, segmentsPath, team } from '#domain/segments';
import type { MembershipRecord } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { leavingStaff } from '../../core/leaving-staff';
import { LocationService } from '../../core/location.service';
import { roleGiver } from '../../core/role-giver';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { memberOfPage } from '../member-of-page';
import { UserTabComponent } from '../user-tab.component';

/** The tab of segments without a collection. */
const others = 'others';

/** What a member belongs to: segments, the staff, and those who hear of what is new at a location. */
@Component({
  selector: 'app-user-segment',
  imports: [EmptyComponent, IonItem, IonList, IonToggle, TabStripComponent, UserTabComponent],
  template: `
    <app-user-tab heading="Segments" [member]="member">
      <app-tab-strip top [tabs]="groupCollections()" [(tab)]="focusCollection" />
      @if (waiting.loading() || waiting.error() || !relevantGroups().length) {
        <app-empty [of]="waiting" />
      } @else {
        <ion-list>
          @for (group of relevantGroups(); track group.id) {
            <ion-item>
              <ion-toggle
                [checked]="checkIfInGroup(group.id)"
                [disabled]="isRole(group.id) && !grantsRoles()"
                (ionChange)="toggleGroup($any($event.target), group)"
              >
                {{ asTitle(group.name) }}
              </ion-toggle>
            </ion-item>
          }
        </ion-list>
        @if (focusCollection() === team) {
          <p class="muted">
            Staff work at the counter and edit the app. Managers and directors also see the reports of income, and give roles. Developers
            are staff who get more tools.
          </p>
          <h2 class="section">Notifications</h2>
          <ion-list>
            @for (location of locations(); track location.id) {
              <ion-item>
                <ion-toggle
                  [checked]="checkIfInGroup(newsGroup(location.id))"
                  (ionChange)="toggleStaffNotification($any($event.target), location.id)"
                >
                  {{ location.name }}
                </ion-toggle>
              </ion-item>
            }
          </ion-list>
        }
      }
    </app-user-tab>
  `,
})
export class UserSegmentPage {
  protected readonly asTitle = asTitle;
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly giveRoles = roleGiver();
  private readonly leavingStaff = leavingStaff();
  private readonly overlays = inject(Overlays);
  protected readonly locations = inject(LocationService).locations;
  protected readonly member = memberOfPage();
  protected readonly newsGroup = newsGroup;
  protected readonly team = team;

  private readonly collections = live(() => this.database.collection<SegmentCollectionRecord>(features.segments.collections.path), []);
  private readonly availableGroups = live(() => this.database.collection<SegmentRecord>(segmentsPath), []);
  private readonly memberships = live(() => this.database.collection<MembershipRecord>(`users/${this.member.uid}/groups`), []);
  /**
   * Taken together because a toggle needs all three: tabs, segments and memberships. One that is
   * still loading keeps the whole list hidden, and so does an error in one of them.
   */
  private readonly reads = [this.collections, this.availableGroups, this.memberships];
  /** Nobody switches what isn't known yet. */
  protected readonly waiting = {
    loading: () => this.reads.some(({ loading }) => loading()),
    error: () => this.reads.map(({ error }) => error()).find(Boolean),
  };

  private readonly loose = computed(() => looseSegments(this.availableGroups(), this.collections()));
  /**
   * The Admin tab is there even when nothing has been read, so the list is never empty and the
   * first entry can be taken without a check. "Others" appears only if there are loose segments.
   */
  protected readonly groupCollections = computed(() => [
    ...this.collections().map(({ id, name }) => ({ value: id!, label: asTitle(name) })),
    ...(this.loose().length ? [{ value: others, label: 'Others' }] : []),
    { value: team, label: 'Admin' },
  ]);
  /**
   * Goes back to the first tab when the value of that first tab changes, as when the collections
   * arrive and the Admin tab is no longer the first. A change further along the list leaves the
   * chosen tab alone.
   */
  protected readonly focusCollection = linkedSignal<string, string | undefined>({
    source: () => this.groupCollections()[0]!.value,
    computation: (first) => first,
  });
  protected readonly relevantGroups = computed(() => {
    const focus = this.focusCollection();
    // The roles come from the code and not from the database, so they are joined to the stored
    // segments here. Each then shows under the tab that its `collection` names.
    const all = [...roleSegments, ...this.availableGroups()];
    // `toSorted` makes a copy. Sorting in place would reorder the array that the computed `loose`
    // keeps and hands to its other readers.
    return (focus === others ? this.loose() : all.filter(({ collection }) => collection === focus)).toSorted(byIndex);
  });

  protected readonly isRole = isRole;
  /**
   * Whoever is neither manager nor director sees the role toggles disabled, while the other
   * segments stay open to them.
   */
  protected readonly grantsRoles = computed(() => this.auth.manager() || this.auth.director());
  /**
   * The id of a membership document is the id of the segment, role or news group itself, which is
   * why a comparison of ids is enough to tell who belongs to what.
   */
  private readonly groupIds = computed(() => this.memberships().map(({ id }) => id));
  protected readonly checkIfInGroup = (id: string | null) => this.groupIds().some((group) => group === id);
  private readonly pathOf = (id: string) => `users/${this.member.uid}/groups/${id}`;

  /**
   * The order of the cases matters. Switching a role on comes first, then the loss of the last
   * staff membership, and all the rest is a plain write that copies the segment into the
   * membership. Switching off one role while another still makes the member staff is such a plain
   * write.
   */
  protected async toggleGroup(toggle: HTMLIonToggleElement, group: SegmentRecord) {
    const { id } = group;
    // True only if the ids held now count as staff and the same ids without this one don't. Both
    // are read before anything is written, as the live memberships change afterwards.
    const isLeaving = !toggle.checked && isStaff(this.groupIds()) && !isStaff(this.groupIds().filter((other) => other !== id));
    // Giving the role decides the outcome, so its answer replaces what the press has set: a false
    // one moves the toggle back to off.
    if (toggle.checked && isRole(id)) toggle.checked = await this.giveRoles([{ uid: this.member.uid, role: id }]);
    else if (isLeaving) {
      // The deletion is only prepared here. It goes along to `takeOff`, so that it can be carried
      // out together with the rest of the leaving.
      const batch = this.database.batch().delete(this.pathOf(id!));
      // The answer is turned round, because a member who has left has to show as off. If the
      // leaving doesn't go through, the toggle returns to on.
      toggle.checked = !(await this.leavingStaff.takeOff(this.member.name(), batch));
    } else await this.overlays.busy(() => this.switch(toggle, id!, { ...group, type: 'group' }));
  }

  protected async toggleStaffNotification(toggle: HTMLIonToggleElement, location: string) {
    // A refused change ends here: `switch` has put the toggle back by then, and the toast would
    // announce something that isn't so.
    if (!(await this.switch(toggle, newsGroup(location), newsMembership(location)))) return;
    await this.feedback.presentToast(`Location staff notifications ${toggle.checked ? 'on' : 'off'}`, 1000);
  }

  /** A switch whose change was refused goes back. */
  private async switch(toggle: HTMLIonToggleElement, id: string, membership: Data): Promise<boolean> {
    const document = this.database.doc(this.pathOf(id));
    // Which of the two is done follows the toggle as it stands after the press: on writes the
    // whole membership, off deletes its document.
    const saved = await this.feedback.saved(toggle.checked ? document.set(membership) : document.delete());
    // Goes by the memberships as they are read now and not by the opposite of the press, so the
    // toggle ends up showing what is stored.
    if (!saved) toggle.checked = this.checkIfInGroup(id);
    return saved;
  }
}
