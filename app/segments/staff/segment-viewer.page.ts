/*
 * Lists segments under the collections they belong to and leads from a row to the members. Two
 * live queries, one for collections and one for segments, are joined on the device into groups,
 * with the segments that have no place in them gathered at the end. Until both queries have
 * answered the list is empty, and the empty state shows loading or an error in its place.
 */
import { Component, computed, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonList } from '@ionic/angular/ion-list';
import { features } from '#domain/collections';
import { type SegmentCollectionRecord, type SegmentRecord, looseSegments, segmentsPath } from '#domain/segments';
import { asTitle } from '#domain/users';
import { live } from '../../core/live';
import { EmptyComponent } from '../../kit/empty.component';
import { ListRowComponent } from '../../kit/list-row.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';

/** All segments by their collections, each leading to its people. */
@Component({
  selector: 'app-segment-viewer',
  imports: [EmptyComponent, IonList, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page
      heading="Segments"
      badge="Manager"
      backTo="/controls"
      [help]="{ heading: 'Segments', paragraphs: [], lessons: 'segments' }"
      helpId="segment-viewer-helper-modal"
    >
      @for (collection of collections(); track collection.id) {
        <h2 class="section">{{ asTitle(collection.name) || 'Unnamed' }}</h2>
        @if (collection.collectionGroup.length) {
          <ion-list>
            @if (collection.id && collection.collectionGroup.length > 1) {
              <app-list-row opens heading="View all" (press)="open('user-group-collection-manager', collection.id)" />
            }
            @for (segment of collection.collectionGroup; track segment.id) {
              <app-list-row
                opens
                class="capitalize"
                [heading]="segment.name || 'unnamed'"
                (press)="open('usergroups/manager', segment.id)"
              />
            }
          </ion-list>
        }
      } @empty {
        <app-empty icon="people-outline" line="Groups of members appear here, each with who is in it." [of]="waiting" />
      }
    </app-staff-page>
  `,
})
export class SegmentViewerPage {
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);

  /**
   * Ordered by index, and the groups below keep that order since they are made with map and
   * filter.
   */
  private readonly stored = live(
    () => this.database.collection<SegmentCollectionRecord>(features.segments.collections.path).orderBy('index'),
    [],
  );
  private readonly segments = live(() => this.database.collection<SegmentRecord>(segmentsPath).orderBy('index'), []);
  /**
   * Joins the state of the two queries for the empty state: still loading while either one is, and
   * with the collections' error ahead of the segments'.
   */
  protected readonly waiting = {
    loading: () => this.stored.loading() || this.segments.loading(),
    error: () => this.stored.error() ?? this.segments.error(),
  };
  protected readonly collections = computed(() => {
    // With only one of the two loaded, collections would look empty or their segments would look
    // loose for a moment, so nothing is shown before both are there.
    if (this.waiting.loading()) return [];
    // A segment names its collection by id. A collection that no segment names gets an empty
    // group, for which the template shows the heading without a list.
    const segmentsOf = (id: string | null) => this.segments().filter(({ collection }) => collection === id);
    const loose = looseSegments(this.segments(), this.stored());
    return [
      ...this.stored().map(({ id, name }) => ({ id, name, collectionGroup: segmentsOf(id) })),
      ...(loose.length ? [{ id: null, name: 'Others', collectionGroup: loose }] : []),
    ];
  });

  /**
   * The page goes before "/members/" and the id after it: "usergroups/manager" and "g7" lead to
   * /usergroups/manager/members/g7.
   */
  protected readonly open = (page: string, id: string | null) => this.router.navigateByUrl(`/${page}/members/${id}`);
}
