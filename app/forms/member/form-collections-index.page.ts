/*
 * Lists the collections of forms in the order of their `index`, read through `live`, and turns
 * each record into a row that leads to its forms and to what the member has submitted.
 */
import { Component, inject } from '@angular/core';
import type { FormCollectionRecord } from '#domain/forms/form';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

@Component({
  selector: 'form-collections-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Collections', icon: 'list-circle' }">
      <app-member-list capitalize none="Forms to fill in appear here." [of]="formCollections" [row]="row" />
    </app-member-page>
  `,
})
export class FormCollectionsIndex {
  private readonly database = inject(DATABASE);
  protected readonly formCollections = live(() => this.database.collection<FormCollectionRecord>('formCollections').orderBy('index'));
  /**
   * A collection with the id "a1" opens /formcollections/a1, and its action /myforms/group/a1. One
   * without a name gets an empty heading.
   */
  protected readonly row = ({ id, name, photo, icon }: FormCollectionRecord): MemberRow => ({
    heading: name ?? '',
    image: photo,
    icon,
    link: `/formcollections/${id}`,
    actions: [{ icon: 'folder', label: 'My submissions', link: `/myforms/group/${id}` }],
  });
}
