/*
 * Boots a small Angular app with one catch-all route, so whatever the address, the page shows the
 * records of the content collection in the order of their index. A live query feeds the list, and
 * the template draws a section for each record with the app's own components. What those
 * components emit goes through note into a signal, and the output element at the end prints that
 * signal, so a test can read from the page what was pressed.
 */
import { provideHttpClient, withInterceptors } from '@angular/common/http';
import { Component, inject, signal } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { RouterOutlet, provideRouter, withHashLocation } from '@angular/router';
import { IonApp } from '@ionic/angular/ion-app';
import { IonContent } from '@ionic/angular/ion-content';
import { setAssetPath } from '@ionic/core/components';
import { setAssetPath as setIconPath } from 'ionicons/components';
import type { ContentPageRecord } from '#domain/content';
import { sectionStyle } from '#domain/cta-format';
import { ContentCtaComponent } from '../../app/content/content-cta.component';
import { ContentComponent } from '../../app/content/content.component';
import { tokenInterceptor } from '../../app/core/cloud-api';
import { provideControlKit } from '../../app/core/control-kit';
import { live } from '../../app/core/live';
import { ThemeService } from '../../app/core/theme.service';
import { DATABASE } from '../../app/platform/hosts';

/** Every section that there is, for tests only. It says what was pressed. */
@Component({
  selector: 'app-sections',
  host: { class: 'ion-page' },
  imports: [ContentComponent, ContentCtaComponent, IonContent],
  template: `
    <ion-content>
      @for (section of sections(); track section.id) {
        <section [attr.aria-label]="section.heading" [style]="sectionStyle(section, false)">
          @if (section.content.length && !section.useCodeIdAsElement) {
            <app-content [contentItems]="section.content" [card]="false" />
          }
          <app-content-cta [content]="section" (engagementCompleted)="note('complete')" (engagementCtaClicked)="note($event)" />
        </section>
      }
      <output>{{ pressed().join(', ') }}</output>
    </ion-content>
  `,
})
class SectionsPage {
  private readonly database = inject(DATABASE);
  protected readonly sections = live(() => this.database.collection<ContentPageRecord>('content').orderBy('index'), []);
  protected readonly sectionStyle = sectionStyle;
  /**
   * An entry may be null, and join writes null as nothing: 'complete' followed by null reads
   * "complete, ".
   */
  protected readonly pressed = signal<(string | null)[]>([]);

  protected note(what: string | null) {
    // The update builds a new array because a signal compares by identity. Pushing into the old
    // array and returning it would leave the output as it was.
    this.pressed.update((pressed) => [...pressed, what]);
  }
}

@Component({ selector: 'app-root', imports: [IonApp, RouterOutlet], template: '<ion-app><router-outlet /></ion-app>' })
class Root {
  constructor() {
    // The constructor is an injection context, so inject works here. The promise is dropped with
    // void, so the root component doesn't wait for the theme.
    void inject(ThemeService).loadThemeInInitializer();
  }
}

// The app takes this away itself, with its first page
document.getElementById('start')?.remove();
// Ionic and Ionicons each keep an asset path of their own, so both are set, and before the
// bootstrap, when the first icons may be asked for.
setAssetPath(document.baseURI);
setIconPath(document.baseURI);

bootstrapApplication(Root, {
  providers: [
    provideControlKit(),
    provideRouter([{ path: '**', component: SectionsPage }], withHashLocation()),
    provideHttpClient(withInterceptors([tokenInterceptor])),
  ],
}).catch((error: unknown) => console.error(error));
