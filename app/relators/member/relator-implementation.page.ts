/*
 * Shows a shared record in tabs, one for each form that this person may read and one for the
 * members, and also makes new records. The tab comes from the address, and the selected form, its
 * part, the corner button and the ordering all follow from it. The base form's answers exist
 * twice: as stored, for reading, and as a submission that is being typed, with editBaseMode shared
 * between this page and the code that keeps the typing. When the address says "add", the
 * constructor makes a record as soon as that is allowed and replaces the address with the new one.
 */
import { Component, computed, effect, inject, linkedSignal, signal, untracked, viewChild } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFabList } from '@ionic/angular/ion-fab-list';
import { IonIcon } from '@ionic/angular/ion-icon';
import { withRecord } from '#domain/forms/answers';
import { shownFields } from '#domain/forms/fields';
import { type FormRecord, formsPath } from '#domain/forms/form';
import { type RelatorRecord, formsOf, partOf } from '#domain/relators';
import { pagePath, pageQuery } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { pageLeaver } from '../../core/leave-page';
import { live, onScreen } from '../../core/live';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { FormDataComponent } from '../../forms/answering/form-data.component';
import { FormItemComponent } from '../../forms/answering/form-item.component';
import { EmptyComponent } from '../../kit/empty.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { TabStripComponent } from '../../kit/tab-strip.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';
import { RelatorHelpersService } from '../relator-helpers.service';
import { baseAnswers } from './base-answers';
import { preparedForm } from './prepared-form';
import { SharedMembersComponent } from './shared-members.component';
import { SharedMissingComponent } from './shared-missing.component';
import { SharedObjectsComponent } from './shared-objects.component';
import { sharedRecord } from './shared-record';

/** One shared record: its answers, who shares it, and what they have attached to it. */
@Component({
  selector: 'app-relator-implementation',
  imports: [
    EmptyComponent,
    FormDataComponent,
    FormItemComponent,
    IonButton,
    IonFab,
    IonFabButton,
    IonFabList,
    IonIcon,
    MemberPageComponent,
    NavbarComponent,
    RouterLink,
    SharedMembersComponent,
    SharedMissingComponent,
    SharedObjectsComponent,
    TabStripComponent,
  ],
  templateUrl: './relator-implementation.page.html',
  styles: `
    .buttons {
      display: grid;
      gap: var(--space-8);
    }
  `,
})
export class RelatorImplementationPage {
  protected readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly helpers = inject(RelatorHelpersService);
  private readonly leaveAfter = pageLeaver();
  private readonly overlays = inject(Overlays);
  private readonly router = inject(Router);

  private readonly path = pagePath();
  private readonly rid = this.path.get('rid')!;
  /**
   * "add" stands in the place of an id. Null then means that there is no record yet, which is what
   * the constructor goes by.
   */
  private readonly riid = this.path.get('riid') === 'add' ? null : this.path.get('riid');
  private readonly query = pageQuery();

  protected readonly its = sharedRecord(this.rid, this.riid);
  protected readonly relators = live(() => this.database.collection<RelatorRecord>('relators'), []);
  private readonly forms = () => this.database.collection<FormRecord>(formsPath);
  private readonly attached = live(() => this.forms().where('object_relevant_relator_id', '==', this.rid), []);
  private readonly links = live(() => this.forms().where('object_parent_relator_id', '==', this.rid), []);

  /**
   * True once base form, attached forms and links have all stopped loading. Tabs that came in one
   * by one could make the default selection jump from one to the next.
   */
  protected readonly formsKnown = computed(() => ![this.its.base, this.attached, this.links].some(({ loading }) => loading()));
  /** Those that this person may see something of. */
  protected readonly objectForms = computed(() => {
    // The base form goes in first, if there is one, followed by attached forms and links. Forms
    // without the right to read are dropped, so whatever builds on this list needn't check that
    // again.
    const [relator, base] = [this.its.relator(), this.its.base()];
    const forms = [...(base ? [base] : []), ...this.attached(), ...this.links()];
    return relator && this.formsKnown() ? formsOf(relator, forms).filter(({ id }) => this.its.may(id, 'r')) : [];
  });
  /**
   * Members waits for the forms too. Otherwise it would be the only tab while they load, and so
   * the selected one.
   */
  protected readonly tabs = computed(() => [
    ...this.objectForms().map(({ id, name }) => ({ value: id!, label: name ?? '' })),
    ...(this.formsKnown() && this.its.may('members', 'r') ? [{ value: 'members', label: 'Members' }] : []),
  ]);
  protected readonly showTabs = computed(() => this.tabs().length > 1 && !this.query.get('hideSegment'));
  /**
   * With the tabs "f1", "f2" and "members", fid=f2 selects "f2". Without a fid, add selects the
   * base form. An id that isn't among the tabs selects "f1", and without tabs the result is
   * undefined.
   */
  protected readonly selectedFormId = computed(() => {
    const wanted = this.query.get('fid') ?? (this.query.get('add') ? this.its.relator()?.baseFormId : null);
    return (this.tabs().find(({ value }) => value === wanted) ?? this.tabs()[0])?.value;
  });
  /**
   * Undefined on the members tab, as that is no form; part is null then.
   */
  protected readonly form = computed(() => this.objectForms().find(({ id }) => id === this.selectedFormId()));
  protected readonly part = computed(() => (this.form() ? partOf(this.its.relator()!, this.form()!) : null));
  protected readonly subRelator = computed(() => this.relators().find(({ id }) => id === this.form()?.object_relevant_relator_id));

