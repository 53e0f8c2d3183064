/*
 * Fills the global `tuvo` object with the app's services and live account state, and hands scripts
 * on to one `PageScripts`. The constructor sets up the object, and four effects keep the account,
 * user, theme and group entries current. Scripts are grouped by the `page` object, so the object
 * given when they are added must be the same one given to remove them. Callers that pass none
 * share one group under the service itself, and removing that group takes the scripts of them all.
 */
import { DOCUMENT, Injectable, effect, inject } from '@angular/core';
import { Router } from '@angular/router';
import { Camera } from '@capacitor/camera';
import { Geolocation } from '@capacitor/geolocation';
import { Haptics } from '@capacitor/haptics';
import type { CodePageRecord, CodeScript } from '#domain/code-blocks';
import { dayjs } from '#domain/dates';
import type { Data } from '#domain/documents';
import { environment } from '../environment';
import { GeohashService } from './geohash.service';
import { ACCOUNTS, DATABASE, FILES } from '../platform/hosts';
import { devicePlatforms } from '../platform/phone/device';
import { AuthService } from './auth.service';
import { CodePages } from './code-pages';
import { linkOpener } from './open-link';
import { PageScripts } from './page-scripts';
import { scriptsRun } from './staff-scripts';
import { ThemeService } from './theme.service';

declare global {
  /** What staff's own page scripts reach the app by. */
  var tuvo: Data | undefined;
}

/** Runs the pages, blocks and scripts that staff wrote themselves. */
@Injectable({ providedIn: 'root' })
export class PagesService {
  private readonly accounts = inject(ACCOUNTS);
  private readonly database = inject(DATABASE);
  private readonly files = inject(FILES);
  private readonly auth = inject(AuthService);
  private readonly theme = inject(ThemeService);
  private readonly router = inject(Router);
  private readonly openLink = linkOpener();
  private readonly geohash = inject(GeohashService);
  private readonly document = inject(DOCUMENT);
  /**
   * Runs before the first script of a batch. The catch lets scripts be added even if the libraries
   * couldn't be loaded; a rejection here would stop the whole batch.
   */
  private readonly scripts = new PageScripts(this.document, () => this.loadLibraries().catch((error: unknown) => console.error(error)));
  /**
   * An object that is already there is kept and extended. Field and global are the same object, so
   * what is assigned later is seen by scripts that are already running.
   */
  private readonly helpers = (globalThis.tuvo ??= {});

  private readonly codePages = inject(CodePages);
  readonly pages = this.codePages.pages;

  constructor() {
    Object.assign(this.helpers, {
      geohash: this.geohash,
      backendConfig: environment.backendConfig,
      platforms: devicePlatforms(),
      database: this.database,
      storage: this.files,
      auth: this.accounts,
      dates: dayjs,
      plugins: { geolocation: Geolocation, vibration: Haptics, camera: Camera },
      functions: {
        linkToRoute: (address: string) => this.router.navigateByUrl(address),
        // The empty path stays on the current page, and `merge` keeps the other parameters: with
        // `?a=1`, key `b` and value 2 give `?a=1&b=2`. A null value removes its key.
        linkToQuery: (key: string, value: unknown) =>
          this.router.navigate([], { queryParams: { [key]: value }, queryParamsHandling: 'merge' }),
      },
    });
    effect(() => (this.helpers['authState'] = this.auth.account() ?? null));
    effect(() => (this.helpers['userObject'] = this.auth.userObject()));
    effect(() => (this.helpers['theme'] = this.theme.stored()));
    effect(() => (this.helpers['groups'] = this.auth.myMemberships()));
    this.document.addEventListener('routeTo', (event) => {
      event.preventDefault();
      void this.openLink(String((event as CustomEvent).detail ?? ''));
    });
    console.debug('set window helpers');
    console.debug(`hash: ${environment.commitHash}`);
  }

  /** Follows the pages for good, and resolves with the first answer. */
  loadPagesSync(): Promise<CodePageRecord[]> {
    return this.codePages.load();
  }

  loadPagesAsync(): void {
    this.loadPagesSync().catch((error: unknown) => console.error(error));
  }

  /**
   * Resolves when the scripts marked "preload" are in, so that the page can be shown. `page` is whoever shows them,
   * and hands itself to `removeScripts` when it goes.
   */
  async defineScriptsHandler(scripts: readonly CodeScript[], page: object = this): Promise<void> {
    if (scripts.length) scriptsRun();
    await this.scripts.run(scripts, page);
  }

  /**
   * Takes no notice of "preload": all scripts are added in order without the pause, and only those
   * whose `async` is "false" hold up the next.
   */
  async defineScripts(scripts: readonly CodeScript[], page: object = this): Promise<void> {
    if (scripts.length) scriptsRun();
    await this.scripts.inject(scripts, page);
  }

  async removeScripts(page: object = this): Promise<void> {
    this.scripts.remove(page);
  }

  /** What `tuvo` has besides. Only pages with scripts, or with markup that names it, have a use for these. */
  async loadLibraries(): Promise<void> {
    // Both libraries are assigned together once both are in, so `utils` stands for the pair. If
    // either import fails neither is set, and the next call tries again.
    if (this.helpers['utils']) return;
    const [utils, colors] = await Promise.all([import('es-toolkit'), import('@ctrl/tinycolor')]);
    Object.assign(this.helpers, { utils, colors });
  }
}
