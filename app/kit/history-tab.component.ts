import { Component, computed, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { dateText } from '#domain/dates';
import { AnalyticsService, TrackedChangeRecord } from '../core/analytics.service';
import { live } from '../core/live';
import { DATABASE } from '../platform/hosts';
import { EmptyComponent } from './empty.component';

/** What staff changed in one document, or with no path the newest changes of all. */
@Component({
  selector: 'app-history-tab',
  imports: [EmptyComponent, IonButton, IonItem, IonLabel, IonList, IonNote],
  template: `
    @if (trackedChanges().length) {
      <ion-list>
        @for (change of trackedChanges(); track change.id) {
          <ion-item button (click)="showDetail(change)">
            <ion-label>
              <h2>{{ change.type }}</h2>
              <p>{{ format(change.date) }}</p>
            </ion-label>
            <ion-note slot="end">{{ change.operation }}</ion-note>
          </ion-item>
        }
      </ion-list>
      @if (!path() && trackedChanges().length === limitTracker()) {
        <ion-button expand="block" fill="clear" (click)="increaseLimit()">Show More</ion-button>
      }
    } @else {
      <app-empty [of]="trackedChanges" icon="time-outline" heading="No tracked changes" />
    }
  `,
  styles: `
    ion-note {
      text-transform: capitalize;
    }
  `,
})
export class HistoryTab {
  private readonly analytics = inject(AnalyticsService);
  private readonly database = inject(DATABASE);
  private readonly router = inject(Router);

  /** The document's path. */
  readonly path = input<string | null>(null);
  protected readonly limitTracker = signal(10);

  private readonly newest = computed(() => this.database.collection<TrackedChangeRecord>('trackedChanges').orderBy('date', 'desc'));
  protected readonly trackedChanges = live(() => {
    const path = this.path()?.replace(/^\//, '');
    // Some changes were noted with a "/" in front
    return path ? this.newest().where('path', 'in', [path, `/${path}`]) : this.newest().limit(this.limitTracker());
  }, []);

  protected readonly format = (date: Date) => dateText(date);

  protected increaseLimit() {
    this.limitTracker.update((limit) => limit + 10);
  }

  protected showDetail(change: TrackedChangeRecord) {
    this.analytics.trackedDetails = change;
    return this.router.navigateByUrl(`/trackedChanges/${change.id}`);
  }
}
