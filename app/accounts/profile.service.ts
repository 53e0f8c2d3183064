/*
 * Holds the profile texts that a member edits and carries out what can be done with the account:
 * saving, cards, signing out and deletion. Each text is a linked signal over the stored value, so
 * an edit survives an update from the backend. Whether something is unsaved follows from comparing
 * the text with the stored value and with what the last save sent. Deletion first collects what
 * would end with the account, then asks for a typed confirmation, and signs out only after the
 * backend has agreed.
 */
import { Injectable, computed, inject, linkedSignal, signal } from '@angular/core';
import { Router } from '@angular/router';
import { firstValueFrom } from 'rxjs';
import { type BookingRecord, bookingTitle, cameToNothing } from '#domain/bookings';
import { profileLinks } from '#domain/profile';
import { type UserRecord, shownName } from '#domain/user-records';
import { asTitle, typedName } from '#domain/users';
import { AuthService } from '../core/auth.service';
import type { ApiError } from '../core/cloud-api';
import { placeTimeWriter } from '../core/dates';
import { Overlays } from '../platform/overlays/overlays.service';
import { PaymentService } from '../core/payment.service';
import { ThemeService } from '../core/theme.service';
import { UiFeedbackService } from '../core/ui-feedback.service';
import { WaysService } from '../core/ways.service';
import { withPassword } from '../core/with-password';
import { DATABASE } from '../platform/hosts';
import { ProfilePictureService } from './profile-picture.service';

export type ProfileField = 'firstName' | 'lastName' | 'phone';

/** Of the bookings that end with an account. */
const mostNamed = 5;

/** What members can do with their own account. What they have typed is shared by all layouts of the profile. */
@Injectable({ providedIn: 'root' })
export class ProfileService {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  private readonly payments = inject(PaymentService);
  private readonly pictures = inject(ProfilePictureService);
  private readonly router = inject(Router);
  private readonly theme = inject(ThemeService);
  private readonly time = placeTimeWriter();

  readonly profileSettings = inject(WaysService).profile;
  readonly returnCustomPages = computed(() => profileLinks(this.profileSettings(), this.auth.viewer()));
  readonly returnBackground = computed(() => this.theme.defaults().profileBackground ?? undefined);
  readonly returnContrast = computed(() => this.theme.defaults().profileiconcolor ?? undefined);

  readonly newFirstName = this.edited('firstName');
  readonly newLastName = this.edited('lastName');
  readonly newPhone = this.edited('phone');
  readonly saving = signal(false);

  /** What is stored takes the place of a text only while the member hasn't changed it. */
  private edited(field: ProfileField) {
    // `stored` is assigned further down in the class. That works because a linked signal computes
    // on its first read, not when it is created.
    return linkedSignal<string, string>({
      source: () => this.stored(field),
      // Stored `Ann`, typed `Anna`, then `Anne` arrives: the text differs from its old source, so
      // `Anna` stays. An untouched `Ann` would become `Anne`.
      computation: (stored, before) => (before && before.value !== before.source ? before.value : stored),
    });
  }

  private stored = (field: ProfileField) =>
    field === 'phone' ? (this.auth.userObject()?.phone ?? '') : shownName(this.auth.userObject(), field);

  /**
   * Has to come after the three signals, because field initialisers run in order.
   */
  private readonly texts = { firstName: this.newFirstName, lastName: this.newLastName, phone: this.newPhone };
  readonly text = (field: ProfileField) => this.texts[field]();
  readonly isChanged = (field: ProfileField) => this.text(field) !== this.stored(field);
  /** What the backend has taken, until it comes back from there. */
  private readonly taken = signal<Partial<Record<ProfileField, string>>>({});
  /**
   * After a save the stored value may still be `Ann` while the text and `taken` are both `Anna`.
   * That counts as changed but not as unsaved.
   */
  private readonly unsaved = () =>
    (Object.keys(this.texts) as ProfileField[]).filter((field) => this.isChanged(field) && this.text(field) !== this.taken()[field]);
  readonly isUnsaved = () => this.unsaved().length > 0;
  /** What isn't saved; null for nothing. */
  readonly typed = () => (this.isUnsaved() ? Object.fromEntries(this.unsaved().map((field) => [field, this.text(field)])) : null);
  /** With what was typed before the app was closed. */
  readonly goOn = (typed: Partial<Record<ProfileField, string>>) => {
    // A field that the member has changed since then keeps its newer text.
    for (const [field, text] of Object.entries(typed) as [ProfileField, string][]) if (!this.isChanged(field)) this.texts[field].set(text);
  };

  /** Forgets what was typed and not saved. */
  initializeProfileData(): void {
    for (const field of Object.keys(this.texts) as ProfileField[]) this.texts[field].set(this.stored(field));
  }

