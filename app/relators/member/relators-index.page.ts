/*
 * Lists the kinds of shared records in the order of their `index`, each row linking to the page
 * that lists the records of that kind.
 */
import { Component, inject } from '@angular/core';
import type { RelatorRecord } from '#domain/relators';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The kinds of records that members share. */
@Component({
  selector: 'app-relators-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="{ name: 'Relators' }">
      <app-member-list none="What you can share with others appears here." [of]="relators" [row]="row" [shows]="every" />
    </app-member-page>
  `,
})
export class RelatorsIndexPage {
  private readonly database = inject(DATABASE);
  protected readonly relators = live(() => this.database.collection<RelatorRecord>('relators').orderBy('index'));
  protected readonly every = () => true;
  /**
   * An image wins over an icon: a kind with both gives a row with `image` alone. A kind without a
   * name still gets its row, with an empty heading, since `every` filters nothing out.
   */
  protected readonly row = ({ id, name, image, icon }: RelatorRecord): MemberRow => ({
    heading: name ?? '',
    ...(image ? { image } : { icon }),
    link: `/relators/${id}`,
  });
}
