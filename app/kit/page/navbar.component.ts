import {
  Component,
  ElementRef,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
  untracked,
} from '@angular/core';
import { Router } from '@angular/router';
import { IonHeader } from '@ionic/angular/ion-header';
import { MenuController } from '@ionic/angular/menu-controller';
import {
  type NavbarMode,
  type NavbarToolbar,
  type ToolbarArea,
  type ToolbarElement,
  type ToolbarScroll,
  areas,
  elementArea,
  menuOrBack,
  raisesForceMenu,
  returnAdjustedText,
  showElement,
  showToolbar,
} from '#domain/header-bars';
import { readableOn, readableOver } from '#domain/theme';
import { asTitle } from '#domain/users';
import { currentAddress, ownAddress } from '../../core/address';
import { AnalyticsService } from '../../core/analytics.service';
import { AuthService } from '../../core/auth.service';
import { ThemeService } from '../../core/theme.service';
import { WaysService } from '../../core/ways.service';
import { windowWidth } from '../../core/window-width';
import { RunningSequence } from '../../core/running-sequence';
import { environment } from '../../environment';
import { TimerBarComponent } from './header/timer-bar.component';
import { ToolbarElementComponent } from './header/toolbar-element.component';
import { MenuNavigation } from './menu-navigation';

/** From this width on there is room for the menus beside the content. */
const wide = 990;
/** From this width on the control kit puts them there. */
const beside = 992;

/** A signal that stays true once it has been true. */
const everTrue = (test: () => boolean) =>
  linkedSignal<boolean, boolean>({ source: test, computation: (now, before) => now || !!before?.value });

/** The header of a page or of a side menu: whichever of staff's header bars belong there. */
@Component({
  selector: 'app-navbar',
  imports: [IonHeader, TimerBarComponent, ToolbarElementComponent],
  templateUrl: './navbar.component.html',
  styleUrl: './navbar.component.css',
  host: { '[class.menu]': "mode() !== 'content'", '[class.says-name]': 'isNameAbove()' },
})
export class NavbarComponent {
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly router = inject(Router);
  private readonly menus = inject(MenuController);
  private readonly navigation = inject(MenuNavigation);
  private readonly auth = inject(AuthService);
  private readonly analytics = inject(AnalyticsService);
  private readonly theme = inject(ThemeService);
  private readonly ways = inject(WaysService);
  protected readonly timer = inject(RunningSequence);

  readonly mode = input<NavbarMode>('content');
  /** Where the back button leads on a page that was opened directly, until the person's home is known. */
  readonly defaultBack = input('profile');
  readonly forceMenu = input(false, { transform: booleanAttribute });
  /** Goes before `forceMenu`. */
  readonly forceBack = input(false, { transform: booleanAttribute });

  /** The utility button opens this address or, with `utilityEmit`, tells the page. */
  readonly utilityRoute = input<string | null>(null);
  readonly utilityIcon = input('ellipsis-vertical');
  readonly utilityEmit = input(false, { transform: booleanAttribute });
  /** What the button does, for those who don't see its icon. */
  readonly utilityLabel = input<string>();
  readonly optionIcon = input('ellipsis-vertical');
  readonly optionEmit = input(false, { transform: booleanAttribute });
  readonly optionLabel = input<string>();

  /** Draws a button "Join" or, without `joinGroup`, "Leave". */
  readonly toolbarButton = input(false, { transform: booleanAttribute });
  readonly joinGroup = input(false, { transform: booleanAttribute });

  readonly utilityPress = output<string>();
  readonly optionPress = output<string>();
  readonly joinPress = output<string>();
  readonly leavePress = output<string>();

  /** The address on screen, which a search in the page changes. */
  readonly liveAddress = currentAddress();
  readonly address = ownAddress();

  private readonly entry = computed(() => this.theme.returnPageFromFeaturesArray(this.address()));
  private readonly menuRaised = everTrue(() =>
    raisesForceMenu(this.address(), {
      homeRoute: this.theme.homeRoute(),
      entry: this.entry(),
      intervalRoute: this.timer.currentInterval()?.onStartRoute,
    }),
  );
  private readonly backRaised = everTrue(() => !!this.entry()?.forceBack || this.address().includes('forceBack=true'));
  readonly menuOrBack = computed(() =>
    menuOrBack({
      hasEntry: this.entry() !== null,
      forceMenu: this.forceMenu() || this.menuRaised(),
      forceBack: this.forceBack() || this.backRaised(),
    }),
  );
  private readonly home = signal<string | null>(null);
  readonly back = computed(() => this.home() ?? this.defaultBack());

  /** A page that is left may still be scrolling, which is nothing to the next one. */
  private readonly scroll = computed(() => {
    const scroll = this.theme.latestContentScroll();
    return scroll?.target && !this.host.parentElement?.contains(scroll.target as Node) ? null : scroll;
  });
  /** Whether the page's own large name has gone below the bar. Until then the bar doesn't repeat it. */
  protected readonly isNameAbove = linkedSignal<ToolbarScroll | null, boolean>({
    source: this.scroll,
    computation: (scroll, before) => {
      if (!scroll) return before?.value ?? false;
      const name = this.host.parentElement?.querySelector('ion-content h1');
      const bar = this.host.firstElementChild!.getBoundingClientRect();
      // There is some air below its letters
      return !!name && name.getBoundingClientRect().bottom - 8 <= bar.bottom;
    },
  });
  private readonly place = computed(() => ({ address: this.address(), groups: this.auth.mygroups() }));
  private readonly toolbars = computed(() => {
    const place = { ...this.place(), mode: this.mode(), scroll: this.scroll() };
    return this.theme.toolbars().filter((bar) => showToolbar(bar, place));
  });
  protected readonly bars = computed(() =>
    this.toolbars().map((bar) => {
      const ink = readableOver(bar.backgroundOverride);
      return { bar, ink, ground: ink && readableOn(ink), ...this.arrange(bar) };
    }),
  );
  protected readonly noBorder = everTrue(() => this.toolbars().some((bar) => bar.noBorderOverride));

