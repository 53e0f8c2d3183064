/*
 * Shows staff a member's profile and account and carries out what they change there. Edits to
 * names, phones, links and owners gather in a draft of the user's document and are written
 * together by `saveDetailChanges`. Email, location, push tokens and deletion bypass the draft and
 * go out at once, each through its own method. Changes of email and the deletion go through the
 * auth service, which may be given a password, and `done` turns the outcome of such work into
 * three cases that its callers tell apart.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, inject, resource, signal } from '@angular/core';
import { FormField, form } from '@angular/forms/signals';
import { Router } from '@angular/router';
import { IonAvatar } from '@ionic/angular/ion-avatar';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonInput } from '@ionic/angular/ion-input';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { firstValueFrom } from 'rxjs';
import type { StripePaymentMethod } from '#domain/payments';
import type { ShippingAddressRecord } from '#domain/shipping';
import { type TypedNames, type UserRecord, contactOf, shownName } from '#domain/user-records';
import { isEmail, isPlainEmail, storedName, typedName } from '#domain/users';
import { ProfilePictureService } from '../../accounts/profile-picture.service';
import { AuthService } from '../../core/auth.service';
import { dateWriter } from '../../core/dates';
import { pageLeaver } from '../../core/leave-page';
import { live } from '../../core/live';
import { leavingStaff } from '../../core/leaving-staff';
import { LocationService } from '../../core/location.service';
import { PaymentService } from '../../core/payment.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { onReturn } from '../../core/visits';
import { passwordTaker, withPassword } from '../../core/with-password';
import { ChoiceFieldComponent } from '../../kit/choice-field.component';
import { draft } from '../../kit/draft';
import { EmptyComponent } from '../../kit/empty.component';
import { type Fact, FactsComponent } from '../../kit/facts.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { endsWithAccount } from '../ends-with-account';
import { memberOfPage } from '../member-of-page';
import { reaching } from '../reaching';
import { staffChoice } from '../staff-choice';
import { UserTabComponent } from '../user-tab.component';
import { webAddress } from '../web-address';

/**
 * `as const` keeps the keys of these lists as literal types. `NameField` and `Text` are derived
 * from them, so a misspelt key doesn't compile.
 */
const names = [
  { key: 'firstName', label: 'First name', type: 'text' },
  { key: 'lastName', label: 'Last name', type: 'text' },
] as const;

const phones = [
  { key: 'phone', label: 'Mobile phone', type: 'tel' },
  { key: 'phoneHome', label: 'Home phone', type: 'tel' },
] as const;

const socials = [
  { key: 'linkLinkedin', label: 'LinkedIn', type: 'url', icon: 'logo-linkedin', placeholder: 'https://www.linkedin.com/in/name' },
  { key: 'linkFacebook', label: 'Facebook', type: 'url', icon: 'logo-facebook', placeholder: 'https://www.facebook.com/name' },
  { key: 'linkInstagram', label: 'Instagram', type: 'url', icon: 'logo-instagram', placeholder: 'https://www.instagram.com/name' },
  { key: 'linkTwitter', label: 'Twitter', type: 'url', icon: 'logo-twitter', placeholder: 'https://twitter.com/name' },
  { key: 'linkTiktok', label: 'TikTok', type: 'url', icon: 'logo-tiktok', placeholder: 'https://www.tiktok.com/@name' },
] as const;

type NameField = (typeof names)[number]['key'];
/**
 * A key added to one of the lists above becomes a required field of `Details`, and so needs a
 * starting value in `fresh` too.
 */
type Text = (typeof names | typeof phones | typeof socials)[number]['key'] | 'teamOwnerId' | 'staffOwnerId';
type Details = Record<Text, string | null> & { passwordUnknown: boolean | null; typedNames?: TypedNames | null };

/**
 * Stands in both before loading and after a failure, so that `paymentMethods` has a `data` array
 * in either case.
 */
const noCards: { data: StripePaymentMethod[] } = { data: [] };

/** `users/{uid}/pushTokens/{token}` */
interface PushTokenRecord {
  id: string;
  token: string;
  platforms?: string[];
  time?: Date;
}

