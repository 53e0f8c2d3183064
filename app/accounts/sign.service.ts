import { Injectable, Injector, computed, effect, inject, signal, untracked } from '@angular/core';
import { NavigationEnd, Router } from '@angular/router';
import type { AlertOptions } from '@ionic/angular';
import { MenuController } from '@ionic/angular/menu-controller';
import { firstValueFrom } from 'rxjs';
import { signinBackground } from '#domain/theme';
import { type UserRecord, toldName } from '#domain/user-records';
import { SignupCheck, canLogIn, failsCheck, isEmail, signupErrorLine, signupMessages, typedName } from '#domain/users';
import { AnalyticsService } from '../core/analytics.service';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../platform/overlays/overlays.service';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { environment } from '../environment';
import { LocationService } from '../core/location.service';
import { TuvoService } from '../core/tuvo.service';
import type { Account } from '../platform/accounts/accounts';
import { ACCOUNTS, DATABASE } from '../platform/hosts';
import { GuestWork } from './guest-work';

/** In milliseconds. */
const recordPatience = 15_000;
const failsafeDelay = 30_000;
const readingTime = 6000;

const checks = Object.keys(signupMessages) as SignupCheck[];
const report = (error: unknown) => console.error(error);
const tooLate = new Error('The new account has no record yet.');

