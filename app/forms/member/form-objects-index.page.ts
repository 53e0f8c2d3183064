/*
 * Lists the records kept with a form, to open, edit, delete, filter or reorder them. A chain of
 * signals drives it: form and user give the path; path, active filter and the cursors in passed
 * give the query; its result gives the rows. Paging and filtering therefore only set a signal, and
 * the list follows. Where a person keeps just one record, the page goes on to that record instead
 * of listing it.
 */
import { Component, computed, effect, inject, input, linkedSignal, signal, untracked } from '@angular/core';
import { Router } from '@angular/router';
import type { ActionSheetButton } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { type FormObjectFilter, type FormObjectRecord, type FormRecord, formsPath } from '#domain/forms/form';
import {
  asksForDay,
  asksForValue,
  comparable,
  fieldOf,
  filterConditions,
  placesInOrder,
  recordText,
  sortedRecords,
  useAllRoute,
} from '#domain/forms/records';
import { isStaffs, objectsPath } from '#domain/forms/scopes';
import { AuthService } from '../../core/auth.service';
import { formattedDate } from '../../core/date-format';
import { live } from '../../core/live';
import { linkOpener } from '../../core/open-link';
import { UiFeedbackService } from '../../core/ui-feedback.service';
import { EmptyComponent } from '../../kit/empty.component';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { Overlays } from '../../platform/overlays/overlays.service';

const usualPage = 150;

