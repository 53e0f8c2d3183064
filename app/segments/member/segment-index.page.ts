/*
 * Lists segments as links to their group pages, either all of them or those of the collection
 * whose id comes in as cid. The title and the query both depend on that input. What the query
 * brings is checked again row by row, and the icon of a row depends on whether the reader is in
 * that group.
 */
import { Component, inject, input } from '@angular/core';
import { type SegmentRecord, segmentsPath } from '#domain/segments';
import { AuthService } from '../../core/auth.service';
import { GroupsService } from '../../core/groups.service';
import { live } from '../../core/live';
import { collectionName } from '../../kit/page/collection-name';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { DATABASE } from '../../platform/hosts';

/** The segments of a collection, or all of them, as far as people may know of them. */
@Component({
  selector: 'segment-index',
  imports: [MemberListComponent, MemberPageComponent],
  template: `
    <app-member-page [named]="name()">
      <app-member-list
        none="Groups that you can join appear here."
        [said]="name.collection()"
        capitalize
        [of]="groups"
        [row]="row"
        [shows]="shows"
      />
    </app-member-page>
  `,
})
export class SegmentIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly memberships = inject(GroupsService);
  readonly cid = input<string>();

  protected readonly name = collectionName('segments', this.cid, { name: 'Groups' });

  protected readonly groups = live(() => {
    const all = this.database.collection<SegmentRecord>(segmentsPath).orderBy('index');
    // Without a cid, or with an empty one, the query stays as it is and covers the segments of all
    // collections.
    return this.cid() ? all.where('collection', '==', this.cid()) : all;
  }, []);
  /**
   * Both have to hold. The asset check isn't even asked for a segment that isn't publiclyVisible.
   */
  protected readonly shows = (segment: SegmentRecord) => segment.publiclyVisible && this.auth.checkAssetRestrictedPassed(segment);
  protected readonly row = ({ id, name, icon, iconMember }: SegmentRecord): MemberRow => ({
    heading: name ?? '',
    icon: this.memberships.checkIfUserIsInGroup(id!) ? iconMember : icon,
    link: `/group/${id}`,
  });
}
