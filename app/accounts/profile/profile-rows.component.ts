/*
 * Draws the fields that can be edited in a form, and below it up to four groups of rows to press.
 * Typed text goes from the fields into ProfileService. The save buttons and Enter, by way of the
 * hidden submit input, both end in its saveUserDetailChanges. The groups are computed from
 * settings, user, rooms, locations and the like, and the template draws them without knowing what
 * a row leads to.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { type InteractorStatusRecord, roomsRoute } from '#domain/rooms';
import { AuthService } from '../../core/auth.service';
import { FcmService } from '../../core/fcm.service';
import { live } from '../../core/live';
import { linkOpener } from '../../core/open-link';
import { PaymentService } from '../../core/payment.service';
import { LocationService } from '../../core/location.service';
import { DATABASE } from '../../platform/hosts';
import { RoomsNewsComponent } from '../../rooms/rooms-news.component';
import { ProfileService } from '../profile.service';
import { ProfileFieldComponent } from './profile-field.component';
import { ProfilePictureComponent } from './profile-picture.component';
import { SaveButtonComponent } from './save-button.component';

/**
 * All that the template knows about a row. A new action needs only another entry in one of the
 * groups below, and no markup.
 */
interface Row {
  icon: string;
  /** Says what the text is where no icon does. */
  label?: string;
  text: string;
  /**
   * Called on a press, with its result dropped, so a promise is not awaited here.
   */
  open: () => unknown;
  /** Names are stored in lower case, addresses are shown as they are. */
  capitalize?: boolean;
  /** What can't be taken back. */
  isFinal?: boolean;
  /** It leads to the chats, so it tells what is new there. */
  isToRooms?: boolean;
}

/** What a profile consists of, in every layout. A layout leaves out the rows that it shows elsewhere. */
@Component({
  selector: 'app-profile-rows',
  imports: [IonIcon, IonItem, IonLabel, IonList, ProfileFieldComponent, ProfilePictureComponent, RoomsNewsComponent, SaveButtonComponent],
  template: `
    <!-- Enter saves -->
    <form (submit)="$event.preventDefault(); profile.saveUserDetailChanges()">
      <input type="submit" hidden />
      <ion-list>
        @if (layout() === 'two') {
          <ion-item>
            <app-profile-picture slot="start" />
            <div class="names">
              <app-profile-field name="firstName" />
              <app-profile-field name="lastName" />
            </div>
            <app-save-button slot="end" [for]="['firstName', 'lastName']" />
          </ion-item>
        } @else {
          @for (name of names; track name) {
            <ion-item>
              <ion-icon slot="start" name="person" color="primary" aria-hidden="true" />
              <app-profile-field [name]="name" />
              <app-save-button slot="end" [for]="[name]" />
            </ion-item>
          }
        }
        @if (layout() === 'two' || profile.profileSettings()?.showPhone) {
          <ion-item>
            @if (layout() !== 'two') {
              <ion-icon slot="start" name="call" color="primary" aria-hidden="true" />
            }
            <app-profile-field name="phone" />
            <app-save-button slot="end" [for]="['phone']" />
          </ion-item>
        }
      </ion-list>
    </form>

    @for (group of groups(); track $index) {
      <ion-list>
        @for (row of group; track $index) {
          <ion-item button detail (click)="row.open()">
            @if (layout() !== 'two') {
              <ion-icon slot="start" [name]="row.icon" [color]="row.isFinal ? 'danger' : 'primary'" aria-hidden="true" />
            }
            <ion-label [class.capitalize]="row.capitalize" [color]="row.isFinal ? 'danger' : undefined">
              @if (layout() === 'two' && row.label) {
                <p>{{ row.label }}</p>
              }
              {{ row.text }}
            </ion-label>
            @if (row.isToRooms) {
              <app-rooms-news slot="end" [rooms]="rooms()" />
            }
          </ion-item>
        }
      </ion-list>
    }
  `,
  styles: `
    .names {
      flex: 1;
      min-width: 0;
      padding: var(--space-8) 0;
    }
    app-profile-picture {
      --size: 84px;
    }
  `,
})
export class ProfileRowsComponent {
  /**
   * Stays 'default' where the tag names no layout. In 'two' the names share one item with the
   * picture, labels stand in for icons, and the phone field is there even if showPhone is off.
   */
  readonly layout = input<'default' | 'one' | 'two'>('default');