  changeUserDetails(text: string, field: ProfileField): void {
    this.texts[field].set(text);
  }

  /**
   * Writes only the fields it is given and leaves errors to the caller.
   */
  private updateUser(changes: Partial<UserRecord>): Promise<void> {
    return this.database.doc<UserRecord>(`users/${this.auth.uid()}`).update(changes);
  }

  /** Tells whether they are stored. */
  async saveUserDetailChanges(): Promise<boolean> {
    // A second call during a save gives false, although the first may still succeed.
    if (this.saving()) return false;
    // The names are tidied in the signals themselves, so the form shows what gets stored. The
    // phone number goes as typed.
    this.newFirstName.update(typedName);
    this.newLastName.update(typedName);
    this.saving.set(true);
    try {
      // Taken once before the write: what is typed during the save differs from `taken` afterwards
      // and still counts as unsaved.
      const details = { firstName: this.newFirstName(), lastName: this.newLastName(), phone: this.newPhone() };
      await this.updateUser(details);
      this.taken.set(details);
      await this.feedback.presentToast('Your details are saved.', 2000);
      return true;
    } catch (error) {
      await this.feedback.presentToast((error as Error).message, 3000);
      return false;
    } finally {
      this.saving.set(false);
    }
  }

  /**
   * Relies on somebody being signed in, since the uid becomes part of the upload path and of the
   * record's path.
   */
  getImage = () => this.pictures.change(this.auth.uid()!);

  toVerify = () => this.router.navigateByUrl('/profile/verify');
  changeLocation = () => this.router.navigateByUrl('/location');

  async managePaymentCards(): Promise<void> {
    // Imported on demand, so the card page is loaded only when somebody opens it.
    const { CardManagerWebPage } = await import('./card-manager-web.page');
    await this.overlays.openSheet(CardManagerWebPage, { manage: true });
  }

  async logout(): Promise<void> {
    const { role } = await this.overlays.choose('Sign out?', [
      { text: 'Sign out', icon: 'log-out', role: 'logout' },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
    // Cancelling or closing the sheet in another way changes nothing.
    if (role === 'logout') await this.auth.signOutAndRestart();
  }

  /** The memberships and the next bookings, as people know them. */
  private async endsWithAccount(): Promise<string[]> {
    // Bookings that have already started are not among them.
    const bookings = this.database.collection<BookingRecord>(`users/${this.auth.uid()}/bookings`).where('startTime', '>', new Date());
    // If the query fails, the error is logged and the list goes without bookings; the deletion can
    // still go on.
    const next = await this.overlays.busy(() => bookings.orderBy('startTime').get()).catch((error: unknown) => void console.error(error));
    const booked = (next ?? []).filter((booking) => !cameToNothing(booking));
    // Seven bookings give 2 and the line "2 more bookings", six give "1 more booking". With five
    // or fewer the number isn't positive and the line is left out.
    const more = booked.length - mostNamed;
    return [
      ...this.auth.mySubscriptions().map(({ subscribableTitle }) => asTitle(subscribableTitle)),
      ...booked.slice(0, mostNamed).map((one) => `${asTitle(bookingTitle(one))}, ${this.time(one.startTime, one.location)}`),
      ...(more > 0 ? [`${more} more ${more > 1 ? 'bookings' : 'booking'}`] : []),
    ];
  }

  async deleteAccount(): Promise<void> {
    const ends = await this.endsWithAccount();
    // With nothing to list, a single space keeps the two sentences of the message apart.
    const list = ends.length ? `\n\nThis ends with it:\n${ends.map((one) => `• ${one}`).join('\n')}\n\n` : ' ';
    const { data, role } = await this.overlays.ask({
      header: 'Delete account?',
      cssClass: 'keeps-line-breaks',
      message: `Deleting your account cannot be undone.${list}We keep what we have to: the waivers and forms that you have sent us, and the records of what you have booked and bought.\n\nTo go on, type "delete" and press Delete.`,
      inputs: [{ name: 'confirm', attributes: { autocapitalize: 'off', autocomplete: 'off', 'aria-label': 'Type delete' } }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Delete', role: 'destructive' },
      ],
    });
    if (role !== 'destructive') return;
    // The comparison is exact, so `Delete` or a trailing space is turned down and the member has
    // to start again.
    if (data?.values['confirm'] !== 'delete') return this.feedback.presentToast('Incorrect confirmation', 3000);
    try {
      const isDone = await withPassword(this.overlays, (password) => firstValueFrom(this.payments.deleteUser(this.auth.uid()!, password)));
      // Ends without a message and leaves the member signed in.
      if (!isDone) return;
    } catch (error) {
      return this.feedback.presentAlert('Account not deleted', null, (error as ApiError).message);
    }
    // Reached only when the deletion went through; a failure has returned above with the session
    // untouched.
    await this.auth.signOutAndRestart();
  }
}
