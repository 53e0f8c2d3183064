/*
 * Shows one member with their photo, a summary and a grid of cards that lead to what the business
 * has of them. Which cards appear depends on the business and not on the member: small queries
 * find out whether it has products, bookables and the like, while each form and notebook can bring
 * a card of its own. The cards are worked out anew as those answers come in, and some, once shown,
 * stay.
 */
import { Component, computed, inject, linkedSignal } from '@angular/core';
import { Router } from '@angular/router';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { byIndex, features } from '#domain/collections';
import { type StaffControl, memberPages } from '#domain/dashboard-tiles';
import type { FormRecord } from '#domain/forms/form';
import { type NoteCollectionRecord, notebooksPath } from '#domain/notes';
import { staffChat } from '#domain/support';
import { nameOf } from '#domain/user-records';
import { AuthService } from '../core/auth.service';
import { type Live, live } from '../core/live';
import { StaffDisplayService } from '../core/staff-display.service';
import { EmptyComponent } from '../kit/empty.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { TilesComponent } from '../kit/tiles.component';
import { DATABASE } from '../platform/hosts';
import { AtAGlanceComponent } from './at-a-glance.component';
import { memberOfPage } from './member-of-page';

/** Who a member is, and all that the business has of them, a tap away. */
@Component({
  selector: 'user-detail',
  imports: [AtAGlanceComponent, EmptyComponent, IonAvatar, StaffPageComponent, TilesComponent],
  host: { class: 'grid' },
  template: `
    <app-staff-page heading="User" badge="Manager" backTo="/controls/users" [help]="{ paragraphs: [], lessons: 'users' }">
      @if (member.record(); as user) {
        <ion-avatar actions><img [src]="user.photo || 'assets/person.svg'" alt="" /></ion-avatar>
      }
      @if (member.record(); as user) {
        <h2>{{ nameOf(user) }}</h2>
        <app-at-a-glance [member]="member" [books]="showBookingsCard()" [subscribes]="showSubscriptionsCard()" />
        <app-tiles [tiles]="cards()" (pressed)="toChat()" />
      } @else {
        <app-empty icon="person-outline" heading="Nobody" line="There is no user here any more." [of]="member.record" />
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    ion-avatar {
      width: 44px;
      height: 44px;
      margin-inline-end: var(--space-8);
    }
    h2 {
      margin: var(--space-8) 0 var(--space-16);
      font-size: var(--text-24);
      overflow-wrap: anywhere;
    }
  `,
})
export class UserDetail {
  protected readonly nameOf = nameOf;
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly router = inject(Router);
  /**
   * Gives the uid, the path that the cards build on, and the record, without which the template
   * says that nobody is here.
   */
  protected readonly member = memberOfPage();

  /**
   * Forms and notebooks are read in full, because their names and ids go into the cards. The
   * collections below need only one record each.
   */
  private readonly forms = live(() => this.database.collection<FormRecord>(features.forms.items.path), []);
  private readonly noteCollections = live(() => this.database.collection<NoteCollectionRecord>(notebooksPath), []);
  /**
   * Products and sequences don't go through seen, so their cards leave again when the collection
   * turns out empty.
   */
  private readonly products = this.one(features.products.items.path);
  private readonly sequences = this.one(features.sequences.items.path);
  /**
   * This and the next are also handed to the summary by the template, so card and summary agree on
   * what is offered.
   */
  protected readonly showBookingsCard = seen(this.one(features.bookables.items.path));
  protected readonly showSubscriptionsCard = seen(this.one(features.subscribables.items.path));
  private readonly showRewardsCard = seen(this.one(features.counters.items.path));
  /**
   * Developers have this card in any case. For others at least one member page has to come out of
   * staffPages, and settings that are missing count as an empty list.
   */
  private readonly showPages = computed(
    () => this.auth.developer() || memberPages(this.display.staffDisplay()?.['staffPages'] ?? []).length > 0,
  );

  /**
   * A condition that fails leaves false in the array, and the filter at the end removes exactly
   * that. Hence the comparisons with 0: a bare length would leave a 0 behind as a card. Chat has
   * no route, so its press comes back through toChat. Plain forms are sorted after a filter, which
   * makes a new array, so the live one keeps its order.
   */
  protected readonly cards = computed((): StaffControl[] => {
    // Subordinate forms get no card. Of the others, object decides: false makes a plain form, true
    // needs an object_type with 'user' in it, and anything else is left out.
    const forms = this.forms().filter(({ subordinate }) => !subordinate);
    return [
      this.card('Detail', 'person', 'detail'),
      this.card('Segments', 'people', 'segment'),
      { name: 'Chat', icon: 'chatbubbles', route: null, queryParams: {} },
      this.products().length > 0 && this.card('Orders', 'cart', 'orders'),
      this.showBookingsCard() && this.card('Bookings', 'calendar', 'bookings'),
      this.showSubscriptionsCard() && this.card('Subscriptions', 'repeat', 'subscriptions'),
      ...forms
        .filter(({ object }) => object === false)
        .sort(byIndex)
        .map(({ id, name }) => this.card(name, 'list', 'forms', { formId: id!, type: 'form' })),
      ...forms
        .filter(({ object, object_type }) => object === true && object_type?.includes('user'))
        .map(({ id, name, object_type }) => this.card(name, 'document', 'forms', { formId: id!, type: object_type })),
      this.showRewardsCard() && this.card('Counters', 'star', 'counters'),
      this.card('Engagement', 'analytics', 'engagement'),
      ...this.noteCollections().map(({ id, name }) => this.card(name, 'journal', 'notes', { noteId: id! })),
      this.sequences().length > 0 && this.card('Completions', 'podium', 'completions'),
      this.showPages() && this.card('Pages', 'link', 'page'),
      this.card('Automations', 'alarm', 'automations'),
      this.card('Records', 'clipboard', 'records'),
      this.card('Tasks', 'checkmark-circle', 'tasks'),
    ].filter((card) => card !== false);
  });

  private one(collection: string): Live<object[]> {
    // One record is enough to tell an empty collection from a filled one, whatever its size.
    return live(() => this.database.collection<object>(collection).limit(1), []);
  }

  private card(name: string | null, icon: string, page: string, queryParams: Record<string, string> = {}): StaffControl {
    // A form f1 without a name becomes 'unnamed', with the route 'forms' below the member's path
    // and formId f1 in the query.
    return { name: name || 'unnamed', icon, route: `${this.member.path}/${page}`, queryParams };
  }

  protected toChat() {
    // Takes a finished address, where navigate would expect its parts.
    return this.router.navigateByUrl(staffChat(this.member.uid));
  }
}

/** A card that has shown stays for as long as the page lives. */
const seen = (found: Live<object[]>) =>
  linkedSignal<boolean, boolean>({
    // Reduced to yes or no, so going from one record to another is no change.
    source: () => found().length > 0,
    // On the first run there is no earlier value, which counts as false. Answers of no, yes and
    // no, each read in turn, give false, true and true, so a card doesn't vanish under someone's
    // finger.
    computation: (isThere, before) => isThere || !!before?.value,
  });