  protected readonly profile = inject(ProfileService);
  private readonly auth = inject(AuthService);
  private readonly locations = inject(LocationService);
  private readonly messages = inject(FcmService);
  private readonly payments = inject(PaymentService);
  private readonly router = inject(Router);
  private readonly database = inject(DATABASE);
  private readonly openLink = linkOpener();

  /**
   * The literal types are what the name input of a field accepts. A plain list of strings would
   * not compile.
   */
  protected readonly names = ['firstName', 'lastName'] as const;

  /**
   * The rooms that count this member among their participants. Without a uid there is nobody to
   * look for, so the query is null.
   */
  protected readonly rooms = live(() => {
    const uid = this.auth.uid();
    const all = this.database.collection<InteractorStatusRecord & { id: string }>('interactorStatus');
    return uid ? all.where('participants', 'array-contains', uid) : null;
  }, []);
  /**
   * The custom pages, and the chats after them if there are rooms but no page that leads there.
   * With two rooms and a single page '/news' that makes two rows. If the route of a page contains
   * roomsRoute, nothing is added, so the chats don't appear twice.
   */
  private readonly links = computed(() => {
    const links = this.profile.returnCustomPages();
    // Whoever was written to may never have been in a room
    const lacksRooms = this.rooms().length > 0 && !links.some(({ route }) => route?.includes(roomsRoute));
    // The added chats go through the same mapping as the pages, which is how they get isToRooms
    // and with it the news at the end of the row.
    return [...links, ...(lacksRooms ? [{ icon: 'chatbubbles', title: 'My chats', route: roomsRoute }] : [])].map(
      ({ icon, title, route }): Row => ({
        icon: icon || 'list',
        text: title ?? '',
        // A page without a route still gets its row, but pressing it does nothing.
        open: () => route && this.openLink(route),
        capitalize: true,
        isToRooms: !!route?.includes(roomsRoute),
      }),
    );
  });

  /**
   * Rows appear in the order in which they are pushed. Each has its own condition, so the group
   * can be empty, as in layout 'one' when no other condition holds.
   */
  private readonly account = computed(() => {
    const { profile } = this;
    const user = this.auth.userObject();
    const settings = profile.profileSettings();
    const rows: Row[] = [];
    // The card of layout 'one' shows the address itself, and pressing it there calls the same
    // toVerify.
    if (this.layout() !== 'one') rows.push({ icon: 'mail', label: 'Email', text: user?.email ?? '', open: profile.toVerify });
    // The setting alone isn't enough: without a Stripe key there is no row for cards.
    if (settings?.showPaymentCards && this.payments.stripeKeyAvailable()) {
      rows.push({ icon: 'card', text: 'Cards', open: () => profile.managePaymentCards() });
    }
    // A single location leaves nothing to choose, so it takes two for this row.
    if (settings?.showLocation && this.locations.locations().length > 1) {
      // The lookup may find no location. The row then stays with an empty text and can still be
      // pressed.
      const name = this.locations.returnLocationObjectFromId(this.auth.getCurrentActiveLocationLid())?.['name'] ?? '';
      rows.push({ icon: 'location', label: 'Location', text: name, open: profile.changeLocation });
    }
    if (this.messages.hindrance()) rows.push({ icon: 'notifications', text: 'Allow notifications', open: () => this.messages.allow() });
    return rows;
  });

  /**
   * For the default layout only, as the other two have buttons of their own for both. Controls is
   * left out for members whom entersControls turns down.
   */
  private readonly ways = computed((): Row[] => {
    if (this.layout() !== 'default') return [];
    return [
      { icon: 'log-out', text: 'Sign out', open: () => this.profile.logout() },
      ...(this.auth.entersControls() ? [{ icon: 'settings', text: 'Controls', open: () => this.router.navigateByUrl('/controls') }] : []),
    ];
  });

  /**
   * A group of its own, so that deleting stands last and in a separate list, apart from signing
   * out.
   */
  private readonly end = computed((): Row[] =>
    this.layout() === 'default' ? [{ icon: 'trash', text: 'Delete account', isFinal: true, open: () => this.profile.deleteAccount() }] : [],
  );

  /**
   * The order here is the order on the page. Empty groups are dropped, or they would leave empty
   * lists behind: in layout 'two', with no links and only the mail row, four groups become one.
   */
  protected readonly groups = computed(() => [this.links(), this.account(), this.ways(), this.end()].filter((rows) => rows.length));
}