/** The records that were kept with an entity form, a page at a time. */
@Component({
  selector: 'app-form-objects-index',
  imports: [
    EmptyComponent,
    GoneComponent,
    IonButton,
    IonFab,
    IonFabButton,
    IonIcon,
    MemberListComponent,
    MemberPageComponent,
    NavbarComponent,
  ],
  templateUrl: './form-objects-index.page.html',
  styles: `
    .pages {
      display: flex;
      justify-content: center;
      gap: var(--space-12);
      margin-top: var(--space-16);
    }
  `,
})
export class FormObjectsIndexPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly feedback = inject(UiFeedbackService);
  private readonly overlays = inject(Overlays);
  protected readonly router = inject(Router);
  private readonly openLink = linkOpener();
  readonly fid = input.required<string>();
  readonly filid = input<string>();

  protected readonly stored = live(() => this.database.doc<FormRecord>(`${formsPath}/${this.fid()}`));
  /**
   * A document without object counts as no form at all, so no records are queried for it.
   */
  protected readonly form = computed(() => (this.stored()?.object ? this.stored()! : null));
  protected readonly name = computed(
    () => this.form() && { ...this.form()!, name: this.form()!.name ?? '', image: this.form()!.coverImage },
  );
  private readonly path = computed(() => this.form() && objectsPath(this.form()!, { uid: this.auth.uid() }));
  /**
   * Waits for the login check, since until then a missing uid does not yet mean a guest.
   */
  protected readonly needsAccount = computed(() => !!this.form() && !this.path() && this.auth.checkedLoginStatus() && !this.auth.uid());

  /** As chosen, with what the person has typed for it. */
  protected readonly activeFilter = signal<FormObjectFilter | null>(null);
  /** The last record of each page before this one. */
  private readonly passed = linkedSignal<unknown, readonly FormObjectRecord[]>({
    source: () => [this.path(), this.activeFilter()],
    // A cursor holds only for the query it came from, so another path or filter starts at the
    // first page again.
    computation: () => [],
  });
  private readonly isOneEach = computed(() => this.form()?.object_limit === 1 && this.mayChange());
  /**
   * With object_limit 20 a page has 20 records, without a limit 150. For one record each it is 150
   * too, so that a second one is found and single can tell.
   */
  private readonly size = computed(() => (this.isOneEach() ? usualPage : this.form()?.object_limit || usualPage));

  protected readonly found = live(() => {
    const path = this.path();
    if (!path) return null;
    let records = this.database.collection<FormObjectRecord>(path).orderBy('index', 'desc').limit(this.size());
    for (const { field, op, value } of filterConditions(this.activeFilter(), this.form()!)) records = records.where(field, op, value);
    // Continues after the last record of the page before. With pages of 20 and two cursors in
    // passed, the 20th and the 40th record, this page begins at the 41st.
    const before = this.passed().at(-1);
    return before ? records.startAfter(before) : records;
  });
  protected readonly objects = computed(() => (this.form() && this.found() ? sortedRecords(this.form()!, this.found()!) : []));
  protected readonly isStart = computed(() => !this.passed().length);
  /**
   * A page that is not full is the last: 12 records at a size of 20 end the list. Before anything
   * is loaded this is true as well.
   */
  protected readonly isEnd = computed(() => this.found()?.length !== this.size());

  /** Nobody begins a record where a form is for others, as after a membership. What they have written stays theirs. */
  private readonly isOpen = computed(
    () => this.auth.entersControls() || (!!this.form() && this.auth.checkAssetRestrictedPassed(this.form()!)),
  );
  /** Of some forms there is one record, which opens at once. Where there are more by mistake, people see them all. */
  private readonly single = computed(() => this.isOneEach() && this.isOpen() && !(this.found() && this.found()!.length > 1));
  /**
   * While single holds, this stays in loading until the constructor's effect has led away, so the
   * list does not flash up. An error ends the waiting, or it would stay hidden behind it.
   */
  protected readonly waiting = {
    loading: () => this.stored.loading() || !this.auth.viewerKnown() || this.found.loading() || (this.single() && !this.found.error()),
    error: () => this.stored.error() ?? this.found.error(),
  };

  /**
   * Records of a staff type are changed only by those who enter the controls.
   */
  private readonly mayChange = computed(() => !!this.path() && (!isStaffs(this.form()?.object_type) || this.auth.entersControls()));
  private readonly canChange = computed(() => this.mayChange() && !this.waiting.loading());
  protected readonly canAddObject = computed(() => this.canChange() && this.isOpen());
  protected readonly showAdd = computed(() => this.canAddObject() && !this.isOneEach());
  protected readonly addRoute = computed(() => `/objects/${this.fid()}/add`);
  protected readonly useAll = computed(() => this.form() && useAllRoute(this.form()!));

  private readonly filters = computed(() => this.form()?.object_filters ?? []);
  private readonly isOrdered = computed(() => this.form()?.object_sort_byproperty === 'index');
  /**
   * Follows the conditions in pressedOption, so that the button is there when the sheet has more
   * to offer than Cancel.
   */
  protected readonly showOptionPressInNavbar = computed(
    () => this.filters().length > 0 || this.useAll()?.location === 'action-sheet' || (this.isOrdered() && this.mayChange()),
  );

  constructor() {
    // Applies the filter named by filid once, when the form has come. Without the destroy, a later
    // change of the form would put it back over what the person has chosen since.
    const first = effect(() => {
      if (!this.stored()) return;
      first.destroy();
      const filter = this.filters().find(({ object_filter_id }) => object_filter_id === this.filid());
      if (filter) void untracked(() => this.filterByObject(filter));
    });
    effect(() => {
      const found = this.found();
      // A result that is still loading must not count, or somebody who has a record could be led
      // to add another.
      if (!this.single() || !this.auth.viewerKnown() || !found || this.found.loading()) return;
      // One record leads to its own page, none to add. Replacing the address keeps the back button
      // from landing here and being sent on again.
      void this.router.navigateByUrl(`/objects/${this.fid()}/${found[0]?.id ?? 'add'}`, { replaceUrl: true });
    });
  }

  /**
   * Callable, with loading and error on it, like what live returns. These are copied here, so
   * waiting has to be initialised first.
   */
  protected readonly rows = Object.assign(() => this.objects(), this.waiting);
  protected readonly every = () => true;
  protected readonly row = (record: FormObjectRecord): MemberRow => {
    const form = this.form()!;
    const { object_heading_property: heading, object_subheading_property: line, object_image_property: image } = form;
    // The first text that is not empty wins. The question before a delete shows the same name.
    const name = recordText(form, record, heading) || form.object_name || form.name || '';
    return {
      heading: name,
      line: this.subheading(form, record, line),
      ...(image && { image: record[image] ?? '' }),
      press: () => this.handleObjectClick(record),
      actions: this.canChange()
        ? [
            { icon: 'pencil', label: 'Edit', link: `/objects/${this.fid()}/${record.id}` },
            { icon: 'trash', label: 'Delete', press: () => this.delete(record.id, name) },
          ]
        : [],
    };
  };

  private subheading(form: FormRecord, record: FormObjectRecord, key: string | null): string | null {
    if (!key) return null;
    const value: unknown = record[key];
    // The display format counts only for a field of type date whose value really is a Date;
    // otherwise recordText gives the line.
    const format = fieldOf(form, key)?.type === 'date' && form.object_date_format_display;
    return format && value instanceof Date ? formattedDate(value, format) : recordText(form, record, key);
  }

  private async handleObjectClick(record: FormObjectRecord): Promise<void> {
    const route = this.form()!.object_use_route;
    // For the id abc, /notes/${oid} becomes /notes/abc; only the first ${oid} is filled. The id
    // comes from a function because replace would read signs such as $& in a plain string as
    // patterns.
    if (route) return this.openLink(route.replace('${oid}', () => record.id));
    await this.router.navigateByUrl(`/myforms/form-submission-detail?id=${record.id}&fid=${this.fid()}`);
  }

  private delete(id: string, name: string): Promise<boolean> {
    return this.feedback.deleted(`Delete “${name}”?`, () => this.database.doc(`${this.path()}/${id}`).delete());
  }

  protected next(): void {
    // Taken from found and not from objects: the cursor has to be last in the order of the query,
    // which sortedRecords may change. Needs a loaded page with at least one record.
    this.passed.update((passed) => [...passed, this.found()!.at(-1)!]);
  }

  protected previous(): void {
    this.passed.update((passed) => passed.slice(0, -1));
  }

  protected toSignIn(): Promise<boolean> {
    return this.auth.toSignIn();
  }

  protected openAll(): Promise<boolean> {
    return this.router.navigateByUrl(this.useAll()!.route);
  }

  protected async pressedOption(): Promise<void> {
    const useAll = this.useAll();
    // What does not apply is false and dropped before the sheet opens. Reordering is left out
    // under a filter, since then only part of the records may be there to be placed.
    const options: (ActionSheetButton | false)[] = [
      useAll?.location === 'action-sheet' && { text: useAll.heading, icon: useAll.icon, handler: () => void this.openAll() },
      this.filters().length > 0 && { text: 'Filter', icon: 'search', handler: () => void this.filterAlert() },
      this.isOrdered() &&
        this.mayChange() &&
        !this.activeFilter() && { text: 'Reorder', icon: 'reorder-three', handler: () => void this.reorderObjects() },
      { text: 'Cancel', icon: 'close', role: 'cancel' },
    ];
    await this.overlays.choose(
      'Options',
      options.filter((option) => option !== false),
    );
  }

  private async filterAlert(): Promise<void> {
    const active = this.activeFilter()?.object_filter_id ?? '';
    const choices = [...this.filters().map((filter) => [filter.object_filter_id, filter.object_filter_name ?? '']), ['', 'All']];
    const { data, role } = await this.overlays.ask({
      header: 'Filters',
      inputs: choices.map(([value, label]) => ({ type: 'radio', value, label, checked: value === active })),
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Filter', role: 'filter' },
      ],
    });
    if (role !== 'filter') return;
    // A choice that belongs to no filter becomes null, which takes the active one off.
    await this.filterByObject(this.filters().find(({ object_filter_id }) => object_filter_id === data?.values) ?? null);
  }

  private async filterByObject(filter: FormObjectFilter | null): Promise<void> {
    // Null and filters that need no input take effect at once. The others ask for a value first,
    // and whoever cancels or enters nothing keeps the filter from before.
    if (!filter || !asksForValue(filter)) return this.activeFilter.set(filter);
    const { data, role } = await this.overlays.ask({
      header: 'Input value',
      inputs: [{ name: 'value', type: asksForDay(filter, this.form()!) ? 'date' : 'text', placeholder: 'search' }],
      buttons: [
        { text: 'Cancel', role: 'cancel' },
        { text: 'Search', role: 'search' },
      ],
    });
    const value = data?.values['value'];
    if (role !== 'search' || !value) return;
    const typed = { ...filter, object_filter_value: value };
    // What comparable gives is spread last, so it replaces the typed text under the same key.
    this.activeFilter.set({ ...typed, ...comparable(typed, this.form()!) });
  }

  private async reorderObjects(): Promise<void> {
    const { NotesIndexReorderPage } = await import('../../notes/notes-index-reorder.modal');
    const { data, role } = await this.overlays.openModal<InstanceType<typeof NotesIndexReorderPage>, FormObjectRecord[]>(
      NotesIndexReorderPage,
      { objects: this.objects(), form: this.form() },
    );
    if (role !== 'reorder' || !data) return;
    const batch = this.database.batch();
    // True only if one page holds everything, as with 12 records at a size of 150. Otherwise other
    // pages may hold records that are missing from data, which placesInOrder has to know.
    const isAll = this.isStart() && this.isEnd();
    for (const { id, index } of placesInOrder(this.form()!, data, isAll)) batch.update(`${this.path()}/${id}`, { index });
    await this.feedback.saved(batch.commit());
  }
}
