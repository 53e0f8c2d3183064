import { DOCUMENT, Injectable, computed, effect, inject, linkedSignal, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import { MenuController } from '@ionic/angular/menu-controller';
import type { ToolbarScroll } from '#domain/header-bars';
import { startOfMembers } from '#domain/home-route';
import { findPage, flatPages } from '#domain/menu';
import { pageColors } from '#domain/page-colors';
import {
  SafeArea,
  ThemeImages,
  ThemeSettings,
  ThemeVariables,
  availableFonts,
  isDark,
  maxImageSize,
  statusbarLook,
  themeCss,
  themeDefaults,
} from '#domain/theme';
import { environment } from '../environment';
import { DATABASE, FILES } from '../platform/hosts';
import { isNative } from '../platform/phone/device';
import { currentAddress, pageType } from './address';
import { CodePages } from './code-pages';

/** Selector of members' pages. Only they get staff's colours; staff pages stay light. `painted` pages have their own. */
const page = 'ion-router-outlet > :has(app-navbar)';
const lists = ':is(ion-list, .list, ion-card, .card, .boxed)';
const grounds = `${page} :is(ion-content, ion-footer):not(.painted *)`;
const surfaces = `${page} ${lists}:not(.painted *)`;
/** What opens over a member's page, and the menu beside it. Light ones go with every page but a dark one. */
const around =
  'ion-app:has(ion-router-outlet > :not(.ion-page-hidden) app-navbar) :is(ion-menu, ion-modal, ion-popover, ion-alert, ion-action-sheet, ion-loading)';

const noImages: ThemeImages = { navbarlogo: '', signinlogo: '', signinmodallogo: '', inappicon: '', signinbackground: '' };

function letterIcon(name: string, { appprimary: ground, appprimarycontrast: color }: ThemeVariables): string {
  const letter = /[\p{L}\p{N}]/u.exec(name)?.[0].toUpperCase() ?? '';
  const text = `<text x="32" y="43" text-anchor="middle" font-family="system-ui, sans-serif" font-size="32" font-weight="700" fill="${color}">`;
  const picture = `<rect width="64" height="64" fill="${ground}"/>${text}${letter}</text>`;
  return `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64">${picture}</svg>`)}`;
}

/** The fields in which something edited differs from what is stored. */
const changesOf = <T extends object>(edited: T, stored: T): Partial<T> =>
  Object.fromEntries(Object.entries(edited).filter(([key, value]) => value !== stored[key as keyof T])) as Partial<T>;

/** The start doesn't wait longer for a theme than this, in milliseconds. */
const patience = 4000;

/** The look and structure of the app as staff have set them up. */
@Injectable({ providedIn: 'root' })
export class ThemeService {
  private readonly database = inject(DATABASE);
  private readonly files = inject(FILES);
  private readonly menus = inject(MenuController);
  private readonly page = inject(DOCUMENT);
  private readonly router = inject(Router);
  private readonly address = currentAddress();
  private readonly codePages = inject(CodePages);

  /** The theme document as stored; null while there is none. */
  readonly stored = signal<ThemeSettings | null>(null);
  private nowKnown!: () => void;
  /** Resolves once the theme has been read, also when there is none. */
  readonly known = new Promise<void>((resolve) => (this.nowKnown = resolve));
  /** Whether the theme is known. Until then nothing is shown, and no font is loaded. */
  private readonly settled = signal(false);
  private readonly storedImages = signal<ThemeImages>(noImages);

  readonly savedDefaults = computed<ThemeVariables>(() => themeDefaults(this.stored()));
  readonly savedImages = this.storedImages.asReadonly();

  // Unsaved changes by editors.
  readonly defaults = linkedSignal(() => this.savedDefaults());
  readonly images = linkedSignal<ThemeImages, ThemeImages>({
    source: this.storedImages,
    computation: (stored, before) => ({ ...stored, ...(before && changesOf(before.value, before.source)) }),
  });
  /** Stands where something has no picture. A business without an icon has its first letter. */
  readonly appIcon = computed(() => this.images().inappicon || letterIcon(environment.appName, this.defaults()));
  /** Unsaved variables, laid over the saved ones. */
  readonly redefinedVariables = signal<ThemeVariables>({});

  /** Menus and tabs as staff have changed them, to be tried on this screen before they are saved. */
  readonly unsaved = signal<Pick<ThemeSettings, 'pages' | 'utilities' | 'tabs'>>({});
  readonly pages = this.list('pages');
  readonly utilities = this.list('utilities');
  readonly tabs = this.list('tabs');
  readonly homepages = this.list('homepages');
  readonly homepage = computed(() => startOfMembers(this.stored()));
  readonly toolbars = this.list('toolbars');
  readonly appstoreScreenshots = this.list('appstoreScreenshots');
  readonly preloadPages = computed(() => !!this.stored()?.preloadPages);
  readonly hideStandardHeaderPages = computed(() => !!this.stored()?.hideStandardHeaderPages);

  /** Whether the menu lies over the content also where there is room beside it. */
  readonly splitDisabled = linkedSignal(() => !this.stored() || !!this.savedDefaults().booleansplitdisabled);
  readonly featuresDisabled = computed(() => !!this.savedDefaults().booleanfeaturemenuhidden);
  readonly utilitiesDisabled = computed(() => !!this.savedDefaults().booleanutilitymenuhidden);
  readonly hideHeadingbar = computed(() => !!{ ...this.defaults(), ...this.redefinedVariables() }.booleanheadingbarhidden);

  /** The address that the app treats as home from now on. */
  readonly homeRoute = signal<string | null>(null);
  private readonly path = computed(() => this.address().split('?')[0]);
  /** The last scroll position of the page on screen. */
  readonly latestContentScroll = linkedSignal<string, ToolbarScroll | null>({ source: this.path, computation: () => null });
  /** The frame around the app in store screenshots. Set by an address, and kept for later ones. */
  readonly screenshotFrame = linkedSignal<string, SafeArea | null>({
    source: this.address,
    computation: (address, before) => {
      const parameters = new URLSearchParams(address.split('?')[1]);
      const [top, bottom] = [parameters.get('screenshotSafeTopPx'), parameters.get('screenshotSafeBottomPx')].map(Number);
      return top ? { top, bottom: bottom ?? 0 } : (before?.value ?? null);
    },
  });
  readonly routeClipboard = signal<string | null>(null);
  readonly availableFonts = availableFonts;

  private readonly flatpages = computed(() => flatPages({ pages: this.pages(), utilities: this.utilities(), tabs: this.tabs() }));
  private readonly pageStyle = this.page.head.appendChild(this.page.createElement('style'));

  constructor() {
    this.page.title = environment.appName;
    this.database.doc<{ images: ThemeImages }>('theme/images').follow(
      (record) => this.storedImages.set({ ...noImages, ...record?.images }),
      () => undefined,
    );
    effect(() => {
      if (this.settled()) this.setTheme(this.redefinedVariables());
    });
    effect(() => void this.menus.enable(!this.featuresDisabled(), 'start'));
    effect(() => void this.menus.enable(!this.utilitiesDisabled(), 'end'));
    const favicon = this.page.querySelector<HTMLLinkElement>('#appFavicon');
    const builtIn = favicon?.getAttribute('href');
    effect(() => favicon?.setAttribute('href', this.storedImages().inappicon || builtIn || ''));
    if (isNative()) effect(() => void this.colorStatusbar());
  }

  /** Follows the theme for good. The first screen waits until it is known, but not for ever. */
  async loadThemeInInitializer(): Promise<void> {
    this.database.doc<ThemeSettings>('theme/theme').follow((settings) => {
      this.stored.set(settings);
      // Staff can have the pages that they wrote themselves there before the first screen
      if (settings?.preloadPages) this.codePages.load().then(() => this.nowKnown(), this.fail);
      else this.nowKnown();
    }, this.fail);
    await Promise.race([this.known, new Promise((resolve) => setTimeout(resolve, patience))]);
    this.settled.set(true);
  }

  private readonly fail = (error: unknown) => {
    console.error(error);
    this.nowKnown();
  };

  private list<K extends 'pages' | 'utilities' | 'tabs' | 'homepages' | 'toolbars' | 'appstoreScreenshots'>(name: K) {
    return computed(() => {
      const list = { ...this.stored(), ...this.unsaved() }[name];
      return (Array.isArray(list) ? list.filter(Boolean) : []) as NonNullable<ThemeSettings[K]>;
    });
  }

  setTheme(overrides: ThemeVariables): void {
    const variables = { ...this.defaults(), ...overrides };
    this.page.documentElement.style.cssText = themeCss(variables, this.screenshotFrame());
    const { ground, items } = pageColors(variables);
    const isNight = isDark(variables.contentbackground);
    const night = `${around} { ${ground} --ion-overlay-background-color: var(--ground); } ${around} ${lists} { ${items} }`;
    this.pageStyle.textContent = `${grounds} { ${ground} } ${surfaces} { ${items} } ${isNight ? night : ''}`;
  }

  /** Lasts until the theme changes. */
  setVariable(name: string, value: string): void {
    this.page.documentElement.style.setProperty(name, value);
  }

  /** Whether there is anything to save. */
  changed(kind: string): boolean {
    const differs = (edited: unknown, saved: unknown) => JSON.stringify(edited) !== JSON.stringify(saved);
    switch (kind) {
      case 'theme':
        return Object.keys(this.redefinedVariables()).length > 0;
      case 'images':
        return differs(this.images(), this.savedImages());
      default:
        return false;
    }
  }

  /** Writes what was changed here. What others change at the same time stays. */
  async saveThemeChanges(): Promise<void> {
    const saved = this.redefinedVariables();
    const theme = changesOf({ ...this.defaults(), ...saved }, this.stored()?.theme ?? {});
    if (Object.keys(theme).length) await this.database.doc('theme/theme').merge({ theme });
    // Changes made during the save wait for the next one.
    const isNewer = ([name, value]: [string, unknown]) => value !== saved[name as keyof ThemeVariables];
    this.redefinedVariables.update((variables) => Object.fromEntries(Object.entries(variables).filter(isNewer)));
  }

  discardThemeChanges(): void {
    this.redefinedVariables.set({});
  }

  /** The same for pictures. Those that were chosen here are uploaded first; one that fails leaves what is stored as it was. */
  async saveImageChanges(): Promise<void> {
    const changes = Object.entries(changesOf(this.images(), this.savedImages())) as [keyof ThemeImages, string | null][];
    if (!changes.length) return;
    const uploads = changes.map(async ([name, image]) => {
      if (!image?.startsWith('data:')) return [name, image];
      const url = await this.files.upload(`branding/${name}`, image);
      this.images.update((images) => (images[name] === image ? { ...images, [name]: url } : images));
      return [name, url];
    });
    await this.database.doc('theme/images').merge({ images: Object.fromEntries(await Promise.all(uploads)) });
  }

  discardImageChanges(): void {
    this.images.set({ ...this.savedImages() });
  }

  /** Lays a whole theme made from one colour over the saved one, to be looked at and then saved or discarded. */
  async applyQuickTheme(kind: string | null, color: string): Promise<void> {
    const { quickTheme } = await import('#domain/quick-themes');
    const theme = quickTheme(kind, color, this.defaults());
    if (theme) this.redefinedVariables.set(theme);
  }

  returnPageFromFeaturesArray(route: string) {
    return findPage(this.flatpages(), route);
  }

  returnMaxImageSize(): number {
    return maxImageSize(this.defaults());
  }

  /** How many of the twelve columns a card takes on a large screen. */
  returnGridNumber(size: string): number | undefined {
    if (size !== 'lg' && size !== 'xl') return undefined;
    return this.splitDisabled() ? 2 : 4;
  }

  isNavbarDark(): boolean {
    return isDark(this.defaults().navbarbackground);
  }

  onContentScroll(event: ToolbarScroll): void {
    this.latestContentScroll.set(event);
  }

  private async colorStatusbar(): Promise<void> {
    this.router.lastSuccessfulNavigation();
    const look = untracked(() => statusbarLook(pageType(this.router), this.savedDefaults(), this.toolbars()[0]));
    if (!look) return;
    const { StatusBar, Style } = await import('@capacitor/status-bar');
    void StatusBar.setBackgroundColor({ color: look.background });
    void StatusBar.setStyle({ style: look.text === 'light' ? Style.Dark : Style.Light });
  }
}
