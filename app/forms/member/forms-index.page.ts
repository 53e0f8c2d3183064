import { Component, inject, input } from '@angular/core';
import { type FormRecord, formsPath } from '#domain/forms/form';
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
  private readonly ofRecords = pagePath().segments[0] === 'objects';

  protected readonly name = collectionName('forms', this.fcid, { name: this.ofRecords ? 'Records' : 'Forms', icon: 'list-circle' });

  protected readonly forms = live(() => {
    const forms = this.database.collection<FormRecord>(formsPath).orderBy('index');
    return this.fcid() ? forms.where('collection', '==', this.fcid()) : forms;
  });
  protected readonly shows = (form: FormRecord) => !!form.object === this.ofRecords && this.auth.checkAssetRestrictedPassed(form);

  protected readonly row = (form: FormRecord): MemberRow => ({
    heading: form.name ?? '',
    image: form.coverImage,
    icon: form.icon,
    press: () => this.service.selectedForm.set(form),
    link: `/${form.object ? 'objects' : 'forms'}/${form.id}`,
    actions: [{ icon: 'folder', label: 'My submissions', link: `/myforms/form/${form.id}` }],
  });
}
