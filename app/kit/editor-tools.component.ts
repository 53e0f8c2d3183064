/*
 * Draws a floating button that unfolds a list of tools for the thing being edited. While `route`
 * holds a path, the list offers to put the thing into the navigation and, if `auth.emulator()` is
 * set as well, to show it in the emulator; both go through AuthService. The AI and template
 * buttons don't depend on a route: they look up a text in `notices`, fill in `type` and show it as
 * a note. Nothing here changes the edited record.
 */
import { Component, inject, input } from '@angular/core';
import { IonFab } from '@ionic/angular/ion-fab';
import { IonFabButton } from '@ionic/angular/ion-fab-button';
import { IonFabList } from '@ionic/angular/ion-fab-list';
import { IonIcon } from '@ionic/angular/ion-icon';
import type { Data } from '#domain/documents';
import { capital } from '#domain/users';
import { AuthService } from '../core/auth.service';
import { Overlays } from '../platform/overlays/overlays.service';

/**
 * The keys are the kinds that `launchComingSoonToast` accepts, so a further kind needs its text
 * here first.
 */
const notices = {
  // The type stands inside these sentences, so it reads best in the singular: "bookable" gives
  // "Create a bookable with AI".
  ai: (type: string) =>
    `Create a ${type} with AI is coming soon! Simply describe the ${type} that you want and watch AI create it and add it to your app ` +
    'ready for your users. Best of all, you can edit and tweak any mistakes made by the AI.',
  // Here the type opens the sentence, which is why the finished message goes through `capital`.
  templates: (type: string) =>
    `${type} templates are coming soon! Choose from our curated library of templates to help you get started! We have a range of ` +
    "templates to suit your needs and we're building and taking suggestions for new templates every day.",
};

/** What staff can do with the thing that they are editing, in the corner of its editor: `<app-editor-tools slot="fixed" … />`. */
@Component({
  selector: 'app-editor-tools',
  imports: [IonFab, IonFabButton, IonFabList, IonIcon],
  template: `
    <ion-fab vertical="bottom" horizontal="end">
      <ion-fab-button color="light" aria-label="Tools"><ion-icon name="sparkles" aria-hidden="true" /></ion-fab-button>
      <ion-fab-list side="top">
        @if (route(); as route) {
          <ion-fab-button
            color="light"
            aria-label="Add to navigation"
            title="Add to navigation"
            (click)="auth.launchNavigationHelper(type(), feature(), route)"
          >
            <ion-icon name="grid" aria-hidden="true" />
          </ion-fab-button>
          @if (auth.emulator()) {
            <ion-fab-button
              color="light"
              aria-label="Show in the emulator"
              title="Show in the emulator"
              (click)="auth.postMessageToEmulatorIframe(route)"
            >
              <ion-icon name="phone-portrait" aria-hidden="true" />
            </ion-fab-button>
          }
        }
        <ion-fab-button aria-label="Create with AI" title="Create with AI" (click)="launchComingSoonToast('ai')">
          <ion-icon name="pencil" aria-hidden="true" />
        </ion-fab-button>
        <ion-fab-button aria-label="Templates" title="Templates" (click)="launchComingSoonToast('templates')">
          <ion-icon name="library" aria-hidden="true" />
        </ion-fab-button>
      </ion-fab-list>
    </ion-fab>
  `,
  styles: `
    :host {
      display: contents;
    }
  `,
})
export class EditorToolsComponent {
  private readonly overlays = inject(Overlays);
  /**
   * Protected rather than private, because the template calls it directly.
   */
  protected readonly auth = inject(AuthService);

  /** "bookable", "bookable collection" or "bookable collections". */
  readonly type = input.required<string>();
  /**
   * Handed on to the navigation helper as it is, null included. It has no say in which buttons
   * appear.
   */
  readonly feature = input<Data | null>(null);
  /** Where members see it; null while there is nothing to see. */
  readonly route = input<string | null>(null);

  /**
   * The promise settles with that of `note`; the template doesn't wait for it.
   */
  protected async launchComingSoonToast(kind: keyof typeof notices) {
    await this.overlays.note({
      message: capital(notices[kind](this.type())),
      position: 'bottom',
      buttons: [{ text: 'OK', role: 'cancel' }],
    });
  }
}
