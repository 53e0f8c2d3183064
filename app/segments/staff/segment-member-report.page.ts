/*
 * Serves two pages from one component, told apart by the ugcid in the path: with it a board of
 * that collection's segments, without it a form for searching people. A search takes the question
 * from the form, remembers its segment for the title and the subscribables, and puts the people
 * into a signal that empties itself as soon as the question changes. A segment given in the path
 * starts the search at once, and coming back to the page repeats one that has results.
 */
import { Component, computed, inject, linkedSignal, signal } from '@angular/core';
import { form } from '@angular/forms/signals';
import { IonButton } from '@ionic/angular/ion-button';
import { IonIcon } from '@ionic/angular/ion-icon';
import { features } from '#domain/collections';
import { type SegmentCollectionRecord, type SegmentRecord, segmentsPath } from '#domain/segments';
import type { UserRecord } from '#domain/user-records';
import { asTitle } from '#domain/users';
import { pagePath } from '../../core/address';
import { live } from '../../core/live';
import { onReturn } from '../../core/visits';
import { EmptyComponent } from '../../kit/empty.component';
import { FieldRowsComponent } from '../../kit/field-rows.component';
import { StaffPageComponent } from '../../kit/staff-page.component';
import { DATABASE } from '../../platform/hosts';
import { FoundPeopleComponent } from './found-people.component';
import { newQuestion, peopleSearches } from './people-searches';
import { SegmentBoardComponent } from './segment-board.component';

/** Finds people by a segment or by what they have done, and shows the segments of a collection side by side. */
@Component({
  selector: 'segment-member-report',
  imports: [EmptyComponent, FieldRowsComponent, FoundPeopleComponent, IonButton, IonIcon, SegmentBoardComponent, StaffPageComponent],
  host: { '[class.grid]': '!!ugcid', '[class.form]': '!ugcid' },
  template: `
    <app-staff-page badge="Report" backTo="/controls" [heading]="asTitle(title())">
      @if (search) {
        @if (search.heading) {
          <h2 class="section">{{ search.heading }}</h2>
        }
        <app-field-rows [rows]="search.rows" [form]="form" />
        @if (subscribables().length) {
          <div class="card note">
            <ion-icon name="repeat" color="primary" aria-hidden="true" />
            <div>
              <h2>Subscribables</h2>
              <p>
                This group is linked to 1 or more subscribables. The relevant subscribable will be shown next to the user if they are
                subscribed. If a user is in this group and is not subscribed a red alert icon will be shown to alert you to this.
              </p>
            </div>
          </div>
        }
        <ion-button expand="block" [disabled]="searching() || form().invalid()" (click)="find()">Search</ion-button>
        @if (searching() || failure()) {
          <app-empty [loading]="searching()" [failure]="failure()" />
        } @else if (found(); as people) {
          <app-found-people [people]="people" (peopleChange)="found.set($event)" [by]="asTitle(title())" [linked]="subscribables()" />
        }
      } @else {
        <app-segment-board [collection]="ugcid!" />
      }
    </app-staff-page>
  `,
  styles: `
    :host {
      display: contents;
    }
    ion-button {
      margin-top: var(--space-16);
    }
    .note {
      display: flex;
      gap: var(--space-16);
    }
    .note ion-icon {
      flex: none;
      font-size: var(--text-24);
    }
    .note h2,
    p {
      margin: 0;
    }
  `,
})
export class SegmentMemberReport {
  protected readonly asTitle = asTitle;
  private readonly database = inject(DATABASE);
  private readonly path = pagePath();
  /**
   * Read once, when the component is created, and it decides the mode for as long as the component
   * lives.
   */
  protected readonly ugcid = this.path.get('ugcid');
  private readonly searches = peopleSearches();
  /**
   * Null on the board. Otherwise the first segment of the path chooses the kind of search, with
   * its heading, its rows and the function that finds people.
   */
  protected readonly search = this.ugcid ? null : this.searches[this.path.segments[0]!]!;

  /** Who comes to look for somebody hasn't chosen anything yet. */
  private readonly given = (name: string) => {
    // A path with "search" in place of the id gives null, so the form opens empty and the
    // constructor starts nothing. A real id such as "g7" is filled in.
    const id = this.path.get(name);
    return id === 'search' ? null : id;
  };
  /**
   * The ids from the path come after the spread so that they replace the defaults of a new
   * question.
   */
  private readonly question = signal({
    ...newQuestion(),
    gid: this.given('gid'),
    contentId: this.given('cid'),
    rewardId: this.given('rpid'),
  });
  protected readonly form = form(this.question);

  /** The segment whose people are shown, whatever is picked for the next search. */
  private readonly searchedGid = signal<string | null>(null);
  /**
   * Follows searchedGid and not the form: picking another segment leaves the title alone until the
   * next search.
   */
  private readonly segment = live(() => {
    const gid = this.searchedGid();
    return gid ? this.database.doc<SegmentRecord>(`${segmentsPath}/${gid}`) : null;
  });
  private readonly userGroupCollection = live(() =>
    this.ugcid ? this.database.doc<SegmentCollectionRecord>(`${features.segments.collections.path}/${this.ugcid}`) : null,
  );
  /**
   * A segment named "Yoga" and a search titled "Members" give "Yoga members". The filter drops a
   * name that is missing or not loaded yet, which would otherwise leave a stray space in front.
   */
  protected readonly title = computed(() => {
    if (!this.search) return this.userGroupCollection()?.name ?? '';
    return [this.segment()?.name, this.search.title.toLowerCase()].filter(Boolean).join(' ');
  });

  protected readonly searching = signal(false);
  protected readonly failure = signal<Error | null>(null);
  /** They go with the question that they answer: nobody deletes those of the last one by mistake. */
  protected readonly found = linkedSignal<unknown, readonly UserRecord[] | null>({ source: this.question, computation: () => null });
  /**
   * The subscribables that add people to the searched segment. The template reads the length of
   * this list, hence the empty list to begin with.
   */
  protected readonly subscribables = live(() => {
    const gid = this.searchedGid();
    return gid ? this.database.collection(features.subscribables.items.path).where('addToGroup', '==', gid) : null;
  }, []);

  constructor() {
    if (this.given('gid')) void this.find();
    // Without results there is nothing to refresh. This also keeps the board from searching, as
    // its found stays null and its search is null.
    onReturn(() => this.found() && this.find(true));
  }

  /**
   * Must not be called on the board, where there is no search. With again set, the list stays on
   * screen while it is fetched anew, instead of giving way to the loading state.
   */
  protected async find(again = false) {
    // Kept from before the wait, to be compared with the question as it is when the answer
    // arrives.
    const question = this.question();
    this.searching.set(!again);
    this.failure.set(null);
    // Set before the search is awaited, so the title and the subscribables already belong to the
    // people who are about to appear.
    this.searchedGid.set(question.gid);
    try {
      const found = await this.search!.find(question);
      // An edit puts a new object into the signal, so comparing by identity is enough. Whoever
      // asks for one segment and picks another before the answer is there doesn't get the first
      // one's people under the second question.
      if (question === this.question()) this.found.set(found);
    } catch (error) {
      // The template shows a failure ahead of the people, so after a failed refresh the earlier
      // list is kept but not displayed.
      this.failure.set(error as Error);
    } finally {
      this.searching.set(false);
    }
  }
}
