import { NgTemplateOutlet } from '@angular/common';
import { Component, ElementRef, type Signal, computed, effect, inject, input, signal, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFooter } from '@ionic/angular/ion-footer';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type Data, DocumentError, newId } from '#domain/documents';
import { begun, recordOf, rewritten, withHeldAnswers, withRecord } from '#domain/forms/answers';
import { groupedFields, shownFields, unanswered } from '#domain/forms/fields';
import { type FormField, type FormRecord, type FormSubmissionRecord, formsPath, isSaved, newSubmission } from '#domain/forms/form';
import { shortAnswer } from '#domain/forms/presentation';
import { objectsPath } from '#domain/forms/scopes';
import { isOutside } from '#domain/outside';
import { colorsOn } from '#domain/page-colors';
import { type ColorFamily, familyColor } from '#domain/theme';
import { pagePath, pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { CleanPipe } from '../../core/clean.pipe';
import { pageLeaver, stillHere } from '../../core/leave-page';
import { live, onScreen } from '../../core/live';
import { linkOpener } from '../../core/open-link';
import { ownAddress } from '../../core/own-address';
import { ThemeService } from '../../core/theme.service';
import { TimerService } from '../../core/timer.service';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { askBeforeLeaving } from '../../core/unsaved';
import { CarouselComponent } from '../../content/carousel.component';
import { visits } from '../../core/visits';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { GroundDirective } from '../../kit/page/ground.directive';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { FormItemComponent } from '../answering/form-item.component';
import { FormSubmissionService } from '../form-submission.service';
import { FormService } from '../form.service';
import { type FormCta, FormCtaComponent } from './form-cta.component';
import { hasLeft, keptAnswers } from './kept-answers';
import { submissionLimits } from './submission-limits';

/** A member, a guest, or staff for a member, fills in one form: as a list or one question at a time. */
@Component({
  selector: 'form-detail',
  imports: [
    CarouselComponent,
    CleanPipe,
    EmptyComponent,
    FormCtaComponent,
    FormItemComponent,
    GoneComponent,
    GroundDirective,
    IonButton,
    IonFooter,
    IonIcon,
    ListRowComponent,
    MemberPageComponent,
    NavbarComponent,
    NgTemplateOutlet,
  ],
  templateUrl: './form-detail.page.html',
  styleUrl: './form-detail.page.css',
})
export class FormDetail {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly forms = inject(FormService);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);
  private readonly openLink = linkOpener();
  private readonly submissions = inject(FormSubmissionService);
  private readonly theme = inject(ThemeService).defaults;
  private readonly timer = inject(TimerService);

  readonly fid = input.required<string>();
  /** The record of an entity form that is edited; null for a new one. */
  private readonly formObjectId = signal(((id) => (id === 'add' ? null : id))(pagePath().get('oid')));
  private readonly parameters: Signal<Record<string, string | undefined>> = pageQuery().all;
  protected readonly riid = computed(() => this.parameters()['riid'] ?? null);
  /** Whom the answers belong to. Staff may fill a form in for somebody else. */
  protected readonly uid = computed(() => this.parameters()['uid'] || this.auth.uid());

  protected readonly formSubmission = signal<FormSubmissionRecord>(newSubmission());
  protected readonly form = computed(() => this.formSubmission().form);
  /** The id under which this was sent: whoever sends it again, because the answer to the first time was lost, has it once. */
  private readonly sentAs = signal<string | null>(null);
  protected readonly answers = keptAnswers(this.formSubmission, this.sentAs);
  protected readonly limits = submissionLimits(this.formSubmission, this.uid, this.sentAs);

  /** What people share is followed, since they may lose it while they change it. */
  private readonly shared = live(() => {
    const path = this.riid() && this.formObjectId() && this.form() ? this.objectPath(this.form()!, this.uid()) : null;
    return path ? this.database.doc(path) : null;
  });

  /** As staff made it, to begin anew. */
  private definition: FormRecord | null = null;
  private oldObject: Data | null = null;
  /** What is corrected here, as it is stored. */
  private sent: FormRecord | null = null;
  /** As it was before anybody typed. */
  private begun: FormRecord | null = null;

  private readonly read = signal<{ ended: boolean; error: Error | null }>({ ended: false, error: null });
  protected readonly loading = { loading: () => !this.read().ended || !this.auth.viewerKnown(), error: () => this.read().error };

  /** Records are somebody's: a guest would fill the form in for nothing. */
  protected readonly needsAccount = computed(() => !!this.form()?.object && !this.loading.loading() && !this.uid());

  /** Anything else that a guest fills in is sent when they sign up, which they have to know. */
  protected readonly waitsForAccount = computed(() => !this.form()?.object && this.auth.checkedLoginStatus() && !this.uid());

  protected readonly name = computed(() => {
    const form = this.form();
    return form && { name: form.name ?? '', description: form.description, icon: form.icon, image: form.coverImage };
  });
  private readonly colorOf = (name: string | null | undefined) => familyColor(this.theme(), name as ColorFamily | null) ?? null;
  protected readonly background = computed(() => this.colorOf(this.form()?.backgroundColor));
  protected readonly cards = computed(() => {
    const color = this.colorOf(this.form()?.cardColor);
    return color ? { ...colorsOn(this.theme(), color), background: color } : null;
  });

  private readonly groups = this.auth.mygroups;
  protected readonly cardsOfFields = computed(() => (this.form()?.displayGrouped ? groupedFields(this.form()!, this.groups()) : null));
  protected readonly fields = computed(
    () => this.cardsOfFields()?.flatMap(({ fields }) => fields) ?? (this.form() ? shownFields(this.form()!, this.groups()) : []),
  );

  protected readonly slides = computed(() => [
    'cover' as const,
    ...(this.cardsOfFields()?.map(({ group }) => group.id) ?? this.fields().map(({ id }) => id)),
    ...(this.form()?.items.length ? ['summary' as const] : []),
  ]);
  protected readonly slide = signal(0);
  private readonly isSlideLast = computed(() => this.slide() >= this.slides().length - 1);
  protected readonly fieldOf = (id: string) => this.fields().find((field) => field.id === id);
  protected readonly cardOf = (id: string) => this.cardsOfFields()?.find(({ group }) => group.id === id);

  protected readonly place = computed(() => this.form()?.ctaButtonLocation || 'inline');
  /** Where the button stands at the end of the slides, people still need one to get there. */
  protected readonly showFooter = computed(() => {
    const form = this.needsAccount() ? null : this.form();
    if (!form || this.place() !== 'footer') return !!form?.displaySlides && this.place() === 'inline' && !this.isSlideLast();
    return form.type !== 'static';
  });
  protected readonly cta = computed<FormCta>(() => ({
    icon: this.returnCtaIcon(),
    text: this.returnCtaText(),
    color: this.returnCtaColor(),
    // Who presses with answers missing is led to them
    disabled: this.isBlocked(),
  }));
  private readonly isBlocked = computed(() => {
    const { failsIntervalCheck, failsNoSubmissionCheck, checking } = this.limits;
    const isToSend = !this.form()?.displaySlides || this.isSlideLast();
    return isToSend && !!(failsIntervalCheck() || failsNoSubmissionCheck() || checking());
  });
  private readonly disabled = computed(() => this.isBlocked() || this.forms.disableSubmit(this.formSubmission(), this.isSlideLast()));

  /** The address of which the answers on the screen are. */
  private address = '';

  constructor() {
    const [shown, visit] = [onScreen(), visits()];
    // Each visit reads the form and the record as they are by now. What was answered, but not sent, is put in again.
    effect((onCleanup) => {
      const [uid, { submissionId }] = [this.uid(), this.parameters()];
      visit();
      if (!shown() || !this.auth.checkedLoginStatus()) return;
      const left = new AbortController();
      onCleanup(() => left.abort());
      untracked(() => void this.defineForm(uid, submissionId, left.signal));
    });
    this.router.events.pipe(takeUntilDestroyed()).subscribe((event) => {
      // The page may still be there when the next guest comes back to it
      if (event instanceof NavigationEnd && !this.auth.uid() && this.address && hasLeft(this.address, event.urlAfterRedirects))
        void this.startOver();
    });
    // A member's answers wait for them. A guest's are gone with the form, for whoever comes next
    askBeforeLeaving({ changed: () => !this.auth.uid() && this.answers.wait(), isLostAt: (url) => hasLeft(this.address, url) });
    effect(() => {
      const error = this.shared.error();
      if (!(error instanceof DocumentError) || error.code !== 'denied') return;
      this.read.set({ ended: true, error });
      this.formSubmission.set(newSubmission());
    });
  }

  private async defineForm(uid: string | null, submissionId: string | undefined, left: AbortSignal): Promise<void> {
    if (this.address !== this.router.url) {
      this.address = this.router.url;
      this.read.set({ ended: false, error: null });
      this.slide.set(0);
    }
    try {
      const handed = this.forms.selectedForm();
      this.forms.selectedForm.set(null);
      const object = this.formObjectId();
      const [form, stored] = await Promise.all([
        handed?.id === this.fid() ? handed : this.database.doc<FormRecord>(`${formsPath}/${this.fid()}`).get(),
        uid && submissionId ? this.database.doc<FormSubmissionRecord>(`users/${uid}/forms/${submissionId}`).get() : null,
      ]);
      const path = form?.object && object ? this.objectPath(form, uid) : null;
      const record = path ? await this.database.doc(path).get() : await this.onlyOne(form, uid);
      await this.beginAndKeep(() => {
        if (left.aborted) return false;
        this.formObjectId.set(object ?? record?.['id'] ?? null);
        this.definition = form;
        this.oldObject = record;
        this.sent = stored?.form ?? null;
        if (stored?.form) this.formSubmission.set({ ...stored, form: { ...stored.form, items: withHeldAnswers(stored.form.items) } });
        else this.begin();
        return true;
      });
      if (!left.aborted) this.read.set({ ended: true, error: null });
    } catch (error) {
      // Without a connection, what is on the screen can still be filled in
      const stays = this.read().ended && error instanceof DocumentError && error.code === 'offline';
      if (!left.aborted && !stays) this.read.set({ ended: true, error: error as Error });
    }
  }

  /** Of some forms people keep one record each. A second one would hide the first. */
  private async onlyOne(form: FormRecord | null, uid: string | null): Promise<Data | null> {
    const path = form?.object && form.object_limit === 1 && !this.riid() ? objectsPath(form, { uid }) : null;
    return path ? ((await this.database.collection(path).orderBy('index', 'desc').limit(1).get())[0] ?? null) : null;
  }

  /** A new form or, of an entity form, the record as it is stored. */
  private begin(): void {
    if (!this.definition) return;
    this.sentAs.set(null);
    const form = begun(this.definition, this.parameters());
    this.begun = this.oldObject ? withRecord(form, this.oldObject) : form;
    this.formSubmission.set({ ...newSubmission(), form: this.begun });
    // Options come when they come, the form can be used meanwhile
    void this.forms.checkForDynamicSelectors(this.formSubmission, this.uid(), form.object_relevant_relator_id, this.riid());
  }

  private beginAndKeep(begin: () => boolean | void = () => this.begin()): Promise<void> {
    return this.answers.follow(this.auth.uid(), this.address, () => (begin() === false ? null : this.form()));
  }

  protected async startOver(): Promise<void> {
    await this.answers.forget();
    this.slide.set(0);
    await this.beginAndKeep();
  }

  private returnCtaIcon(): string {
    const { object, displaySlides } = this.form() ?? {};
    if (displaySlides && !this.isSlideLast()) return 'caret-forward';
    if (!displaySlides && !object) return 'send';
    return this.formObjectId() ? 'save' : 'add-circle';
  }

  private returnCtaText(): string {
    const form = this.form();
    if (form?.displaySlides && !this.isSlideLast()) return 'Next';
    const own = form && !form.object && (isSaved(form) ? form.saveCta : form.submitCta);
    if (own) return own;
    if (!form?.displaySlides && !form?.object) return form && isSaved(form) ? 'Save' : 'Submit';
    return this.formObjectId() ? 'Save' : 'Add';
  }

  private returnCtaColor(): string {
    const form = this.form();
    return (form && (form.object || isSaved(form)) ? form.saveColor : form?.submitColor) || 'primary';
  }

  protected readonly returnSummaryStatus = (field: FormField) => {
    const answer = shortAnswer(field);
    if (answer !== null) return { answer, icon: 'checkmark', color: 'success' };
    return field.required && field.value === null
      ? { answer: '...', icon: 'close-circle', color: 'danger' }
      : { answer: '...', icon: 'apps', color: 'medium' };
  };

  protected toSignIn(): Promise<boolean> {
    return this.auth.toSignIn();
  }

  /** The same for the button in the form, below it, in its corner and in the header. */
  protected async handleFormCtaPress(): Promise<void> {
    const form = this.form();
    if (!form || this.loading.loading()) return;
    if (this.needsAccount()) return void (await this.toSignIn());
    if (this.disabled()) return this.explain();
    if (form.displaySlides && !this.isSlideLast()) return this.slide.update((at) => at + 1);
    await (form.object ? this.saveObject(form) : this.submitForm(form));
  }

  private async explain(): Promise<void> {
    const { failsIntervalCheck, failsNoSubmissionCheck } = this.limits;
    if (failsIntervalCheck() || failsNoSubmissionCheck()) return this.feedback.presentToast('This form can’t be sent again yet.', 3000);
    const missing = unanswered(this.form()!, this.groups());
    if (!missing.length) return;
    if (!this.form()!.displaySlides) {
      this.host.querySelector(`#field-${CSS.escape(missing[0].id)}`)?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    }
    const names = missing.slice(0, 3).map(({ name }) => `"${name}"`);
    const more = missing.length > 3 ? ` and ${missing.length - 3} more` : '';
    await this.feedback.presentToast(`Still to answer: ${names.join(', ')}${more}`, 3000);
  }

  /** Only from the press on: what another tab fills in meanwhile is something else. */
  private ownId(): string {
    this.sentAs.update((id) => id ?? newId());
    return this.sentAs()!;
  }

  private async submitForm(form: FormRecord): Promise<void> {
    const isHere = stillHere(this.router);
    const uid = this.uid();
    const isTriedAgain = !this.formSubmission().id && !!this.sentAs();
    const store = () => this.submissions.store({ ...this.formSubmission(), id: this.formSubmission().id ?? this.ownId() }, uid);
    let id = '';
    const stored = this.overlays.busy(async () => {
      id = await store().catch((error: unknown) => {
        if (!isTriedAgain || !(error instanceof DocumentError && error.code === 'denied')) throw error;
        // The first try has arrived, and stays as it is. What was changed since is another one
        this.sentAs.set(null);
        return store();
      });
    });
    if (!(await this.feedback.saved(stored))) return;
    if (uid) this.submissions.followUp(form, this.sent, uid, id);
    await this.answers.forget();
    // Who saves or corrects goes on with the same one, who has sent begins anew
    await this.beginAndKeep(() => {
      if (!isSaved(form) && !this.parameters()['submissionId']) return this.begin();
      this.sent = form;
      this.formSubmission.update((now) => ({ ...now, id }));
    });
    await this.handleUiOnSubmission(form, isHere());
  }

  private async handleUiOnSubmission(form: FormRecord, isHere: boolean): Promise<void> {
    const stays = !isHere || !!this.timer.subjectTimer() || form.submissionRoute === 'none';
    const thanks = `/thanks?mode=form&id=${form.id}`;
    if (this.waitsForAccount() && !this.timer.subjectTimer() && isHere) {
      // There they read what is left to do. Where staff lead those who have sent it comes after that
      const next = ownAddress(form.submissionRoute);
      this.auth.signupRoute.set(next && next !== 'none' && !isOutside(next) ? next : null);
      return void (await this.router.navigateByUrl(thanks));
    }
    if (!stays) return this.openLink(form.submissionRoute || thanks, thanks);
    if (this.timer.subjectTimer()) this.timer.triggerNext.set(true);
    this.slide.set(0);
    const done = isSaved(form) ? 'Saved' : 'Thank you for your submission.';
    await this.feedback.presentToast(this.waitsForAccount() ? 'We get this as soon as you have an account.' : done, 2000);
  }

  private objectPath(form: FormRecord, uid: string | null): string | null {
    const records = objectsPath(form, { uid, riid: this.riid() });
    return records && this.formObjectId() ? `${records}/${this.formObjectId()}` : records;
  }

  /** Where records are found whose page was opened directly. */
  private listOf({ object_limit: limit, object_relevant_relator_id: rid }: FormRecord): string {
    if (this.riid()) return `/relators/${rid}/${this.riid()}?fid=${this.fid()}`;
    return limit === 1 ? '/home' : `/objects/${this.fid()}`;
  }

  private async saveObject(form: FormRecord): Promise<void> {
    const uid = this.uid();
    const path = this.objectPath(form, uid);
    if (!path) return this.feedback.presentAlert('Not saved', null, 'This can only be added from the page that it belongs to.');
    const record = recordOf(form, this.oldObject);
    const write = async () => {
      if (!this.formObjectId()) {
        // Another device may have been faster
        const other = await this.onlyOne(form, uid);
        if (!other) return this.database.doc(`${path}/${this.ownId()}`).set(record);
        return this.database.doc(`${path}/${other['id']}`).edit(recordOf(this.begun!, other), recordOf(form, other));
      }
      // Only what was changed here, since others write into the same record
      const { oldObject } = this;
      return oldObject ? this.database.doc(path).edit(rewritten(form, oldObject), record) : this.database.doc(path).set(record);
    };
    const isHere = stillHere(this.router);
    const saved = this.feedback.saved(this.overlays.busy<unknown>(write)).then(async (done) => {
      if (done) await this.answers.forget();
      return done;
    });
    if (uid !== this.auth.uid() || !form.saveRoute) {
      await this.leaveAfter(saved, this.listOf(form));
      // Who comes back to the page waits for the record as it is by then
      if (await saved) this.address = '';
      return;
    }
    if (!(await saved)) return;
    await this.beginAndKeep(() => (this.formObjectId() ? undefined : this.begin()));
    if (isHere()) await this.openLink(form.saveRoute, this.listOf(form));
  }
}
