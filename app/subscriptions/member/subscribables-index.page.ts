/*
 * Lists the active subscribables, either all of them or those of one group, and marks the ones
 * this person has already. One computed list filters by group and puts what is held last, or
 * leaves it out in a grid. The list component then asks for each entry whether it may be shown,
 * and how its row looks. All three steps use the same test for what is held, so order, access and
 * link agree.
 */
import { Component, computed, inject, input } from '@angular/core';
import type { SubscribableRecord } from '#domain/subscriptions';
import { asMet } from '../../core/as-met';
import { AuthService } from '../../core/auth.service';
import { LocationService } from '../../core/location.service';
import { ThemeService } from '../../core/theme.service';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { SubscribablesService } from '../subscribables.service';
import { ownSubscriptions } from './own-subscriptions';

/** What somebody can subscribe to, of a collection or at all, followed by what they have subscribed to. */
@Component({
  selector: 'subscribables-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [width]="grid() ? 'grid' : 'reading'" [named]="name()">
      <app-member-list
        capitalize
        none="What you can subscribe to appears here."
        [said]="name.collection()"
        from="subscribables"
        [grid]="grid()"
        [of]="subscribables"
        [shows]="shows"
        [row]="row"
      />
    </app-member-page>
  `,
})
export class SubscribablesIndex {
  private readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);
  private readonly asMet = asMet('subscribables');
  private readonly own = ownSubscriptions();
  private readonly service = inject(SubscribablesService);
  private readonly theme = inject(ThemeService);
  readonly sgid = input<string>();

  protected readonly name = collectionName('subscribables', this.sgid, { name: 'Subscribables', icon: 'repeat' });
  protected readonly grid = computed(() => this.theme.defaults().selectsubscribabledisplay === 'grid');

  /**
   * It reads the person's subscriptions, so the computed list below is sorted anew when one begins
   * or ends.
   */
  private readonly isHeld = ({ id }: SubscribableRecord) => !!this.own.to(id);
  /** Large pictures are for choosing, so what somebody has already isn't among them. */
  protected readonly subscribables = Object.assign(
    computed(() => {
      // Without a group id in the address everything passes; with one, only entries whose groupId
      // equals it.
      const all = this.service.activeSubscribables().filter(({ groupId }) => !this.sgid() || groupId === this.sgid());
      const available = all.filter((subscribable) => !this.isHeld(subscribable));
      // With A, B and C active and B held, a list shows A, C, B and a grid shows A, C.
      return this.grid() ? available : [...available, ...all.filter(this.isHeld)];
    }),
    { loading: () => this.service.loading() || this.own.loading() || this.asMet.loading(), error: this.service.error },
  );

  /** It has one location, where others have a list. */
  protected readonly shows = (subscribable: SubscribableRecord) =>
    this.auth.checkAssetRestrictedPassed({
      // What somebody has stays there, whatever becomes of its collection
      ...(this.isHeld(subscribable) ? subscribable : this.asMet(subscribable)),
      availableAt: [(subscribable.availableAt || this.locations.first())!],
    });

  protected readonly row = (subscribable: SubscribableRecord): MemberRow => {
    const { id, title, image, icon } = subscribable;
    const row = { heading: title ?? '', image, icon };
    // Something held leads to its subscription instead of the page for subscribing. If the person
    // has it twice, the id can't say which of the two is meant, so the link goes to the list of
    // all their subscriptions.
    return this.isHeld(subscribable)
      ? {
          ...row,
          both: true,
          mark: { icon: 'settings', label: 'Subscribed' },
          link: this.own.isTwice(id) ? '/subscriptions' : `/subscriptions/unsubscribe/${id}`,
        }
      : { ...row, link: `/subscriptions/subscribe/${id}` };
  };
}
