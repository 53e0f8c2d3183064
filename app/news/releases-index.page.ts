/*
 * Lists the releases, newest first, and leads from a pressed row to its detail page. The version
 * that is running gets the primary colour. The first row is marked as new while the newVersion
 * badge is set, which ReleaseDetail clears. The hash of the running build stands below the list.
 */
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';
import { IonBadge } from '@ionic/angular/ion-badge';
import { IonList } from '@ionic/angular/ion-list';
import { AuthService } from '../core/auth.service';
import { environment } from '../environment';
import { EmptyComponent } from '../kit/empty.component';
import { ListRowComponent } from '../kit/list-row.component';
import { StaffPageComponent } from '../kit/staff-page.component';
import { releasesOfMaker } from './releases';

/** All versions of the app, and which one this is. */
@Component({
  selector: 'releases-index',
  imports: [EmptyComponent, IonBadge, IonList, ListRowComponent, StaffPageComponent],
  template: `
    <app-staff-page heading="Versions" badge="" backTo="/controls">
      @if (releases().length) {
        <ion-list>
          @for (release of releases(); track release.id; let first = $first) {
            <app-list-row opens heading="" [line]="release.releaseNotes" (press)="showDetail(release.id)">
              <ion-badge slot="start" [color]="release.version === currentVersion ? 'primary' : 'light'">{{ release.version }}</ion-badge>
              @if (first && auth.badges()?.newVersion) {
                <ion-badge slot="end" color="danger">New</ion-badge>
              }
            </app-list-row>
          }
        </ion-list>
      } @else {
        <app-empty icon="git-branch-outline" [of]="releases" />
      }
      <p class="muted">
        Deployment hash<br /><u>{{ currentHash }}</u>
      </p>
    </app-staff-page>
  `,
  styles: `
    .muted {
      margin: var(--space-24) 0;
      font-size: var(--text-12);
      text-align: center;
      overflow-wrap: anywhere;
      user-select: text;
    }
  `,
})
export class ReleasesIndex {
  private readonly router = inject(Router);
  protected readonly auth = inject(AuthService);
  /**
   * A signal that also carries loading and error, both drawn from the releases and the
   * announcements together, so it can be handed whole to the empty state.
   */
  protected readonly releases = releasesOfMaker();
  /**
   * Compared with === in the template, so the spelling must agree: 1.2 would not match 1.2.0.
   */
  protected readonly currentVersion = environment.version;
  protected readonly currentHash = environment.commitHash;

  /**
   * The id goes into the query because makersItem reads it from there.
   */
  protected showDetail(id: string) {
    return this.router.navigate(['/releases/detail'], { queryParams: { id } });
  }
}
