/*
 * Lists forms in the order of their `index`, from one collection or from all. The same class
 * serves two addresses: under `objects` it shows the forms that keep records, elsewhere the
 * others. `forms` is the live query, and `shows` decides on each form, with `left` adding closed
 * ones in which the person still has records.
 */
import { Component, inject, input, resource } from '@angular/core';
import { type FormRecord, formsPath } from '#domain/forms/form';
import { isStaffs, objectsPath } from '#domain/forms/scopes';
import { pagePath } from '../../core/address';
import { AuthService } from '../../core/auth.service';
import { live } from '../../core/live';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';
import { FormService } from '../form.service';

/** The forms of a collection, all forms, or those that keep records. */
@Component({
  selector: 'forms-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page [named]="name()">
      <app-navbar defaultBack="formcollections" />
      <app-member-list
        none="Forms to fill in appear here."
        [said]="name.collection()"
        from="forms"
        [of]="forms"
        [row]="row"
        [shows]="shows"
      />
    </app-member-page>
  `,
})
export class FormsIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly service = inject(FormService);
  readonly fcid = input<string>();
  /**
   * Read once when the page is made and not a signal, so a page stays of one kind for as long as
   * it lives.
   */
  private readonly ofRecords = pagePath().segments[0] === 'objects';

  protected readonly name = collectionName('forms', this.fcid, { name: this.ofRecords ? 'Records' : 'Forms', icon: 'list-circle' });

  protected readonly forms = live(() => {
    const forms = this.database.collection<FormRecord>(formsPath).orderBy('index');
    return this.fcid() ? forms.where('collection', '==', this.fcid()) : forms;
  });
  /** Closed to this person by now, but with something in it that they wrote. */
  private readonly left = resource({
    params: () => {
      const uid = this.auth.uid();
      // With `undefined` a resource stays idle and its loader does not run. The restriction check
      // below depends on who is looking, so it waits until that is known.
      if (!this.ofRecords || !uid || !this.auth.viewerKnown()) return undefined;
      const closed = (this.forms() ?? []).filter((form) => form.object && !this.auth.checkAssetRestrictedPassed(form));
      return closed.flatMap((form) => {
        const path = isStaffs(form.object_type) ? null : objectsPath(form, { uid });
        return path ? [{ id: form.id, path }] : [];
      });
    },
    loader: async ({ params }) => {
      // One record is enough to show that something is there. Results keep the order of `params`:
      // if `f1` gives none and `f2` one, the value is `['f2']`. If one read fails, the whole
      // resource fails.
      const found = await Promise.all(params.map(({ path }) => this.database.collection(path).limit(1).get()));
      return params.filter((_, place) => found[place]!.length).map(({ id }) => id);
    },
  });
  /**
   * `hasValue()` must come first, because `value()` throws after a failed load. Closed forms then
   * simply stay hidden.
   */
  protected readonly shows = (form: FormRecord) =>
    !!form.object === this.ofRecords &&
    (this.auth.checkAssetRestrictedPassed(form) || (this.left.hasValue() && this.left.value().includes(form.id)));

  protected readonly row = (form: FormRecord): MemberRow => ({
    heading: form.name ?? '',
    image: form.coverImage,
    icon: form.icon,
    press: () => this.service.selectedForm.set(form),
    link: `/${form.object ? 'objects' : 'forms'}/${form.id}`,
    actions: [{ icon: 'folder', label: 'My submissions', link: `/myforms/form/${form.id}` }],
  });
}
