/*
 * Lists the lessons for staff in one of two ways, depending on the branding flag. With it, lessons
 * are read live from the maker's database, first the types meant for the app and then the lessons
 * of those types, and narrowed by search text, folder and tag. Without it, the page shows the
 * links found in the app's index object and opens them in the browser. The address sets the first
 * folder and tag, and the chips change them afterwards. Check marks come from the signed-in user's
 * own engagement records.
 */
import { Component, computed, inject, input, linkedSignal, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonChip } from '@ionic/angular/ion-chip';
import { IonIcon } from '@ionic/angular/ion-icon';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSearchbar } from '@ionic/angular/ion-searchbar';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { type LessonRecord, type LessonTypeRecord, foundLessons } from '#domain/maker';
import type { ContentEngagementRecord } from '../content/engagement';
import { AuthService } from '../core/auth.service';
import { live } from '../core/live';
import { TuvoService } from '../core/tuvo.service';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { PressedDirective } from '../kit/pressed.directive';
import { StaffPageComponent } from '../kit/staff-page.component';
import { DATABASE } from '../platform/hosts';
import { openInBrowser } from '../platform/phone/browser';

/** For the maker's own people. */
const hiddenFolders = ['staff', 'partners'];

/**
 * Drops null, undefined and empty entries and keeps the order of first appearance: ['a', null,
 * 'b', 'a'] gives ['a', 'b'].
 */
const distinct = (all: readonly (string | null | undefined)[]) => [...new Set(all.flatMap((one) => one || []))];

