/*
 * Shows staff the tiles for the chosen mode, with a welcome sheet that can switch the mode or lead
 * to help. The constructor watches a few collections to learn what the business has, and each find
 * goes into one set, from which the tiles are computed together with the mode, the person's roles
 * and the staff's own pages. The address can set the mode and open the sheet. The watching has to
 * be set up in the constructor, since effects need an injection context.
 */
import { Component, computed, effect, inject, signal } from '@angular/core';
import { Router } from '@angular/router';
import type { ViewWillEnter } from '@ionic/angular';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonModal } from '@ionic/angular/ion-modal';
import { IonSegment } from '@ionic/angular/ion-segment';
import { IonSegmentButton } from '@ionic/angular/ion-segment-button';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type Presence, isEntityForm, ownControls, returnControlsByMode } from '#domain/dashboard-tiles';
import { isManager } from '#domain/roles';
import { type MenuEntry, shownEntries } from '#domain/menu';
import { familyColor, familyContrast } from '#domain/theme';
import { pageQuery } from '../../core/address';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { StaffDisplayService } from '../../core/staff-display.service';
import { ThemeService } from '../../core/theme.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { environment } from '../../environment';
import { ModalHeaderComponent } from '../../kit/modal-header.component';
import { PlateDirective } from '../../kit/page/plate.directive';
import { LocationService } from '../../core/location.service';
import { DATABASE } from '../../platform/hosts';
import { TilesComponent } from '../../kit/tiles.component';
import { TroublesComponent } from '../../notifications/troubles.component';
import { sendingTroubles } from '../../notifications/troubles';
import { MattersComponent } from './matters.component';
import { openRequests } from '../../support/staff/open-requests';

/**
 * A row of the welcome sheet. What its tap does includes closing the sheet.
 */
interface WelcomeEntry {
  icon: string;
  title: string;
  line: string;
  tap: () => void;
}

/** The staff's way into everything: daily running on one side, building the app on the other. */
@Component({
  selector: 'controls',
  imports: [
    IonBadge,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonModal,
    IonSegment,
    IonSegmentButton,
    IonTitle,
    IonToolbar,
    MattersComponent,
    ModalHeaderComponent,
    PlateDirective,
    TilesComponent,
    TroublesComponent,
  ],
  templateUrl: './controls.page.html',
  styleUrl: './controls.page.css',
})
export class Controls implements ViewWillEnter {
  private readonly database = inject(DATABASE);
  private readonly display = inject(StaffDisplayService);
  private readonly router = inject(Router);
  private readonly analytics = inject(AnalyticsService);
  private readonly feedback = inject(UiFeedbackService);
  private readonly theme = inject(ThemeService);
  private readonly locations = inject(LocationService);
  protected readonly auth = inject(AuthService);
  protected readonly appName = environment.appName;

  /**
   * Picks the set of tiles. It is a plain string because it can come straight from the address.
   */
  readonly mode = signal('manager');
  readonly showWelcome = signal(false);

  /** What this business has been seen to have. A tile that has shown stays for as long as the page lives. */
  private readonly present = signal<ReadonlySet<Presence>>(new Set());
  private readonly chats = openRequests();
  /**
   * Extras for the support tile. Three waiting chats give "3 waiting", while none gives undefined
   * and so no text for a badge. The note puts each entry from elsewhere on its own line.
   */
  private readonly waiting = computed(() => ({
    badge: this.chats.waiting() ? `${this.chats.waiting()} waiting` : undefined,
    note: this.chats.elsewhere().join('\n'),
  }));
  protected readonly troubles = sendingTroubles();
  /**
   * The support tile is found by its route and copied with the extras, so the tile from the domain
   * code isn't changed. The staff's own pages follow after the others, in manager mode alone, and
   * are filtered for the person who looks. The computed reads staffPages, which is declared
   * further down; that works because it first runs after the fields are set.
   */
  readonly returnControlsByMode = computed(() => [
    ...returnControlsByMode(this.mode(), {
      developer: this.auth.developer(),
      manager: isManager(this.auth.mygroups()),
      present: this.present(),
    }).map((tile) => (tile.route === '/supportStaffIndex' ? { ...tile, ...this.waiting() } : tile)),
    ...(this.mode() === 'manager' ? ownControls(shownEntries(this.staffPages(), this.auth.viewer())) : []),
  ]);

  /**
   * Empty until the display settings are there, so the tiles can already be shown without them.
   */
  private readonly staffPages = computed<MenuEntry[]>(() => this.display.staffDisplay()?.['staffPages'] ?? []);

  protected readonly logo = computed(() => this.theme.images().navbarlogo);
  /**
   * The header's colour and its contrast come from the same family, so the text fits the
   * background. Without a setting, that is 'primary'.
   */
  protected readonly head = computed(() => {
    const family = this.theme.defaults().controlsheader ?? 'primary';
    return { color: familyColor(this.theme.defaults(), family), contrast: familyContrast(this.theme.defaults(), family) };
  });
  /**
   * Stays undefined until the person's record is there, so no name is looked up too early.
   */
  protected readonly location = computed(() =>
    this.auth.userObject() ? this.locations.nameAmongSeveral(this.auth.getCurrentActiveLocationLid()) : undefined,
  );