/** A member's profile and account, as staff keep them, and every way to reach that person. What comes of it becomes a note. */
@Component({
  selector: 'user-detail-page',
  imports: [
    ChoiceFieldComponent,
    EmptyComponent,
    FactsComponent,
    FormField,
    IonAvatar,
    IonButton,
    IonIcon,
    IonInput,
    IonItem,
    IonLabel,
    IonList,
    ListRowComponent,
    NgTemplateOutlet,
    UserTabComponent,
  ],
  templateUrl: './user-details.page.html',
  styles: `
    .owner {
      display: flex;
      align-items: center;
    }
    .owner app-choice-field {
      flex: 1;
      min-width: 0;
    }
    /* As the fields around it */
    .label {
      display: block;
      font-size: var(--text-12);
    }
    .email {
      font-size: var(--text-16);
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class UserDetailPage {
  protected readonly date = dateWriter();
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly leaveAfter = pageLeaver();
  private readonly leavingStaff = leavingStaff();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly takePassword = passwordTaker();
  protected readonly locations = inject(LocationService);
  protected readonly payments = inject(PaymentService);
  protected readonly pictures = inject(ProfilePictureService);

  protected readonly member = memberOfPage();
  protected readonly reaching = reaching(() => this.member.uid);
  /**
   * Field initialisers run from top to bottom. This one reads the uid at once, so `member` and
   * `database` have to be declared above it.
   */
  private readonly document = this.database.doc<UserRecord>(`users/${this.member.uid}`);
  protected readonly draft = draft<Details>({
    collection: 'users',
    id: () => this.member.uid,
    fresh: () => ({
      firstName: null,
      lastName: null,
      phone: null,
      phoneHome: null,
      teamOwnerId: null,
      staffOwnerId: null,
      passwordUnknown: null,
      linkLinkedin: null,
      linkFacebook: null,
      linkInstagram: null,
      linkTwitter: null,
      linkTiktok: null,
    }),
  });
  protected readonly form = form(this.draft.record);
  /**
   * `|| null` makes missing, null, empty and false the same. Clearing a field that never had a
   * value, or flipping `passwordUnknown` on and off again, is therefore no change.
   */
  protected readonly isChanged = (field: keyof Details) => (this.draft.stored()?.[field] || null) !== (this.draft.record()[field] || null);
  /**
   * Names are compared as shown, because `rename` puts lower case into the field itself: going
   * from “anna” to “Anna” leaves `firstName` as it was and differs in `typedNames` alone.
   */
  protected readonly isRenamed = (field: NameField) => shownName(this.draft.stored(), field) !== shownName(this.draft.record(), field);
  protected readonly shownName = shownName;
  protected readonly newEmail = signal('');

  protected readonly names = names;
  protected readonly phones = phones;
  protected readonly socials = socials;
  /**
   * Both are functions over the draft, so they read the owners picked on the page before these are
   * saved.
   */
  private readonly staff = staffChoice({
    team: () => this.draft.record().teamOwnerId,
    chosen: () => [this.draft.record().staffOwnerId],
  });
  protected readonly owners = [
    { key: 'teamOwnerId', label: 'Team owner', choices: this.staff.teamChoices },
    { key: 'staffOwnerId', label: 'Staff owner', choices: this.staff.peopleChoices },
  ] as const;

  /**
   * Names of the sections that are open. “Cards” among them also sets off the loading of payment
   * methods.
   */
  protected readonly unfolded = signal<ReadonlySet<string>>(new Set());
  protected readonly userShippingAddresses = live(
    () => this.database.collection<ShippingAddressRecord>(`users/${this.member.uid}/shippingAddresses`),
    [],
  );
  protected readonly userPushTokens = live(() => this.database.collection<PushTokenRecord>(`users/${this.member.uid}/pushTokens`));
  /**
   * While `params` gives undefined the resource is idle and the loader doesn't run, so cards are
   * not requested until their section is unfolded. The loader doesn't use the customer id, but
   * having it in `params` makes a changed id load the cards again.
   */
  protected readonly paymentMethods = resource({
    params: () => (this.unfolded().has('Cards') ? { customer: this.member.record()?.stripeCustomerId } : undefined),
    loader: async () =>
      this.payments.getMethods(this.member.uid).catch((error: unknown) => {
        // The failure ends here, so the resource doesn't enter its error state and the list of
        // cards is merely empty.
        console.error(error);
        return noCards;
      }),
    defaultValue: noCards,
  });

  constructor() {
    // Gives the draft this page's own way of saving, which brings the names into their stored form
    // first.
    this.draft.savedBy(() => this.saveDetailChanges());
    // Reloading does nothing while the resource is idle, so coming back to the page with “Cards”
    // folded requests nothing.
    onReturn(() => this.paymentMethods.reload());
  }

  protected readonly facts = computed((): Fact[] => {
    // Falls back to an empty object, since the record may not have arrived when this first runs.
    const { noAuth, import: imported, source, signedUp, uid, stripeCustomerId } = this.member.record() ?? {};
    return [
      ['Status', noAuth ? 'Prospect' : 'User'],
      ['Origin', imported ? `Imported by "${source || 'Unknown'}"` : 'Created by user'],
      ['Created', this.date(signedUp)],
      ['AppId', uid],
      ['StripeId', stripeCustomerId],
    ];
  });

  /**
   * Parts that are missing are dropped before joining, so they leave no double spaces: a street
   * and a city alone give “street city”.
   */
  protected readonly addressLine = ({ streetAddress, city, state, postcode, country }: ShippingAddressRecord) =>
    [streetAddress, city, state, postcode, country].filter(Boolean).join(' ');

  /**
   * A token for two platforms reads like “(ios, web)” followed by its date. If neither part yields
   * text, the token itself names the row.
   */
  protected tokenName({ platforms, time, token }: PushTokenRecord) {
    const known = [platforms && `(${platforms.join(', ')})`, this.date(time)];
    return known.filter(Boolean).join(' ') || token.toLowerCase();
  }

  protected toggle(name: string) {
    // Builds a new set each time, because a signal compares by identity and wouldn't notice a
    // change made inside the old one.
    this.unfolded.update((names) => (names.has(name) ? new Set([...names].filter((other) => other !== name)) : new Set([...names, name])));
  }

  protected rename(field: NameField, text: string) {
    // Keeps the name twice: “McKay” becomes “mckay” in the field and stays “McKay” in
    // `typedNames`. Spreading the earlier `typedNames` keeps the other name, and spreading null or
    // undefined adds nothing.
    this.draft.record.update((record) => ({ ...record, [field]: text.toLowerCase(), typedNames: { ...record.typedNames, [field]: text } }));
  }

  protected flipPassword() {
    // Null counts as false here, so the first flip gives true.
    this.draft.record.update((record) => ({ ...record, passwordUnknown: !record.passwordUnknown }));
  }

  protected async saveDetailChanges(): Promise<boolean> {
    // Tidies the draft before it is saved. The typed names are worked out from `record`, the state
    // before this update, so putting the fields into stored form in the same step doesn't affect
    // them. A name that is null or empty skips `storedName` and stays as it is.
    this.draft.record.update((record) => ({
      ...record,
      firstName: record.firstName && storedName(record.firstName),
      lastName: record.lastName && storedName(record.lastName),
      typedNames: { firstName: typedName(shownName(record, 'firstName')), lastName: typedName(shownName(record, 'lastName')) },
    }));
    // Resolves to whether the saving succeeded.
    return this.feedback.saved(this.draft.save());
  }

  protected async saveNoAuthEmailChange() {
    if (!isEmail(this.newEmail().trim())) return this.feedback.presentToast('Please enter a valid email address', 1000);
    // A function and not a promise, because the request has to start inside `takePassword`, which
    // can hand it a password. Each call subscribes anew and so sends a request of its own.
    const change = (password?: string) => firstValueFrom(this.auth.changeEmail(this.member.uid, this.newEmail(), password));
    // The field is emptied on success alone. After a failure the address stays there to be
    // corrected or sent again.
    if (await this.takePassword(change, { asks: false })) this.newEmail.set('');
  }

  protected async changeEmail() {
    // Both confirming buttons run this check before their role is acted on. Cancel has no handler,
    // so getting out doesn't depend on what was typed.
    const handler = ({ email }: { email: string }) => {
      if (isPlainEmail(email)) return true;
      void this.feedback.presentToast('Please enter a valid email address', 1000);
      return false;
    };
    const { data, role } = await this.overlays.ask({
      header: 'Change email',
      subHeader: "Changing email involves updating the email address associated with a user's account.",
      message:
        'Has somebody else got in with the old one? “Sign out everywhere” keeps them out, and sends the new address a link for a new password.',
      inputs: [{ name: 'email', type: 'email', attributes: { 'aria-label': 'Email' } }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Sign out everywhere', role: 'taken', handler },
        { text: 'Continue', role: 'continue', handler },
      ],
    });
    // Ends here for Cancel and for a prompt that was dismissed without a button.
    if (role !== 'continue' && role !== 'taken') return;
    // The `!` rests on the role check above: both roles belong to buttons that submit the input.
    // `isTaken` carries the choice of signing out everywhere on to the auth service.
    const [email, isTaken] = [data!.values['email']!, role === 'taken'];
    const done = await this.done((password) => firstValueFrom(this.auth.changeEmail(this.member.uid, email, password, isTaken)));
    // Null means that staff gave up, which calls for no message. True and false each get their
    // own.
    if (done !== null) await this.feedback.presentToast(done ? 'Email changed' : 'An error occurred', 1000);
  }

  /**
   * The account of somebody who runs the business takes the password of whoever changes it. False when it failed, null when they think
   * better of it.
   */
  private async done(work: (password?: string) => Promise<unknown>): Promise<boolean | null> {
    try {
      // A falsy result becomes null, so that giving up can be told from a failure, which is thrown
      // and turns into false below. Callers have to compare with null, since both are falsy.
      return (await withPassword(this.overlays, work, { asks: false })) || null;
    } catch (error) {
      console.error(error);
      return false;
    }
  }

  protected async openSocial(link: string) {
    // What was typed as a link may not make a web address. In that case nothing is opened and a
    // message says so.
    const address = webAddress(link);
    if (address) await this.reaching.at(address, link);
    else await this.feedback.presentToast('This is no address of a web page.', 2000);
  }

  protected async changeLocation() {
    const { activeLocation } = this.member.record() ?? {};
    const { data, role } = await this.overlays.ask({
      header: 'Change location',
      inputs: this.locations.locations().map(({ id, name }) => ({ type: 'radio', label: name, value: id, checked: id === activeLocation })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Ok', role: 'ok' },
      ],
    });
    // With radio inputs `values` is the value of the chosen one, here the id of a location, and
    // not an object keyed by input name as in `changeEmail`.
    const chosen = data?.values;
    // Ok without a choice writes nothing, so an existing location isn't overwritten with an empty
    // one.
    if (role === 'ok' && chosen) await this.feedback.saved(this.document.update({ activeLocation: chosen }));
  }

  protected async deleteTokens(tokens: readonly PushTokenRecord[]) {
    // The deletions share one commit, so there is a single outcome to report, however many tokens
    // were passed.
    const batch = this.database.batch();
    for (const { id } of tokens) batch.delete(`users/${this.member.uid}/pushTokens/${id}`);
    await this.feedback.saved(batch.commit());
  }

  protected toPos() {
    return this.router.navigate(['/pos'], { queryParams: { mode: 'user', uid: this.member.uid } });
  }

  protected async deleteUser() {
    // Needs the member's record to be there already. Name and contact are joined by a comma, and
    // one that is missing is left out.
    const who = [this.member.name(), contactOf(this.member.record()!)].filter(Boolean).join(', ');
    let ends = '';
    // `saved` reports just whether the reading worked, so the text itself gets out through `ends`.
    const read = async () => (ends = await endsWithAccount(this.database, this.member.uid));
    // Nothing may be asked before this has succeeded, as the question tells staff what ends with
    // the account. Each of the three checks stops the deletion by returning early.
    if (!(await this.overlays.busy(() => this.feedback.saved(read())))) return;
    if (!(await this.overlays.confirm('Delete user', `${who}\n\n${ends}`, 'Delete'))) return;
    // The uid is set last, so it is there even if the record isn't.
    if (!(await this.leavingStaff.mayDelete([{ ...this.member.record(), uid: this.member.uid }]))) return;
    // The deletion starts here, before the page is left, and `said` follows it with a message.
    const deleting = this.done((password) => firstValueFrom(this.auth.deleteUser(this.member.uid, password)));
    const said = deleting.then(async (deleted) => {
      if (deleted !== null) await this.feedback.presentToast(deleted ? 'Deleted' : 'Failed', 1000);
      // Failure and giving up both come out as false, so `leaveAfter` hears true for nothing but a
      // finished deletion.
      return !!deleted;
    });
    await this.leaveAfter(said, this.member.path);
  }
}
