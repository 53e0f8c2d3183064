/*
 * Shows one release, found through makersItem by the id in the address, with its version, notes
 * and film. Opening the page also clears the person's newVersion badge.
 */
import { Component, effect, inject } from '@angular/core';
import type { ReleaseRecord } from '#domain/maker';
import { AuthService } from '../core/auth.service';
import { DATABASE } from '../platform/hosts';
import { ItemPageComponent } from './item-page.component';
import { makersItem } from './makers-item';

/** What has changed with a version. Who opens one knows that there is something new. */
@Component({
  selector: 'release-detail',
  imports: [ItemPageComponent],
  template: `
    <app-item-page
      backTo="/releases"
      [heading]="'Version ' + (release.record()?.version ?? '')"
      [of]="release"
      [film]="release.record()?.staffVideo"
    >
      <p class="card">{{ release.record()?.releaseNotes }}</p>
    </app-item-page>
  `,
  styles: `
    p {
      white-space: pre-line;
    }
  `,
})
export class ReleaseDetail {
  private readonly auth = inject(AuthService);
  private readonly database = inject(DATABASE);
  protected readonly release = makersItem<ReleaseRecord>('releases', ({ version }) => `Version ${version}`);

  constructor() {
    effect(() => {
      // The effect runs again when the badges change. Its own write makes newVersion false, so the
      // next run ends here and does not write again. A failed update is merely logged, and the
      // release stays readable.
      if (!this.auth.badges()?.newVersion) return;
      this.database
        .doc(`users/${this.auth.uid()}/badges/badges`)
        .update({ newVersion: false })
        .catch((error: unknown) => console.warn(error));
    });
  }
}