/** How people get in. What they have typed outlives the forms, until they open another page: the next guest may be somebody else. */
@Injectable({ providedIn: 'root' })
export class SignService {
  private readonly accounts = inject(ACCOUNTS);
  private readonly analytics = inject(AnalyticsService);
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly locations = inject(LocationService);
  private readonly menus = inject(MenuController);
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);
  private readonly injector = inject(Injector);
  readonly guest = new GuestWork(this.auth);

  /** The screen of the layouts that show one at a time. */
  readonly mode = signal((/signup|signin|sign/.exec(this.router.url)?.[0] ?? null) as 'sign' | 'signin' | 'signup' | null);
  /** Whether one of the forms is open. Its parts come after the landing. */
  readonly asksWho = computed(() => this.mode() === 'signin' || this.mode() === 'signup');
  readonly email = signal('');
  readonly password = signal('');
  readonly confirmPassword = signal('');
  readonly firstName = signal('');
  readonly lastName = signal('');
  readonly phoneNumber = signal('');

  private readonly typed = computed(() => ({
    email: this.email(),
    firstName: this.firstName(),
    lastName: this.lastName(),
    password: this.password(),
    confirmPassword: this.confirmPassword(),
  }));
  /** The checks that haven't been passed yet. */
  private readonly failed = signal(new Set(checks));
  readonly errorLine = computed(() => signupErrorLine(this.failed(), this.typed()));
  readonly entering = this.auth.entering.asReadonly();
  readonly canLogIn = () => canLogIn(this.typed());

  /** Whether somebody whose account was made for them has got a mail to choose a password. */
  readonly unsetPasswordEmailSent = signal(false);
  private emailPause?: ReturnType<typeof setTimeout>;

  /** The sign page, over which sheets lie as cards. */
  readonly presentingElement = signal<HTMLElement | undefined>(undefined);
  readonly termsAndCondition = inject(TuvoService).termsAndCondition;
  readonly returnSigninBackground = computed(() => signinBackground(this.theme.defaults(), this.theme.images().signinbackground));
  readonly returnBackgroundColor = computed(() => this.theme.defaults().signinbackgroundcolor ?? null);
  readonly returnContrastColor = computed(() => this.theme.defaults().signinfeaturecolor ?? null);

  constructor() {
    const isGuest = !this.auth.uid();
    effect(() => {
      if (isGuest && this.auth.uid()) void untracked(() => this.signedInElsewhere());
    });
    this.router.events.subscribe((event) => {
      if (!(event instanceof NavigationEnd) || this.auth.isSigningIn()) return;
      this.auth.dropErrand();
      if (!this.auth.uid()) this.forgetTyped();
    });
  }

  /** Whoever has signed in in another tab finds this door open, too. */
  private async signedInElsewhere(): Promise<void> {
    if (this.auth.entering() || !/^\/sign/.test(this.router.url)) return;
    await this.closeSheets();
    await this.auth.openAfterSignIn();
  }

  checkError(check: SignupCheck): void {
    const failed = new Set(this.failed());
    // Two passwords that were the same may no longer be
    for (const one of check === 'password' ? ([check, 'passwordConfirm'] as const) : [check]) {
      if (failsCheck(one, this.typed())) failed.add(one);
      else failed.delete(one);
    }
    this.failed.set(failed);
  }

  /** Checks the whole form, and gives the first that is wrong in it. */
  firstWrong(): SignupCheck | null {
    this.failed.set(new Set(checks.filter((check) => failsCheck(check, this.typed()))));
    return checks.find((check) => this.failed().has(check)) ?? null;
  }

  isWrong = (check: SignupCheck) => this.failed().has(check);

  /** The address is checked at the next pause in typing, of so many milliseconds, or when the field is left. */
  emailTyped(pause: number): void {
    clearTimeout(this.emailPause);
    this.emailPause = setTimeout(() => this.emailLeft(), pause);
  }

  emailLeft(): void {
    if (!this.emailPause) return;
    clearTimeout(this.emailPause);
    this.emailPause = undefined;
    this.checkEmailErrorAndUnkownPassword().catch(report);
  }

  /** Staff can make accounts for people, who then have no password to sign in with. They are helped to one right away. */
  async checkEmailErrorAndUnkownPassword(): Promise<void> {
    this.checkError('email');
    await this.helpToFirstPassword();
  }

  /** Whether this person is helped now. */
  private async helpToFirstPassword(): Promise<boolean> {
    const email = this.email();
    if (!isEmail(email) || this.unsetPasswordEmailSent()) return false;
    const { PaymentService } = await import('../core/payment.service');
    const unset = await firstValueFrom(this.injector.get(PaymentService).checkUserPasswordUnset(email));
    // Another check may have been quicker
    if (unset && !this.unsetPasswordEmailSent()) await this.handleEmailUnset(email);
    return unset;
  }

  private async handleEmailUnset(email: string): Promise<void> {
    this.unsetPasswordEmailSent.set(true);
    this.accounts
      .sendPasswordReset(email)
      .catch((error: Error) => this.say({ header: 'Password reset error', message: error.message }))
      .catch(report);
    this.mode.set('sign');
    await this.closeSheets();
    await this.presentKnewComingModal();
  }

  async signup(): Promise<Account> {
    this.firstName.update(typedName);
    this.lastName.update(typedName);
    const create = () => this.accounts.create(this.email(), this.password(), { ...this.details(), phone: this.phoneNumber() });
    return this.enter(create, async (account) => {
      this.analytics.sendEvent('sign_up', 'email');
      this.guest.addSequenceCompletionToSignin(account.uid);
      this.failsafeSaveSignupDetails(account.uid);
      const problem = await this.saveSignupDetails(account.uid).catch((error: unknown) => error);
      this.carryForms({ ...this.details(), ...this.stored(account.uid), ...account });
      await this.closeSheets();
      const welcome = this.auth.returnSignupRoute()?.route;
      if (problem) await this.toProfile(problem);
      else if (welcome) await this.router.navigateByUrl(welcome);
      else await this.auth.openAfterSignIn();
    }).catch(async (error: Error) => {
      // The same question may have had no answer while the address was typed
      const isKnown = await this.helpToFirstPassword().catch(report);
      if (!isKnown) void this.feedback.presentToast(error.message, readingTime);
      throw error;
    });
  }

  /** Once at a time, however often somebody presses the button. The screen stays covered until the next page is there. */
  private async enter(identify: () => Promise<Account>, goOn: (account: Account) => Promise<void>): Promise<Account> {
    this.auth.entering.set(true);
    try {
      return await this.overlays.busy(async () => {
        await this.endOtherSession();
        const account = await identify();
        // Whoever is in stays in, whatever becomes of the rest
        await goOn(account).catch(report);
        if (this.auth.changesHands) this.auth.startAfresh();
        return account;
      });
    } finally {
      this.forgetPasswords();
      this.auth.entering.set(false);
    }
  }

  /** Two people who share a device: whoever was still signed in is out, before somebody else gets in. */
  private async endOtherSession(): Promise<void> {
    if (!this.auth.uid()) return;
    this.auth.changesHands = true;
    this.guest.forget();
    await this.auth.endSession();
  }

  /** There is an account now, so whoever has it completes it in the profile. */
  private async toProfile(problem: unknown): Promise<void> {
    report(problem);
    await this.auth.open('/profile');
    void this.feedback.presentToast(
      (problem === tooLate ? 'Your account has been created. ' : '') +
        'Your name & location failed to save. Please set up your profile to ensure active store location & names are correct.',
      readingTime,
    );
  }

  async emailSignin(): Promise<Account> {
    const signIn = () => this.accounts.signIn(this.email(), this.password());
    return this.enter(signIn, async ({ uid }) => {
      this.analytics.sendEvent('sign_in', 'email');
      if (this.unsetPasswordEmailSent()) this.record(uid).update({ passwordUnknown: false }).catch(report);
      await this.closeSheets();
      await this.auth.openAfterSignIn();
    }).catch((error: Error) => {
      void this.say({ header: 'Sign-in error', subHeader: error.message });
      throw error;
    });
  }

  private carryForms({ uid, email, photo, activeLocation, ...names }: Omit<UserRecord, 'id'>): void {
    this.guest.addFormSubmissionToSignin({
      uid,
      email,
      name: toldName(names),
      profileImage: photo || environment.defaultProfileImage,
      location: activeLocation ?? this.returnBestEstimateLocationUidToSetOnSignup(),
    });
  }

  /** Sends the mail that leads to a new password. */
  async toConfirmPasswordPage(): Promise<void> {
    this.mode.set('signin');
    try {
      await this.overlays.busy(() => this.accounts.sendPasswordReset(this.email()));
    } catch (error) {
      return this.say({ header: 'Password reset error', message: (error as Error).message });
    }
    await this.say({
      header: 'Look into your mail',
      message:
        'We have sent you an email. Press the button in it to choose a new password, then sign in here. ' +
        "If you can't find it, look among spam or junk.",
    });
  }

  private async say(text: Pick<AlertOptions, 'header' | 'subHeader' | 'message'>): Promise<void> {
    await this.overlays.ask({ ...text, buttons: ['Ok'] });
  }

  private forgetTyped(): void {
    for (const field of [this.email, this.firstName, this.lastName, this.phoneNumber]) field.set('');
    this.forgetPasswords();
    this.failed.set(new Set(checks));
  }

  forgetPasswords(): void {
    this.password.set('');
    this.confirmPassword.set('');
    this.checkError('password');
  }

  private record = (uid: string) => this.database.doc<UserRecord>(`users/${uid}`);

  /** Waits for the record that the backend makes with an account. */
  private recordOf(uid: string): Promise<void> {
    return new Promise((arrived, failed) => {
      const waiting = effect(() => void (this.auth.userObject()?.uid === uid && arrived()), { injector: this.injector });
      setTimeout(() => {
        waiting.destroy();
        failed(tooLate);
      }, recordPatience);
    });
  }

  private async saveSignupDetails(uid: string): Promise<void> {
    await this.recordOf(uid);
    const lacking = this.lacking(uid, { ...this.details(), phone: this.phoneNumber() });
    if (Object.keys(lacking).length) await this.record(uid).update(lacking);
  }

  private failsafeSaveSignupDetails(uid: string): void {
    setTimeout(() => {
      const user = this.auth.userObject();
      if (user?.uid === uid && !(user.firstName && user.lastName)) this.record(uid).update(this.lacking(uid, this.details())).catch(report);
    }, failsafeDelay);
  }

  /** What the record has of this person. After a sign-up whose answer was lost, that may be more than the address. */
  private stored(uid: string): Partial<UserRecord> {
    const user = this.auth.userObject();
    return user?.uid === uid ? (Object.fromEntries(Object.entries(user).filter(([, value]) => value)) as Partial<UserRecord>) : {};
  }

  private lacking(uid: string, typed: Partial<UserRecord>): Partial<UserRecord> {
    const stored = this.stored(uid);
    return Object.fromEntries(Object.entries(typed).filter(([field]) => !(field in stored)));
  }

  private details = () => ({
    firstName: this.firstName(),
    lastName: this.lastName(),
    activeLocation: this.returnBestEstimateLocationUidToSetOnSignup(),
  });

  returnBestEstimateLocationUidToSetOnSignup(): string | null {
    return this.locations.ofNewcomers();
  }

  async presentTermsModal(): Promise<void> {
    const { TermsComponent } = await import('./sign/terms.component');
    await this.overlays.openModal(TermsComponent, {}, { presentingElement: (await this.overlays.topModal()) ?? this.presentingElement() });
  }

  async presentKnewComingModal(): Promise<void> {
    const { KnewComingComponent } = await import('./sign/knew-coming.component');
    await this.overlays.openModal(KnewComingComponent, {}, { presentingElement: this.presentingElement(), cssClass: 'form-sheet' });
  }

  private async closeSheets(): Promise<void> {
    for (let sheet; (sheet = await this.overlays.topModal());) await sheet.dismiss();
  }

  /** The logo opens a menu, where there is one. */
  async handleHeadingPress(): Promise<void> {
    const { featuresDisabled, utilitiesDisabled, homepage } = this.theme;
    if (!featuresDisabled()) await this.menus.toggle('start');
    else if (!utilitiesDisabled()) await this.menus.toggle('end');
    else await this.router.navigateByUrl(homepage());
  }
}
