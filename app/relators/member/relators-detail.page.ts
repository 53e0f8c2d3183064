/*
 * Lists the shared records of the kind that `rid` names, each row headed by its answers to the
 * kind's base form. The kind comes first: its `baseFormId` leads to the form, and its permissions,
 * with the viewer, lead to the query in `found`. `implementations` sorts what comes back, and
 * `row` turns each record into a line with a link. Until the kind is there, `app-gone` stands in
 * for the list, and someone who isn't signed in sees `app-shared-missing`. Adding goes through the
 * helpers service, which writes the record and answers with the address to open.
 */
import { Component, computed, inject, input } from '@angular/core';
import { Router } from '@angular/router';
import { type FormRecord, formsPath } from '#domain/forms/form';
import { recordText } from '#domain/forms/records';
import { type RelatorImplementationRecord, type RelatorRecord, implementationsPath } from '#domain/relators';
import { AuthService } from '../../core/auth.service';
import { stillHere } from '../../core/leave-page';
import { live } from '../../core/live';
import { GoneComponent } from '../../kit/page/gone.component';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { RelatorHelpersService } from '../relator-helpers.service';
import { SharedMissingComponent } from './shared-missing.component';

/** The shared records of one kind: this person's own, or those that were made under another one. */
@Component({
  selector: 'app-relators-detail',
  imports: [GoneComponent, MemberListComponent, MemberPageComponent, NavbarComponent, SharedMissingComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar
        defaultBack="relators"
        utilityIcon="add-circle"
        utilityLabel="Add"
        [utilityEmit]="canUserCreate()"
        (utilityPress)="addImplementation()"
      />
      @if (relator() && isGuest()) {
        <app-shared-missing [of]="relator" [guestLine]="none()" />
      } @else if (relator()) {
        <app-member-list [of]="implementations" [row]="row" [shows]="every" [none]="none()" />
      } @else {
        <app-gone [of]="relator" icon="globe-outline" from="/relators" />
      }
    </app-member-page>
  `,
})
export class RelatorsDetailPage {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly helpers = inject(RelatorHelpersService);
  private readonly router = inject(Router);
  readonly rid = input.required<string>();
  readonly parent = input<string>();
  readonly type = input<string>();

  protected readonly relator = live(() => this.database.doc<RelatorRecord>(`relators/${this.rid()}`));
  private readonly baseForm = live(() =>
    this.relator()?.baseFormId ? this.database.doc<FormRecord>(`${formsPath}/${this.relator()!.baseFormId}`) : null,
  );
  /**
   * A parent outranks the type, so with both set the list holds whatever was made under that
   * parent. Without one, 'display' gives everybody the whole collection, while 'staff' does so for
   * staff alone: a member with type 'staff' falls through to `held`, the records they are on
   * themselves. Nothing is asked for until both the kind and a uid are known.
   */
  private readonly found = live(() => {
    const relator = this.relator();
    const { uid, staff } = this.helpers.viewer();
    if (!relator || !uid) return null;
    const all = this.database.collection<RelatorImplementationRecord>(implementationsPath(this.rid()));
    if (this.parent()) return all.where('parent', '==', this.parent());
    const type = this.type();
    return type === 'display' || (type === 'staff' && staff) ? all : this.helpers.held(relator);
  });
  /**
   * The list component reads `loading` and `error` off the value it is given, so they are attached
   * to the computed here. The base form counts towards loading because headings, and with them the
   * sort order, come from it.
   */
  protected readonly implementations = Object.assign(
    computed(() => {
      // Without a form each heading is '', all compare as equal, and the stable sort leaves the
      // query's order. `toSorted` returns a copy, so the array held by `found` isn't reordered.
      const heading = (record: RelatorImplementationRecord) => this.returnSummary('heading', record) ?? '';
      return this.found()?.toSorted((a, b) => heading(a).localeCompare(heading(b)));
    }),
    { loading: () => this.found.loading() || this.baseForm.loading(), error: this.found.error },
  );

  protected readonly name = computed(() => (this.relator() ? { name: this.relator()!.name ?? '' } : null));
  /**
   * Waits for the login check, or somebody signed in would briefly be treated as a guest while
   * their uid is still unknown.
   */
  protected readonly isGuest = computed(() => this.auth.checkedLoginStatus() && !this.auth.uid());
  protected readonly canUserCreate = computed(() => this.helpers.canUserCreate(this.relator()));
  protected readonly none = computed(() => {
    // The assertion holds because the template reads `none` only in branches where `relator()` is
    // set, and a computed doesn't run before it is read.
    const { canCreateNoneMessage, cannotCreateNoneMessage } = this.relator()!;
    return (this.canUserCreate() ? canCreateNoneMessage : cannotCreateNoneMessage) ?? undefined;
  });
  protected readonly every = () => true;
  protected readonly row = (record: RelatorImplementationRecord): MemberRow => {
    // The form names the property that holds the picture. If it names none, or the record has
    // nothing there, the row gets no `image` key at all.
    const key = this.baseForm()?.object_image_property;
    const image = key && (record[key] as string | null);
    return {
      // What was only just made has no answers yet
      heading: this.returnSummary('heading', record) || (this.relator()?.name ?? ''),
      line: this.returnSummary('subheading', record),
      ...(image && { image }),
      link: `/relators/${this.rid()}/${record.id}`,
    };
  };

  /**
   * The kind completes the key, so 'heading' reads `object_heading_property` from the form. The
   * answer is null while there is no form.
   */
  private returnSummary(kind: 'heading' | 'subheading', record: RelatorImplementationRecord): string | null {
    const form = this.baseForm();
    return form ? recordText(form, record, form[`object_${kind}_property`]) : null;
  }

  protected async addImplementation(): Promise<void> {
    // Taken before the write, so that whoever goes to another page while it is being saved isn't
    // pulled away from there. The record stays either way, and a null address means that the save
    // failed.
    const isHere = stillHere(this.router);
    const address = await this.helpers.addRelatorImplementation(this.rid(), this.parent() ?? null);
    if (address && isHere()) await this.router.navigateByUrl(address);
  }
}
