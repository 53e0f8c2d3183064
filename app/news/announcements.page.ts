/*
 * Lists announcements grouped by release, next to the version that the app is running. The
 * releases are narrowed by a domain function that is given the current version, and a press on a
 * row opens the detail page of that announcement. The empty state gets the unfiltered releases
 * resource, not the computed list.
 */
import { Component, computed, inject } from '@angular/core';
import { Router, RouterLink } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { returnRelevantReleases } from '#domain/maker';
import { environment } from '../environment';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { releasesOfMaker } from './releases';

/** What is new in this version of the app, in those before it, and in the next one. */
@Component({
  selector: 'app-announcements',
  imports: [EmptyComponent, IonBadge, IonList, ListRowComponent, RouterLink, StaffPageComponent],
  template: `
    <app-staff-page heading="Announcements" badge="" backTo="/controls">
      <p>
        You are currently on version <a routerLink="/releases">{{ currentVersion }}</a>
      </p>
      @for (release of shown(); track release.id) {
        <ion-list>
          @for (announcement of release.announcements; track announcement.id) {
            <app-list-row opens [heading]="announcement.name" (press)="showDetail(announcement.id)">
              <ion-badge slot="start" color="light">{{ announcement.version }}</ion-badge>
            </app-list-row>
          }
        </ion-list>
      } @empty {
        <app-empty icon="notifications-outline" line="What is new in your app appears here." [of]="releases" />
      }
    </app-staff-page>
  `,
  styles: `
    p {
      margin: var(--space-12) 0;
      text-align: center;
    }
    a {
      display: inline-block;
      padding: var(--space-12) var(--space-4);
      color: inherit;
      font-weight: 600;
      text-decoration: underline;
    }
  `,
})
export class AnnouncementsPage {
  private readonly router = inject(Router);
  protected readonly currentVersion = environment.version;
  protected readonly releases = releasesOfMaker();
  protected readonly shown = computed(() =>
    returnRelevantReleases(this.releases(), this.currentVersion).filter(({ announcements }) => announcements.length),
  );

  /**
   * The id travels as a query parameter, so the detail address looks like
   * /announcements/detail?id=abc and can be opened on its own.
   */
  protected showDetail(id: string) {
    return this.router.navigate(['/announcements/detail'], { queryParams: { id } });
  }
}