  protected readonly welcome: WelcomeEntry[] = [
    {
      icon: 'list',
      title: 'Manage your app',
      line: 'Using the Zorvant manager; check users, orders, bookings and more.',
      tap: () => this.dismissAndMode('manager'),
    },
    {
      icon: 'color-wand',
      title: 'Edit your app',
      line: 'Using the Zorvant editor; set up all the features your app needs.',
      tap: () => this.dismissAndMode('editor'),
    },
    {
      icon: 'help',
      title: 'Get help',
      line: 'Press ? in the top right hand corner of any manager and editor.',
      tap: () => this.showWelcome.set(false),
    },
    {
      icon: 'videocam',
      title: 'Watch video lessons',
      line: 'Designed to help you get started and grow your business.',
      tap: () => this.toHelp('/lessons/manager'),
    },
    {
      icon: 'notifications',
      title: "Learn what's new",
      line: "Your app gets better with time! Learn what's just been released.",
      tap: () => this.toHelp('/announcements'),
    },
    {
      icon: 'chatbubbles',
      title: 'Support',
      line: 'Access support chat and receive advice via message and video.',
      tap: () => this.toHelp('/staffSupport'),
    },
  ];

  constructor() {
    this.watch('products', 'products');
    this.watch('bookables', 'bookables/bookables/bookables');
    this.watch('subscribables', 'subscribables/subscribables/subscribables');
    // One form is enough to prove that there can be submissions, hence the limit.
    const submitted = live(() => this.database.collection('forms/forms/forms').where('type', '==', 'submit').limit(1), []);
    // No limit here: the first form found might not be an entity form, so all that match have to
    // be looked at.
    const objectForms = live(() => this.database.collection('forms/forms/forms').where('object', '==', true), []);
    const relators = live(() => this.database.collection('relators'), []);
    this.showOnce('submissions', () => submitted().length > 0);
    // Either is enough: an entity form or a relator.
    this.showOnce('entities', () => objectForms().some(isEntityForm) || relators().length > 0);

    const parameters = pageQuery();
    effect(() => {
      const mode = parameters.get('mode');
      // An address without a mode leaves the present one as it is, so a choice made on the page
      // isn't reset.
      if (mode) this.mode.set(mode);
      if (!parameters.get('demo')) return;
      this.showWelcome.set(true);
      // Takes just the demo parameter out and keeps the others. The entry in the history is
      // replaced, so neither a reload nor the back button opens the sheet again.
      void this.router.navigate([], {
        queryParams: { demo: null },
        queryParamsHandling: 'merge',
        replaceUrl: true,
      });
    });
  }

  /**
   * Asks for a single record, since it matters that there is one and not how many.
   */
  private watch(presence: Presence, collection: string): void {
    const found = live(() => this.database.collection(collection).limit(1), []);
    this.showOnce(presence, () => found().length > 0);
  }

  /**
   * Adds and never removes, so a tile doesn't vanish when the last record is deleted while the
   * page is open.
   */
  private showOnce(presence: Presence, holds: () => boolean): void {
    effect(() => {
      // The new set is what makes the signal change, since the same set would count as equal.
      // Going through update() also keeps the effect from depending on the signal that it writes,
      // which would make it run without end.
      if (holds()) this.present.update((known) => new Set([...known, presence]));
    });
  }

  ionViewWillEnter(): void {
    // Logged on every entering, also when the page was kept and is shown again.
    this.analytics.logPage('Controls', null, 'settings', null, this.router.url);
  }

  /** Staff whose home this is go to where their members are. */
  async home(): Promise<void> {
    const { route } = await this.auth.returnHomeRoute(this.auth.uid());
    // Compares without the leading slash and the query: '/controls?mode=editor' becomes 'controls'
    // and counts as here, while '/controls/import' doesn't.
    const here = (address: string) => address.replace(/^\//, '').split('?')[0] === 'controls';
    // If the home route is this very page, opening it would lead nowhere, so the members' home is
    // taken instead.
    await this.auth.open(here(route) ? await this.auth.membersHome() : route);
  }

  toLocations(): Promise<boolean> {
    return this.router.navigateByUrl('/location/manager');
  }

  /** Leaves once the sheet has gone down. */
  toHelp(address: string): void {
    this.showWelcome.set(false);
    // The 400 ms are for the sheet's closing, which starts with the signal above.
    setTimeout(() => void this.router.navigateByUrl(address), 400);
  }

  /**
   * The mode is set as it comes and also appears in the toast, so 'editor' reads "Welcome to the
   * editor."
   */
  dismissAndMode(mode: string): void {
    this.showWelcome.set(false);
    this.mode.set(mode);
    void this.feedback.presentToast(`Welcome to the ${mode}.`, 2000);
  }
}