  /** The business's own name for this page. */
  private readonly ownName = computed(() => this.ways.nameOf(this.address()));
  readonly isUnnamed = computed(() => !this.ownName() && (!this.ways.known() || this.analytics.returnPageTitle() === '...'));
  /** What the page says of itself is for where no menu leads. */
  readonly title = computed(() => {
    const stated = this.analytics.returnPageTitle();
    const other = stated === '...' ? (this.ways.nameAbove(this.address()) ?? environment.appName) : asTitle(stated);
    return this.ownName() ?? other;
  });
  readonly user = this.auth.userObject;
  readonly staff = this.auth.entersControls;
  readonly logo = computed(() => this.theme.images().navbarlogo);
  /** A logo does, so the name needn't stand beside it. The icon that stands in for one doesn't. */
  private readonly saysName = computed(() => !!this.logo() && this.logo() !== this.theme.images().inappicon);

  private readonly isNarrow = computed(() => windowWidth() < wide);
  /** The control kit's own test comes too early when the first page is fast, and the button stays away. */
  readonly offersLeftMenu = computed(() => (windowWidth() < beside || this.theme.splitDisabled()) && !this.theme.featuresDisabled());
  readonly offersRightMenu = computed(() => (this.isNarrow() || this.theme.splitDisabled()) && !this.theme.utilitiesDisabled());
  readonly offersSplitToggle = computed(
    () =>
      windowWidth() > wide &&
      !!this.theme.defaults().booleansplittoggle &&
      !(this.theme.featuresDisabled() && this.theme.utilitiesDisabled()),
  );
  readonly splitDisabled = this.theme.splitDisabled;

  constructor() {
    effect(() => {
      this.address();
      const uid = this.auth.uid();
      untracked(() => this.auth.returnHomeRoute(uid)).then(
        ({ route }) => this.home.update((known) => route || known),
        (error: unknown) => console.warn(error),
      );
    });
    this.keepContentInPlace();
  }

  /**
   * Different header bars may appear on scrolling. The content keeps its position, else it would jump, and a short page could never be
   * scrolled to its end.
   */
  private keepContentInPlace(): void {
    const isScrolled = computed(() => this.mode() === 'content' && (this.scroll()?.detail.currentY ?? 0) > 0);
    effect(() => {
      const room = isScrolled() ? `${this.host.offsetHeight}px` : '';
      this.host.style.height = room;
      this.host.parentElement?.style.setProperty('--behind-header', room);
    });
  }

  /** Bars may come from elsewhere, with parts missing. The others still have to be there. */
  private arrange({ elements }: NavbarToolbar) {
    const isSaid = this.saysName() && elements?.some((element) => element?.type === 'brand');
    const shown = (elements ?? []).filter(
      (element) => element && showElement(element, this.place()) && !(isSaid && element.text === '{{appName}}'),
    );
    const inArea = (name: ToolbarArea) => shown.filter((element) => elementArea(element) === name);
    const isLong = ({ type }: ToolbarElement) => type === 'text' || type === 'slotted-buttons';
    return {
      areas: areas.map((name) => ({ name, elements: inArea(name), shrinks: inArea(name).some(isLong) })),
      fills: inArea('middle').length > 0,
    };
  }

  ensureMenuCloseRouteTo(route: string | null): Promise<void> {
    return this.navigation.ensureMenuCloseRouteTo(route);
  }

  /** While a sequence runs, home is where it is. */
  async routeHome(): Promise<void> {
    const sequence = this.timer.subjectTimer();
    if (sequence) return this.ensureMenuCloseRouteTo(this.timer.currentInterval()?.onStartRoute || `/sequences/${sequence.id}`);
    const { route } = await this.auth.returnHomeRoute(this.auth.uid());
    await this.ensureMenuCloseRouteTo(route);
  }

  returnAdjustedText({ text }: ToolbarElement): string {
    return returnAdjustedText(text, this.user(), environment.appName);
  }

  /** What the page's own button does. */
  navigate(): void {
    const route = this.utilityRoute();
    if (route) void this.router.navigateByUrl(route);
    else if (this.utilityEmit()) this.utilityPress.emit('clicked');
    else if (this.joinGroup()) this.joinPress.emit('clicked');
    else this.leavePress.emit('clicked');
  }

  /** The menus come a moment after the first page. Whoever presses "Menu" before that has it as soon as it is there. */
  async openLateMenu(): Promise<void> {
    if (await this.menus.get('start')) return;
    for (let tries = 0; tries < 100 && !(await this.menus.get('start')); tries++) await new Promise((resolve) => setTimeout(resolve, 50));
    await this.menus.open('start');
  }

  toggleRightMenu(): void {
    void this.menus.toggle('end');
  }

  toggleSplit(): void {
    this.splitDisabled.update((disabled) => !disabled);
  }
}