/** The films from which staff learn the app. The address can name a folder and a tag. */
@Component({
  selector: 'lessons-index',
  imports: [
    EmptyComponent,
    IonButton,
    IonChip,
    IonIcon,
    IonLabel,
    IonList,
    IonSearchbar,
    IonToolbar,
    ListRowComponent,
    PressedDirective,
    StaffPageComponent,
  ],
  template: `
    <app-staff-page heading="Lessons" badge="" backTo="/controls">
      <ng-container ngProjectAs="[actions]">
        @if (tuvo.showTuvoAppBranding()) {
          <ion-button aria-label="Search" [attr.aria-expanded]="showSearch()" (click)="showSearch.set(!showSearch())">
            <ion-icon slot="icon-only" name="search" aria-hidden="true" />
          </ion-button>
        }
      </ng-container>
      <ng-container ngProjectAs="[top]">
        @if (showSearch()) {
          <ion-toolbar>
            <ion-searchbar
              aria-label="Search"
              placeholder="Search"
              [value]="focusSearch()"
              (ionInput)="focusSearch.set($event.detail.value ?? '')"
            />
          </ion-toolbar>
        }
        @if (chips().length) {
          <ion-toolbar>
            <div class="chips">
              @for (chip of chips(); track chip.icon + chip.name) {
                <ion-chip [appPressed]="chip.of() === chip.name" (click)="chip.of.set(chip.of() === chip.name ? null : chip.name)">
                  <ion-icon [name]="chip.icon" aria-hidden="true" />
                  <ion-label>{{ chip.name }}</ion-label>
                  @if (!showSearch()) {
                    <ion-icon name="close" aria-hidden="true" />
                  }
                </ion-chip>
              }
            </div>
          </ion-toolbar>
        }
      </ng-container>
      @if (tuvo.showTuvoAppBranding()) {
        @if (returnLessons().length) {
          <ion-list>
            @for (lesson of returnLessons(); track lesson.id) {
              <app-list-row opens [detail]="false" [heading]="lesson.title" (press)="selectLesson(lesson)">
                <ion-icon
                  slot="end"
                  [name]="isComplete(lesson.id) ? 'checkmark-circle' : 'radio-button-off'"
                  [color]="isComplete(lesson.id) ? 'success' : 'medium'"
                  [attr.aria-label]="isComplete(lesson.id) ? 'Complete' : null"
                  [attr.aria-hidden]="!isComplete(lesson.id)"
                />
              </app-list-row>
            }
          </ion-list>
        } @else {
          <app-empty icon="videocam-outline" [of]="waiting" />
        }
      } @else if (agentLessons().length) {
        <ion-list>
          @for (lesson of agentLessons(); track $index) {
            <app-list-row opens icon="compass" [heading]="lesson.name" (press)="open(lesson.link)" />
          }
        </ion-list>
      } @else {
        <app-empty icon="compass-outline" [of]="tuvo.appIndexObject" />
      }
    </app-staff-page>
  `,
  styles: `
    ion-searchbar,
    .chips {
      max-width: calc(var(--page-width) + 2 * var(--space-16));
      margin: auto;
    }
    .chips {
      display: flex;
      padding-inline: var(--space-12);
      overflow-x: auto;
      scrollbar-width: none;
    }
    ion-chip {
      flex: none;
    }
  `,
})
export class LessonsIndex {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);
  protected readonly tuvo = inject(TuvoService);

  readonly tags = input<string>();
  readonly folder = input<string>();
  protected readonly showSearch = signal(false);
  /**
   * Closing the search hides the field but keeps this text, so it goes on narrowing the list and
   * is back in the field on reopening.
   */
  protected readonly focusSearch = signal('');
  /**
   * Starts from the address and can be overwritten by a chip. When the address brings another tag,
   * that one replaces the choice made by hand.
   */
  protected readonly focusTag = linkedSignal(() => this.tags() ?? null);
  /**
   * Follows the folder in the address in the same way, independently of the tag, so both can
   * narrow the list at once.
   */
  protected readonly focusFolder = linkedSignal(() => this.folder() ?? null);

  private readonly types = live(() => this.tuvo.firestore.collection<LessonTypeRecord>('lessonTypes').where('inApp', '==', true), []);
  /**
   * Depends on the types: their ids must be known before lessons can be asked for. Firestore
   * rejects an 'in' filter with an empty array, so no query is made while there are no types. The
   * order by index runs across all types, and the later grouping by type keeps it within each.
   */
  private readonly stored = live(() => {
    const types = this.types().map(({ id }) => id);
    return types.length
      ? this.tuvo.firestore.collection<LessonRecord>('lessons').where('lessonTypeId', 'in', types).orderBy('index')
      : null;
  }, []);
  /**
   * Joins the two reads into one state for the empty view. The second can't start properly until
   * the first has delivered, so either one loading counts as loading, and an error in the types is
   * reported before one in the lessons.
   */
  protected readonly waiting = {
    loading: () => this.types.loading() || this.stored.loading(),
    error: () => this.types.error() ?? this.stored.error(),
  };
  /** One type after the other. */
  private readonly lessons = computed(() =>
    this.types().flatMap(({ id }) => this.stored().filter(({ lessonTypeId }) => lessonTypeId === id)),
  );
  protected readonly returnLessons = computed(() =>
    foundLessons(this.lessons(), { search: this.focusSearch(), folder: this.focusFolder(), tag: this.focusTag() }),
  );
  /**
   * Falls back to an empty array while the index object is absent, so the template can read its
   * length.
   */
  protected readonly agentLessons = computed(() => this.tuvo.appIndexObject()?.agentLessons ?? []);

  /** All that can be chosen; while the search is closed, what narrows the list. */
  protected readonly chips = computed(() => {
    // Folders and tags filter just the database lessons, so without branding there is nothing for
    // a chip to do.
    if (!this.tuvo.showTuvoAppBranding()) return [];
    // Gathered from all lessons, not from those left after filtering, so choosing one folder
    // doesn't take away the chips for the others.
    const folders = distinct(this.lessons().map(({ folder }) => folder)).filter((name) => !hiddenFolders.includes(name));
    const tags = distinct(this.lessons().flatMap((lesson) => lesson.tags));
    const all = [
      ...folders.map((name) => ({ name, icon: 'folder', of: this.focusFolder })),
      ...tags.map((name) => ({ name, icon: 'list', of: this.focusTag })),
    ];
    // Each chip carries the signal it controls, which lets the template set or clear either kind
    // with the same code. With the search closed, just the active ones remain: of the folders A
    // and B with B chosen, only B shows, and pressing it clears the choice.
    return this.showSearch() ? all : all.filter(({ name, of }) => of() === name);
  });

  /**
   * Asks for completed records alone. Without a signed-in user there is no path to read, so null
   * takes the place of a query.
   */
  private readonly contentEngagements = live(() => {
    const uid = this.auth.uid();
    return uid ? this.database.collection<ContentEngagementRecord>(`users/${uid}/contentEngagement`).where('complete', '==', true) : null;
  }, []);
  /**
   * Matches by document id: an engagement record carries the same id as the lesson it belongs to.
   */
  protected readonly isComplete = (id: string) => this.contentEngagements().some((record) => record.id === id);

  /**
   * Passes the id as a query parameter, so lesson abc opens at /video?id=abc.
   */
  protected selectLesson({ id }: LessonRecord) {
    return this.router.navigate(['/video'], { queryParams: { id } });
  }

  protected open(link: string) {
    return openInBrowser(link);
  }
}