  /**
   * Starts switched on when the address has add, and stays writable for the corner button, for
   * saving and for restored typing. A change of the query sets it anew.
   */
  protected readonly editBaseMode = linkedSignal(() => !!this.query.get('add'));
  protected readonly editPermissionMode = signal(false);
  /**
   * Undefined while that component isn't on the page.
   */
  private readonly objects = viewChild(SharedObjectsComponent);

  private readonly prepared = preparedForm(this.its.base, this.rid, this.riid);
  /**
   * Gets the edit mode itself, not its value: it switches editing on when it brings back kept
   * typing, and asks before leaving only while editing is on.
   */
  private readonly answers = baseAnswers(this.its, this.prepared, this.editBaseMode);
  protected readonly formSubmission = this.answers.formSubmission;
  /**
   * What is stored, for display, untouched by what is being typed into formSubmission.
   */
  protected readonly stored = computed(() => {
    const [form, record] = [this.prepared(), this.its.record()];
    return form && record ? withRecord(form, record) : null;
  });
  protected readonly shownFields = computed(() => (this.stored() ? shownFields(this.stored()!, this.auth.mygroups()) : []));

  /** What the button in the corner does, if there is one. It takes its label only once, so that another one is another button. */
  protected readonly fab = computed(() => {
    // Gives the button for a mode that can be on or off. Reading the mode here makes the list new
    // after each press, with the opposite icon and action.
    const edit = (mode: { (): boolean; set(on: boolean): void }) =>
      mode()
        ? [{ icon: 'close', label: 'Stop editing', press: () => mode.set(false) }]
        : [{ icon: 'brush', label: 'Edit', press: () => mode.set(true) }];
    // Taken off the object, so may has to work without its this.
    const { may } = this.its;
    // Either right is enough, to add members or to remove them. An empty list means that there is
    // no button.
    if (this.selectedFormId() === 'members') return may('members', 'c') || may('members', 'd') ? edit(this.editPermissionMode) : [];
    const id = this.form()?.id;
    if (this.part() === 'base') return may(id, 'u') ? edit(this.editBaseMode) : [];
    // Only attached forms can get new objects from here; any other part that isn't the base form
    // has no button.
    if (this.part() !== 'attached' || !may(id, 'c')) return [];
    return [{ icon: 'add', label: 'Add', press: () => void this.router.navigateByUrl(`/objects/${id}/add?riid=${this.riid}`) }];
  });
  /** Where there is something to put in order. */
  protected readonly order = computed(() => {
    // A single item has no order to change, and changing one takes the right to update the form.
    const order = this.objects()?.order;
    return order && order.items().length > 1 && this.its.may(this.form()?.id, 'u') ? order : null;
  });

  /**
   * Waits until it is known who is looking, so that the right isn't judged for nobody.
   */
  protected readonly mayMake = computed(() => this.auth.viewerKnown() && this.helpers.canUserCreate(this.its.relator()));

  /**
   * The new record's address, kept here until the page is on screen.
   */
  private readonly made = signal<string | null>(null);

  constructor() {
    // An existing record needs none of the effects below.
    if (this.riid) return;
    const making = effect(() => {
      if (!this.mayMake()) return;
      // Destroyed before the making starts, so that a later change of the right can't make a
      // second record. The constant can be used in here because the effect first runs after the
      // constructor has assigned it.
      making.destroy();
      void untracked(() => this.addRelatorImplementation());
    });
    // Whoever has gone elsewhere meanwhile finds it when they come back
    const shown = onScreen();
    effect(() => {
      const address = this.made();
      // Replaces the entry in the history, so that going back doesn't lead to "add" again.
      if (address && shown()) void untracked(() => this.router.navigateByUrl(address, { replaceUrl: true }));
    });
  }

  /** Makes one, and goes on under its address: coming back to this one would make another. */
  private async addRelatorImplementation(): Promise<void> {
    // One promise that is used twice below, so only one record is made.
    const making = this.helpers.addRelatorImplementation(this.rid, this.query.get('parent'));
    // Turned round, because the page is to be left for the relator's page when no address has come
    // back.
    const failed = making.then((address) => !address);
    await this.leaveAfter(failed, `/relators/${this.rid}`);
    // Without an address this stays null, and the effect in the constructor does nothing.
    this.made.set(await making);
  }

  /**
   * Merging keeps the other parameters, and null removes one. Since the entry is replaced,
   * changing tabs doesn't fill the history.
   */
  private readonly setAddress = (queryParams: Record<string, string | null>) =>
    this.router.navigate([], { queryParams, queryParamsHandling: 'merge', replaceUrl: true });

  protected selectedSegment(fid: string | undefined): void {
    // Does nothing for the tab that is already selected, which would only navigate to the same
    // place.
    if (fid && fid !== this.selectedFormId()) void this.setAddress({ fid });
  }

  protected async editRelatorImplementation(): Promise<void> {
    // If saving fails, editing stays on and what was typed remains in the fields.
    if (!(await this.feedback.saved(this.answers.save()))) return;
    this.editBaseMode.set(false);
    // As long as add was there, it could be what selected the base form. Removing it without
    // naming the form could drop the page back to the first tab.
    if (this.query.get('add')) await this.setAddress({ add: null, fid: this.selectedFormId()! });
    await this.feedback.presentToast('Saved', 1300);
  }

  protected async deleteRelatorImplementation(): Promise<void> {
    // Only opens the question; the deletion starts from the handler of its entry.
    await this.overlays.choose('Confirm', [
      { text: 'Delete', icon: 'trash', role: 'destructive', handler: () => void this.delete() },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ]);
  }

  private async delete(): Promise<void> {
    // The outcome of the deletion is handed to leaveAfter together with where to go, so the two
    // stay tied to each other.
    await this.leaveAfter(this.feedback.saved(this.database.doc(this.its.path).delete()), `/relators/${this.rid}`);
  }
}
