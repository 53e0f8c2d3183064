import { Injectable, Injector, computed, effect, inject, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import type { Data } from '#domain/documents';
import { compareVersions, guestHomeRoute, memberHomeRoute, signupRule } from '#domain/home-route';
import type { MenuEntry } from '#domain/menu';
import { isStaff } from '#domain/roles';
import type { SubscriptionRecord } from '#domain/subscriptions';
import type { BadgesRecord, MembershipRecord, UserRecord } from '#domain/user-records';
import { VisibilityRule, isVisible } from '#domain/visibility';
import { environment } from '../environment';
import { LocationService } from './location.service';
import type { Account } from '../platform/accounts/accounts';
import { ACCOUNTS, DATABASE } from '../platform/hosts';
import { devicePlatforms } from '../platform/phone/device';
import { isAt } from './address';
import { CloudApi } from './cloud-api';
import { hasOwner, ownedStore } from './owned-store';
import { storedList } from './stored-list';
import { Live, live } from './live';
import { Overlays } from '../platform/overlays/overlays.service';
import { stopMessages } from './own-push-tokens';
import { inPreviewFrame } from './start-address';
import { ThemeService } from './theme.service';
import { UiFeedbackService } from './ui-feedback.service';
import { UnsavedWork, elsewhere } from './unsaved';

interface HomeRouteResult {
  /** The address to open. */
  route: string;
  /** Where the app was when the answer was made. */
  current: string;
}

/** Says of the way to "/home" that the person's own start page is closed to them. */
export const refused = 'refused';

/** What a guest needs an account for, as "book Morning yoga", and the page on which they wanted to. */
export interface Errand {
  toDo?: string;
  from: string | null;
}

/** Where `signupRoute` lasts through a reload that the app makes by itself. */
const afterSignIn = 'afterSignIn';
const errandKept = 'errand';

/** Who is using the app. Everything that depends on the person derives from here. */
@Injectable({ providedIn: 'root' })
export class AuthService {
  private readonly accounts = inject(ACCOUNTS);
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);
  private readonly locationService = inject(LocationService);
  private readonly cloud = inject(CloudApi);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly unsaved = inject(UnsavedWork);
  private readonly injector = inject(Injector);

  /** Undefined until the account of this device has been restored. */
  readonly account = signal<Account | null | undefined>(this.accounts.current);
  readonly uid = computed(() => this.account()?.uid ?? null);
  readonly checkedLoginStatus = computed(() => this.account() !== undefined);

  private readonly record = live(() => (this.uid() ? this.database.doc<UserRecord>(`users/${this.uid()}`) : null), null);
  readonly userObject = computed(() => this.record() ?? null);
  /** True once the person's record has arrived, which a new account has to wait for. */
  readonly signedIn = computed(() => this.userObject() !== null);

  private readonly memberships = live(() => this.own<MembershipRecord>('groups'), null);
  /** Each as stored, with the document's id. */
  readonly myMemberships = computed(() => this.memberships() ?? []);
  readonly mygroups = computed(() => this.myMemberships().map(({ id }) => id));
  readonly mygroupsloaded = computed(() => this.memberships() !== null);
  /** Whether this person works here, in whichever role: they enter staff's pages. */
  readonly entersControls = computed(() => isStaff(this.mygroups()));
  /** The group of this name alone, without managers and directors. */
  readonly staff = computed(() => this.mygroups().includes('staff'));
  readonly manager = computed(() => this.mygroups().includes('manager'));
  readonly director = computed(() => this.mygroups().includes('director'));
  readonly developer = computed(() => this.mygroups().includes('developer'));

  readonly badges = live(() => (this.uid() ? this.database.doc<BadgesRecord>(`users/${this.uid()}/badges/badges`) : null), null);

  private readonly subscriptions = live(() => this.own<SubscriptionRecord>('subscriptions')?.where('status', '==', 'active') ?? null, null);
  readonly mySubscriptions = computed(() => this.subscriptions() ?? []);
  readonly loadingSubscriptions = computed(() => this.subscriptions() === null);
  readonly noSubscriptions = computed(() => this.mySubscriptions().length === 0);

  /** From the press on the button until the next page is there. */
  readonly entering = signal(false);
  /** Somebody signs in while another person is signed in. The app restarts afterwards. */
  changesHands = false;

  /** Whether the account site signed this person in. */
  readonly userWasAutosignedIn = signal(false);
  /** Whether the app runs in the account site's preview frame. */
  readonly emulator = inPreviewFrame;

  /** The address to open after the next sign-in: one that a guard refused, or one that a page asks for. */
  readonly signupRoute = signal<string | null>(sessionStorage.getItem(afterSignIn));
  /** What the sign page says to whoever was led there. */
  readonly errand = signal<Errand | null>(JSON.parse(sessionStorage.getItem(errandKept) ?? 'null'));
  /** Forms that a guest has filled in, until they have an account (`uid`) and the backend has them. */
  readonly unauthFormSubmissions = storedList(ownedStore('guests-forms', (ids) => this.tooLarge.set(ids)));
  private readonly tooLarge = signal<readonly string[]>([]);
  /** What a guest has to know of forms that a reload would lose. */
  readonly lostByReload = computed(() => {
    const lost = this.unauthFormSubmissions().filter(({ id }) => this.tooLarge().includes(id));
    const names = lost.map(({ form }) => `"${form?.name || 'Form'}"`).join(', ');
    return names && `${names} is too large to last through a reload. Please keep this page open until you have an account.`;
  });
  /** Finished sequences that haven't been stored yet, of guests and members (`uid`). */
  readonly unauthSequenceCompletions = storedList(ownedStore('finished-runs'));

  constructor() {
    for (const kept of [afterSignIn, errandKept]) sessionStorage.removeItem(kept);
    const waits = () => [this.unauthFormSubmissions(), this.unauthSequenceCompletions()].some((held) => !held.every(hasOwner));
    this.unsaved.add({ host: undefined, changed: waits });
    this.accounts.follow((account) => {
      // After a sign-out, also in another tab, nothing of this person may be left for the next.
      if (this.uid() && this.uid() !== account?.uid && !this.changesHands) this.startAfresh();
      else this.account.set(account);
    });
    effect(() => console.debug(this.signedIn() ? `uid : ${untracked(this.uid)}` : 'uid: null'));
    effect(() => {
      // The session may have ended elsewhere, for example by a new password.
      if (this.record.error()) setTimeout(() => this.accounts.reload().catch((error: unknown) => console.warn(error)), 2000);
    });
  }

  private own<T>(collection: string) {
    const uid = this.uid();
    return uid ? this.database.collection<T>(`users/${uid}/${collection}`) : null;
  }

  /** What was chosen last: on this device for staff, else in the account. Undefined until the account has arrived. */
  readonly chosenLocation = computed(
    () => (this.entersControls() && this.locationService.workplace()) || this.userObject()?.activeLocation,
  );

  /** Where this person is: members where they belong, staff where they work on this device. */
  readonly getCurrentActiveLocationLid = computed(() =>
    this.userObject() ? this.locationService.standing(this.chosenLocation()) : this.locationService.ofNewcomers(),
  );

  /** The same for what is made there: null until it is known for sure. */
  readonly knownLocation = computed(() => (this.userObject() && this.viewerKnown() ? this.getCurrentActiveLocationLid() : null));

  /** The person's start page. */
  async returnHomeRoute(uid: string | null): Promise<HomeRouteResult> {
    const { homepages, homepage, known } = this.theme;
    await known;
    const platforms = devicePlatforms();
    const route = uid
      ? await memberHomeRoute(homepages(), {
          homepage: homepage(),
          version: environment.version,
          platforms,
          // Whose groups can't be read now goes where members without any do, instead of nowhere
          readGroupIds: () => this.membershipIds().catch(() => []),
          readActiveLocation: async () => {
            await Promise.allSettled([this.answer(this.record), this.membershipIds()]);
            return this.chosenLocation();
          },
        })
      : guestHomeRoute(homepages(), platforms);
    return { route, current: this.router.url };
  }

  /** Opens the person's home, which is the app's home from then on. */
  async goHome(): Promise<void> {
    const { route } = await this.returnHomeRoute(this.uid());
    // Staff may have chosen a page that this person can't open.
    await this.open(route, () => this.router.navigateByUrl('/home', { info: refused }));
  }

  /** Opens an address as the start page. If a guard refuses it, opens the person's own. */
  async open(route: string, otherwise: () => Promise<unknown> = () => this.goHome(), home = route): Promise<void> {
    this.theme.homeRoute.set(home);
    // The entry page doesn't belong in the history.
    const replaceUrl = /^\/(home|sign|signin|signup)?(\?|$)/.test(this.router.url);
    const arrived = isAt(this.router, route) || (await this.router.navigateByUrl(route, { replaceUrl }));
    if (!arrived && this.uid() && !this.router.currentNavigation()) await otherwise();
  }

  /** The start page of members without groups. */
  membersHome(): Promise<string> {
    const { homepages, homepage } = this.theme;
    return memberHomeRoute(homepages(), {
      homepage: homepage(),
      version: environment.version,
      platforms: devicePlatforms(),
      readGroupIds: async () => [],
      readActiveLocation: async () => this.getCurrentActiveLocationLid(),
    });
  }

  returnSignupRoute = () => signupRule(this.theme.homepages());

  /** The ids of the signed-in person's groups, as soon as they are known. */
  async membershipIds(): Promise<string[]> {
    await this.answer(this.memberships);
    return this.mygroups();
  }

  /** Waits for the first result of a live query. Unlike a single read, it survives a lost connection. */
  private answer<T>(query: Live<T>): Promise<T> {
    return new Promise((resolve, failed) => {
      const waiting = effect(
        () => {
          if (query.loading()) return;
          waiting.destroy();
          if (query.error()) failed(query.error());
          else resolve(query());
        },
        { injector: this.injector },
      );
    });
  }

  /** Whether this person may see an item. "all" counts here only for those who hold a membership of that name. */
  checkAssetRestrictedPassed(rule: VisibilityRule): boolean {
    return isVisible(rule, this.viewer());
  }

  readonly viewer = computed(() => ({
    platforms: devicePlatforms(),
    signedIn: this.uid() !== null,
    locationId: this.getCurrentActiveLocationLid(),
    groups: this.mygroups(),
  }));

  /** True once the person's groups are known, which visibility depends on. */
  readonly viewerKnown = computed(
    () => this.checkedLoginStatus() && ![this.record, this.memberships, this.locationService].some(({ loading }) => loading()),
  );

  compareVersions = compareVersions;

  adjustLinkArray(
    entries: MenuEntry[],
    override: { id: string; restricted: string[]; required: string[]; adjustedRestricted: boolean; adjustedRequired: boolean },
  ): MenuEntry[] {
    for (const entry of entries) {
      if (!entry.route?.includes(override.id) || entry.route.includes('my')) continue;
      if (override.adjustedRestricted) entry.restrictedGroups = override.restricted;
      if (override.adjustedRequired) entry.requiredGroups = override.required;
    }
    return entries;
  }

  /** Help about a staff feature. */
  toLessons(tag: string) {
    return this.router.navigateByUrl(`/lessons/manager/${tag}`);
  }

  syncFetchProfileSettings() {
    return this.database.doc('profileSettings/profileSettings').get();
  }

  async setVersionOnUserObject() {
    const user = this.userObject();
    if (user && user.version !== environment.version) {
      await this.database.doc(`users/${user.uid}`).update({ version: environment.version });
    }
  }

  /** `isTaken`: somebody else got in with the old address. */
  changeEmail(uid: string, newEmail: string, password?: string, isTaken = false) {
    return this.cloud.post('stripeExpressApp/users/changeEmail', { uid, newEmail, password, isTaken });
  }

  deleteUser(uid: string, password?: string) {
    return this.cloud.post('stripeExpressApp/user/delete', { uid, password });
  }

  readonly isSigningIn = () => /^\/sign(in|up)?\b/.test(this.router.url);

  /** Lets a guest sign in, and come back to this page afterwards: "subscribe to Gold". */
  toSignIn(toDo?: string): Promise<boolean> {
    if (!this.isSigningIn()) {
      this.signupRoute.set(this.router.url);
      this.errand.set({ toDo, from: this.router.url });
    }
    return this.router.navigateByUrl('/sign');
  }

  /** Who has left the sign page for another one doesn't want there any more. */
  dropErrand(): void {
    if (this.errand()) this.signupRoute.set(null);
    this.errand.set(null);
  }

  /** Opens the page that needed the sign-in, else the start page. */
  async openAfterSignIn(): Promise<void> {
    const refused = this.signupRoute();
    if (!refused) return this.goHome();
    // Who was on their way through the app finds the way back, too
    const home = this.errand()?.from ? (await this.returnHomeRoute(this.uid())).route : refused;
    await this.open(refused, undefined, home);
  }

  /** Somebody who was signed in on any other page than the sign page stays there. */
  async routeOnAutoSignin(): Promise<void> {
    if (this.signupRoute() || this.isSigningIn()) await this.openAfterSignIn();
  }

  /** Lets staff put what they are editing into the app's navigation. */
  async launchNavigationHelper(type: string, feature: Data | null, route: string) {
    void this.overlays.openNamed('navigationHelper', { type, feature, route });
  }

  /** Has the account site show this address in its preview frame. */
  async postMessageToEmulatorIframe(emulateUrl: string) {
    try {
      parent.postMessage({ emulateUrl }, environment.accountSite ?? environment.backendURL);
      await this.feedback.presentToast('Launching in emulator...', 1000);
    } catch (error) {
      console.error(error);
    }
  }

  /** Reloads the app for the same person, who goes on where they are. */
  loadAgain(): void {
    const route = this.signupRoute();
    if (route) sessionStorage.setItem(afterSignIn, route);
    if (this.errand()) sessionStorage.setItem(errandKept, JSON.stringify(this.errand()));
    this.unsaved.drop();
    location.reload();
  }

  /** Reloads the app, so that no data stays in memory for the next person. */
  startAfresh(): void {
    sessionStorage.clear();
    this.unsaved.drop();
    location.reload();
  }

  /** The end of the session starts the app afresh. */
  async signOutAndRestart() {
    if ((await this.router.navigateByUrl('/sign', { info: elsewhere })) !== false) await this.endSession();
  }

  /** What the business sends from now on doesn't show to whoever has this device next. */
  async endSession() {
    await this.accounts.signOut(await stopMessages());
  }
}
