/*
 * Lists the segment collections for members, each leading to its own page. The query and the
 * function that turns a record into a row are both handed to the member list, which puts them
 * together.
 */
import { Component, inject } from '@angular/core';
import { features } from '#domain/collections';
import type { SegmentCollectionRecord } from '#domain/segments';
import { live } from '../../core/live';
import { MemberListComponent, type MemberRow } from '../../kit/page/member-list.component';
import { MemberPageComponent } from '../../kit/page/member-page.component';
import { NavbarComponent } from '../../kit/page/navbar.component';
import { DATABASE } from '../../platform/hosts';

/** The collections of segments. */
@Component({
  selector: 'segment-collections-index',
  imports: [MemberListComponent, MemberPageComponent, NavbarComponent],
  template: `
    <app-member-page noTabs [named]="{ name: 'Collections', icon: 'people' }">
      <app-navbar defaultBack="profile" />
      <app-member-list capitalize none="Groups that you can join appear here." [of]="collections" [row]="row" />
    </app-member-page>
  `,
})
export class SegmentCollectionsIndex {
  private readonly database = inject(DATABASE);
  /**
   * Sorted by the index field of the records, so the order is set in the data and not here.
   */
  protected readonly collections = live(
    () => this.database.collection<SegmentCollectionRecord>(features.segments.collections.path).orderBy('index'),
    [],
  );
  /**
   * A collection with the id "abc" leads to /mygroups/abc. One without a name gets an empty
   * heading and can still be opened.
   */
  protected readonly row = ({ id, name }: SegmentCollectionRecord): MemberRow => ({
    heading: name ?? '',
    image: null,
    link: `/mygroups/${id}`,
  });
}
