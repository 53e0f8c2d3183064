import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonList } from '@ionic/angular/ion-list';
import { type TrackedChangeRecord, changedThing, doneTo, salesInHistory } from '#domain/changes';
import { dateText } from '#domain/dates';
import { nameOf } from '#domain/user-records';
import { AnalyticsService } from '../core/analytics.service';
import { live } from '../core/live';
import { PeopleService } from '../core/people.service';
import { DATABASE } from '../platform/hosts';
import { EmptyComponent } from './empty.component';
import { ListRowComponent } from './list-row.component';

/** What staff changed in one document or in the records of a collection, also in those that are gone; or with no path the newest of all. */
@Component({
  selector: 'app-history-tab',
  imports: [EmptyComponent, IonButton, IonList, ListRowComponent],
  template: `
    @if (trackedChanges().length) {
      @if (heading()) {
        <h2 class="section">{{ heading() }}</h2>
      }
      <ion-list>
        @for (change of trackedChanges(); track change.id) {
          <app-list-row
            opens
            class="capitalize"
            [heading]="heading() ? done(change) : thing(change)"
            [line]="heading() ? null : done(change)"
            (press)="showDetail(change)"
          />
        }
      </ion-list>
      @if (!isDocument() && trackedChanges().length === limitTracker()) {
        <ion-button expand="block" fill="clear" (click)="increaseLimit()">Show more</ion-button>
      }
    } @else if (!heading()) {
      <app-empty
        [of]="trackedChanges"
        icon="time-outline"
        heading="No tracked changes"
        line="What staff change appears here, and can be taken back."
      />
    }
  `,
})
export class HistoryTab {
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly people = inject(PeopleService);
  private readonly router = inject(Router);

  /** The path of a document or of a collection. */
  readonly path = input<string | null>(null);
  /** Names it on a page that has more than that. Then nothing stands there while there is nothing to tell. */
  readonly heading = input<string>();
  /** Without a path: what was sold instead of what was changed in the app. */
  readonly sales = input(false);
  protected readonly limitTracker = signal(10);

  private readonly itsPath = computed(() => this.path()?.replace(/^\//, ''));
  protected readonly isDocument = computed(() => !!this.itsPath() && this.itsPath()!.split('/').length % 2 === 0);

  private readonly newest = computed(() => this.database.collection<TrackedChangeRecord>('trackedChanges').orderBy('date', 'desc'));
  protected readonly trackedChanges = live(() => {
    const path = this.itsPath();
    // Some changes were noted with a "/" in front
    if (this.isDocument()) return this.newest().where('path', 'in', [path, `/${path}`]);
    // "0" is the character after "/"
    const all = path
      ? this.newest().where('path', '>', `${path}/`).where('path', '<', `${path}0`)
      : this.newest().where('type', this.sales() ? 'in' : 'not-in', salesInHistory);
    return all.limit(this.limitTracker());
  }, []);

  private readonly staff = computed(() => {
    const uids = new Set(this.trackedChanges().flatMap(({ staffUid }) => staffUid ?? []));
    return new Map(this.people.byId([...uids]).map((person) => [person.uid, nameOf(person)]));
  });

  protected readonly thing = changedThing;
  protected done(change: TrackedChangeRecord): string {
    const name = this.staff().get(change.staffUid!);
    return `${doneTo(change)}${name ? ` by ${name}` : ''}, ${dateText(change.date)}`;
  }

  protected increaseLimit() {
    this.limitTracker.update((limit) => limit + 10);
  }

  protected showDetail(change: TrackedChangeRecord) {
    this.analytics.trackedDetails = change;
    return this.router.navigateByUrl(`/trackedChanges/${change.id}`);
  }
}
